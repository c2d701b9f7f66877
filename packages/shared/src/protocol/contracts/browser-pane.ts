/*
 * Describes browser instances and the calls that steer them, all bound to this machine even when
 * the workspace lives on another server. `create` resolves to an id, and the calls on an existing
 * instance take that id first. News comes back through three pushes: a state change brings the
 * whole instance, while removal and interaction bring only the id.
 */
import type {
  PageClickOptions,
  PagePicture,
  PageSnapshot,
  ScreenshotOptions,
  ScrollDirection,
} from '../browser-page'
import { localCall, localPush } from '../contract'

export type BrowserPresentation = 'window' | 'docked'

/**
 * Fields typed with null are always present, but the optional ones at the end may be missing, so a
 * reader has to handle both. `isDockedHere` depends on who reads it, so one window's copy does not
 * hold for another.
 */
export interface BrowserInstanceInfo {
  id: string
  url: string
  title: string
  favicon: string | null
  isLoading: boolean
  canGoBack: boolean
  canGoForward: boolean
  boundSessionId: string | null
  /**
   * The type does not tie this to `ownerSessionId`, nor the owner to `boundSessionId`: check each
   * field by itself.
   */
  ownerType: 'session' | 'manual'
  ownerSessionId: string | null
  isVisible: boolean
  dadudControlActive: boolean
  themeColor: string | null
  /**
   * May be absent, which is not the same as 'window' in a comparison.
   */
  presentation?: BrowserPresentation
  dockExpanded?: boolean
  /** What the agent does there now, in words. */
  dadudControlLabel?: string
  /** It stands docked in the window that reads this. */
  isDockedHere?: boolean
}

/** In pixels of the window's page. */
export interface DockArea {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The dot in a key nests the method, so 'browserPane.goBack' is called as `browserPane.goBack(id)`
 * on the page. Its channel, 'browser-pane:go-back', is spelled separately: renaming the key
 * changes the page's method and the handler's name, renaming the channel changes what travels.
 * `emptyStateLaunch` has a channel prefix of its own and takes a route, not an id.
 */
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
  'browserPane.dock': localCall<(id: string, area: DockArea) => Promise<void>>('browser-pane:dock'),
  'browserPane.toggleDockExpanded': localCall<(id: string) => Promise<void>>(
    'browser-pane:toggle-dock-expanded',
  ),
  'browserPane.snapshot': localCall<(id: string) => Promise<PageSnapshot>>('browser-pane:snapshot'),
  'browserPane.click':
    localCall<(id: string, ref: string, options?: PageClickOptions) => Promise<void>>('browser-pane:click'),
  'browserPane.fill':
    localCall<(id: string, ref: string, value: string) => Promise<void>>('browser-pane:fill'),
  'browserPane.select':
    localCall<(id: string, ref: string, value: string) => Promise<string>>('browser-pane:select'),
  'browserPane.screenshot':
    localCall<(id: string, options?: ScreenshotOptions) => Promise<PagePicture>>('browser-pane:screenshot'),
  'browserPane.evaluate':
    localCall<(id: string, expression: string) => Promise<unknown>>('browser-pane:evaluate'),
  'browserPane.scroll':
    localCall<(id: string, direction: ScrollDirection, pixels?: number) => Promise<void>>(
      'browser-pane:scroll',
    ),
  'browserPane.emptyStateLaunch': localCall<(route: string) => Promise<void>>('browser-empty-state:launch'),
  'browserPane.onStateChanged': localPush<[instance: BrowserInstanceInfo]>('browser-pane:state-changed'),
  'browserPane.onRemoved': localPush<[id: string]>('browser-pane:removed'),
  'browserPane.onInteracted': localPush<[id: string]>('browser-pane:interacted'),
}
