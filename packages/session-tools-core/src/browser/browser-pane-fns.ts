/*
 * Describes what one session can ask of the built-in browser, in its pages and with its windows.
 * Page methods take their types from the shared protocol under shorter names, so a change there
 * reaches the commands as a type error. Window methods are written out here.
 */
import type { BrowserPageOperations } from '@lumet/shared/protocol/browser-page'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'

/**
 * What comes of releasing, closing or hiding. The affected ids are a list, since "all" can reach
 * several windows; with "noop" the reason can say why nothing happened.
 */
export interface BrowserLifecycleResult {
  action: 'released' | 'closed' | 'hidden' | 'noop'
  requestedInstanceId?: string
  resolvedInstanceId?: string
  affectedIds: string[]
  reason?: string
}

type Page = BrowserPageOperations

/** One session's hold on the built-in browser. What is done in a page happens in the session's own window. */
export interface BrowserPaneFns {
  openPanel(options?: { background?: boolean }): Promise<{ instanceId: string }>
  navigate: Page['navigate']
  snapshot: Page['getAccessibilitySnapshot']
  click: Page['clickElement']
  clickAt: Page['clickAtCoordinates']
  drag: Page['drag']
  fill: Page['fillElement']
  type: Page['typeText']
  select: Page['selectOption']
  setClipboard: Page['setClipboard']
  getClipboard: Page['getClipboard']
  screenshot: Page['screenshot']
  screenshotRegion: Page['screenshotRegion']
  getConsoleLogs: Page['getConsoleLogs']
  /**
   * Only the result type is borrowed; the size is spelled out as one object.
   */
  windowResize(size: { width: number; height: number }): ReturnType<Page['windowResize']>
  getNetworkLogs: Page['getNetworkLogs']
  waitFor: Page['waitFor']
  sendKey: Page['sendKey']
  getDownloads: Page['getDownloads']
  upload: Page['uploadFile']
  scroll: Page['scroll']
  goBack: Page['goBack']
  goForward: Page['goForward']
  evaluate: Page['evaluate']
  focusWindow(id?: string): Promise<{ instanceId: string; title: string; url: string }>
  /** "all" for every window of the session. */
  releaseControl(id?: string): Promise<BrowserLifecycleResult>
  closeWindow(id?: string): Promise<BrowserLifecycleResult>
  hideWindow(id?: string): Promise<BrowserLifecycleResult>
  listWindows(): Promise<BrowserInstanceInfo[]>
  /**
   * The batch runner calls this around commands; no command in the table does.
   */
  detectChallenge: Page['detectSecurityChallenge']
}
