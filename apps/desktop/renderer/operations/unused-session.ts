import type { DesktopApi } from '../../transport/desktop-api'

/**
 * Removes the session that was made for a first message, unless that has reached it: the list would show it as an empty
 * chat. Says whether the message still has to be sent.
 */
export async function removeIfEmpty(
  api: Pick<DesktopApi, 'deleteSession' | 'getSessionMessages'>,
  firstMessageId: string,
): Promise<boolean> {
  const session = await api.getSessionMessages(firstMessageId)
  if (session && session.messages.length > 0) return false
  if (session) await api.deleteSession(session.id)
  return true
}
