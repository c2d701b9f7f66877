/** In the window's storage, in front of what a session was made for: several can be at work at a time. */
const PREFIX = 'ontologyWorkflowSid '

/** The session to which a page goes back that had it made for this purpose. */
export function readKeptSession(purpose: string): string | undefined {
  return sessionStorage.getItem(PREFIX + purpose) ?? undefined
}

export function keepSession(purpose: string, sessionId: string): void {
  sessionStorage.setItem(PREFIX + purpose, sessionId)
}

export function forgetKeptSession(purpose: string): void {
  sessionStorage.removeItem(PREFIX + purpose)
}

/** Called for every session that takes a new id, also while no page shows what it does. */
export function renameKeptSessions(previousId: string, sessionId: string): void {
  for (const [key, id] of Object.entries(sessionStorage)) {
    if (id === previousId && key.startsWith(PREFIX)) sessionStorage.setItem(key, sessionId)
  }
}
