import { dispatchPageEvent } from '../page-events'

/** A session whose composer shall take the focus as soon as it exists. The latest request wins. */
let pendingFocusSessionId: string | undefined

export function queuePendingFocusForSession(sessionId?: string): void {
  if (sessionId) pendingFocusSessionId = sessionId
}

/** Takes back what was asked for this session, and for no other. */
export function clearPendingFocusForSession(sessionId?: string): void {
  consumePendingFocusForSession(sessionId)
}

/** Asks the composer of a session, or without one that of the focused panel, to take the focus. */
export function dispatchFocusInputEvent(detail: { sessionId?: string } = {}): void {
  queuePendingFocusForSession(detail.sessionId)
  dispatchPageEvent('lumet:focus-input', detail)
}

/** True once for each request. */
export function consumePendingFocusForSession(sessionId?: string): boolean {
  if (!sessionId || pendingFocusSessionId !== sessionId) return false
  pendingFocusSessionId = undefined
  return true
}
