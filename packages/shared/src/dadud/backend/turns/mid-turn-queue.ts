import { trimMessage } from '@lumet/core/trim-message'
import type { JsonRpcParams } from '../../../utils/json-rpc-peer'
import type { PromptAttachment } from '../../core/agent-types'
import type { ContentBlock, HiddenContext } from './prompt-content'

interface MidTurnMessage {
  message: string
  attachments: PromptAttachment[]
  /** What the model is told beside it, where that is otherwise than for the turn. */
  context?: HiddenContext
  /** Hints of the app's own have none, and nobody asks what became of them. */
  messageId?: string
}

export interface MidTurnQueueOwner {
  buildBlocks(
    message: string,
    attachments: PromptAttachment[],
    context: HiddenContext | undefined,
  ): ContentBlock[]
  /** Told once the engine has recorded them; not certainly, when its turn was cut short. */
  onDrained?: (messageIds: string[], isCertain: boolean) => void
  debug(text: string): void
}

/**
 * Messages that the user sends while a turn runs; the engine takes them after its next tool result. They count as taken
 * once it has recorded them: it may die before.
 */
export class MidTurnQueue {
  private waiting: MidTurnMessage[] = []
  /** Ids of those that the engine was given and has not recorded yet. */
  private given: string[] = []

  constructor(private readonly owner: MidTurnQueueOwner) {}

  /** False for an empty message. */
  add(entry: MidTurnMessage): boolean {
    const message = trimMessage(entry.message)
    if (message === '' && entry.attachments.length === 0) return false
    this.waiting.push({ ...entry, message })
    this.owner.debug(`Queued mid-turn user message for Orvan ACP injection (${this.waiting.length} pending)`)
    return true
  }

  clear(): void {
    this.waiting = []
    this.given = []
  }

  /** The engine has this message in its transcript; without an id, all that it was given. */
  confirm(messageId?: string, isCertain = true): void {
    const recorded = this.given.filter((id) => messageId === undefined || id === messageId)
    this.given = this.given.filter((id) => !recorded.includes(id))
    if (recorded.length > 0) this.owner.onDrained?.(recorded, isCertain)
  }

  /** The engine's answer. */
  drain(): JsonRpcParams {
    const taken = this.waiting
    this.waiting = []
    if (taken.length > 0) this.owner.debug(`Drained ${taken.length} mid-turn user message(s) to Orvan ACP`)
    const isPlain = taken.every(({ attachments, context }) => attachments.length === 0 && !context)
    this.given.push(...taken.flatMap(({ messageId }) => messageId ?? []))
    if (isPlain) {
      return {
        messages: taken.map((entry) => entry.message),
        messageIds: taken.map((entry) => entry.messageId ?? null),
      }
    }
    const items = taken.map(({ message, attachments, context, messageId }) => ({
      messageId,
      content: this.owner.buildBlocks(message, attachments, context),
      displayText: message || '[User message with attachments]',
    }))
    return { items }
  }
}
