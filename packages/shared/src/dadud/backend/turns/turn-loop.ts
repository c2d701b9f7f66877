import { waitAtMost } from '@lumet/core/time-limit'
import { JsonRpcError } from '../../../utils/json-rpc-peer'
import { isCompactCommand } from '../../compact-command'
import { SESSION_NOT_FOUND } from '../../engine-transcript'
import { CUT_ANSWERS } from '../../errors/model-failures'
import type { DadudBackendEvent } from '../../backend-events'
import type { AbortReason, ChatOptions, PendingSourceRestart, PromptAttachment } from '../../core/agent-types'
import { EventQueue } from '../../core/event-queue'
import type { EngineConnection } from '../process/engine-connection'
import { AcpTimeoutError, formatOrvanAcpErrorMessage } from '../process/engine-errors'
import type { EngineSession } from '../session/engine-session'
import { asRecord, asText, type LooseRecord } from '../lenient-record'
import type { ContentBlock } from './prompt-content'
import { completePendingText, createTurnMapping, mapSessionUpdate, type TurnMapping } from './turn-mapping'

const USAGE_WAIT_MS = 50
/** An engine that answers neither of two requests to stop hangs. */
const CANCEL_TIMEOUTS_MS = [5000, 10_000]
/** How long a stopped answer may go on until the engine has taken note. */
const LAST_WORDS_MS = 150
const LAST_WORDS = new Set<unknown>([
  'dadud_message_chunk',
  'dadud_thought_chunk',
  'tool_call',
  'tool_call_update',
  'plan',
])
/** How long a new turn waits for the end of a stopped one, or of an engine that hangs. */
const STOPPED_PROMPT_WAIT_MS = 25_000

interface Turn {
  readonly queue: EventQueue
  readonly mapping: TurnMapping
  /** From then on the engine's updates belong to this turn, not to a stopped one before it. */
  isPrompting: boolean
  /** Before the engine had its prompt: that is still recorded, since the message stays in the conversation. */
  isStoppedEarly: boolean
  hasUsage: boolean
  onUsage: () => void
}

export type ToolResultEvent = Extract<DadudBackendEvent, { type: 'tool_result' }>

export interface TurnLoopParts {
  connection: EngineConnection
  session: EngineSession
  /** Known once the engine has told its commands. */
  isCommand(message: string, attachments: PromptAttachment[]): boolean
  buildPrompt(message: string, attachments: PromptAttachment[], isToAnswer: boolean): ContentBlock[]
  /** What the engine session that was opened doesn't know of the conversation before that message. */
  buildRecoveryContext(messageId: string | undefined): string | undefined
  getContextWindow(): number | undefined
  /** Told once the engine has recorded the user's message; a turn that failed may have done so before. */
  onMessageRecorded(engineSessionId: string, options: ChatOptions, isCertain: boolean): void
  /** Told at once, before the engine goes on. */
  onToolResult(result: ToolResultEvent): void
  /** Whether the turn has to begin anew, with a source that was switched on meanwhile. */
  takeSourceRestart(result: ToolResultEvent): Promise<PendingSourceRestart | undefined>
  stop(reason: AbortReason): void
  debug(text: string): void
}

function createTurn(number: number): Turn {
  return {
    queue: new EventQueue(),
    mapping: createTurnMapping(`orvan-turn-${number}`),
    isPrompting: false,
    isStoppedEarly: false,
    hasUsage: false,
    onUsage: () => {},
  }
}

/** Runs an agent's turns, one at a time: prompt out, events in, until the engine is done or somebody stops it. */
export class TurnLoop {
  private current: Turn | undefined
  /** Stopped by the user, while its last words and results may be on the way. */
  private fading: Turn | undefined
  /** A window may still hold the turns of the session's former agent, which must not have the same ids. */
  private lastNumber = Date.now()
  /** Of the turn that was begun last. */
  private lastSending: Promise<void> = Promise.resolve()
  /** The engine's answer to the last prompt, also when that turn was stopped. */
  private lastPrompt: Promise<unknown> = Promise.resolve()
  private isPromptOpen = false

  constructor(private readonly parts: TurnLoopParts) {}

  get isRunning(): boolean {
    return this.current !== undefined
  }

  /** Only then do the engine's updates tell something new. */
  get isPrompting(): boolean {
    return this.current?.isPrompting ?? false
  }

  /** The engine still winds up a turn that was stopped here. */
  get isWindingUp(): boolean {
    return this.isPromptOpen && !this.isPrompting
  }

  async *run(
    message: string,
    attachments: PromptAttachment[],
    options: ChatOptions,
  ): AsyncGenerator<DadudBackendEvent> {
    if (this.current) this.parts.stop('internal_error')
    const turn = createTurn(++this.lastNumber)
    this.current = turn
    this.lastSending = this.send(turn, message, attachments, options).catch((error: unknown) => {
      this.finish(turn, { type: 'error', message: formatOrvanAcpErrorMessage(error) }, { type: 'complete' })
    })
    // A reader who leaves early would not see what the engine still does.
    let reasonToStop: AbortReason = 'internal_error'
    try {
      for await (const event of turn.queue.drain()) {
        yield event
        const restart = event.type === 'tool_result' ? await this.parts.takeSourceRestart(event) : undefined
        if (restart) {
          reasonToStop = 'source_activated'
          yield {
            type: 'source_activated',
            sourceSlug: restart.sourceSlug,
            originalMessage: restart.userMessage,
          }
          return
        }
      }
    } finally {
      if (this.current === turn) this.parts.stop(reasonToStop)
    }
  }

  /** Lets the engine know of a message that the user stopped before its turn began here. */
  record(message: string, attachments: PromptAttachment[], options: ChatOptions): void {
    const turn = { ...createTurn(++this.lastNumber), isStoppedEarly: true }
    this.lastPrompt = this.send(turn, message, attachments, options).catch((error: Error) =>
      this.parts.debug(`A stopped message could not be recorded: ${error.message}`),
    )
  }

  /** Every wait may see the turn stopped; then the message is recorded at most. */
  private async send(
    turn: Turn,
    message: string,
    attachments: PromptAttachment[],
    options: ChatOptions,
  ): Promise<void> {
    const { connection } = this.parts
    const isGivenUp = () => this.current !== turn && !turn.isStoppedEarly
    await this.waitForStoppedPrompt()
    if (isGivenUp()) return
    await connection.ensureProcess()
    if (isGivenUp()) return
    const sessionId = await this.openSession()
    if (isGivenUp()) return

    const { messageId } = options
    const isStopped = turn.isStoppedEarly
    turn.mapping.isSlashCommand = this.parts.isCommand(message, attachments)
    const recovery = turn.mapping.isSlashCommand ? undefined : this.parts.buildRecoveryContext(messageId)
    const prompt = this.parts.buildPrompt((recovery ?? '') + message, attachments, !isStopped)
    turn.isPrompting = this.isPromptOpen = true
    const _meta = { messageId, isStopped }
    const answer = connection.callAcp('session/prompt', { sessionId, prompt, _meta }, { timeoutMs: 0 })
    let hasAnswered = false
    let hasSucceeded = false
    const settled = answer
      .then(
        () => (hasAnswered = hasSucceeded = true),
        (error: unknown) => (hasAnswered = error instanceof JsonRpcError),
      )
      .then(() => (this.isPromptOpen = false))
    // Behind one that was stopped early, another may wait already.
    if (!isStopped) this.lastPrompt = settled
    await settled
    if (isStopped && hasSucceeded) this.parts.onMessageRecorded(sessionId, options, true)
    if (this.current !== turn) return
    // An engine that died may have recorded nothing.
    if (hasAnswered) this.parts.onMessageRecorded(sessionId, options, hasSucceeded)
    const stopReason = asText(asRecord(await answer).stopReason)
    await this.waitForCurrentTurnUsage(turn)

    this.parts.debug(`Orvan prompt complete${stopReason ? ` (${stopReason})` : ''}`)
    const isCompacted = isCompactCommand(message) && stopReason !== 'cancelled'
    // A plan that was accepted together with compaction waits for this word, also when there was nothing to sum up.
    const notice = { type: 'info', message: 'Compacted', isForPlanOnly: !turn.mapping.hasCompacted } as const
    if (isCompacted) this.finish(turn, notice, { type: 'complete' })
    else {
      const cut = CUT_ANSWERS[stopReason ?? '']
      const notices: DadudBackendEvent[] = cut ? [{ type: 'error', message: cut }] : []
      const wasCancelled = stopReason === 'cancelled'
      this.finish(turn, ...notices, { type: 'complete', ...(wasCancelled && { wasCancelled }) })
    }
  }

  private async openSession(): Promise<string> {
    const { session } = this.parts
    try {
      return await session.ensureOrvanSession()
    } catch (error) {
      // Only the engine's own word says that the session is lost: a transcript that is locked will open again.
      const isLost = error instanceof JsonRpcError && error.code === SESSION_NOT_FOUND
      if (!isLost || session.id === undefined) throw error
      this.parts.debug(`Orvan resume failed, starting a fresh session: ${error.message}`)
      return session.startAfresh()
    }
  }

  async waitForStoppedPrompt(): Promise<void> {
    await waitAtMost(this.lastPrompt, STOPPED_PROMPT_WAIT_MS)
    if (this.isPromptOpen) {
      throw new Error('The agent engine is still busy with the turn that was stopped. Try again in a moment.')
    }
  }

  /** The usage may come right behind the engine's answer. */
  private async waitForCurrentTurnUsage(turn: Turn): Promise<void> {
    if (turn.hasUsage) return
    await new Promise<void>((resolve) => {
      turn.onUsage = resolve
      setTimeout(resolve, USAGE_WAIT_MS)
    })
  }

  receive(update: LooseRecord): void {
    const turn = this.current
    if (!turn?.isPrompting) return
    const events = this.take(turn, update)
    if (events.some((event) => event.type === 'usage_update')) {
      turn.hasUsage = true
      turn.onUsage()
    }
  }

  /** What the engine said and did before it heard of a stop: a command that is done was not interrupted. */
  receiveLastWords(update: LooseRecord): void {
    if (this.fading && LAST_WORDS.has(update.sessionUpdate)) this.take(this.fading, update)
  }

  private take({ mapping, queue }: Turn, update: LooseRecord): DadudBackendEvent[] {
    const events = mapSessionUpdate(mapping, update, this.parts.getContextWindow())
    queue.enqueue(...events)
    for (const event of events) if (event.type === 'tool_result') this.parts.onToolResult(event)
    return events
  }

  /** An event that comes from beside the prompt. */
  show(event: DadudBackendEvent): void {
    this.current?.queue.enqueue(event)
  }

  /** The sequence ends without a word of its own; the text so far is kept. */
  stop(isByUser: boolean): void {
    const turn = this.current
    if (!turn) return
    if (isByUser && !turn.isPrompting) {
      turn.isStoppedEarly = true
      this.lastPrompt = this.lastSending
    }
    if (isByUser && turn.isPrompting && this.isPromptOpen) void this.fade(turn)
    else this.finish(turn)
  }

  /** The engine records also what it says and does until it hears of the stop, and the model goes on from there. */
  private async fade(turn: Turn): Promise<void> {
    this.current = undefined
    this.fading = turn
    await waitAtMost(this.lastPrompt, LAST_WORDS_MS)
    this.fading = undefined
    this.end(turn)
  }

  /** Completes when the engine has taken note, or has been killed because it hangs. */
  async cancelPrompt(isHandover: boolean): Promise<void> {
    const { connection, session } = this.parts
    const sessionId = session.live
    if (!this.isPromptOpen || sessionId === undefined) return
    for (const timeoutMs of CANCEL_TIMEOUTS_MS) {
      try {
        await connection.callAcp('session/cancel', { sessionId, isHandover }, { timeoutMs })
        return
      } catch (error) {
        this.parts.debug(`Orvan cancel failed: ${(error as Error).message}`)
        if (!(error instanceof AcpTimeoutError)) return
      }
    }
    this.parts.debug('Orvan does not answer: killing it')
    connection.kill()
  }

  private finish(turn: Turn, ...lastEvents: DadudBackendEvent[]): void {
    if (this.current !== turn) return
    this.current = undefined
    this.end(turn, ...lastEvents)
  }

  private end(turn: Turn, ...lastEvents: DadudBackendEvent[]): void {
    turn.queue.enqueue(...completePendingText(turn.mapping), ...lastEvents)
    turn.queue.complete()
  }
}
