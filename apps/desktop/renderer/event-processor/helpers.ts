/*
 * Steps on a session record and its message list that return new values and leave the given ones
 * as they are. The searches give an index or -1, and updateMessageAt takes either, so a result can
 * be passed on without a check between.
 */
import { changeMessages } from '@lumet/shared/sessions/change-messages'
import type { Message, MessageRole } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'

/**
 * A message in another role leaves the session's lastMessageRole as it was.
 */
const BADGE_ROLES: MessageRole[] = ['user', 'assistant', 'plan', 'tool', 'error']

/** A message that arrives twice is added once. */
export function appendMessage(session: Session, message: Message): Session {
  if (session.messages.some(({ id }) => id === message.id)) return session
  return {
    ...session,
    messages: [...session.messages, message],
    lastMessageRole: BADGE_ROLES.includes(message.role) ? message.role : session.lastMessageRole,
  }
}

export function updateMessageAt(session: Session, index: number, updates: Partial<Message>): Session {
  // For -1 this reads undefined and the session comes back unchanged. Without the check, `with(-1,
  // …)` would count from the end and overwrite the last message.
  const message = session.messages[index]
  return message
    ? { ...session, messages: session.messages.with(index, { ...message, ...updates }) }
    : session
}

export function findStreamingMessage(messages: Message[], turnId?: string): number {
  const isStreaming = ({ role, isStreaming }: Message) => role === 'assistant' && isStreaming === true
  // The turn's own streaming text wins. When the turn has none, or no turn is given, the latest
  // streaming text of whichever turn is taken.
  const inTurn = turnId ? messages.findLastIndex((each) => isStreaming(each) && each.turnId === turnId) : -1
  return inTurn >= 0 ? inTurn : messages.findLastIndex(isStreaming)
}

export function findToolMessage(messages: Message[], toolUseId: string | undefined): number {
  // Without an id the comparison would be undefined with undefined, and would hit the last message
  // that belongs to no tool call.
  return toolUseId ? messages.findLastIndex((message) => message.toolUseId === toolUseId) : -1
}

/** No more text comes: what has arrived stays. */
export function endStreaming(messages: Message[]): Message[] {
  return changeMessages(
    messages,
    ({ role, isPending, isStreaming }) =>
      role === 'assistant' && (isPending === true || isStreaming === true),
    () => ({ isPending: false, isStreaming: false }),
  )
}

export function createEmptySession(id: string, workspaceId: string): Session {
  return {
    id,
    workspaceId,
    workspaceName: '',
    workspaceRootPath: '',
    lastMessageAt: Date.now(),
    messages: [],
    isProcessing: true,
  }
}
