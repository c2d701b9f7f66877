import { OrvanSettingsPage } from '@/pages/settings/engine/OrvanSettingsPage'
import { MockShell } from '../MockShell'

const setting = (name: string, more: object) => ({
  name,
  description: 'What the extension uses it for',
  envVar: name.toUpperCase().replace(' ', '_'),
  sensitive: false,
  ...more,
})

const extensions = [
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
      setting('Shop address', { effectiveValue: 'https://shop.example', effectiveScope: 'workspace' }),
      setting('Access key', { sensitive: true, hasUserValue: true }),
    ],
  },
  { id: 'plain' },
]

Object.assign(window.desktopApi, {
  getOrvanCoreSettings: () => Promise.resolve({ merged: { extensions } }),
  setOrvanExtensionSetting: () => Promise.reject(new Error('The engine said no')),
})

/** The engine has no extensions yet, so the app shows none. */
export default function EngineExtensions() {
  return (
    <MockShell>
      <div className="h-dvh">
        <OrvanSettingsPage tab="extensions" />
      </div>
    </MockShell>
  )
}
