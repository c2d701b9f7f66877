/** A browser window as the manager lists it. */
export interface BrowserInstanceInfo {
  id: string
  title: string
  url: string
  isVisible: boolean
  ownerType: 'session' | 'manual'
  ownerSessionId?: string | null
  /** The session that the window is locked to. */
  boundSessionId?: string | null
  /** The page shows that an agent is at work in it. */
  dadudControlActive?: boolean
}

export interface BrowserInstance {
  ownerType: 'session' | 'manual'
  ownerSessionId?: string | null
  isVisible: boolean
  title: string
  currentUrl: string
}

type Options = Record<string, unknown>

/** What can be done in a page. Each fails for a window that is gone. */
export interface BrowserPageOperations {
  navigate(id: string, url: string): Promise<{ url: string; title: string }>
  getAccessibilitySnapshot(id: string): Promise<unknown>
  clickElement(id: string, ref: string, options?: { waitFor?: string; timeoutMs?: number }): Promise<unknown>
  clickAtCoordinates(id: string, x: number, y: number): Promise<unknown>
  drag(id: string, x1: number, y1: number, x2: number, y2: number): Promise<unknown>
  fillElement(id: string, ref: string, value: string): Promise<unknown>
  typeText(id: string, text: string): Promise<unknown>
  selectOption(id: string, ref: string, value: string): Promise<unknown>
  setClipboard(id: string, text: string): Promise<unknown>
  getClipboard(id: string): Promise<string>
  screenshot(id: string, options?: Options): Promise<unknown>
  screenshotRegion(id: string, target: Options): Promise<unknown>
  getConsoleLogs(id: string, options?: Options): unknown
  windowResize(id: string, width: number, height: number): unknown
  getNetworkLogs(id: string, options?: Options): unknown
  waitFor(id: string, condition: Options): Promise<unknown>
  sendKey(id: string, key: Options): Promise<unknown>
  getDownloads(id: string, options?: Options): Promise<unknown>
  uploadFile(id: string, ref: string, paths: string[]): Promise<unknown>
  scroll(id: string, direction: string, amount?: number): Promise<unknown>
  goBack(id: string): Promise<unknown>
  goForward(id: string): Promise<unknown>
  evaluate(id: string, expression: string): Promise<unknown>
  detectSecurityChallenge(id: string): Promise<{ detected: boolean; provider: string; signals: string[] }>
}

/** What the session manager uses of the embedded browser, which only a desktop host has. */
export interface BrowserPaneManager extends BrowserPageOperations {
  /** The session's own window, else one that nobody uses, else a new one. Gives its id. */
  createForSession(sessionId: string, options?: { show?: boolean }): string
  getOrCreateForSession(sessionId: string): string
  /** Shows the session's window in front. */
  focusBoundForSession(sessionId: string): string
  getInstance(id: string): BrowserInstance | undefined
  listInstances(): BrowserInstanceInfo[]
  bindSession(id: string, sessionId: string): void
  focus(id: string): void
  hide(id: string): void
  destroyInstance(id: string): void
  destroyForSession(sessionId: string): void
  /** Shows in the session's window that the agent is at work. */
  setDadudControl(sessionId: string, control: { displayName: string; intent?: string }): void
  clearDadudControl(sessionId: string): void
  clearDadudControlForInstance(id: string, sessionId: string): { released: boolean; reason?: string }
  clearVisualsForSession(sessionId: string): Promise<void> | void
  unbindAllForSession(sessionId: string): void
  renameSession(oldId: string, newId: string): void
}
