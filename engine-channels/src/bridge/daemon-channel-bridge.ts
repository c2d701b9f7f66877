/*
 * Connects channels to sessions of a daemon through clients that a factory supplies. Opening a
 * session binds its client under the session id and starts a reader, which turns daemon events
 * into bridge events until the stream ends or the session is unbound. A prompt sends its request
 * through the client but takes its answer from those events, so the two paths have to be brought
 * together at the end of a turn. Whatever ends a session goes through `unbind`, which stops the
 * reader, the prompts and the bookkeeping in one place.
 */
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { EventEmitter } from 'node:events'
import type {
  AvailableCommand,
  BridgeEvents,
  ChannelBridge,
  PermissionResponse,
  PromptOptions,
  SessionOptions,
  SessionUpdateEvent,
} from './channel-bridge'
import { collectAnswer, tellIfCut } from './collect-answer'
import { DaemonPermissions, isPermissionRequest, parsePermissionOutcome } from './daemon-permissions'
import type { DaemonEvent, DaemonSessionClient, DaemonSessionFactory } from './daemon-session'
import {
  isToolAtWork,
  readMessageChunk,
  readText,
  toAvailableCommand,
  toPromptBlocks,
  toToolCallEvent,
  type SessionUpdate,
} from './session-updates'

export interface DaemonBridgeOptions {
  sessionFactory: DaemonSessionFactory
  /** The folder of sessions that are given none. */
  cwd: string
  modelServiceId?: string
  sessionScope?: string
}

interface BoundSession {
  client: DaemonSessionClient
  /** What the session was opened for. */
  binding: object | undefined
  /** Ends the reading of its events. */
  pump: AbortController
  /**
   * Holds at most one controller, since `prompt` refuses a second while one is in flight. Ending
   * the prompts empties it at once, before the aborted prompt has finished its own cleanup.
   */
  prompts: Set<AbortController>
  isPrompting: boolean
  /** Lets a prompt end that waits for the last events of its turn. */
  releaseTurn: () => void
}

const DETAILS = [
  'requestId',
  'sessionId',
  'sessionUpdate',
  'modelId',
  'requestedModelId',
  'toolCallId',
  'kind',
]

/** What of a malformed event may be told: ids and kinds, no texts of people. */
function summarizeProtocolDetails(data: unknown): Record<string, string> {
  // `typeof null` is 'object', hence the case of its own. A record such as `{ requestId: '7',
  // kind: 3, title: 'x' }` gives `{ requestId: '7' }`: the number is left out for its type, the
  // title because it isn't listed.
  if (!isRecord(data)) return { type: data === null ? 'null' : typeof data }
  const texts = DETAILS.map((key) => [key, data[key]] as const)
  return Object.fromEntries(texts.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

/** Reaches sessions of an engine that others may use too, and that outlives this bridge. */
export class DaemonChannelBridge extends EventEmitter<BridgeEvents> implements ChannelBridge {
  lastDaemonError: unknown
  isConnected = false
  private readonly sessions = new Map<string, BoundSession>()
  private readonly permissions = new DaemonPermissions()
  /** In the order in which sessions last reported them. */
  private readonly commands = new Map<string, AvailableCommand[]>()
  /** Grows with every stop, which sessions that are just being opened must notice. */
  private lifecycleGeneration = 0

  constructor(private readonly options: DaemonBridgeOptions) {
    super()
    this.setMaxListeners(0)
    // Also keeps the bridge alive: an 'error' event without a listener is thrown by the emitter,
    // and here that would happen while events are being read.
    this.on('error', (error) => (this.lastDaemonError = error))
  }

  async start(): Promise<void> {
    this.isConnected = true
  }

  stop(): void {
    // Raised first, so that a session whose factory call is still pending finds another number
    // when it arrives and is let go instead of being bound to a stopped bridge.
    this.lifecycleGeneration++
    for (const [sessionId, { client }] of [...this.sessions]) {
      this.inBackground(client.cancel())
      this.unbind(sessionId)
      this.emit('sessionDied', { sessionId, reason: 'bridge_stopped' })
    }
    this.isConnected = false
  }

  newSession(cwd: string, options?: SessionOptions, binding?: object): Promise<string> {
    return this.open(cwd, options, binding)
  }

  async loadSession(
    sessionId: string,
    cwd: string,
    options?: SessionOptions,
    binding?: object,
  ): Promise<string> {
    const bound = this.sessions.get(sessionId)
    if (!bound) return this.open(cwd, options, binding, sessionId)
    // Only the binding changes; `cwd` and `options` are not applied to a session that is already
    // bound. From now on a `discardSession` with the earlier binding does nothing, so a late
    // cleanup can't close the session under its new user.
    bound.binding = binding
    return sessionId
  }

  private async open(cwd: string, options?: SessionOptions, binding?: object, sessionId?: string) {
    // Remembered before the wait for the factory. If it was 0 here and `stop` ran meanwhile, it is
    // 1 afterwards, and the client that arrives is released and the call fails.
    const generation = this.lifecycleGeneration
    const { sessionFactory, modelServiceId, sessionScope = 'thread' } = this.options
    const client = await sessionFactory({
      workspaceCwd: cwd || this.options.cwd,
      modelServiceId,
      sessionScope,
      ...(sessionId !== undefined && { sessionId }),
      ...(options?.approvalMode && { approvalMode: options.approvalMode }),
    })
    if (generation !== this.lifecycleGeneration) {
      this.inBackground(release(client))
      throw new Error('Daemon channel bridge stopped during session creation')
    }
    // The caller goes on using the id it asked for, so a client for another session is refused
    // rather than bound under an unexpected id.
    if (sessionId !== undefined && client.sessionId !== sessionId) {
      this.inBackground(release(client))
      throw new Error(`Daemon returned session ${client.sessionId} while loading ${sessionId}`)
    }
    this.bind(client, binding)
    return client.sessionId
  }

  async prompt(sessionId: string, text: string, options?: PromptOptions): Promise<string> {
    const session = this.require(sessionId)
    if (session.isPrompting) throw new Error(`Prompt already in flight for daemon session ${sessionId}`)
    session.isPrompting = true
    const abort = new AbortController()
    session.prompts.add(abort)
    const answer = collectAnswer(this, sessionId)
    // Set up before the request, because `turn_complete` may be read before the result arrives;
    // the promise is then already resolved and the race below ends at once.
    const turnEnd = new Promise<void>((resolve) => (session.releaseTurn = resolve))
    try {
      const { stopReason } = await session.client.prompt(
        { prompt: toPromptBlocks(text, options) },
        abort.signal,
      )
      // The last pieces of the answer come another way than the result.
      await Promise.race([turnEnd, new Promise((resolve) => setTimeout(resolve, 0))])
      // The notice for a cut answer travels as a text chunk, so it has to be emitted before the
      // text is read for the event and the return value.
      tellIfCut(this, sessionId, stopReason)
      this.emit('promptComplete', { sessionId, text: answer.text(), stopReason })
      return answer.text()
    } finally {
      answer.stop()
      session.prompts.delete(abort)
      // Not simply false: after a cancel a new prompt may start while the aborted one is still
      // unwinding. The old one then deletes its own controller, finds the new one in the set and
      // leaves the session marked as busy.
      session.isPrompting = session.prompts.size > 0
    }
  }

  async cancelSession(sessionId: string): Promise<void> {
    const session = this.require(sessionId)
    // Prompts are aborted before the daemon is told, so the local caller is freed even when the
    // cancel request is slow or fails.
    endPrompts(session)
    await session.client.cancel()
  }

  async shellCommand(sessionId: string, command: string, signal?: AbortSignal) {
    const { client } = this.require(sessionId)
    if (!client.shellCommand) throw new Error('Shell command not supported by this session client')
    return client.shellCommand(command, signal)
  }

  async respondToPermission(requestId: string, response: PermissionResponse): Promise<boolean> {
    const sessionId = this.permissions.openSession(requestId)
    const client = sessionId === undefined ? undefined : this.sessions.get(sessionId)?.client
    if (sessionId === undefined || !client) {
      this.permissions.forget(requestId)
      return false
    }
    // Stays false if the client throws, so a failed answer is forgotten just like a refused one,
    // and the error still reaches the caller.
    let isAccepted = false
    try {
      isAccepted = await client.respondToPermission(requestId, response)
    } finally {
      if (!isAccepted) this.permissions.forget(requestId)
      // The daemon may have told the outcome already.
      else if (this.permissions.openSession(requestId)) this.permissions.markAnswered(requestId, sessionId)
    }
    return isAccepted
  }

  /** Lets the session go, unless it was opened again for something else meanwhile. */
  async discardSession(sessionId: string, binding?: object): Promise<void> {
    // Without a binding the session is let go unconditionally. Unlike `drop`, this emits no
    // 'sessionDied', since the caller asked for it, and a failing release is passed on to the
    // caller.
    if (binding && this.sessions.get(sessionId)?.binding !== binding) return
    const client = this.unbind(sessionId)
    if (client) await release(client)
  }

  async setSessionModel(sessionId: string, modelId: string): Promise<unknown> {
    return this.require(sessionId).client.setModel(modelId)
  }

  get availableCommands(): AvailableCommand[] {
    // The last entry belongs to the session that reported most recently. If that session is
    // unbound, its entry goes too and the one before it is used.
    return [...this.commands.values()].at(-1) ?? []
  }

  getAvailableCommands(sessionId: string): AvailableCommand[] {
    return this.commands.get(sessionId) ?? []
  }

  listSessions() {
    return [...this.sessions].map(([sessionId, { client, isPrompting }]) => ({
      sessionId,
      workspaceCwd: client.workspaceCwd,
      hasActivePrompt: isPrompting,
    }))
  }

  private require(sessionId: string): BoundSession {
    const session = this.sessions.get(sessionId)
    if (!session) throw new Error(`No daemon session bound for ${sessionId}`)
    return session
  }

  private inBackground(work: Promise<unknown>) {
    // Catches what nobody awaits, as an unhandled rejection could end the process. The error is
    // only kept in `lastDaemonError`; no 'error' event is emitted.
    work.catch((error: unknown) => (this.lastDaemonError = error))
  }

  private bind(client: DaemonSessionClient, binding: object | undefined) {
    const { sessionId } = client
    // An earlier session under the same id is ended first; otherwise its reader and prompts would
    // run on with nothing left in the map to stop them.
    this.drop(sessionId, 'session_replaced')
    const session: BoundSession = {
      client,
      binding,
      pump: new AbortController(),
      prompts: new Set(),
      isPrompting: false,
      releaseTurn: () => {},
    }
    // Has to precede the reading, which compares this entry with its own session to tell whether
    // it is still wanted.
    this.sessions.set(sessionId, session)
    void this.readEvents(sessionId, session)
  }

  private unbind(sessionId: string): DaemonSessionClient | undefined {
    const session = this.sessions.get(sessionId)
    if (!session) return undefined
    // Removed from the map before anything is aborted. The reader that the abort wakes then sees
    // that it is no longer current and leaves quietly, instead of reporting an error and a second
    // death.
    this.sessions.delete(sessionId)
    session.pump.abort()
    endPrompts(session)
    this.commands.delete(sessionId)
    this.permissions.forgetSession(sessionId)
    return session.client
  }

  private drop(sessionId: string, reason: string) {
    // Returns nothing for an id that is no longer bound, so a session's death is announced once
    // even if several causes meet. Listeners hear of it after the unbinding and may open the
    // session again.
    const client = this.unbind(sessionId)
    if (!client) return
    this.inBackground(release(client))
    this.emit('sessionDied', { sessionId, reason })
  }

  private async readEvents(sessionId: string, session: BoundSession) {
    const { client, pump } = session
    // Compares the object, not the id: after a replacement the id is bound again, but to another
    // session, which the old reader must neither feed nor drop.
    const isCurrent = () => this.sessions.get(sessionId) === session
    try {
      const { lastEventId } = client
      for await (const event of client.events({ signal: pump.signal, lastEventId, resume: true })) {
        if (!isCurrent()) return
        this.handleEvent(sessionId, session, event)
      }
      if (isCurrent()) this.drop(sessionId, 'stream_ended')
    } catch (error) {
      if (!isCurrent()) return
      // Listeners run synchronously inside `handleEvent`, so an exception thrown by one of them
      // ends up here as well and costs the session, just like a broken stream.
      this.emit('error', error instanceof Error ? error : new Error(String(error)))
      this.drop(sessionId, errorText(error))
    }
  }

  private reportProblem(message: string, data: unknown) {
    this.emit('error', Object.assign(new Error(message), { details: summarizeProtocolDetails(data) }))
  }

  private handleEvent(sessionId: string, session: BoundSession, { type, data }: DaemonEvent) {
    // An empty record stands in for missing data, so the texts below fall back to their defaults.
    // A `session_died` without data is reported with the reason 'session_died'. Types without a
    // case are passed over in silence.
    const record = isRecord(data) ? data : {}
    const textOr = (key: string, other: string) => (typeof record[key] === 'string' ? record[key] : other)
    const malformed = () => this.reportProblem(`Malformed daemon ${type} event`, data)
    switch (type) {
      case 'session_update':
        return this.handleUpdate(sessionId, data)
      case 'permission_request':
        if (!isPermissionRequest(data)) return malformed()
        // Recorded before the events go out, so a listener can answer from within its handler and
        // `respondToPermission` finds the session.
        this.permissions.add(data.requestId, sessionId)
        this.emit('responseBoundary', sessionId)
        this.emit('permissionRequest', { requestId: data.requestId, sessionId, request: data })
        return
      case 'permission_resolved':
        return this.handleResolution(sessionId, data)
      case 'model_switched':
        if (typeof record.modelId !== 'string') return malformed()
        this.emit('modelSwitched', { sessionId, modelId: record.modelId })
        return
      case 'model_switch_failed': {
        if (!isRecord(data)) return malformed()
        const wanted = textOr('requestedModelId', '')
        this.emit('modelSwitchFailed', {
          sessionId,
          ...(wanted && { requestedModelId: wanted }),
          error: textOr('error', type),
        })
        return
      }
      case 'session_died':
      case 'client_evicted':
        return this.drop(sessionId, textOr('reason', type))
      case 'stream_error':
        return this.drop(sessionId, textOr('error', type))
      case 'turn_error':
        this.reportProblem(`Daemon turn error for session ${sessionId}`, data)
        // Only ends the wait for late chunks. Whether the prompt succeeds or fails is still
        // decided by the client's own result.
        return session.releaseTurn()
      case 'turn_complete':
        return session.releaseTurn()
    }
  }

  private handleResolution(sessionId: string, data: unknown) {
    if (!isRecord(data) || typeof data.requestId !== 'string')
      return this.reportProblem('Malformed daemon permission_resolved event', data)
    const { requestId } = data
    const owner = this.permissions.ownerOf(requestId)
    const ignoring = 'Ignoring daemon permission_resolved for'
    if (owner === undefined) return this.reportProblem(`${ignoring} unknown request ${requestId}`, data)
    this.permissions.forget(requestId)
    if (owner !== sessionId)
      return this.reportProblem(`${ignoring} request ${requestId} from non-owning session ${sessionId}`, data)
    const outcome = parsePermissionOutcome(data.outcome)
    if (outcome) this.emit('permissionResolved', { requestId, outcome })
    else this.reportProblem('Malformed daemon permission_resolved outcome', data)
  }

  private handleUpdate(sessionId: string, data: unknown) {
    if (!isRecord(data) || !isRecord(data.update))
      return this.reportProblem('Malformed daemon session_update event', data)
    // An update that names another session is skipped without a report; one that names none is
    // taken to belong to this stream.
    if (typeof data.sessionId === 'string' && data.sessionId !== sessionId) return
    this.reportUpdate(sessionId, data.update)
    this.emit('sessionUpdate', data as unknown as SessionUpdateEvent)
  }

  private reportUpdate(sessionId: string, update: SessionUpdate) {
    const kind = String(update.sessionUpdate)
    if (kind === 'dadud_message_chunk') {
      const chunk = readMessageChunk(update)
      if (chunk) this.emit(chunk.event, sessionId, chunk.text)
    } else if (kind === 'dadud_thought_chunk') {
      const text = readText(update.content)
      if (text) this.emit('thoughtChunk', sessionId, text)
    } else if (kind === 'tool_call' || kind === 'tool_call_update') {
      const toolCall = toToolCallEvent(sessionId, update)
      if (!toolCall.toolCallId || !toolCall.kind)
        return this.reportProblem(`Malformed daemon ${kind} event`, update)
      // The boundary precedes the tool call, so text said before a tool is dropped from the
      // answer. Here updates of a running tool count too, not only its first announcement.
      if (isToolAtWork(toolCall)) this.emit('responseBoundary', sessionId)
      this.emit('toolCall', toolCall)
    } else if (kind === 'plan') {
      this.emit('responseBoundary', sessionId)
    } else if (kind === 'available_commands_update') {
      if (!Array.isArray(update.availableCommands))
        return this.reportProblem('Malformed daemon available_commands_update event', update)
      const entries = update.availableCommands.filter(isRecord)
      const commands = entries.filter(({ name }) => typeof name === 'string').map(toAvailableCommand)
      // Setting an existing key would keep its old place in the map. Deleting it first moves the
      // session to the end: after reports from a, b and a again, the order is b, a, and
      // `availableCommands` gives those of a.
      this.commands.delete(sessionId)
      this.commands.set(sessionId, commands)
    }
  }
}

function endPrompts(session: BoundSession) {
  // A prompt that already has its result stops waiting for the turn's last events; one still
  // without a result is ended by the abort. Clearing the set lets the next prompt start right
  // away.
  session.releaseTurn()
  for (const prompt of session.prompts) prompt.abort()
  session.prompts.clear()
  session.isPrompting = false
}

async function release(client: DaemonSessionClient): Promise<void> {
  try {
    // The `await` matters: a bare `return` would hand the rejection to the caller, and the
    // fallback below would not run. A client without `detach` goes straight to `cancel`, whose
    // failure does reach the caller.
    if (client.detach) return await client.detach()
  } catch {
    // Then at least nothing of ours goes on in it.
  }
  await client.cancel()
}
