import { getLlmConnection, getLlmConnections } from '@lumet/shared/config/connections/llm-connections'
import type { LlmConnection } from '@lumet/shared/config/config-types'
import type { PlatformLogger } from '../../runtime/platform-services'
import type { ConnectionModels, ConnectionModelState } from '../../sessions/host-seams'

/** Asks a provider for its models, always through the agent engine. */
export interface ModelFetcher {
  /** 0: only at start and when somebody asks. */
  refreshIntervalMs: number
  fetchModels(connection: LlmConnection): Promise<ConnectionModelState>
}

/**
 * Keeps, in memory only, which models each connection offers just now. One per server. What it knows changes with a
 * refresh that finds models; one that fails or finds none leaves it as it was.
 */
export class ModelRefreshService implements ConnectionModels {
  private readonly states = new Map<string, ConnectionModelState>()
  private readonly running = new Map<string, Promise<void>>()
  private readonly timers = new Map<string, NodeJS.Timeout>()

  constructor(
    private readonly fetchers: Record<string, ModelFetcher>,
    private readonly log: PlatformLogger,
  ) {}

  /** Waits for nothing. */
  startAll(): void {
    for (const { slug, providerType } of getLlmConnections()) {
      if (!this.fetchers[providerType]) continue
      this.refreshConnection(slug).catch((error: Error) =>
        this.log.warn(`Initial model refresh failed for ${slug}: ${error.message}`),
      )
      this.startTimer(slug)
    }
  }

  stopAll(): void {
    for (const slug of [...this.timers.keys()]) this.stopConnection(slug)
    this.states.clear()
  }

  /** The connection is gone. */
  stopConnection(slug: string): void {
    clearInterval(this.timers.get(slug))
    this.timers.delete(slug)
    this.states.delete(slug)
  }

  async refreshNow(slug: string): Promise<void> {
    await this.refreshConnection(slug)
    this.startTimer(slug)
  }

  /** Callers that come while the connection is being refreshed share the outcome. */
  refreshConnection(slug: string): Promise<void> {
    const running = this.running.get(slug)
    if (running) return running
    const refresh = this.fetchModels(slug).finally(() => this.running.delete(slug))
    this.running.set(slug, refresh)
    return refresh
  }

  getRuntimeModelState(slug: string): ConnectionModelState | undefined {
    return structuredClone(this.states.get(slug))
  }

  /** True when that changed anything. */
  setRuntimeModelState(slug: string, state: ConnectionModelState): boolean {
    const old = this.states.get(slug)
    this.states.set(slug, structuredClone(state))
    return (
      JSON.stringify(old?.models ?? []) !== JSON.stringify(state.models) ||
      old?.serverDefault !== state.serverDefault
    )
  }

  /** Windows would go on showing them, while another one answers. */
  forgetModels(slug: string, modelIds: readonly string[]): void {
    const state = this.states.get(slug)
    if (state) state.models = state.models.filter(({ id }) => !modelIds.includes(id))
  }

  /** The connection with the models that it offers now. Its own default model stays. */
  attachRuntimeModelState<Connection extends LlmConnection>(connection: Connection): Connection {
    const { models = [], serverDefault } = this.getRuntimeModelState(connection.slug) ?? {}
    return models.length > 0 ? { ...connection, models, serverDefault } : connection
  }

  private async fetchModels(slug: string): Promise<void> {
    const connection = getLlmConnection(slug)
    if (!connection) return this.log.warn(`Model refresh: connection not found: ${slug}`)
    const fetcher = this.fetchers[connection.providerType]
    if (!fetcher) {
      return this.log.warn(`Model refresh: no fetcher for provider type: ${connection.providerType}`)
    }
    const state = await fetcher.fetchModels(connection)
    if (state.models.length === 0) throw new Error(`Model refresh [${slug}]: no ACP models available`)
    const ids = state.models.map(({ id }) => id).join(', ')
    this.log.info(`Model refresh [${slug}]: fetched ${state.models.length} models from provider: ${ids}`)
    this.setRuntimeModelState(slug, state)
  }

  private startTimer(slug: string): void {
    const intervalMs = this.fetchers[getLlmConnection(slug)?.providerType ?? '']?.refreshIntervalMs ?? 0
    if (intervalMs <= 0 || this.timers.has(slug)) return
    const refresh = (): void => {
      this.refreshConnection(slug).catch((error: Error) =>
        this.log.warn(`Periodic model refresh failed for ${slug}: ${error.message}`),
      )
    }
    this.timers.set(slug, setInterval(refresh, intervalMs).unref())
  }
}
