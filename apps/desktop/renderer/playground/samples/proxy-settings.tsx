import type { NetworkProxySettings } from '@lumet/shared/config/config-types'
import { ProxySettings } from '@/pages/settings/app/ProxySettings'

let stored: NetworkProxySettings = { enabled: true, httpProxy: 'http://proxy.example:3128' }
Object.assign(window.desktopApi, {
  getNetworkProxySettings: async () => stored,
  setNetworkProxySettings: async (settings: NetworkProxySettings) => {
    stored = settings
  },
})

/** Fields that are saved together. */
export default function ProxySettingsSample() {
  return (
    <main className="@container/panel mx-auto max-w-3xl p-5">
      <ProxySettings />
    </main>
  )
}
