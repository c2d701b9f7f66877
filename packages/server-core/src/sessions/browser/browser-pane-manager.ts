import type { BrowserPageOperations } from '@lumet/shared/protocol/browser-page'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'

export interface BrowserInstance {
  ownerType: 'session' | 'manual'
  ownerSessionId?: string | null
  isVisible: boolean
  title: string
  currentUrl: string
}

/** What can be done in the page of the instance named first. Each fails for one that is gone. */
export type PageOperationsById = {
  [Name in keyof BrowserPageOperations]: (
    id: string,
    ...args: Parameters<BrowserPageOperations[Name]>
  ) => ReturnType<BrowserPageOperations[Name]>
}

/** What the session manager uses of the embedded browser, which only a desktop host has. */
export interface BrowserPaneManager extends PageOperationsById {
  /** The session's own window, else one that nobody uses, else a new one. Gives its id. */
  createForSession(sessionId: string, options?: { show?: boolean }): string
  /** Shows the session's window in front. */
  focusBoundForSession(sessionId: string): string
  getInstance(id: string): BrowserInstance | undefined
  listInstances(): BrowserInstanceInfo[]
  /** From now on the session works in this one, and in none of its others. */
  bindSession(id: string, sessionId: string): void
  focus(id: string): void
  hide(id: string): void
  /** Whether the element stands in a frame of another site than the page itself. */
  isOfOtherSite(id: string, ref: string): boolean
  /** Whether it holds what its user has typed, which would be lost with it. Says so once. */
  takeUserText(id: string): boolean
  destroyInstance(id: string): void
  destroyForSession(sessionId: string): void
  /** Shows in the session's window that the agent is at work, or in the one that it opens next. */
  setDadudControl(sessionId: string, control: { displayName: string; intent?: string }): void
  clearDadudControl(sessionId: string): void
  clearDadudControlForInstance(id: string, sessionId: string): { released: boolean; reason?: string }
  clearVisualsForSession(sessionId: string): Promise<void> | void
  unbindAllForSession(sessionId: string): void
  renameSession(oldId: string, newId: string): void
}
