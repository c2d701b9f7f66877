/*
 * Keeps a WSClient open for the bot and puts a new one in its place when the old one can't be
 * relied on. connect() opens a client and settles once the platform has authenticated it. A kick
 * event, a disconnection that lasts, or long silence leads to startKickReconnect, which closes the
 * old client, tries again with growing pauses and, if that fails, arms a timer for the next cycle.
 * disconnect() raises the generation number, and waiting steps compare it with the one they began
 * under before they go on.
 */
import { WSClient, type WsFrame } from '@wecom/aibot-node-sdk'
import { setTimeout as sleep } from 'node:timers/promises'
import { sanitizeLogText } from '../text/sanitize-text'
import { waitForAuthentication, type AuthenticationWait } from './authentication'
import { formatDisconnectReason, formatSdkError } from './sdk-errors'
import type { WeComSettings } from './wecom-settings'

const MINUTE_MS = 60_000
const ACTIVITY_WATCHDOG_INTERVAL_MS = MINUTE_MS
const ACTIVITY_STALE_MS = 30 * MINUTE_MS
/** Longer than the library's own pauses between its tries. */
const DISCONNECT_RECONNECT_FALLBACK_MS = 2 * MINUTE_MS
/**
 * A cycle is up to five attempts, with pauses that double from one second. Cycles are one minute
 * apart, but the fifth failed one in a row is followed by half an hour.
 */
const KICK_RECONNECT_MAX_ATTEMPTS = 5
const KICK_RECONNECT_BASE_DELAY_MS = 1000
const KICK_RECONNECT_RETRY_MS = MINUTE_MS
const KICK_RECONNECT_MAX_RETRY_CYCLES = 5
const KICK_RECONNECT_LONG_RETRY_MS = 30 * MINUTE_MS

export interface ConnectionOptions {
  settings: WeComSettings
  log: (text: string) => void
  /** `isCurrent` turns false when the channel is stopped. */
  onMessage: (frame: WsFrame, isCurrent: () => boolean) => void
}

/** Keeps one bot connected: when another connection takes it over, when it is lost for long, and when it falls silent. */
export class WeComConnection {
  /** The one that the platform has accepted. */
  client: WSClient | undefined
  /** False while the line is cut, and until the platform has accepted the client again. */
  isAccepted = false
  /**
   * Shared by callers that ask while a client is being opened, so that they don't open a second
   * one. Cleared once it settles, either way.
   */
  private connecting: Promise<void> | undefined
  /**
   * The client from its creation until it is authenticated. openClient compares it with its own to
   * learn whether it was dropped while it waited.
   */
  private connectingClient: WSClient | undefined
  private authentication: AuthenticationWait | undefined
  /** Counts the stops, so that whatever was begun before one gives up. */
  private disconnectGeneration = 0
  /**
   * Set by messages, errors, disconnections and kicks, and when a client is taken into use. The
   * watchdog measures silence from here.
   */
  private lastActivityAt = 0
  private activityWatchdog: NodeJS.Timeout | undefined
  private disconnectReconnectFallback: NodeJS.Timeout | undefined
  private reconnectingAfterKick = false
  /**
   * A reconnection was asked for while one was running. The running one reads and clears this at
   * its end.
   */
  private pendingKickReconnect = false
  private kickReconnectAttempts = 0
  private kickReconnectRetryCycles = 0
  private kickReconnectRetry: NodeJS.Timeout | undefined

  constructor(private readonly options: ConnectionOptions) {}

  connect(): Promise<void> {
    if (this.client) return Promise.resolve()
    this.connecting ??= this.openClient().finally(() => (this.connecting = undefined))
    return this.connecting
  }

  /**
   * Stops for good: besides closing the client, it drops the retry timers and counts, so nothing
   * begun earlier connects again.
   */
  disconnect(): void {
    this.disconnectGeneration++
    this.kickReconnectAttempts = 0
    this.kickReconnectRetryCycles = 0
    // Must be cleared here: a run that finds its generation gone returns without touching the
    // flag, and a flag left true would turn every later run away.
    this.reconnectingAfterKick = false
    this.pendingKickReconnect = false
    this.stopTimer('kickReconnectRetry')
    this.stopTimer('disconnectReconnectFallback')
    this.disconnectClientOnly(new Error('WeCom channel disconnected.'))
  }

  /**
   * Tells whether the timer was still waiting, which reconnectAfterKick needs to know. In Node,
   * clearTimeout stops an interval too, so the watchdog can share this.
   */
  private stopTimer(
    timer: 'kickReconnectRetry' | 'disconnectReconnectFallback' | 'activityWatchdog',
  ): boolean {
    const wasArmed = this[timer] !== undefined
    clearTimeout(this[timer])
    this[timer] = undefined
    return wasArmed
  }

  /**
   * The number is fixed when this is called, so the result turns false at the next disconnect()
   * and stays so.
   */
  private currentGeneration(): () => boolean {
    const generation = this.disconnectGeneration
    return () => generation === this.disconnectGeneration
  }

  private async openClient() {
    const { settings, log, onMessage } = this.options
    const isCurrent = this.currentGeneration()
    // Looked up at each call, so a client that has been replaced loses its voice in the log at
    // once.
    const isInUse = () => client === this.client || client === this.connectingClient
    const client: WSClient = new WSClient({ ...settings, logger: this.createLogger(isInUse) })
    let isAuthenticated = false
    const authentication = waitForAuthentication(client)
    // Runs again when the library authenticates anew after a cut. isAuthenticated then stays true
    // for this client's whole life, while isAccepted follows the state of the line.
    client.on('authenticated', () => {
      isAuthenticated = true
      this.isAccepted = true
      // The library got it back by itself.
      this.stopTimer('disconnectReconnectFallback')
    })
    client.on('message', (frame) => {
      this.lastActivityAt = Date.now()
      if (!isAuthenticated) return log('dropping message before authentication.')
      // A message shows that the line works, so the client needn't be replaced.
      this.stopTimer('disconnectReconnectFallback')
      // The first message can come in one piece with the acceptance, before this client is the one that answers.
      void authentication.done.then(() => onMessage(frame, isCurrent))
    })
    client.on('error', (error) => {
      this.lastActivityAt = Date.now()
      // Before that, it is what connecting fails with.
      if (isAuthenticated) log(`SDK error: ${formatSdkError(error)}`)
    })
    client.on('disconnected', (reason) => {
      this.isAccepted = false
      this.lastActivityAt = Date.now()
      if (!isCurrent()) return
      log(`WebSocket ${formatDisconnectReason(reason)}; waiting for SDK reconnect.`)
      // A client that was never authenticated gets no fallback: its failure belongs to whoever
      // awaits connect().
      if (isAuthenticated) this.scheduleDisconnectReconnectFallback(reason, client, isCurrent)
    })
    client.on('event.disconnected_event', (frame) => {
      this.lastActivityAt = Date.now()
      if (!isCurrent()) return
      // A kick is acted on at once, so the slower fallback must not start a second reconnection
      // later.
      this.stopTimer('disconnectReconnectFallback')
      this.startKickReconnect(frame, 'server kick')
    })
    this.connectingClient = client
    this.authentication = authentication
    try {
      client.connect()
      await authentication.done
      // disconnectClientOnly() may have run during the wait. Taking this client into use then
      // would bring back a connection that was given up.
      if (this.connectingClient !== client)
        throw new Error('WeCom connection was replaced before authentication.')
    } catch (error) {
      closeClient(client)
      // Only its own entries are cleared; by now they may belong to a later client.
      if (this.connectingClient === client) {
        this.connectingClient = undefined
        this.authentication = undefined
      }
      throw error
    }
    this.client = client
    this.connectingClient = undefined
    this.authentication = undefined
    // Silence is counted from now. An old time would let the watchdog replace the new client at
    // its first look.
    this.lastActivityAt = Date.now()
    // Whoever else asked for a connection has got one too.
    this.stopTimer('kickReconnectRetry')
    this.startActivityWatchdog()
    log('Connected via smart bot.')
  }

  /** Only what the first words say: the rest may hold whole messages. */
  private createLogger(isInUse: () => boolean) {
    const write = (level: string) => (text: string) => {
      if (isInUse()) this.options.log(`SDK ${level}: ${sanitizeLogText(text, 200)}`)
    }
    return { debug() {}, info() {}, warn: write('warn'), error: write('error') }
  }

  /**
   * Leaves the generation and the retry counts alone, unlike disconnect(), so that a running
   * reconnection can use it and go on. The fields are emptied before the client is closed, which
   * also mutes what it logs while closing.
   */
  private disconnectClientOnly(error: Error) {
    const client = this.client ?? this.connectingClient
    this.authentication?.cancel(error)
    this.authentication = undefined
    this.client = undefined
    this.connectingClient = undefined
    this.stopTimer('activityWatchdog')
    if (client) closeClient(client)
  }

  private startActivityWatchdog() {
    this.stopTimer('activityWatchdog')
    // Looks once a minute, so silence is noticed after 30 to 31 minutes: at 29.5 minutes nothing
    // happens, at 30.5 the client is replaced. The timer doesn't keep the process alive.
    this.activityWatchdog = setInterval(() => {
      if (this.reconnectingAfterKick || Date.now() - this.lastActivityAt < ACTIVITY_STALE_MS) return
      const minutes = ACTIVITY_STALE_MS / MINUTE_MS
      this.options.log(`no SDK activity for ${minutes} minutes; reconnecting adapter.`)
      this.startNewCycle(new Error('WeCom SDK activity watchdog timed out.'), 'activity watchdog')
    }, ACTIVITY_WATCHDOG_INTERVAL_MS).unref()
  }

  /**
   * Gives the library two minutes to recover by itself. Another disconnection starts the wait
   * over, and there is one such timer at most.
   */
  private scheduleDisconnectReconnectFallback(reason: unknown, client: WSClient, isCurrent: () => boolean) {
    this.stopTimer('disconnectReconnectFallback')
    this.disconnectReconnectFallback = setTimeout(() => {
      this.disconnectReconnectFallback = undefined
      // The client may have been replaced meanwhile, and its successor must not suffer for the old
      // one's trouble.
      if (!isCurrent() || this.client !== client) return
      this.options.log(
        `SDK reconnect did not recover after WebSocket ${formatDisconnectReason(reason)}; reconnecting adapter.`,
      )
      this.startNewCycle(reason, 'SDK disconnect')
    }, DISCONNECT_RECONNECT_FALLBACK_MS).unref()
  }

  /**
   * For trouble found by a timer: earlier failures don't count, so it gets the full number of
   * attempts and cycles.
   */
  private startNewCycle(reason: unknown, label: string) {
    this.kickReconnectAttempts = 0
    this.kickReconnectRetryCycles = 0
    this.startKickReconnect(reason, label)
  }

  private startKickReconnect(reason: unknown, label: string) {
    this.reconnectAfterKick(reason, label).catch((error: unknown) =>
      this.options.log(`kick-reconnect failed: ${formatSdkError(error)}`),
    )
  }

  /** One run at a time. What is asked for meanwhile becomes one more, should this one fail. */
  private async reconnectAfterKick(reason: unknown, label: string) {
    if (this.reconnectingAfterKick) {
      this.pendingKickReconnect = true
      return
    }
    // A waiting retry means that the last cycle used up its attempts. This run takes its place,
    // and without the reset it would have none left.
    if (this.stopTimer('kickReconnectRetry')) this.kickReconnectAttempts = 0
    this.reconnectingAfterKick = true
    const isCurrent = this.currentGeneration()
    const { connecting } = this
    const phrase = formatDisconnectReason(reason)
    this.options.log(`WebSocket ${phrase}; reconnecting after ${label}.`)
    this.disconnectClientOnly(new Error(`WeCom connection was kicked: ${phrase}`))
    // The attempt just cancelled must settle first. Until then connect() would hand out its
    // failing promise instead of opening a new client.
    await connecting?.catch(() => {})
    const isDone = await this.tryToConnect(label, isCurrent)
    // The flag is left as it is: disconnect() has cleared it, and a newer run may have set it
    // since.
    if (!isCurrent())
      return this.options.log(`reconnect after ${label} abandoned: connection generation changed.`)

    if (!isDone) this.scheduleNextCycle(reason, label)
    this.reconnectingAfterKick = false
    // With a client in use the request has been met. Otherwise the new run stops the retry timer
    // armed just above and starts at once with fresh attempts.
    const isAskedAgain = this.pendingKickReconnect && !this.client
    this.pendingKickReconnect = false
    if (isAskedAgain) this.startKickReconnect(reason, label)
  }

  private async tryToConnect(label: string, isCurrent: () => boolean): Promise<boolean> {
    while (this.kickReconnectAttempts < KICK_RECONNECT_MAX_ATTEMPTS) {
      const attempt = ++this.kickReconnectAttempts
      // The pause comes before the attempt, the first one too: 1, 2, 4, 8 and 16 seconds, 31 in
      // all.
      await sleep(KICK_RECONNECT_BASE_DELAY_MS * 2 ** (attempt - 1), undefined, { ref: false })
      if (!isCurrent()) return false
      try {
        await this.connect()
      } catch (error) {
        if (!isCurrent()) return false
        this.options.log(`reconnect after ${label} attempt ${attempt} failed: ${formatSdkError(error)}`)
        continue
      }
      if (!isCurrent()) return false
      this.kickReconnectAttempts = 0
      this.kickReconnectRetryCycles = 0
      this.options.log(`reconnected after ${label}.`)
      return true
    }
    return false
  }

  private scheduleNextCycle(reason: unknown, label: string) {
    this.kickReconnectRetryCycles++
    // Failed cycles one to four are followed by a minute's pause. The fifth gets 30 minutes, after
    // which the count starts again from zero.
    const isExhausted = this.kickReconnectRetryCycles >= KICK_RECONNECT_MAX_RETRY_CYCLES
    const pause = isExhausted ? KICK_RECONNECT_LONG_RETRY_MS : KICK_RECONNECT_RETRY_MS
    this.options.log(
      isExhausted
        ? `reconnect after ${label} exhausted ${this.kickReconnectRetryCycles} retry cycles; next attempt in ${pause / MINUTE_MS} minutes.`
        : `reconnect after ${label} gave up after ${KICK_RECONNECT_MAX_ATTEMPTS} attempts; retrying later.`,
    )
    this.kickReconnectRetry = setTimeout(() => {
      this.kickReconnectRetry = undefined
      this.kickReconnectAttempts = 0
      if (isExhausted) this.kickReconnectRetryCycles = 0
      this.startKickReconnect(reason, label)
    }, pause).unref()
  }
}

/** Whatever it still reports is nobody's business. */
function closeClient(client: WSClient) {
  client.removeAllListeners()
  client.disconnect()
}
