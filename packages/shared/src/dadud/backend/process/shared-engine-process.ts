import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { spawn, type ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { getProxyEnvVars } from '../../../config/proxy-env'
import { PROXY_VARIABLES, SET_PROXY_METHOD } from '../../../config/proxy-variables'
import { isSecretOfApp } from '../../../mcp/blocked-env'
import { endWithApp } from '../../../utils/end-with-app'
import {
  JsonRpcError,
  openJsonRpcPeer,
  type JsonRpcParams,
  type JsonRpcPeer,
} from '../../../utils/json-rpc-peer'
import { DEFAULT_REQUEST_TIMEOUT_MS, orvanAcpWithTimeout } from './engine-errors'
import { ENGINE_RUN_VARIABLE, killLeftoverProcesses } from './leftover-processes'

export const SHARED_ACP_IDLE_TTL_MS = 5 * 60_000
export const MID_TURN_QUEUE_DRAIN_METHOD = 'lumet/drainMidTurnQueue'

const INITIALIZE_TIMEOUT_MS = 120_000
const ACP_PROTOCOL_VERSION = 1
const STDERR_KEPT_CHARS = 8192
/** An engine that does not end with its input is told to, and in the end killed. */
const TERMINATE_AFTER_MS = 1000
const KILL_AFTER_MS = 4000

/** They would override what the engine's own settings say. */
const VARIABLES_KEPT_FROM_ENGINE = [
  'LUMET_SESSION_DIR',
  'OPENAI_API_KEY',
  'OPENAI_BASE_URL',
  'OPENAI_MODEL',
  'ORVAN_MODEL',
  'ORVAN_OAUTH',
  'GEMINI_API_KEY',
  'GEMINI_MODEL',
  'ANTHROPIC_API_KEY',
  'ANTHROPIC_MODEL',
  'GOOGLE_API_KEY',
  'GOOGLE_MODEL',
]

export interface EngineCommand {
  command: string
  args: string[]
}

export interface SharedAcpProcessOptions extends EngineCommand {
  cwd: string
  envOverrides?: Record<string, string>
}

/** What a holder of a shared engine process is told and asked. */
export interface SharedAcpSubscriber {
  /** Every holder hears of every session. */
  onSessionUpdate(params: JsonRpcParams): void
  /** Asked only about the sessions that the holder registered. */
  onPermissionRequest(params: JsonRpcParams): Promise<JsonRpcParams>
  onExtMethod(method: string, params: JsonRpcParams): Promise<JsonRpcParams>
  /** Requests that were open fail by themselves, with the same text. */
  onProcessExit(text: string): void
  onDebug(text: string): void
}

export interface AcpRequestOptions {
  /** 0 sets no limit. */
  timeoutMs?: number
  /** Names the request when it times out. */
  label?: string
}

export interface SharedAcpLease {
  readonly commandDescription: string
  readonly isActive: boolean
  request(method: string, params?: JsonRpcParams, options?: AcpRequestOptions): Promise<unknown>
  /** Makes this holder the one that the engine's requests for the session go to. */
  registerSession(engineSessionId: string): void
  unregisterSession(engineSessionId: string): void
  /** For an engine that hangs; its other holders get a new one too. */
  kill(): void
  release(): void
}

/** The engine did not start; what it wrote to its standard error may say why. */
export class EngineStartError extends Error {
  constructor(
    cause: unknown,
    readonly recentStderr: string,
  ) {
    super(errorText(cause), { cause })
    this.name = 'EngineStartError'
  }
}

const log = createLogger('orvan')
const sharedProcesses = new Map<string, SharedEngineProcess>()

/** The engine's CLI is a script for the script runtime, or a program of its own. */
export function buildOrvanAcpSpawnCommand(cliPath: string, runtimePath = process.execPath): EngineCommand {
  const args = ['--acp', '--channel=desktop']
  return cliPath.endsWith('.js')
    ? { command: runtimePath, args: [cliPath, ...args] }
    : { command: cliPath, args }
}

function buildSharedAcpProcessKey({
  command,
  args,
  cwd,
  envOverrides = {},
}: SharedAcpProcessOptions): string {
  const overrides = Object.entries(envOverrides).sort(([a], [b]) => (a < b ? -1 : 1))
  return JSON.stringify([command, args, cwd, overrides])
}

/** Holders with equal options share one engine process; the first starts it. */
export async function acquireSharedOrvanAcpProcess(
  options: SharedAcpProcessOptions,
  subscriber: SharedAcpSubscriber,
): Promise<SharedAcpLease> {
  const key = buildSharedAcpProcessKey(options)
  let shared = sharedProcesses.get(key)
  if (!shared) {
    const created = new SharedEngineProcess(options, () => {
      if (sharedProcesses.get(key) === created) sharedProcesses.delete(key)
    })
    sharedProcesses.set(key, created)
    shared = created
  }
  return shared.acquire(subscriber)
}

/** Engines that run go on by the proxy that the settings name now. */
export async function tellEnginesOfProxy(): Promise<void> {
  const env: NodeJS.ProcessEnv = { ...process.env, ...getProxyEnvVars() }
  const variables = Object.fromEntries(PROXY_VARIABLES.map((name) => [name, env[name] ?? '']))
  await Promise.all([...sharedProcesses.values()].map((engine) => engine.setProxy(variables)))
}

export function buildEngineEnv(envOverrides: Record<string, string> = {}): NodeJS.ProcessEnv {
  const env: NodeJS.ProcessEnv = { ...process.env, ...getProxyEnvVars(), ...envOverrides }
  for (const name of [...VARIABLES_KEPT_FROM_ENGINE, ...Object.keys(env).filter(isSecretOfApp)])
    delete env[name]
  return { ...env, ...configureGit(env) }
}

/**
 * A project may bring settings that name programs which even `git status` starts: its own, and those of a bare
 * repository among its files, which git now uses only where a command names it. An inner repository that only the
 * history knows is shown by its commits, since its own settings would say how to compare its files.
 */
const GIT_SETTINGS = {
  'safe.bareRepository': 'explicit',
  'core.fsmonitor': 'false',
  'diff.submodule': 'short',
}

function configureGit({ GIT_CONFIG_COUNT: count }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const first = Number(count) || 0
  const settings = Object.entries(GIT_SETTINGS)
  const variables: NodeJS.ProcessEnv = { GIT_CONFIG_COUNT: String(first + settings.length) }
  for (const [i, [key, value]] of settings.entries()) {
    variables[`GIT_CONFIG_KEY_${first + i}`] = key
    variables[`GIT_CONFIG_VALUE_${first + i}`] = value
  }
  return variables
}

/** One child process from its start to its end. A dead one never starts again: the next holder gets a new one. */
class SharedEngineProcess {
  private readonly commandDescription: string
  private readonly child: ChildProcess
  private readonly connection: JsonRpcPeer
  private readonly started: Promise<void>
  /** Says how the process ended, once it has. */
  private readonly ended: Promise<string>
  private readonly subscribers = new Set<SharedAcpSubscriber>()
  private readonly sessionOwners = new Map<string, SharedAcpSubscriber>()
  private hasStarted = false
  private isStopping = false
  private idleTimer: NodeJS.Timeout | undefined
  private recentStderr = ''

  constructor(
    options: SharedAcpProcessOptions,
    private readonly forget: () => void,
  ) {
    const { command, args, cwd } = options
    this.commandDescription = [command, ...args].join(' ')
    log.debug(`Spawning shared Orvan ACP process: ${this.commandDescription}`)
    const engineRun = randomUUID()
    const env = { ...buildEngineEnv(options.envOverrides), [ENGINE_RUN_VARIABLE]: engineRun }
    const child = spawn(command, args, { cwd, env, stdio: 'pipe', windowsHide: true })
    this.child = child
    endWithApp(child, `${ENGINE_RUN_VARIABLE}=${engineRun}`)
    child.stderr.setEncoding('utf8').on('data', (chunk: string) => this.recordStderr(chunk))
    this.ended = new Promise((resolve) => {
      child.on('error', (error) => {
        log.error(`Orvan ACP process error: ${error.message}`)
        if (child.pid !== undefined) return
        // A missing folder is reported as if the program were missing.
        resolve(existsSync(cwd) ? error.message : `The folder ${cwd} does not exist`)
      })
      child.on('exit', (code, signal) => {
        if (code !== 0) killLeftoverProcesses(engineRun)
        resolve(`Orvan ACP process exited (code=${code}, signal=${signal})`)
      })
    })
    this.connection = openJsonRpcPeer({
      input: child.stdout,
      output: child.stdin,
      handlers: {
        'session/update': (params) => this.tellAll((one) => one.onSessionUpdate(params)),
        'session/request_permission': (params) => this.answerPermissionRequest(params),
      },
      handleOther: (method, params) => this.answerExtMethod(method, params),
      onProblem: (text) => this.debug(`Orvan ACP connection: ${text}`),
    })
    // Without its connection the engine is of no use, even if it still runs.
    void this.connection.closed.then(() => this.stop())
    void this.ended.then((text) => this.handleEnd(text))
    this.started = this.start()
  }

  async acquire(subscriber: SharedAcpSubscriber): Promise<SharedAcpLease> {
    clearTimeout(this.idleTimer)
    this.subscribers.add(subscriber)
    try {
      await this.started
      if (!this.isActive) throw new Error(await this.ended)
    } catch (error) {
      this.releaseSubscriber(subscriber)
      throw error
    }
    const isActive = () => this.isActive
    return {
      commandDescription: this.commandDescription,
      get isActive() {
        return isActive()
      },
      request: (method, params, options) => this.request(method, params, options),
      registerSession: (id) => void this.sessionOwners.set(id, subscriber),
      unregisterSession: (id) => {
        if (this.sessionOwners.get(id) === subscriber) this.sessionOwners.delete(id)
      },
      kill: () => this.stop(),
      release: () => this.releaseSubscriber(subscriber),
    }
  }

  private get isActive(): boolean {
    return this.hasStarted && !this.isStopping && !this.connection.isClosed
  }

  private async start(): Promise<void> {
    try {
      const hello = { protocolVersion: ACP_PROTOCOL_VERSION, clientCapabilities: {} }
      await this.request('initialize', hello, { timeoutMs: INITIALIZE_TIMEOUT_MS })
      this.hasStarted = true
    } catch (error) {
      this.stop()
      // Its last words may still be on their way.
      await new Promise((resolve) => {
        this.child.once('close', resolve)
        setTimeout(resolve, 100)
      })
      throw new EngineStartError(error, this.recentStderr.trim())
    }
  }

  async setProxy(variables: Record<string, string>): Promise<void> {
    try {
      await this.started
      await this.request(SET_PROXY_METHOD, variables)
    } catch (error) {
      log.warn('An engine keeps its proxy until it ends:', error)
    }
  }

  private async request(
    method: string,
    params?: JsonRpcParams,
    { timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS, label = method }: AcpRequestOptions = {},
  ): Promise<unknown> {
    try {
      return await orvanAcpWithTimeout(this.connection.request(method, params), label, timeoutMs)
    } catch (error) {
      if (error instanceof JsonRpcError || !this.connection.isClosed) throw error
      throw new Error(await this.ended, { cause: error })
    }
  }

  private releaseSubscriber(subscriber: SharedAcpSubscriber): void {
    this.subscribers.delete(subscriber)
    for (const [id, owner] of this.sessionOwners) {
      if (owner === subscriber) this.sessionOwners.delete(id)
    }
    clearTimeout(this.idleTimer)
    if (this.subscribers.size > 0 || this.isStopping) return
    this.idleTimer = setTimeout(() => this.stop(), SHARED_ACP_IDLE_TTL_MS).unref()
  }

  /** The engine ends by itself once its input is closed, and takes its tools' processes with it. */
  private stop(): void {
    if (this.isStopping) return
    this.isStopping = true
    this.forget()
    this.connection.close()
    setTimeout(() => this.child.kill(), TERMINATE_AFTER_MS).unref()
    setTimeout(() => this.child.kill('SIGKILL'), KILL_AFTER_MS).unref()
  }

  private handleEnd(text: string): void {
    this.debug(text)
    this.stop()
    // Those who wait for the start hear of its failure there.
    if (this.hasStarted) this.tellAll((one) => one.onProcessExit(text))
  }

  private async answerPermissionRequest(params: JsonRpcParams): Promise<JsonRpcParams> {
    const id = typeof params.sessionId === 'string' ? params.sessionId : undefined
    const owner = id === undefined ? undefined : this.sessionOwners.get(id)
    if (owner) return owner.onPermissionRequest(params)
    this.debug(`Orvan permission request had no owner for session ${id ?? 'unknown'}`)
    return { outcome: { outcome: 'cancelled' } }
  }

  private async answerExtMethod(method: string, params: JsonRpcParams): Promise<JsonRpcParams> {
    const owner = this.sessionOwners.get(params.sessionId as string)
    if (owner) return owner.onExtMethod(method, params)
    for (const subscriber of [...this.subscribers]) {
      const answer = await subscriber.onExtMethod(method, params)
      if (Object.keys(answer).length > 0) return answer
    }
    return method === MID_TURN_QUEUE_DRAIN_METHOD ? { messages: [] } : {}
  }

  private recordStderr(chunk: string): void {
    this.recentStderr = (this.recentStderr + chunk).slice(-STDERR_KEPT_CHARS)
    if (chunk.trim() !== '') log.debug(`[orvan stderr] ${chunk.trim()}`)
  }

  private debug(text: string): void {
    this.tellAll((one) => one.onDebug(text))
  }

  /** One holder's failure is not the others'; and a holder may give its lease back while it is told something. */
  private tellAll(tell: (subscriber: SharedAcpSubscriber) => void): void {
    for (const subscriber of [...this.subscribers]) {
      try {
        tell(subscriber)
      } catch (error) {
        log.error('A holder of the Orvan ACP process failed:', error)
      }
    }
  }
}
