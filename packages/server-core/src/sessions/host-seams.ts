/** What the session manager uses of a workspace's automations. */
export interface SessionAutomations {
  dispose(): Promise<void> | void
}

/** What the session manager uses of the embedded browser, which only a desktop host has. */
export interface SessionBrowserPanes {
  clearVisualsForSession(sessionId: string): Promise<void> | void
  unbindAllForSession(sessionId: string): void
}
