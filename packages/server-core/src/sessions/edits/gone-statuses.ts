import { getOwnStatus } from '@lumet/shared/sessions/own-status'
import { FALLBACK_STATUS_ID } from '@lumet/shared/statuses/default-statuses'
import { listStatuses } from '@lumet/shared/statuses/status-file'
import { pushEvents } from '../event-push'
import type { SessionContext } from '../session-context'

/**
 * After an edit of a workspace's statuses: what has one that is gone would stand in none of the lists by status. It comes
 * back with its status, for who mends such an edit wants the chats back where they were.
 */
export function followStatuses(context: SessionContext, rootPath: string): void {
  const ids = listStatuses(rootPath).map(({ id }) => id)
  for (const managed of context.sessions.values()) {
    const { workspace, sessionStatus } = managed
    if (workspace.rootPath !== rootPath || !sessionStatus) continue
    const own = getOwnStatus(managed)
    const isThere = ids.includes(own)
    managed.goneStatus = isThere ? undefined : own
    const shown = isThere ? own : FALLBACK_STATUS_ID
    if (shown === sessionStatus) continue
    managed.sessionStatus = shown
    if (isThere) context.persist(managed)
    pushEvents(context, managed, { type: 'session_status_changed', sessionStatus: shown })
  }
}
