import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { WebSocket } from 'ws'
import type { VoiceConfig } from '../voice-config'

export interface VoiceStreamConfig extends VoiceConfig {
  /** Which is spoken, as the service names it. Without one, the service finds out. */
  language?: string
  /** Names and terms that may be said. */
  keytermsContext?: string
}

export interface VoiceStreamCallbacks {
  /** Gets the whole transcript so far. */
  onInterim: (text: string) => void
  /** The stream has failed while nobody waited for its end. */
  onError: (error: Error) => void
}

export interface VoiceStreamSession {
  /** Drops what the connection can't take in time. */
  pushAudio(pcm: Buffer): void
  /** Resolves with the whole transcript. */
  finish(): Promise<string>
  abort(): void
}

/** What a protocol makes of a stream's events. */
export interface SpeechProtocol {
  url: string
  /** Sent as soon as the connection stands. */
  greeting: object[]
  receive(message: Record<string, unknown>, stream: StreamControls): void
  encodeAudio(pcm: Buffer): Buffer | string
  endOfSpeech(): object[]
  /** Whether audio without a connection counts as lost. */
  countsUnsendable: boolean
  texts: {
    unreadable: string
    connectTimeout: string
    finishTimeout: string
    closedEarly: string
    finishedEarly: string
    closedLate: string
    dropping: (lost: Lost) => string
    recovered?: (lost: Lost) => string
  }
}

/** What a service's message can do to its stream. */
export interface StreamControls {
  send(message: object): void
  /** The service takes audio from now on. */
  ready(): void
  /** The rest of the transcript as it seems now. */
  showPartial(text: string): void
  /** A piece of the transcript that stays. */
  commit(text: string): void
  finished(): void
  fail(error: Error): void
}

interface Lost {
  frames: number
  bytes: number
}

type Outcome = { transcript: string } | { error: Error }

const CONNECT_TIMEOUT_MS = 10_000
const FINISH_TIMEOUT_MS = 20_000
/** Half a minute of speech. */
const MAX_BUFFERED_AUDIO_BYTES = 1024 * 1024

/** Opens a line to the speech service. Each stream ends once, with its transcript or with one failure. */
export function openSpeechStream(
  protocol: SpeechProtocol,
  { apiKey }: Pick<VoiceConfig, 'apiKey'>,
  callbacks: VoiceStreamCallbacks,
): Promise<VoiceStreamSession> {
  const { texts } = protocol
  const logger = createLogger('voice')
  const socket = new WebSocket(protocol.url, { headers: { Authorization: `Bearer ${apiKey}` } })
  const lost: Lost = { frames: 0, bytes: 0 }
  let committed = ''
  let partial = ''
  let isOpen = false
  let isDropping = false
  let outcome: Outcome | undefined
  let finishing: Promise<string> | undefined
  let finishTimer: NodeJS.Timeout | undefined
  let tellFinish: ((outcome: Outcome) => void) | undefined
  let tellOpening: (failure?: Error) => void

  const settle = (result: Outcome) => {
    if (outcome) return
    outcome = result
    clearTimeout(connectTimer)
    clearTimeout(finishTimer)
    if (lost.frames > 0) {
      logger.warn(`[voice] session ended with ${lost.frames} dropped frame(s) / ${lost.bytes} bytes total`)
    }
    socket.close()
    if (tellFinish) tellFinish(result)
    else if ('error' in result && isOpen) callbacks.onError(result.error)
    else if ('error' in result) tellOpening(result.error)
  }
  const fail = (error: Error) => settle({ error })
  const connectTimer = setTimeout(() => fail(new Error(texts.connectTimeout)), CONNECT_TIMEOUT_MS)

  const send = (message: object) => socket.send(JSON.stringify(message))
  const controls: StreamControls = {
    send,
    fail,
    ready() {
      isOpen = true
      clearTimeout(connectTimer)
      tellOpening()
    },
    showPartial(text) {
      partial = joinTexts(committed, text)
      callbacks.onInterim(partial)
    },
    commit(text) {
      committed = joinTexts(committed, text)
      partial = ''
      callbacks.onInterim(committed)
    },
    finished: () =>
      isOpen
        ? settle({ transcript: partial.trim() || committed.trim() })
        : fail(new Error(texts.finishedEarly)),
  }

  socket.on('open', () => protocol.greeting.forEach(send))
  socket.on('error', fail)
  socket.on('close', () => fail(new Error(isOpen ? texts.closedLate : texts.closedEarly)))
  socket.on('message', (data, isBinary) => {
    if (isBinary || outcome) return
    const message = parseObject((data as Buffer).toString())
    if (message) protocol.receive(message, controls)
    else logger.warn(texts.unreadable)
  })

  const session: VoiceStreamSession = {
    pushAudio(pcm) {
      if (pcm.length === 0) return
      const isConnected = socket.readyState === WebSocket.OPEN
      if (isConnected && socket.bufferedAmount <= MAX_BUFFERED_AUDIO_BYTES) {
        if (isDropping && texts.recovered) logger.warn(texts.recovered(lost))
        isDropping = false
        socket.send(protocol.encodeAudio(pcm))
        return
      }
      if (!isConnected && !protocol.countsUnsendable) return
      lost.frames++
      lost.bytes += pcm.length
      if (!isDropping) logger.warn(texts.dropping(lost))
      isDropping = true
    },
    finish: () =>
      (finishing ??= new Promise((resolve, reject) => {
        tellFinish = (result) => ('error' in result ? reject(result.error) : resolve(result.transcript))
        if (outcome) return tellFinish(outcome)
        finishTimer = setTimeout(() => fail(new Error(texts.finishTimeout)), FINISH_TIMEOUT_MS)
        protocol.endOfSpeech().forEach(send)
      })),
    abort: () => socket.close(),
  }
  return new Promise((resolve, reject) => {
    tellOpening = (failure) => (failure ? reject(failure) : resolve(session))
  })
}

const joinTexts = (...texts: string[]) => texts.filter(Boolean).join(' ')

function parseObject(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}
