import { localCall, localPush } from '../contract'

type BrowserPresentation = 'window' | 'docked'

export interface BrowserInstanceInfo {
  id: string
  url: string
  title: string
  favicon: string | null
  isLoading: boolean
  canGoBack: boolean
  canGoForward: boolean
  boundSessionId: string | null
  ownerType: 'session' | 'manual'
  ownerSessionId: string | null
  isVisible: boolean
  dadudControlActive: boolean
  themeColor: string | null
  presentation?: BrowserPresentation
  dockExpanded?: boolean
}

export const BROWSER_PANE = {
  'browserPane.create':
    localCall<
      (options?: { id?: string; show?: boolean; presentation?: BrowserPresentation }) => Promise<string>
    >('browser-pane:create'),
  'browserPane.destroy': localCall<(id: string) => Promise<void>>('browser-pane:destroy'),
  'browserPane.list': localCall<() => Promise<BrowserInstanceInfo[]>>('browser-pane:list'),
  'browserPane.navigate': localCall<(id: string, text: string) => Promise<void>>('browser-pane:navigate'),
  'browserPane.goBack': localCall<(id: string) => Promise<void>>('browser-pane:go-back'),
  'browserPane.goForward': localCall<(id: string) => Promise<void>>('browser-pane:go-forward'),
  'browserPane.reload': localCall<(id: string) => Promise<void>>('browser-pane:reload'),
  'browserPane.stop': localCall<(id: string) => Promise<void>>('browser-pane:stop'),
  'browserPane.focus': localCall<(id: string) => Promise<void>>('browser-pane:focus'),
  'browserPane.hide': localCall<(id: string) => Promise<void>>('browser-pane:hide'),
  'browserPane.dock': localCall<(id: string) => Promise<void>>('browser-pane:dock'),
  'browserPane.toggleDockExpanded': localCall<(id: string) => Promise<void>>(
    'browser-pane:toggle-dock-expanded',
  ),
  'browserPane.snapshot': localCall('browser-pane:snapshot'),
  'browserPane.click': localCall('browser-pane:click'),
  'browserPane.fill': localCall('browser-pane:fill'),
  'browserPane.select': localCall('browser-pane:select'),
  'browserPane.screenshot': localCall('browser-pane:screenshot'),
  'browserPane.evaluate': localCall('browser-pane:evaluate'),
  'browserPane.scroll': localCall('browser-pane:scroll'),
  'browserPane.emptyStateLaunch': localCall('browser-empty-state:launch'),
  'browserPane.onStateChanged': localPush<[instance: BrowserInstanceInfo]>('browser-pane:state-changed'),
  'browserPane.onRemoved': localPush<[id: string]>('browser-pane:removed'),
  'browserPane.onInteracted': localPush<[id: string]>('browser-pane:interacted'),
}
