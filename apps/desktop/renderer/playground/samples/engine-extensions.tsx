/*
 * Fills the extensions tab of the engine settings with two invented extensions by replacing two
 * calls of window.desktopApi when the module loads. The address lives in a module variable, so a
 * saved value shows up in the next read and lasts until the module is loaded again.
 */
import { OrvanSettingsPage } from '@/pages/settings/engine/OrvanSettingsPage'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

let address = 'https://shop.example'

/**
 * The variable name is derived from the label: 'Shop address' gives SHOP_ADDRESS, which the setter
 * below compares with. A string pattern replaces just the first space.
 */
const setting = (name: string, more: object) => ({
  name,
  description: 'What the extension uses it for',
  envVar: name.toUpperCase().replace(' ', '_'),
  sensitive: false,
  ...more,
})

/**
 * A function rather than a constant, so that each call picks up the current address.
 */
const read = () => [
  {
    id: 'shop-tools',
    name: 'shop-tools',
    displayName: 'Shop tools',
    version: '1.4.0',
    isActive: true,
    path: '/home/ana/.orvan/extensions/shop-tools',
    commands: ['stock', 'prices'],
    skills: ['returns'],
    mcpServers: ['shop'],
    settings: [
      setting('Shop address', { effectiveValue: address, effectiveScope: 'workspace' }),
      setting('Access key', { sensitive: true, hasUserValue: true }),
    ],
  },
  { id: 'plain' },
]

const getOrvanCoreSettings = async () => ({ merged: { extensions: read() } })
Object.assign(window.desktopApi, {
  getOrvanCoreSettings,
  async setOrvanExtensionSetting(_id: string, key: string, _scope: string, value: string) {
    // ACCESS_KEY ends up here, so a refused save can be tried out as well.
    if (key !== 'SHOP_ADDRESS') throw new Error('The engine said no')
    address = value.trim()
    return getOrvanCoreSettings()
  },
})

/** The engine has no extensions yet, so the app shows none. */
export default function EngineExtensions() {
  return (
    <PlaygroundAppShellProvider>
      <div className="h-dvh">
        <OrvanSettingsPage tab="extensions" />
      </div>
    </PlaygroundAppShellProvider>
  )
}
