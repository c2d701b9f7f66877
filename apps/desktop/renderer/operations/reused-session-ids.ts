import type { Session } from '@lumet/shared/sessions/session-projection'
import type { Root } from './root'

/** A new session may have the id of one that was deleted today, or the former id of another one. */
export function takeFormerId({ drafts, goneSessionIds }: Root, sessionId: string): void {
  goneSessionIds.delete(sessionId)
  drafts.takeId(sessionId)
}

/**
 * Reads the list of the window's workspace, or of another one on its server. The page may not have heard of a new
 * session: what was gone before the server was asked, and is listed, is one.
 */
export async function readSessions(
  root: Root,
  workspaceId?: string,
  options?: { refreshExternal: boolean },
): Promise<Session[]> {
  const gone = new Set(root.goneSessionIds)
  const sessions = await (workspaceId
    ? root.api.getSessionsForWorkspace(workspaceId, options)
    : root.api.getSessions())
  for (const { id } of sessions) if (gone.has(id)) takeFormerId(root, id)
  return sessions
}
