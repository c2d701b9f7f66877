import type { BrowserPaneFns } from '../browser/browser-pane-functions'
import type { SessionToolFunctions } from './session-tool-functions'

/** What an agent's session tools call. They look it up at each call, so that they always reach the present agent. */
export interface SessionScopedToolCallbacks extends SessionToolFunctions {
  /** Only where the app has browser windows. */
  browserPaneFns: BrowserPaneFns
}

const callbacksOf = new Map<string, Partial<SessionScopedToolCallbacks>>()

export function mergeSessionScopedToolCallbacks(
  sessionId: string,
  callbacks: Partial<SessionScopedToolCallbacks>,
): void {
  callbacksOf.set(sessionId, { ...callbacksOf.get(sessionId), ...callbacks })
}

export function getSessionScopedToolCallbacks(
  sessionId: string,
): Partial<SessionScopedToolCallbacks> | undefined {
  return callbacksOf.get(sessionId)
}

export function unregisterSessionScopedToolCallbacks(sessionId: string): void {
  callbacksOf.delete(sessionId)
}

/** The session goes by another id now. */
export function renameSessionScopedToolCallbacks(oldId: string, newId: string): void {
  const callbacks = callbacksOf.get(oldId)
  if (callbacks) callbacksOf.set(newId, callbacks)
  callbacksOf.delete(oldId)
}
