/*
 * Runs the agent engine as a child process and talks JSON-RPC with it over the child's stdin and
 * stdout. Starting spawns the process, waits out an early death, opens the peer and initializes
 * it; sessions and prompts are then requests on that peer. What the engine sends on its own comes
 * back through the peer's handlers and goes out as bridge events, and a running prompt gathers its
 * answer from those same events. The child and the peer are set and cleared together on stop and
 * on exit, so requests check both before they are sent.
 */
import { isRecord } from '@lumet/core/is-record'
import { endWithApp } from '@lumet/shared/utils/end-with-app'
import {
  JsonRpcError,
  openJsonRpcPeer,
  type JsonRpcParams,
  type JsonRpcPeer,
} from '@lumet/shared/utils/json-rpc-peer'
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { sanitizeLogText } from '../text/sanitize-text'
import type {
  AvailableCommand,
  BridgeEvents,
  ChannelBridge,
  ChannelLoopToolHandler,
  PermissionRequestEvent,
  PermissionResponse,
  PromptOptions,
  SessionOptions,
  SessionUpdateEvent,
} from './channel-bridge'
import { collectAnswer, tellIfCut } from './collect-answer'
import { LoopTools } from './loop-tools'
import { PermissionRequests } from './permission-requests'
import {
  isToolAtWork,
  readMessageChunk,
  toAvailableCommand,
  toPromptBlocks,
  toToolCallEvent,
} from './session-updates'

const PROTOCOL_VERSION = 1
const METHOD_NOT_FOUND = -32601
const EARLY_END_MS = 1000
/**
 * Compared with the figure that the engine itself writes to its log. A stall of exactly 300000 ms
 * already counts, one of 299999 ms does not.
 */
const ACP_EVENT_LOOP_STALL_RESTART_MS = 300_000
const ACP_EVENT_LOOP_STALL_RE = /^\[perf\] acp agent event loop stall: max=(\d+(?:\.\d+)?)ms/m

export interface AcpBridgeOptions {
  /** The engine's program. */
  cliEntryPath: string
  cwd: string
  model?: string
}

/** Starts an engine of its own, and ends with it: whoever wants another makes another bridge. */
export class AcpBridge extends EventEmitter<BridgeEvents> implements ChannelBridge {
  availableCommands: AvailableCommand[] = []
  private child: ChildProcessWithoutNullStreams | undefined
  private peer: JsonRpcPeer | undefined
  private readonly openSessions = new Set<string>()
  /** While the engine loads a session, it tells what was said in it before. */
  private readonly replayingSessions = new Set<string>()
  private readonly permissions = new PermissionRequests((requestId, outcome) =>
    this.emit('permissionResolved', { requestId, outcome }),
  )
  private readonly loopTools = new LoopTools(() => this.peer)

  constructor(private readonly options: AcpBridgeOptions) {
    super()
    // Every running turn listens.
    this.setMaxListeners(0)
  }

  /**
   * False as soon as a signal was sent, not only after the exit, because `isAlive` looks at
   * `killed` too. A child that could not be spawned has no pid and counts as dead as well.
   */
  get isConnected(): boolean {
    return this.child !== undefined && isAlive(this.child)
  }

  async start(): Promise<void> {
    const { cliEntryPath, cwd, model } = this.options
    // The child inherits the Node options of this process except the debugger's: `--inspect`,
    // `--inspect-brk` and `--inspect=9229` are dropped, since two processes can't listen on one
    // debug port. Other options, such as a memory limit, pass through.
    const runtimeOptions = process.execArgv.filter((option) => !/^--inspect(-brk)?(=|$)/.test(option))
    const child = spawn(
      process.execPath,
      [...runtimeOptions, cliEntryPath, '--acp', ...(model ? ['--model', model] : [])],
      { cwd, env: { ...process.env, ORVAN_CODE_DISABLE_CRON: '1' }, stdio: 'pipe' },
    )
    this.child = child
    endWithApp(child)
    child.stderr.setEncoding('utf8').on('data', (text: string) => this.onLogText(child, text))
    // An 'error' event that nobody listens to is thrown, so a failed spawn would end the whole app
    // here. `start` notices the failure by itself, by the missing pid.
    child.on('error', (error) => console.error(`[AcpBridge] ${sanitizeLogText(error.message, 4096)}`))
    child.on('exit', (code, signal) => this.onExit(code, signal))
    // A process that has ended refuses what is still written to it.
    child.stdin.on('error', () => {})

    await sleep(EARLY_END_MS)
    // The first comparison catches a `stop` or an exit during the wait: both clear `this.child`,
    // and `start` must then not go on to connect.
    if (this.child !== child || !isAlive(child)) throw new Error('ACP process failed to start')
    try {
      await this.connect(child)
    } catch (error) {
      this.stop()
      throw error
    }
  }

  private async connect(child: ChildProcessWithoutNullStreams) {
    // Assigned before the first request, because `loopTools` reaches the peer through this field
    // when it registers below. Initializing comes before registering, as the engine has to be
    // greeted first.
    this.peer = openJsonRpcPeer({
      input: child.stdout,
      output: child.stdin,
      handlers: {
        'session/update': (params) => this.onSessionUpdate(params),
        'session/request_permission': (params) => this.onPermissionRequest(params),
        'orvan/control/client_mcp/message': (params) => this.loopTools.handleMessage(params),
        // Nobody says anything to a running turn from a chat: the channel stops it, or lets it end.
        'lumet/drainMidTurnQueue': () => ({ messages: [] }),
      },
      handleOther: (method) => {
        throw new JsonRpcError(METHOD_NOT_FOUND, `Method not found: ${method}`)
      },
      onProblem: (text) => console.error(`[AcpBridge] ${sanitizeLogText(text, 4096)}`),
    })
    await this.peer.request('initialize', { protocolVersion: PROTOCOL_VERSION, clientCapabilities: {} })
    await this.loopTools.register()
  }

  stop(): void {
    // The process is only asked to end. Its 'exit' event follows later and still runs `onExit`, so
    // listeners hear 'disconnected' after a deliberate stop too.
    const { child } = this
    this.permissions.withdraw()
    child?.kill('SIGTERM')
    this.child = undefined
    this.peer?.close()
    this.peer = undefined
  }

  async newSession(cwd: string, options?: SessionOptions): Promise<string> {
    const peer = this.requirePeer()
    await this.loopTools.register()
    const { sessionId } = await peer.request<{ sessionId: string }>('session/new', { cwd, mcpServers: [] })
    await this.openSession(peer, sessionId, options)
    return sessionId
  }

  async loadSession(sessionId: string, cwd: string, options?: SessionOptions): Promise<string> {
    const peer = this.requirePeer()
    // A session that this bridge has already opened is not loaded again, so `cwd` and `options`
    // have no effect on this path and the approval mode stays as it was set.
    if (this.openSessions.has(sessionId)) return sessionId
    await this.loopTools.register()
    // Marked before the request goes out, as the engine may send the old messages before it
    // replies. Without the mark they would be emitted as new chunks and tool calls. The `finally`
    // removes it after a failed load too, or the session would stay silent.
    this.replayingSessions.add(sessionId)
    try {
      const reply = await peer.request<{ sessionId: string }>('session/load', {
        sessionId,
        cwd,
        mcpServers: [],
      })
      await this.openSession(peer, reply.sessionId, options)
      return reply.sessionId
    } finally {
      this.replayingSessions.delete(sessionId)
    }
  }

  /** Without this, the mode holds that the user chose for the app: it may be to ask nobody. */
  private async openSession(peer: JsonRpcPeer, sessionId: string, options: SessionOptions = {}) {
    // The mode is set before the session counts as open. If the engine refuses it, the id is not
    // remembered, and a later `loadSession` goes through the whole load again.
    await peer.request('session/set_mode', { sessionId, modeId: options.approvalMode ?? 'default' })
    this.openSessions.add(sessionId)
  }

  async prompt(sessionId: string, text: string, options?: PromptOptions): Promise<string> {
    const peer = this.requirePeer()
    // Listening starts before the request is sent, so that the first chunks are not missed, and
    // ends in `finally`, or a failed prompt would leave its listeners behind.
    const answer = collectAnswer(this, sessionId)
    try {
      const prompt = toPromptBlocks(text, options)
      const { stopReason } = await peer.request<{ stopReason?: string }>('session/prompt', {
        sessionId,
        prompt,
      })
      // Must come before `answer.text()`: the notice is emitted as one more text chunk, which the
      // collector picks up and adds to the end of the answer.
      tellIfCut(this, sessionId, stopReason)
      return answer.text()
    } finally {
      answer.stop()
    }
  }

  async cancelSession(sessionId: string): Promise<void> {
    const peer = this.requirePeer()
    try {
      await peer.notify('session/cancel', { sessionId })
    } finally {
      // Questions of the session are withdrawn even if the notice can't be sent, as nobody is
      // going to answer them for a cancelled turn.
      this.permissions.withdraw(sessionId)
    }
  }

  respondToPermission(requestId: string, response: PermissionResponse): boolean {
    return this.permissions.respond(requestId, response)
  }

  registerChannelLoopToolHandler(handler: ChannelLoopToolHandler): void {
    this.loopTools.add(handler)
  }

  private requirePeer(): JsonRpcPeer {
    if (!this.peer || !this.isConnected) throw new Error('Not connected to ACP agent')
    return this.peer
  }

  private onLogText(child: ChildProcessWithoutNullStreams, piece: string) {
    const text = piece.trim()
    if (text === '') return
    console.error(`[AcpBridge] ${sanitizeLogText(text, 4096)}`)
    // Without a match this is NaN, and NaN fails every comparison; the negated `>=` below
    // therefore returns for ordinary log text as well as for short stalls. With `max=300000.4ms`
    // the child is killed and 300000ms is logged.
    const stalledMs = Number(ACP_EVENT_LOOP_STALL_RE.exec(text)?.[1])
    if (!(stalledMs >= ACP_EVENT_LOOP_STALL_RESTART_MS) || !isAlive(child)) return
    console.error(
      `[AcpBridge] ACP agent event loop stalled for ${Math.round(stalledMs)}ms; killing child process to trigger restart`,
    )
    child.kill('SIGKILL')
  }

  private onExit(code: number | null, signal: string | null) {
    console.error(`[AcpBridge] Process exited (code=${code}, signal=${signal})`)
    // All state is cleared before 'disconnected' is emitted, so a listener that starts the bridge
    // again from there doesn't have its new child and peer wiped by the lines above.
    this.permissions.withdraw()
    this.peer?.close()
    this.peer = undefined
    this.child = undefined
    this.emit('disconnected', code, signal)
  }

  private onSessionUpdate({ sessionId, update }: JsonRpcParams) {
    if (!isRecord(update) || typeof sessionId !== 'string') return
    if (update.sessionUpdate === 'available_commands_update' && Array.isArray(update.availableCommands))
      this.availableCommands = update.availableCommands.filter(isRecord).map(toAvailableCommand)
    // Commands are taken over before this check, since they describe the present even while the
    // past is replayed. Everything below is held back during a replay, 'sessionUpdate' included.
    if (this.replayingSessions.has(sessionId)) return

    if (update.sessionUpdate === 'dadud_message_chunk') {
      const chunk = readMessageChunk(update)
      if (chunk) this.emit(chunk.event, sessionId, chunk.text)
    } else if (update.sessionUpdate === 'tool_call') {
      const toolCall = toToolCallEvent(sessionId, update)
      // The boundary goes out before the tool call, so the text so far is discarded as a remark
      // made on the way. Only `tool_call` is handled here; a `tool_call_update` reaches listeners
      // through 'sessionUpdate' alone.
      if (isToolAtWork(toolCall)) this.emit('responseBoundary', sessionId)
      this.emit('toolCall', toolCall)
    } else if (update.sessionUpdate === 'plan') {
      this.emit('responseBoundary', sessionId)
    }
    this.emit('sessionUpdate', { sessionId, update } satisfies SessionUpdateEvent)
  }

  private onPermissionRequest(params: JsonRpcParams): Promise<PermissionResponse> {
    const request = params as PermissionRequestEvent['request']
    const sessionId =
      typeof params.sessionId === 'string' && params.sessionId !== ''
        ? params.sessionId
        : (request.toolCall?.toolCallId ?? '')
    // The request is added before the events go out, so a listener may answer at once from within
    // its handler. The promise returned here is the engine's reply, and stays open until somebody
    // answers or the request is withdrawn.
    const { requestId, response } = this.permissions.add(sessionId)
    this.emit('responseBoundary', sessionId)
    this.emit('permissionRequest', { requestId, sessionId, request })
    return response
  }
}

function isAlive(child: ChildProcessWithoutNullStreams): boolean {
  return child.pid !== undefined && !child.killed && child.exitCode === null && child.signalCode === null
}
