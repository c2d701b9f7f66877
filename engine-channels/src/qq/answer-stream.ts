import type { ChannelEnvelope } from '../envelope'
import { errorLine, logId } from '../text/channel-log'
import { continueCode } from '../text/continue-code'
import { findWritten } from '../text/find-break'
import { sanitizeLogText } from '../text/sanitize-text'
import { isFinalError } from './delivery'

const IDLE_FLUSH_MS = 2000
const IDLE_FLUSH_BACKOFF_MS = 4000

interface Answer {
  sessionId: string
  chatId: string
  question?: ChannelEnvelope
  /** What was said and not yet sent. */
  buffer: string
  /** Set while what was sent ended within code. */
  openCode: string
  timer?: NodeJS.Timeout
  /** Failed sends since the last that went well. */
  retryCount: number
  isSending: boolean
  hasSent: boolean
  isFinished: boolean
  isDropped: boolean
}

export interface AnswerStreamOptions {
  send: (chatId: string, text: string, question?: ChannelEnvelope) => Promise<void>
  flushLength: number
  /** 0 for no limit. */
  maxRetries: number
  log: (text: string) => void
}

/** Sends answers in parts while they are written: when the agent pauses, and when a part grows long. */
export class AnswerStream {
  private readonly current = new Map<string, Answer>()
  /** Answers whose end is still on its way. The next answer of their session is no affair of theirs. */
  private readonly finished = new Set<Answer>()

  constructor(private readonly options: AnswerStreamOptions) {}

  has(sessionId: string): boolean {
    return this.current.has(sessionId)
  }

  push(chatId: string, sessionId: string, chunk: string, question?: ChannelEnvelope): void {
    const answer = this.current.get(sessionId)
    if (!answer) {
      const begun: Answer = {
        sessionId,
        chatId,
        question,
        buffer: chunk,
        openCode: '',
        retryCount: 0,
        isSending: false,
        hasSent: false,
        isFinished: false,
        isDropped: false,
      }
      this.current.set(sessionId, begun)
      return this.flushIn(begun, IDLE_FLUSH_MS)
    }
    answer.buffer += chunk
    if (answer.buffer.length >= this.options.flushLength && !answer.isSending)
      this.flushAndTrack(answer, 'idleFlush')
    else this.flushIn(answer, IDLE_FLUSH_MS)
  }

  /** Sends what the agent said before it began to do something. */
  flushBeforeTool(sessionId: string): void {
    const answer = this.current.get(sessionId)
    if (answer) this.flushAndTrack(answer, 'toolCallFlush')
  }

  /** Gives what is left to be sent of an answer whose full text is known now. */
  finish(sessionId: string, fullText: string): string {
    const answer = this.current.get(sessionId)
    if (!answer) return fullText
    if (answer.isSending) {
      this.options.log(
        `onResponseComplete deferred (flush in-flight) session=${sanitizeLogText(sessionId, 32)}`,
      )
      this.end(sessionId)
      return ''
    }
    this.forget(answer)
    return answer.hasSent ? continueCode(answer.buffer, answer.openCode).text : fullText
  }

  /** The session's turn is over. What it said and did not take back still goes out. */
  end(sessionId: string): void {
    const answer = this.current.get(sessionId)
    if (!answer) return
    this.current.delete(sessionId)
    answer.isFinished = true
    if (answer.isSending || answer.buffer !== '') this.finished.add(answer)
  }

  /** What the session said so far was not the answer. */
  drop(sessionId: string): void {
    const answer = this.current.get(sessionId)
    if (answer) this.forget(answer)
  }

  /** Gives the sessions that were answering there. */
  dropChat(chatId: string): string[] {
    const answers = [...this.current.values(), ...this.finished].filter((one) => one.chatId === chatId)
    for (const answer of answers) this.forget(answer)
    return [...new Set(answers.map(({ sessionId }) => sessionId))]
  }

  dropAll(): void {
    for (const answer of [...this.current.values(), ...this.finished]) this.forget(answer)
  }

  private forget(answer: Answer) {
    clearTimeout(answer.timer)
    answer.isDropped = true
    this.finished.delete(answer)
    if (this.current.get(answer.sessionId) === answer) this.current.delete(answer.sessionId)
  }

  private flushIn(answer: Answer, delay: number) {
    clearTimeout(answer.timer)
    answer.timer = setTimeout(() => {
      if (answer.isSending) this.flushIn(answer, IDLE_FLUSH_MS)
      else this.flushAndTrack(answer, 'idleFlush')
    }, delay).unref()
  }

  private flushAndTrack(answer: Answer, label: string) {
    if (answer.isSending || answer.buffer === '') return
    clearTimeout(answer.timer)
    const { buffer, isFinished } = answer
    const isWhole = isFinished || label === 'toolCallFlush'
    const lineEnd = buffer.length >= this.options.flushLength ? buffer.lastIndexOf('\n') + 1 : 0
    const end = isWhole ? buffer.length : lineEnd || findWritten(buffer)
    if (end === 0) return this.flushIn(answer, IDLE_FLUSH_MS)
    const text = buffer.slice(0, end)
    answer.buffer = buffer.slice(end)
    answer.isSending = true
    const block = continueCode(text, answer.openCode)
    const { chatId, question } = answer
    const sending = block.text === '' ? Promise.resolve() : this.options.send(chatId, block.text, question)
    sending
      .then(
        () => {
          answer.openCode = block.openCode
          this.settleSent(answer)
        },
        (error: unknown) => this.settleFailed(answer, text, label, error),
      )
      .finally(() => (answer.isSending = false))
  }

  private settleSent(answer: Answer) {
    if (answer.isDropped) return
    answer.retryCount = 0
    answer.hasSent = true
    if (!answer.isFinished) return
    if (answer.buffer === '') this.forget(answer)
    else this.flushIn(answer, IDLE_FLUSH_MS)
  }

  private settleFailed(answer: Answer, text: string, label: string, error: unknown) {
    const { log, maxRetries } = this.options
    if (isFinalError(error)) {
      log(`${label} delivery failed (${error.code}): ${errorLine(error, 200)}, dropping ${text.length} chars`)
      return this.forget(answer)
    }
    log(`${label} send failed: ${errorLine(error, 200)}`)
    if (answer.isDropped) return
    answer.buffer = text + answer.buffer
    answer.retryCount++
    if (maxRetries > 0 && answer.retryCount >= maxRetries) {
      log(`${label} retries exhausted for ${logId(answer.sessionId)}`)
      return this.forget(answer)
    }
    this.flushIn(answer, answer.retryCount === 1 ? IDLE_FLUSH_MS : IDLE_FLUSH_BACKOFF_MS)
  }
}
