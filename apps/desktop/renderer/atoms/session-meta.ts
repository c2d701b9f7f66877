import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'

const FULL_SESSION_FIELDS = [
  'messages',
  'sessionFolderPath',
  'supportsBranching',
  'workspaceName',
  'thinkingLevel',
  'currentStatus',
] as const

/** A session as lists read it: no list needs the messages. */
export type SessionMeta = Omit<Session, (typeof FULL_SESSION_FIELDS)[number] | 'isProcessing'> & {
  isProcessing?: boolean
}

export function extractSessionMeta(session: Session): SessionMeta {
  const meta: Partial<Session> = { ...session }
  for (const field of FULL_SESSION_FIELDS) delete meta[field]
  const messages = session.messages ?? []
  return {
    ...(meta as SessionMeta),
    lastFinalMessageId: session.lastFinalMessageId ?? findLastFinalMessageId(messages),
    // No count is no zero: a zero says that the session is known to be empty.
    messageCount: session.messageCount ?? (messages.length || undefined),
    isAsyncOperationOngoing: session.isAsyncOperationOngoing ?? session.isRegeneratingTitle,
  }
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
