import type { JsonRpcParams } from '../../../utils/json-rpc-peer'
import { formatOrvanAcpErrorMessage } from './engine-errors'
import {
  acquireSharedOrvanAcpProcess,
  EngineStartError,
  type AcpRequestOptions,
  type SharedAcpLease,
  type SharedAcpProcessOptions,
  type SharedAcpSubscriber,
} from './shared-engine-process'

/** One agent's hold on the shared engine process: taken when first needed, and again after a crash. */
export class EngineConnection {
  private lease: SharedAcpLease | undefined
  private starting: Promise<void> | undefined
  private isReleased = false

  constructor(
    private readonly getOptions: () => SharedAcpProcessOptions,
    private readonly subscriber: SharedAcpSubscriber,
  ) {}

  get isActive(): boolean {
    return this.lease?.isActive ?? false
  }

  /** Callers at the same time share one start; a failed one is forgotten. */
  async ensureProcess(): Promise<void> {
    if (this.isActive) return
    this.starting ??= this.start().finally(() => (this.starting = undefined))
    return this.starting
  }

  private async start(): Promise<void> {
    this.lease?.release()
    this.lease = undefined
    const options = this.getOptions()
    const lease = await acquireSharedOrvanAcpProcess(options, this.subscriber).catch((error: unknown) => {
      throw describeStartFailure(error, options)
    })
    if (this.isReleased) lease.release()
    else this.lease = lease
  }

  async callAcp(method: string, params?: JsonRpcParams, options?: AcpRequestOptions): Promise<unknown> {
    if (!this.lease?.isActive) throw new Error('Orvan ACP process is not running')
    return this.lease.request(method, params, options)
  }

  registerAcpSession(engineSessionId: string): void {
    this.lease?.registerSession(engineSessionId)
  }

  unregisterAcpSession(engineSessionId: string): void {
    this.lease?.unregisterSession(engineSessionId)
  }

  /** For an engine that hangs; the next `ensure` gets a new one. */
  kill(): void {
    this.lease?.kill()
  }

  /** For good: the agent has ended. */
  release(): void {
    this.isReleased = true
    this.lease?.release()
    this.lease = undefined
  }
}

function describeStartFailure(error: unknown, { command, args }: SharedAcpProcessOptions): Error {
  const lines = [formatOrvanAcpErrorMessage(error), `Orvan command: ${[command, ...args].join(' ')}`]
  if (error instanceof EngineStartError && error.recentStderr) {
    lines.push('Recent Orvan stderr:', error.recentStderr)
  }
  return new Error(lines.join('\n'), { cause: error })
}
