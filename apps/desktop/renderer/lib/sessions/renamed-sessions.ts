/** The first id of each session that has taken another one since the page was loaded. */
const firstIds = new Map<string, string>()

export function noteRenamedSession(previousId: string, id: string): void {
  firstIds.set(id, getConversationKey(previousId))
}

/** Under which a session goes on that is named by a former id, as notifications do. */
export function getLatestId(sessionId: string): string {
  const key = getConversationKey(sessionId)
  return [...firstIds].findLast(([, first]) => first === key)?.[0] ?? sessionId
}

/** Stays the same when a session takes a new id: its chat then goes on as it stands, with the focus and all. */
export function getConversationKey(sessionId: string): string {
  return firstIds.get(sessionId) ?? sessionId
}
