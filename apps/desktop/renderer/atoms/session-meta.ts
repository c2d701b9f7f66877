import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'

/** A session as lists read it: no list needs the messages. */
export type SessionMeta = Omit<
  Session,
  | 'messages'
  | 'sessionFolderPath'
  | 'supportsBranching'
  | 'workspaceName'
  | 'thinkingLevel'
  | 'currentStatus'
  | 'isProcessing'
> & {
  isProcessing?: boolean
}

/** Made of thousands at once, in which deleting fields would take several times as long. */
export function extractSessionMeta(session: Session): SessionMeta {
  const {
    messages = [],
    sessionFolderPath: _sessionFolderPath,
    supportsBranching: _supportsBranching,
    workspaceName: _workspaceName,
    thinkingLevel: _thinkingLevel,
    currentStatus: _currentStatus,
    ...meta
  } = session
  return Object.assign(meta, {
    lastFinalMessageId: session.lastFinalMessageId ?? findLastFinalMessageId(messages),
    // No count is no zero: a zero says that the session is known to be empty.
    messageCount: session.messageCount ?? (messages.length || undefined),
    isAsyncOperationOngoing: session.isAsyncOperationOngoing ?? session.isRegeneratingTitle,
  })
}

export function sessionFromMeta(meta: SessionMeta, workspaceName = ''): Session {
  return {
    ...meta,
    workspaceName,
    lastMessageAt: getSessionOrderTime(meta),
    messages: [],
    isProcessing: meta.isProcessing ?? false,
  }
}

/** The last answer or plan, not what was said on the way to it. */
export function findLastFinalMessage(messages: Message[]): Message | undefined {
  return messages.findLast(
    ({ role, isIntermediate }) => (role === 'assistant' || role === 'plan') && !isIntermediate,
  )
}

export function findLastFinalMessageId(messages: Message[]): string | undefined {
  return findLastFinalMessage(messages)?.id
}

type Timed = Pick<SessionMeta, 'id' | 'lastMessageAt' | 'lastUsedAt' | 'createdAt'>
type Flagged = Pick<SessionMeta, 'isFlagged'>

export function getSessionOrderTime({ lastMessageAt, lastUsedAt, createdAt }: Omit<Timed, 'id'>): number {
  return lastMessageAt ?? lastUsedAt ?? createdAt ?? 0
}

/** Most recent first. Never equal, so that the order does not depend on the order of arrival. */
export function compareSessionsByActivityDesc(a: Timed, b: Timed): number {
  return (
    getSessionOrderTime(b) - getSessionOrderTime(a) ||
    (b.createdAt ?? 0) - (a.createdAt ?? 0) ||
    a.id.localeCompare(b.id)
  )
}

export function compareSessionsByFlaggedThenActivityDesc(a: Timed & Flagged, b: Timed & Flagged): number {
  return Number(b.isFlagged === true) - Number(a.isFlagged === true) || compareSessionsByActivityDesc(a, b)
}

/** Keeps the given order within the flagged ones and within the others. */
export function prioritizeFlaggedSessions<Record extends Flagged>(records: Record[]): Record[] {
  return [...records.filter((record) => record.isFlagged), ...records.filter((record) => !record.isFlagged)]
}
