export interface ScopedInputEventTarget {
  /** The composer's own session. */
  sessionId?: string
  isFocusedPanel: boolean
  targetSessionId?: string
}

/** Several composers hear each event: it is for that of the named session, else for that of the focused panel. */
export function shouldHandleScopedInputEvent(target: ScopedInputEventTarget): boolean {
  const { sessionId, isFocusedPanel, targetSessionId } = target
  return targetSessionId ? targetSessionId === sessionId : isFocusedPanel
}
