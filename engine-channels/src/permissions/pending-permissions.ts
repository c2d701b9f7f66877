import type { PermissionRequestEvent } from '../bridge/channel-bridge'
import type { ChannelEnvelope, SessionTarget } from '../envelope'

/** A question of the agent's that a chat has been asked. */
export interface PendingPermission extends PermissionRequestEvent {
  /** The chat, and whose turn asks. */
  target: SessionTarget
}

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

  get(requestId: string): PendingPermission | undefined {
    return this.pending.get(requestId)
  }

  add(permission: PendingPermission): void {
    this.remove(permission.requestId)
    this.pending.set(permission.requestId, permission)
  }

  remove(requestId: string): void {
    this.pending.delete(requestId)
  }

  removeSession(sessionId: string): void {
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
