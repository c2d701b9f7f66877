const WRITER_KEY = 'lumet-draft-writer'

/** The writer who sits at the server's own machine. */
export const SERVER_OWNER = 'owner'

/**
 * Tells the drafts of this user from those of others on the same server. It lasts over restarts and new sign-ins.
 * Nothing for pages without a storage.
 */
export function getDraftWriter(): string | undefined {
  try {
    const stored = JSON.parse(localStorage.getItem(WRITER_KEY) ?? 'null') as unknown
    if (typeof stored === 'string' && stored) return stored
    const writer = crypto.randomUUID()
    localStorage.setItem(WRITER_KEY, JSON.stringify(writer))
    return writer
  } catch {
    return undefined
  }
}
