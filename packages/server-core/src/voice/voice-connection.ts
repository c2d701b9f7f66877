/*
 * Serves dictations that clients send over WebSockets. An admitted socket gets a VoiceConnection,
 * which puts audio and control frames on one promise chain so that they are handled in order of
 * arrival. The first frame that needs it resolves the config and, for a streaming model, opens a
 * speech stream; otherwise audio is collected for one batch request. A stop leads to the final
 * text, a failure to an error message. These endings, an abort and a lost socket meet in #cleanUp,
 * and the connection's place is freed once no queued work remains.
 */
import { errorText, errorTextWithCause } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { safeJsonParse } from '@lumet/shared/utils/json-files'
import type { VoiceControlMessage, VoiceServerMessage } from '@lumet/shared/voice/voice-protocol'
import { isStreamingVoiceModel, resolveVoiceTransport } from '@lumet/shared/voice/voice-transport'
import type { WebSocket } from 'ws'
import type { Logger } from '@lumet/core/scoped-logger'
import { sanitizeResponseDetails } from './service-error-text'
import { defaultOpenStreamFor } from './streams/open-stream'
import type { VoiceStreamSession } from './streams/speech-stream'
import { defaultTranscribeBatch, MAX_AUDIO_BYTES } from './transcribe-batch'
import type { VoiceConfig } from './voice-config'

export interface VoiceConnectionDeps {
  /** Asked anew for every connection. */
  resolveConfig: () => Promise<VoiceConfig>
  logger: Logger
  openStream?: typeof defaultOpenStreamFor
  transcribeBatch?: typeof defaultTranscribeBatch
}

const MAX_CONCURRENT_VOICE_SESSIONS = 4
const MAX_CONNECTION_MS = 10 * 60_000
const MAX_QUEUED_AUDIO_BYTES = MAX_AUDIO_BYTES
/**
 * Bounds waiting text frames only; audio is bounded by its bytes.
 */
const MAX_PENDING_OPERATIONS = 32

/** Gives what serves one dictation; only so many run at once. */
export function createVoiceConnectionHandler(deps: VoiceConnectionDeps): (socket: WebSocket) => void {
  let arrived = 0
  let admitted = 0
  return (socket) => {
    // Numbers the sockets in base 36 for the log, rejected ones included: the 36th is "10".
    const name = `[voice-ws ${(++arrived).toString(36)}]`
    if (admitted < MAX_CONCURRENT_VOICE_SESSIONS) {
      admitted++
      new VoiceConnection(name, socket, deps, () => admitted--)
      return
    }
    deps.logger.warn(`${name} rejected: activeSessions=${admitted} limit=${MAX_CONCURRENT_VOICE_SESSIONS}`)
    // An 'error' event without a listener would be thrown, and no VoiceConnection listens on this
    // socket.
    socket.on('error', () => {})
    const message = 'Too many voice sessions in progress; try again shortly.'
    send(socket, { type: 'error', message })
    socket.close(1013, 'busy')
  }
}

/** One dictation: takes its frames one after another, and ends with a transcript or one error. */
class VoiceConnection {
  readonly #name: string
  readonly #socket: WebSocket
  readonly #deps: VoiceConnectionDeps
  readonly #release: () => void
  readonly #abort = new AbortController()
  readonly #timeLimit: NodeJS.Timeout
  /**
   * Moves forward only, and 'closed' is final. A stop can lead from 'idle' straight to
   * 'finalizing'.
   */
  #state: 'idle' | 'active' | 'finalizing' | 'closed' = 'idle'
  #config: VoiceConfig | undefined
  #session: VoiceStreamSession | undefined
  /** The recording, for models that take it whole. */
  #chunks: Buffer[] = []
  /**
   * Counts streamed audio too, but the size limit is applied only when there is no stream.
   */
  #bufferedBytes = 0
  /**
   * Bytes received whose turn in the chain isn't over yet.
   */
  #queuedBytes = 0
  #pendingOperations = 0
  #pendingTexts = 0
  #isReleased = false
  /**
   * The tail of the queue. It must not stay rejected, or later operations would be skipped.
   */
  #chain = Promise.resolve()

  constructor(name: string, socket: WebSocket, deps: VoiceConnectionDeps, release: () => void) {
    this.#name = name
    this.#socket = socket
    this.#deps = deps
    this.#release = release
    this.#timeLimit = setTimeout(
      () => this.#fail('Voice session exceeded the time limit.'),
      MAX_CONNECTION_MS,
    )
    // A waiting time limit must not keep the process alive.
    this.#timeLimit.unref()
    socket.on('message', (data, isBinary) => this.#take(data as Buffer, isBinary))
    socket.on('close', (code, reason) => {
      deps.logger.info(`${name} close ${code} ${reason.toString()} (${this.#state})`)
      this.#cleanUp()
    })
    socket.on('error', (error) => {
      deps.logger.warn(`${name} socket error: ${error.message}`)
      this.#cleanUp()
    })
  }

  #take(data: Buffer, isBinary: boolean): void {
    // After a stop has begun to be handled, later frames are dropped.
    if (this.#isDone()) return
    if (isBinary) {
      this.#queuedBytes += data.length
      // Checked on arrival, because the chain may be waiting for the config or the stream: with 6
      // MB queued, another 5 MB ends the connection.
      if (this.#queuedBytes > MAX_QUEUED_AUDIO_BYTES) {
        return this.#fail('Queued voice audio exceeded the memory limit.')
      }
      return this.#enqueue(async () => {
        // Asked again, as the connection may have ended while this frame waited.
        if (!this.#isDone()) await this.#takeAudio(data)
        // #cleanUp sets the counter to zero while frames may still be queued; without the lower
        // bound their subtraction would make it negative.
        this.#queuedBytes = Math.max(0, this.#queuedBytes - data.length)
      })
    }
    const control = parseControl(data.toString())
    // Acts at once instead of joining the chain, where it would wait behind a slow request.
    if (control === 'abort') {
      this.#deps.logger.debug(`${this.#name} abort requested, discarding session state`)
      this.#cleanUp()
      this.#socket.close(1000, 'aborted')
      return
    }
    if (this.#pendingTexts >= MAX_PENDING_OPERATIONS) return this.#fail('Too many pending voice messages.')
    this.#pendingTexts++
    this.#enqueue(async () => {
      // Counted down when its turn comes, so a stop that is being transcribed no longer counts as
      // waiting.
      this.#pendingTexts--
      if (this.#isDone()) return
      if (control === 'start') await this.#start()
      else if (control === 'stop') await this.#finalize()
      else this.#deps.logger.debug(`${this.#name} unrecognized text frame:`, data.toString().slice(0, 80))
    })
  }

  /**
   * A rejected operation becomes #fail, which leaves the chain resolved. The count falls after
   * success and failure alike, and the last operation to end may free the connection's place.
   */
  #enqueue(operation: () => Promise<void>): void {
    this.#pendingOperations++
    this.#chain = this.#chain
      .then(operation)
      .catch((error) => this.#fail(errorTextWithCause(error)))
      .finally(() => {
        this.#pendingOperations--
        this.#releaseWhenIdle()
      })
  }

  async #takeAudio(pcm: Buffer): Promise<void> {
    // Audio may come without a start message; the first frame then does the starting.
    const config = await this.#start()
    if (!config) return
    this.#bufferedBytes += pcm.length
    if (this.#session) this.#session.pushAudio(pcm)
    else if (this.#bufferedBytes <= MAX_AUDIO_BYTES) this.#chunks.push(pcm)
    else {
      // Nobody should have to say it all again.
      this.#send({ type: 'interim', text: await this.#transcribe(config) })
      this.#fail('Recording is too long for transcription (max ~5 minutes).')
    }
  }

  /** Resolves with nothing when the connection has ended meanwhile. */
  async #start(): Promise<VoiceConfig | undefined> {
    // Later frames reuse the first config, so model and key stay the same for the whole dictation.
    if (this.#config) return this.#config
    const config = await this.#deps.resolveConfig()
    if (this.#state === 'closed') return undefined
    const { model } = config
    if (resolveVoiceTransport(model) === 'unsupported') {
      throw new Error(`Voice model '${model}' is not a supported transcription model.`)
    }
    const streaming = isStreamingVoiceModel(model)
    this.#config = config
    // Sent before the stream opens, so the client learns the mode early. Audio it sends meanwhile
    // waits in the chain.
    this.#send({ type: 'ready', streaming, model })
    if (streaming) await this.#openStream(config)
    // #openStream reports its failure through #fail and doesn't throw, so the state has to be
    // looked at here.
    if (this.#isClosed()) return undefined
    // #finalize sets its state before it calls #start, and that must not be turned back to
    // 'active'.
    if (this.#state === 'idle') this.#state = 'active'
    return config
  }

  async #openStream(config: VoiceConfig): Promise<void> {
    const { openStream = defaultOpenStreamFor } = this.#deps
    try {
      const session = await openStream(config, {
        onInterim: (text) => this.#send({ type: 'interim', text }),
        onError: (error) => this.#fail(describeStreamError(error, config)),
      })
      // #cleanUp ran before there was a session to abort, so the late one is closed here.
      if (this.#isClosed()) session.abort()
      else this.#session = session
    } catch (error) {
      this.#fail(describeStreamError(error, config))
    }
  }

  async #finalize(): Promise<void> {
    // Set before the first await, so that frames arriving or queued behind the stop are ignored
    // during transcription.
    this.#state = 'finalizing'
    const config = await this.#start()
    if (!config) return
    const text = await this.#transcribe(config)
    if (this.#isClosed()) return
    this.#send({ type: 'final', text })
    this.#cleanUp()
    this.#socket.close(1000, 'done')
  }

  async #transcribe(config: VoiceConfig): Promise<string> {
    if (this.#session) {
      try {
        // The await brings a failed finish into this catch, where its text is stripped down before
        // it reaches the client.
        return await this.#session.finish()
      } catch (error) {
        throw new Error(describeStreamError(error, config))
      }
    }
    const { transcribeBatch = defaultTranscribeBatch, logger } = this.#deps
    if (this.#chunks.length > 0) {
      return transcribeBatch(config, Buffer.concat(this.#chunks), this.#abort.signal)
    }
    // A stop without any audio ends normally, with an empty transcript.
    logger.warn(
      `${this.#name} finalize with no batch audio (bufferedBytes=${this.#bufferedBytes}, pcmChunks=0)`,
    )
    return ''
  }

  #fail(message: string): void {
    // Only the first failure is reported; errors that follow from closing find the connection
    // already closed.
    if (this.#isClosed()) return
    this.#deps.logger.warn(`${this.#name} failed: ${message}`)
    // The message must go out before the socket begins to close, since send skips a socket that
    // isn't open.
    this.#send({ type: 'error', message })
    this.#cleanUp()
    this.#socket.close(1011, 'voice error')
  }

  #cleanUp(): void {
    if (!this.#isClosed()) {
      // Comes first, so that whatever the aborts below set off finds the connection closed and
      // sends nothing more.
      this.#state = 'closed'
      this.#abort.abort()
      clearTimeout(this.#timeLimit)
      this.#session?.abort()
      this.#session = undefined
      this.#chunks = []
      this.#bufferedBytes = 0
      this.#queuedBytes = 0
    }
    // Outside the condition, so a repeated call is harmless: it only asks again whether the place
    // can be freed.
    this.#releaseWhenIdle()
  }

  /** Frames that are still being handled hold the place of their connection. */
  #releaseWhenIdle(): void {
    if (!this.#isClosed() || this.#pendingOperations > 0 || this.#isReleased) return
    // Guards the count of admitted connections, which a second release would lower once too often.
    this.#isReleased = true
    this.#release()
  }

  #isClosed(): boolean {
    return this.#state === 'closed'
  }

  #isDone(): boolean {
    return this.#state === 'finalizing' || this.#state === 'closed'
  }

  #send(message: VoiceServerMessage): void {
    send(this.#socket, message)
  }
}

function send(socket: WebSocket, message: VoiceServerMessage): void {
  // The empty callback takes a failed write and drops it; the socket's own events report its end.
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message), () => {})
}

function parseControl(text: string): VoiceControlMessage['type'] | undefined {
  try {
    const message = safeJsonParse(text)
    const type = isRecord(message) && message.type
    // Other types and unreadable text both give undefined, which #take logs without ending the
    // dictation.
    return type === 'start' || type === 'stop' || type === 'abort' ? type : undefined
  } catch {
    return undefined
  }
}

const describeStreamError = (error: unknown, { apiKey }: VoiceConfig) =>
  sanitizeResponseDetails(errorText(error), apiKey)
