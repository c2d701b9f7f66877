import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { SessionEvent, SessionEventBody } from '@lumet/shared/protocol/session-events'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import type { ManagedSession } from './managed-session'
import type { SessionContext } from './session-context'

const DELTA_BATCH_INTERVAL_MS = 50

export type PendingDelta = Omit<Extract<SessionEventBody, { type: 'text_delta' }>, 'type'>

/** After these, a list of the workspace's sessions says something else. */
const LISTED_CHANGES: readonly SessionEvent['type'][] = [
  'session_created',
  'session_deleted',
  'session_id_changed',
  'name_changed',
  'title_generated',
  'session_flagged',
  'session_unflagged',
  'session_archived',
  'session_unarchived',
  'user_message',
  'permission_request',
  'complete',
]

/** To every client of the workspace, and to the one that started the running turn wherever it is. Each hears it once. */
export function sendEvent(context: SessionContext, event: SessionEvent, workspaceId: string): void {
  const { eventSink, originClients, log } = context
  if (!eventSink) return log.warn('Cannot send event - no event sink')
  if (!workspaceId) return log.warn(`Cannot send ${event.type} event - no workspaceId`)
  if (LISTED_CHANGES.includes(event.type)) {
    eventSink(SESSIONS.onSessionsChangedElsewhere, { to: 'all' }, workspaceId)
  }
  const pushed = { ...event, workspaceId }
  const clientId = originClients.get(event.sessionId)
  const target = { to: 'workspace', workspaceId } as const
  if (!clientId) return eventSink(SESSIONS.onSessionEvent, target, pushed)
  eventSink(SESSIONS.onSessionEvent, { ...target, exclude: clientId }, pushed)
  eventSink(SESSIONS.onSessionEvent, { to: 'client', clientId }, pushed)
}

export function pushEvents(context: SessionContext, managed: ManagedSession, ...events: SessionEventBody[]) {
  for (const event of events) context.sendEvent({ ...event, sessionId: managed.id }, managed.workspace.id)
}

/** What concerns one page only, such as texts that go back into its composer. */
export function pushToClient(
  { eventSink }: SessionContext,
  { id, workspace }: ManagedSession,
  clientId: string,
  event: SessionEventBody,
): void {
  const pushed = { ...event, sessionId: id, workspaceId: workspace.id }
  eventSink?.(SESSIONS.onSessionEvent, { to: 'client', clientId }, pushed)
}

/** Takes what happened into the session's messages. Pages build the same ones from the event that they are sent. */
export function applyEvent(context: SessionContext, managed: ManagedSession, event: SessionEventBody): void {
  managed.messages = foldEvent(managed.messages, event)
  pushEvents(context, managed, event)
}

/** A model streams many small pieces; clients get them gathered. */
export function queueDelta(
  context: SessionContext,
  managed: ManagedSession,
  { delta, turnId, intermediateKind }: PendingDelta,
): void {
  const { pendingDeltas, deltaFlushTimers } = context
  const pending = pendingDeltas.get(managed.id)
  pendingDeltas.set(managed.id, {
    delta: (pending?.delta ?? '') + delta,
    turnId: turnId ?? pending?.turnId,
    // Each text is completed before the next begins, so the pieces gathered are of one kind.
    intermediateKind,
  })
  if (deltaFlushTimers.has(managed.id)) return
  deltaFlushTimers.set(
    managed.id,
    setTimeout(() => flushDelta(context, managed), DELTA_BATCH_INTERVAL_MS),
  )
}

export function flushDelta(context: SessionContext, managed: ManagedSession): void {
  const pending = context.pendingDeltas.get(managed.id)
  dropDelta(context, managed.id)
  if (pending?.delta) pushEvents(context, managed, { type: 'text_delta', ...pending })
}

/** For a session that is deleted. */
export function dropDelta(context: SessionContext, sessionId: string): void {
  clearTimeout(context.deltaFlushTimers.get(sessionId))
  context.deltaFlushTimers.delete(sessionId)
  context.pendingDeltas.delete(sessionId)
}
