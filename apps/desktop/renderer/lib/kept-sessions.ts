/** What pages remember in the window's storage of the sessions that work for them. */
const NAMES = ['ontologyWorkflowSid', 'ontologyYamlSid'] as const

type KeptName = (typeof NAMES)[number]

export interface KeptSession {
  sessionId: string
  /** What the session was made for; it serves nothing else. */
  purpose: string
}

export function readKeptSession(name: KeptName): KeptSession | undefined {
  try {
    const kept = JSON.parse(sessionStorage.getItem(name) ?? 'null') as KeptSession | null
    return typeof kept?.sessionId === 'string' ? kept : undefined
  } catch {
    return undefined
  }
}

export function keepSession(name: KeptName, kept: KeptSession): void {
  sessionStorage.setItem(name, JSON.stringify(kept))
}

export function forgetKeptSession(name: KeptName): void {
  sessionStorage.removeItem(name)
}

/** Called for every session that takes a new id, also while no page shows what it does. */
export function renameKeptSessions(previousId: string, sessionId: string): void {
  for (const name of NAMES) {
    const kept = readKeptSession(name)
    if (kept?.sessionId === previousId) keepSession(name, { ...kept, sessionId })
  }
}
