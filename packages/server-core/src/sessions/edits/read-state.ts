import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import type { UnreadSummary } from '@lumet/shared/protocol/session-requests'
import { findLastAnswer } from '../last-answer'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import { endViewing, isViewed } from '../viewed-sessions'
import { pushUnreadSummary } from '../workspace-pushes'

/** The other windows of its workspace show it, too. */
function setUnread(context: SessionContext, managed: ManagedSession, hasUnread: boolean): void {
  if (Boolean(managed.hasUnread) !== hasUnread) {
    pushEvents(context, managed, { type: 'read_state_changed', hasUnread })
  }
  managed.hasUnread = hasUnread
}

/** A session that works keeps its state: the end of its turn decides. */
export async function markSessionRead(context: SessionContext, sessionId: string): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed || managed.isProcessing) return
  const lastMessageId = findLastAnswer(managed.messages)?.id ?? managed.lastReadMessageId
  if (!managed.hasUnread && lastMessageId === managed.lastReadMessageId) return
  managed.lastReadMessageId = lastMessageId
  setUnread(context, managed, false)
  await persistNow(context, managed)
  pushUnreadSummary(context)
}

/** There is something new in it, which nobody sees who doesn't look at the session. */
export function noteNews(context: SessionContext, managed: ManagedSession): void {
  if (managed.hasUnread || isViewed(context, managed.id)) return
  managed.hasUnread = true
  // At once: after a kill nobody would be told of it again.
  void persistNow(context, managed)
  pushUnreadSummary(context)
}

export async function markSessionUnread(context: SessionContext, sessionId: string): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  setUnread(context, managed, true)
  managed.lastReadMessageId = undefined
  await persistNow(context, managed)
  pushUnreadSummary(context)
}

export async function markAllSessionsRead(context: SessionContext, workspaceId: string): Promise<void> {
  const unread = [...context.sessions.values()].filter(
    ({ workspace, hidden, isArchived, isProcessing, hasUnread }) =>
      workspace.id === workspaceId && hasUnread && !hidden && !isArchived && !isProcessing,
  )
  if (unread.length === 0) return
  for (const managed of unread) setUnread(context, managed, false)
  await Promise.all(unread.map((managed) => persistNow(context, managed)))
  pushUnreadSummary(context)
}

export function getUnreadSummary({ sessions }: Pick<SessionContext, 'sessions'>): UnreadSummary {
  const byWorkspace = Object.fromEntries(getWorkspaces().map(({ id }) => [id, 0]))
  for (const { workspace, hidden, isArchived, hasUnread } of sessions.values()) {
    const count = byWorkspace[workspace.id]
    // The sessions of a workspace that was removed are shown nowhere.
    if (count !== undefined && hasUnread && !hidden && !isArchived) byWorkspace[workspace.id] = count + 1
  }
  const counts = Object.entries(byWorkspace)
  return {
    totalUnreadSessions: counts.reduce((total, [, count]) => total + count, 0),
    byWorkspace,
    hasUnreadByWorkspace: Object.fromEntries(counts.map(([id, count]) => [id, count > 0])),
  }
}

/** The session that a client's window shows now, if any. */
export function setActiveViewingSession(
  context: SessionContext,
  sessionId: string | null,
  workspaceId: string,
  clientId = '',
): void {
  endViewing(context, clientId)
  if (!sessionId) return
  // One person looks at one window. The others tell again when they come to the front.
  const writer = context.getWriter(clientId)
  for (const [otherId, view] of context.viewedSessions)
    if (view.workspaceId === workspaceId && context.getWriter(otherId) === writer)
      endViewing(context, otherId)
  context.viewedSessions.set(clientId, { workspaceId, sessionId })
  if (context.sessions.get(sessionId)?.hasUnread) void markSessionRead(context, sessionId)
}

/** For a workspace that no window shows any more. */
export function clearActiveViewingSession(
  { viewedSessions }: Pick<SessionContext, 'viewedSessions'>,
  workspaceId: string,
): void {
  for (const [clientId, view] of viewedSessions) {
    if (view.workspaceId === workspaceId) viewedSessions.delete(clientId)
  }
}
