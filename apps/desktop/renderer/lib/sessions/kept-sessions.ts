/** What pages remember in the window's storage of the sessions that work for them. */
const NAMES = ['ontologyWorkflowSid'] as const

type KeptName = (typeof NAMES)[number]

/** A session serves only what it was made for, and several can be at work at a time. */
const keyOf = (name: KeptName, purpose: string) => `${name} ${purpose}`

export function readKeptSession(name: KeptName, purpose: string): string | undefined {
  return sessionStorage.getItem(keyOf(name, purpose)) ?? undefined
}

export function keepSession(name: KeptName, purpose: string, sessionId: string): void {
  sessionStorage.setItem(keyOf(name, purpose), sessionId)
}

export function forgetKeptSession(name: KeptName, purpose: string): void {
  sessionStorage.removeItem(keyOf(name, purpose))
}

/** Called for every session that takes a new id, also while no page shows what it does. */
export function renameKeptSessions(previousId: string, sessionId: string): void {
  for (const [key, id] of Object.entries(sessionStorage)) {
    if (id === previousId && NAMES.some((name) => key.startsWith(`${name} `))) {
      sessionStorage.setItem(key, sessionId)
    }
  }
}
