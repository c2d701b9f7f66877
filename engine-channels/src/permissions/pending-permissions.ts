import type { PermissionRequestEvent } from '../bridge/channel-bridge'
import type { ChannelEnvelope, SessionTarget } from '../envelope'

/** A question of the agent's that a chat has been asked. */
export interface PendingPermission extends PermissionRequestEvent {
  /** The chat, and whose turn asks. */
  target: SessionTarget
}

/** Nobody reads a command and answers within that time. */
const READING_MS = 2000

/** The same for a question and for whoever answers beside it. */
function permissionChatKey({
  chatId,
  threadId,
}: Pick<SessionTarget | ChannelEnvelope, 'chatId' | 'threadId'>) {
  return JSON.stringify([chatId, threadId ?? ''])
}

/** The open questions of one channel, in the order in which they came. */
export class PendingPermissions {
  private readonly pending = new Map<string, PendingPermission>()
  private readonly askedAt = new WeakMap<PendingPermission, number>()
  /** By session: the turn whose question was answered last. */
  private readonly answered = new Map<string, unknown>()

  get(requestId: string): PendingPermission | undefined {
    return this.pending.get(requestId)
  }

  add(permission: PendingPermission): void {
    this.remove(permission.requestId)
    this.pending.set(permission.requestId, permission)
    this.askedAt.set(permission, performance.now())
  }

  remove(requestId: string): void {
    this.pending.delete(requestId)
  }

  noteAnswer({ sessionId }: PendingPermission, turn: unknown): void {
    this.answered.set(sessionId, turn)
  }

  /** Whether it has only just followed an answered one of its turn: a yes that was sent twice would allow what nobody has read. */
  isUnread(permission: PendingPermission, turn: unknown): boolean {
    const { sessionId } = permission
    const isNext = this.answered.has(sessionId) && this.answered.get(sessionId) === turn
    return isNext && performance.now() - (this.askedAt.get(permission) ?? 0) < READING_MS
  }

  isOpenIn(sessionId: string): boolean {
    return [...this.pending.values()].some((one) => one.sessionId === sessionId)
  }

  removeSession(sessionId: string): void {
    this.answered.delete(sessionId)
    for (const one of [...this.pending.values()]) if (one.sessionId === sessionId) this.remove(one.requestId)
  }

  clear(): void {
    this.pending.clear()
  }

  /** Those that a message can answer. */
  inChat(message: Pick<ChannelEnvelope, 'chatId' | 'threadId' | 'isReplyToBot'>): PendingPermission[] {
    const key = permissionChatKey(message)
    const all = [...this.pending.values()]
    const beside = all.filter(({ target }) => permissionChatKey(target) === key)
    // On some platforms, to reply to the question itself begins a thread.
    return beside.length > 0 || !message.isReplyToBot
      ? beside
      : all.filter(({ target }) => target.chatId === message.chatId)
  }
}
