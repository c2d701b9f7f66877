/*
 * Keeps one WhatsApp account through a worker process, with commands on its stdin and events on
 * its stdout. `initialize` spawns the worker and sends `start`; from then on `takeEvent` passes
 * events to the log, the subscribers, the message handler or a waiting send. A send is a command
 * with an id, and its promise waits in `pendingSends` until a result, a timeout, a failed write or
 * the worker's exit settles it. `onMessage` belongs before `initialize`, because a message that
 * finds no handler is still reported as taken.
 */
import { errorText } from '@lumet/core/error-text'
import { getProxyEnvVars } from '@lumet/shared/config/proxy-env'
import type { WhatsAppUiEvent } from '@lumet/shared/protocol/messaging-types'
import { endWithApp } from '@lumet/shared/utils/end-with-app'
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import type {
  AdapterCapabilities,
  ButtonPress,
  IncomingMessage,
  InlineButton,
  MessagingAdapter,
  SentMessage,
} from '../messaging-adapter'
import { SILENT_LOGGER, type MessagingLogger } from '../messaging-logger'
import {
  createFrameReader,
  encodeMessage,
  type PairingMode,
  type WhatsAppWorkerCommand,
  type WhatsAppWorkerEvent,
} from './worker-protocol'

/** Longer than it takes to notice that the line is dead: what was sent into it goes out again by itself. */
const DEFAULT_SEND_TIMEOUT_MS = 90_000
const SHUTDOWN_GRACE_MS = 2000
/** Far more than the longest text of a chat. */
const MAX_EVENT_LENGTH = 1024 * 1024

export interface WhatsAppOptions {
  /** The worker program. */
  workerEntry: string
  /** What runs it; the app's own Node when absent. */
  nodeBin?: string
  /** Where the worker keeps the login. */
  authStateDir: string
  /** Where messages are kept until their session has them. */
  openMessagesPath?: string
  pairingMode?: PairingMode
  selfChatMode?: boolean
  responsePrefix?: string
  sendTimeoutMs?: number
  logger?: MessagingLogger
}

/**
 * The commands with an id are those that a `send_result` answers.
 */
type SendCommand = Extract<WhatsAppWorkerCommand, { id: string }>
/** Without the id, which the adapter gives. */
type NewSend = SendCommand extends infer Command
  ? Command extends { id: string }
    ? Omit<Command, 'id'>
    : never
  : never
type SendResult = Omit<Extract<WhatsAppWorkerEvent, { type: 'send_result' }>, 'type' | 'id'>

/** One WhatsApp account. A worker program holds the connection; this speaks to it. */
export class WhatsAppAdapter implements MessagingAdapter {
  readonly platform = 'whatsapp'
  readonly capabilities: AdapterCapabilities = {
    messageEditing: false,
    inlineButtons: false,
    maxButtons: 0,
    maxMessageLength: 4096,
    markdown: 'whatsapp',
    webhookSupport: false,
  }
  private worker: ChildProcessWithoutNullStreams | undefined
  private connected = false
  /**
   * Set when the worker reports `unavailable`, so that `hasCrashed` stays false after that worker
   * has ended.
   */
  private isReplaced = false
  /**
   * Set by `destroy` before the shutdown. A message whose handler fails from then on isn't
   * reported as taken.
   */
  private isEnding = false
  private log: MessagingLogger = SILENT_LOGGER
  private sendTimeoutMs = DEFAULT_SEND_TIMEOUT_MS
  private messageHandler: ((message: IncomingMessage) => Promise<void>) | undefined
  private isKnown: (channelId: string) => boolean = () => false
  private readonly subscribers = new Set<(event: WhatsAppUiEvent) => void>()
  /** By command id. */
  private readonly pendingSends = new Map<string, (result: SendResult) => void>()
  /**
   * Counts on over restarts of the worker, so that ids aren't used twice within one adapter.
   */
  private nextCommandId = 1

  /** Completes when the worker runs; linking and connecting are reported later, as events. */
  async initialize(options: WhatsAppOptions): Promise<void> {
    const { workerEntry, nodeBin, authStateDir, pairingMode = 'qr', selfChatMode = false } = options
    const { openMessagesPath, responsePrefix, sendTimeoutMs = 0, logger = SILENT_LOGGER } = options
    if (!workerEntry) throw new Error('WhatsApp: workerEntry path is required')
    if (!authStateDir) throw new Error('WhatsApp: authStateDir is required')
    if (this.worker) throw new Error('WhatsApp adapter already initialized')
    this.log = logger.child({ component: 'whatsapp-adapter', platform: 'whatsapp' })
    // Zero, a negative number or none leaves the default of 90 seconds.
    if (sendTimeoutMs > 0) this.sendTimeoutMs = sendTimeoutMs
    const meta = { event: 'whatsapp_worker_starting', workerEntry, authStateDir, pairingMode, nodeBin }
    this.log.info('starting WhatsApp worker', meta)

    // The proxy variables come last and win over those that the app was started with.
    const env = { ...process.env, ...getProxyEnvVars() }
    const worker = spawn(nodeBin ?? process.execPath, [workerEntry], { env })
    // Set before the first `await`, so that a second `initialize` is refused meanwhile and
    // `destroy` finds the process.
    this.worker = worker
    endWithApp(worker)
    // A worker that has just ended takes no more commands; its exit says so.
    worker.stdin.on('error', () => {})
    const read = createFrameReader<WhatsAppWorkerEvent>((event) => this.takeEvent(event), MAX_EVENT_LENGTH)
    worker.stdout.setEncoding('utf8').on('data', read)
    createInterface({ input: worker.stderr }).on('line', (line) => {
      if (line) this.log.warn('WhatsApp worker stderr', { event: 'whatsapp_worker_stderr', line })
    })
    worker.on('exit', (code, signal) => this.takeExit(worker, code, signal))
    try {
      // `once` rejects if an `error` event comes first, as with a `nodeBin` that doesn't exist.
      // Node doesn't promise an `exit` after that, so `worker` is cleared here rather than left to
      // `takeExit`.
      await once(worker, 'spawn')
    } catch (error) {
      this.worker = undefined
      throw new Error(`The WhatsApp worker could not be started: ${errorText(error)}`)
    }
    const settings = { authStateDir, openMessagesPath, pairingMode, selfChatMode, responsePrefix }
    this.sendCommand({ type: 'start', ...settings })
  }

  async destroy(): Promise<void> {
    const { worker } = this
    if (!worker) return
    this.isEnding = true
    this.log.info('shutting down WhatsApp worker', { event: 'whatsapp_worker_shutdown' })
    // The listener is attached before the shutdown is sent, or a quick exit could be missed and
    // the wait would not end. A worker that has ended already has a code or a signal, and `await`
    // passes at once; `??` keeps a code of 0 too.
    const exited = worker.exitCode ?? worker.signalCode ?? once(worker, 'exit')
    try {
      this.sendCommand({ type: 'shutdown' })
    } catch (error) {
      const meta = { event: 'whatsapp_worker_shutdown_signal_failed', error }
      this.log.warn('failed to send shutdown to WhatsApp worker', meta)
    }
    // The worker gets 2 seconds to end by itself. The timer is cleared after the exit, or it would
    // keep the process alive for the rest of them.
    const killing = setTimeout(() => worker.kill('SIGKILL'), SHUTDOWN_GRACE_MS)
    await exited
    clearTimeout(killing)
    // As a rule `takeExit` has settled the sends by now, and this finds none.
    this.drainPending('adapter destroyed')
  }

  isConnected(): boolean {
    return this.connected
  }

  /** Whether the worker has ended by itself. One whose link another program has taken must not take it back. */
  hasCrashed(): boolean {
    return this.worker === undefined && !this.isReplaced
  }

  onMessage(
    handler: (message: IncomingMessage) => Promise<void>,
    isKnown: (channelId: string) => boolean,
  ): void {
    this.messageHandler = handler
    this.isKnown = isKnown
  }

  /** Never called: WhatsApp has no buttons. */
  onButtonPress(_handler: (press: ButtonPress) => Promise<void>): void {}

  /** Gives back its undo. */
  onEvent(subscriber: (event: WhatsAppUiEvent) => void): () => void {
    this.subscribers.add(subscriber)
    return () => void this.subscribers.delete(subscriber)
  }

  /** The code comes as an event, to be typed into the phone. */
  requestPairingCode(phoneNumber: string): void {
    if (!this.worker) throw new Error('WhatsApp adapter not started')
    this.log.info('requesting WhatsApp pairing code', { event: 'whatsapp_pairing_code_requested' })
    this.sendCommand({ type: 'submit_pairing_phone', phoneNumber })
  }

  sendText(channelId: string, text: string): Promise<SentMessage> {
    return this.send({ type: 'send_text', channelId, text })
  }

  /**
   * Writes the choices as numbered lines: `Go on?` with the buttons Yes and No becomes `Go on?`,
   * an empty line, `1. Yes` and `2. No`. The buttons' ids aren't sent.
   */
  sendButtons(channelId: string, text: string, buttons: InlineButton[]): Promise<SentMessage> {
    const lines = buttons.map(({ label }, i) => `${i + 1}. ${label}`)
    return this.sendText(channelId, lines.length > 0 ? [text, '', ...lines].join('\n') : text)
  }

  /**
   * The bytes travel inside a command as base64, which makes them about a third longer: 3 MB
   * become 4 MB.
   */
  sendFile(channelId: string, bytes: Uint8Array, filename: string, caption?: string): Promise<SentMessage> {
    const dataBase64 = Buffer.from(bytes).toString('base64')
    return this.send({ type: 'send_file', channelId, dataBase64, filename, caption })
  }

  async editMessage(): Promise<void> {
    throw new Error('WhatsApp edit not supported in this adapter')
  }

  async sendTyping(): Promise<void> {}

  /**
   * Throws when there is no worker or its stdin is closed, and callers must expect that. An error
   * that comes only after the write is swallowed by the listener on stdin; the exit then fails the
   * sends that wait.
   */
  private sendCommand(command: WhatsAppWorkerCommand): void {
    if (!this.worker?.stdin.writable) throw new Error('WhatsApp worker is not running')
    this.worker.stdin.write(encodeMessage(command))
  }

  /**
   * Turns a failed result into an exception. If the worker names no message id, the command's own
   * id takes its place.
   */
  private async send(command: NewSend): Promise<SentMessage> {
    const id = String(this.nextCommandId++)
    const { ok, messageId = id, error } = await this.sendWithResult({ id, ...command })
    if (!ok) throw new Error(error || 'Send failed')
    return { platform: 'whatsapp', channelId: command.channelId, messageId }
  }

  /**
   * Resolves for failures too, with `ok: false`. Every way out goes through `settle`, which stops
   * the timer and removes the entry, so the first outcome counts and a later one changes nothing.
   */
  private sendWithResult(command: SendCommand): Promise<SendResult> {
    const { id, type: commandType } = command
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        const timeoutMs = this.sendTimeoutMs
        const meta = { event: 'whatsapp_send_timeout', commandId: id, commandType, timeoutMs }
        this.log.warn('WhatsApp send timed out', meta)
        settle({ ok: false, error: `send timed out after ${timeoutMs}ms` })
      }, this.sendTimeoutMs)
      const settle = (result: SendResult) => {
        clearTimeout(timer)
        this.pendingSends.delete(id)
        resolve(result)
      }
      // Entered before the command is written, so that the entry is there whenever the answer
      // comes, and a failed write can be settled in the same way.
      this.pendingSends.set(id, settle)
      try {
        this.sendCommand(command)
      } catch (error) {
        const meta = { event: 'whatsapp_worker_command_failed', commandType, error }
        this.log.error('failed to send command to WhatsApp worker', meta)
        settle({ ok: false, error: errorText(error) })
      }
    })
  }

  private drainPending(reason: string): void {
    const count = this.pendingSends.size
    if (count === 0) return
    this.log.warn('draining pending WhatsApp sends', { event: 'whatsapp_pending_drain', count, reason })
    // Goes through a copy, because `settle` deletes its entry from the map during the loop.
    for (const settle of [...this.pendingSends.values()]) settle({ ok: false, error: reason })
  }

  /**
   * `worker` is cleared before the sends fail and the subscribers hear of it, so that any of them
   * can call `initialize` at once. The comparison keeps the exit of an older process from clearing
   * a newer one.
   */
  private takeExit(worker: ChildProcessWithoutNullStreams, code: number | null, signal: string | null): void {
    this.connected = false
    if (this.worker === worker) this.worker = undefined
    this.drainPending(`worker exited with code ${code}${signal ? ` (signal ${signal})` : ''}`)
    this.log.warn('WhatsApp worker exited', { event: 'whatsapp_worker_exited', code, signal })
    // An exit with code 0 isn't told to the subscribers. After a signal `code` is null, which
    // counts as an error here.
    if (code !== 0) this.tell({ type: 'error', message: `Worker exited with code ${code}` })
  }

  /**
   * A subscriber that throws is logged and passed over, so that the others still get the event.
   */
  private tell(event: WhatsAppUiEvent): void {
    for (const subscriber of this.subscribers) {
      try {
        subscriber(event)
      } catch (error) {
        this.log.warn('a WhatsApp subscriber failed', { event: 'whatsapp_subscriber_failed', error })
      }
    }
  }

  private takeEvent(event: WhatsAppWorkerEvent): void {
    const { log } = this
    switch (event.type) {
      case 'ready': {
        const { type: _type, ...versions } = event
        return log.info('WhatsApp worker ready', { event: 'whatsapp_worker_ready', ...versions })
      }
      case 'qr':
        log.info('WhatsApp QR received', { event: 'whatsapp_qr_received' })
        return this.tell(event)
      case 'pairing_code':
        log.info('WhatsApp pairing code received', { event: 'whatsapp_pairing_code_received' })
        return this.tell(event)
      case 'connected': {
        const { jid, name } = event
        this.connected = true
        log.info('WhatsApp connected', { event: 'whatsapp_connected', jid, name })
        return this.tell(event)
      }
      case 'disconnected': {
        const { loggedOut, reason } = event
        this.connected = false
        log.warn('WhatsApp disconnected', { event: 'whatsapp_disconnected', loggedOut, reason })
        return this.tell(event)
      }
      case 'incoming':
        // Not awaited: the handler may itself wait for a send, whose result comes in as a later
        // event. `takeMessage` catches the handler's errors, so none is left unhandled.
        return void this.takeMessage(event)
      case 'send_result': {
        const { id, ok, messageId, error } = event
        if (!ok) log.error('WhatsApp send failed', { event: 'whatsapp_send_failed', commandId: id, error })
        // A send that has timed out has no entry any more, and its late result is ignored.
        return this.pendingSends.get(id)?.({ ok, messageId, error })
      }
      case 'error':
        log.error('WhatsApp worker reported error', { event: 'whatsapp_worker_error', error: event.message })
        return this.tell(event)
      case 'unavailable': {
        const { reason, message } = event
        this.connected = false
        this.isReplaced = true
        log.error('WhatsApp unavailable', { event: 'whatsapp_unavailable', reason, error: message })
        return this.tell(event)
      }
    }
  }

  private async takeMessage({
    type: _type,
    otherChannelId,
    ...message
  }: Extract<WhatsAppWorkerEvent, { type: 'incoming' }>): Promise<void> {
    const { messageId, text } = message
    // The event comes from another process, so its fields are checked at run time. One without a
    // channel id or a text is neither handled nor reported as taken.
    if (typeof message.channelId !== 'string' || typeof text !== 'string') return
    // The other id is used only if it alone is known: a message from `new` with the other id `ann`
    // goes to `ann` when `new` has no session. If both or neither are known, the message's own id
    // stays.
    const channelId =
      otherChannelId && !this.isKnown(message.channelId) && this.isKnown(otherChannelId)
        ? otherChannelId
        : message.channelId
    try {
      await this.messageHandler?.({ platform: 'whatsapp', ...message, channelId })
    } catch (error) {
      const meta = { event: 'whatsapp_message_failed', channelId, error }
      this.log.error('failed to handle WhatsApp message', meta)
      // What the end of the app cuts short is still to be done.
      if (this.isEnding) return
    }
    // Reached after success, and also after a failure while the app runs: such a message is logged
    // and then counts as taken.
    try {
      this.sendCommand({ type: 'taken', messageId })
    } catch {
      // It comes once more, and the session knows it by its id.
    }
  }
}
