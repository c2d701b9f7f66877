import type { TaskLifecycleEvent } from '../base/task-lifecycle'
import { errorLine } from '../text/channel-log'
import { wholeCharacters } from '@lumet/core/cut-text'
import { waitAtMost } from '@lumet/core/time-limit'
import type { CardMessages } from './card-messages'
import { endsInCode, FENCE, stripTables, tablesAsCode } from './card-text'
import {
  FEISHU_STOP_FAILED_STATUS_LABEL,
  FEISHU_STOPPED_STATUS_LABEL,
  FEISHU_TERMINAL_STATUS_LABELS,
  statusBlock,
} from './status-labels'

const CARD_UPDATE_INTERVAL_MS = 1500
const LONGEST_CREATION_MS = 10_000
const KEPT_TEXT = 25_000
const LONGEST_CARD_TEXT = 20_000
const TRUNCATION = '\n\n_(内容过长，已截断早期内容)_'

type TerminalStatus = keyof typeof FEISHU_TERMINAL_STATUS_LABELS

/** What is known of a message while the agent works on it. */
export interface ReplyContext {
  messageId: string
  chatId: string
  senderId: string
  /** The title of the cards that answer it. */
  question: string
  /** Begins the answer by naming who asked. */
  mention: string
}

/** The card that answers one message: it grows while the agent writes, and is finished once. */
export class ReplyCard {
  /** Empty while there is none. */
  cardId = ''
  private text = ''
  private terminalStatus: TerminalStatus | undefined
  private isStopping = false
  /** Nothing that streams may change it any more. */
  private isFinished = false
  private isAbandoned = false
  private lastUpdateAt = 0
  private pendingUpdate: NodeJS.Timeout | undefined
  private readonly creation: Promise<void>
  /** The end of what is being done to the card: a late update must not follow a newer one. */
  private queue: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly cards: CardMessages,
    readonly context: ReplyContext,
    private readonly log: (text: string) => void,
  ) {
    this.creation = this.create(`${context.mention}，思考中...`)
  }

  private async create(text: string) {
    const { chatId, question } = this.context
    const cardId = await this.cards.createStreamingCard(chatId, text, question)
    if (this.isAbandoned && cardId) return this.cards.api.deleteMessage(cardId)
    this.cardId = cardId
    this.lastUpdateAt = Date.now()
    if (this.text) this.scheduleUpdate()
  }

  addText(chunk: string): void {
    const text = this.text + chunk
    this.text = text.slice(wholeCharacters(text, Math.max(0, text.length - KEPT_TEXT)))
    this.scheduleUpdate()
  }

  /** What was said so far was no part of the answer. It stays on the card until there is more. */
  startAnew(): void {
    this.text = ''
    clearTimeout(this.pendingUpdate)
    this.pendingUpdate = undefined
  }

  /** Only the first counts. */
  setTerminalStatus(type: TaskLifecycleEvent['type']): void {
    if (type !== 'completed' && type !== 'cancelled' && type !== 'failed') return
    this.terminalStatus ??= type
    if (this.terminalStatus !== type)
      this.log(
        `conflicting terminal event ${type} after ${this.terminalStatus} for inbound=${this.context.messageId}`,
      )
  }

  private scheduleUpdate() {
    if (this.pendingUpdate || this.isFinished || !this.cardId) return
    const pause = Math.max(0, this.lastUpdateAt + CARD_UPDATE_INTERVAL_MS - Date.now())
    this.pendingUpdate = setTimeout(() => {
      this.enqueue(async () => {
        this.pendingUpdate = undefined
        this.lastUpdateAt = Date.now()
        const text = this.display(this.text)
        if (!(await this.update(text))) await this.update(stripTables(text, '(表格)'))
      })
    }, pause)
  }

  private enqueue(work: () => Promise<unknown>) {
    this.queue = this.queue
      .then(work)
      .catch((error: unknown) => this.log(`card update error: ${errorLine(error)}`))
  }

  private async update(text: string, statusLabel?: string): Promise<boolean> {
    if (this.isFinished) return true
    return this.cards.updateCard(this.cardId, text, { title: this.context.question, statusLabel })
  }

  private withMention(text: string): string {
    const { mention } = this.context
    return (mention && `${mention}\n\n`) + text
  }

  /** While it grows. Of a text that is too long for a card, the end is shown. */
  private display(text: string): string {
    const start = this.withMention('')
    const room = LONGEST_CARD_TEXT - start.length - statusBlock('').length - 20
    if (text.length <= room) return (start + text).trimEnd()
    const cut = text.length - room + TRUNCATION.length + FENCE.length + 1
    const end = text.slice(wholeCharacters(text, cut))
    return `${start}${endsInCode(end) ? `${FENCE}\n` : ''}${end}${TRUNCATION}`
  }

  /** Shows the whole answer. */
  complete(answer: string): Promise<void> {
    return this.finish(answer, FEISHU_TERMINAL_STATUS_LABELS.completed)
  }

  /** For a turn that has ended, in whatever way, without an answer. */
  async end(): Promise<void> {
    const status = this.terminalStatus ?? 'failed'
    await this.finish(
      this.text,
      this.isStopping ? FEISHU_STOPPED_STATUS_LABEL : FEISHU_TERMINAL_STATUS_LABELS[status],
    )
  }

  /** False when the turn has ended. `cancel` gives true when the turn ends without its answer. */
  stop(cancel: () => Promise<boolean>): boolean {
    if (this.isFinished) return false
    if (this.isStopping) return true
    this.isStopping = this.terminalStatus === undefined
    void this.cancelTurn(cancel)
    return true
  }

  private async cancelTurn(cancel: () => Promise<boolean>) {
    try {
      if (await cancel()) return await this.end()
    } catch (error) {
      this.log(`card stop error: ${errorLine(error)}`)
    }
    this.isStopping = false
    this.enqueue(() => this.update(this.display(this.text), FEISHU_STOP_FAILED_STATUS_LABEL))
  }

  /** Leaves the card as it is. */
  abandon(): void {
    this.isFinished = true
    clearTimeout(this.pendingUpdate)
  }

  private async finish(text: string, label: string) {
    if (this.isFinished) return
    this.abandon()
    const { chatId, question } = this.context
    const isCreated = await waitAtMost(
      this.creation.then(() => true),
      LONGEST_CREATION_MS,
    )
    if (!isCreated) {
      this.isAbandoned = true
      return this.cards.send(chatId, text || `*${label}*`, { title: question })
    }
    await this.queue
    const shown = this.withMention(text).trimEnd()
    if (!this.cardId) this.cardId = await this.cards.createStreamingCard(chatId, shown, question)
    if (this.cardId && (await this.showFinished(shown, label))) return
    // Nothing of the answer may be missing: it comes in several cards instead.
    if (this.cardId) await this.cards.api.deleteMessage(this.cardId)
    await this.cards.send(chatId, this.withMention(text || `*${label}*`), { title: question })
  }

  /** False when a card can't hold it. */
  private async showFinished(text: string, statusLabel: string): Promise<boolean> {
    const options = { title: this.context.question, finished: true, statusLabel }
    const plain = tablesAsCode(text)
    return (
      (await this.cards.updateCard(this.cardId, text, options)) ||
      (plain !== text && (await this.cards.updateCard(this.cardId, plain, options)))
    )
  }
}
