import { getLlmConnection } from '../../../config/connections/llm-connections'
import type { DadudBackendConfig, EngineModel } from '../../core/agent-types'
import type { PermissionMode } from '../../permission-mode'
import type { EngineConnection } from '../process/engine-connection'
import { toOrvanModelDefinition } from '../settings/engine-models'
import { mapOrvanModeToPermissionMode, mapPermissionModeToOrvan } from '../settings/engine-modes'
import { asRecord, asText, type LooseRecord } from '../lenient-record'

const SETTING_TIMEOUT_MS = 10_000

export interface SettingsOwner {
  getModel(): string
  /** Takes a model that nobody chose. */
  setModel(model: string, options: { persist: boolean }): void | Promise<void>
  getPermissionMode(): PermissionMode
  /** Takes the engine's own change of mode, which is not sent back to it. */
  adoptPermissionMode(mode: PermissionMode): void
  debug(text: string): void
}

/** Keeps model, permission mode and warehouse of an agent and its engine session in step. */
export class EngineSessionSettings {
  private models = new Map<string, EngineModel>()
  /** The agent's mode must reach every engine session that it sets up. */
  private hasOwnMode: boolean
  /** The engine has not taken the agent's mode yet: until then what it reports is old news. */
  private isModePending: boolean
  private dataSourceId: string | undefined
  private database: string | undefined

  constructor(
    private readonly config: DadudBackendConfig,
    private readonly connection: EngineConnection,
    private readonly owner: SettingsOwner,
  ) {
    const { sdkSessionId, permissionMode } = config.session ?? {}
    this.hasOwnMode = this.isModePending = !sdkSessionId && permissionMode !== undefined
  }

  /** Reads what the engine says of itself when a session is created or loaded. */
  recordSessionModels(result: LooseRecord): void {
    const { availableModels, currentModelId } = asRecord(result.models)
    const list = Array.isArray(availableModels) ? availableModels : []
    const models = list.map(toOrvanModelDefinition).filter((model) => model !== undefined)
    const model = this.owner.getModel()
    const isGone = model !== '' && models.length > 0 && !models.some(({ id }) => id === model)
    if (isGone && this.config.mayChangeModel?.() === false)
      throw new Error(`The model ${model} is no longer connected`)
    this.models = new Map(models.map((model) => [model.id, model]))
    const current = asText(currentModelId)
    // The user's default goes first: windows show it for a chat whose own model is gone.
    const byDefault = getLlmConnection(this.config.connectionSlug ?? '')?.defaultModel
    const isListed = (id: string | undefined) => id !== undefined && this.models.has(id)
    const fallback = [byDefault, current].find(isListed) ?? models[0]?.id
    if (fallback !== undefined && (model === '' || !this.isKnownAvailableModel(model))) {
      // Only a choice of the user becomes the engine's default.
      void this.owner.setModel(fallback, { persist: false })
    }
    if (models.length > 0) this.config.onAvailableModelsUpdate?.(models, current)
  }

  /** Models of a provider that was connected after the engine session was opened. */
  learnModels(models: readonly EngineModel[]): void {
    // Without a list, every model counts as known.
    if (this.models.size > 0) for (const model of models) this.models.set(model.id, model)
  }

  applyAcpPermissionMode(engineMode: unknown): void {
    const mode = mapOrvanModeToPermissionMode(engineMode)
    if (mode === undefined) return
    if (mode === this.owner.getPermissionMode()) this.isModePending = false
    else if (!this.isModePending) this.owner.adoptPermissionMode(mode)
  }

  /** Every model, until the engine has listed some. */
  isKnownAvailableModel(model: string): boolean {
    return this.models.size === 0 || this.models.has(model)
  }

  getCurrentModelContextWindow(model = this.owner.getModel()): number | undefined {
    return this.models.get(model)?.contextWindow
  }

  /** Never fails: a session that can't take the model keeps its own, and then this gives false. */
  async forwardModel(engineSessionId: string | undefined, persistDefault: boolean): Promise<boolean> {
    const model = this.owner.getModel()
    if (engineSessionId === undefined || model === '' || !this.isKnownAvailableModel(model)) return true
    const setOption = () => this.setOption(engineSessionId, 'model', model)
    try {
      if (persistDefault) {
        await this.send('session/set_model', { sessionId: engineSessionId, modelId: model })
      } else {
        await setOption()
      }
      return true
    } catch (error) {
      this.owner.debug(`Orvan session/set_model failed: ${(error as Error).message}`)
      return setOption().then(
        () => true,
        (fallbackError: Error) => {
          this.owner.debug(`Orvan model config fallback failed: ${fallbackError.message}`)
          return false
        },
      )
    }
  }

  /** To be called whenever the agent's owner or the user chooses a mode. */
  expectMode(): void {
    this.hasOwnMode = this.isModePending = true
  }

  async forwardPermissionMode(engineSessionId: string | undefined): Promise<void> {
    if (engineSessionId === undefined || !this.connection.isActive) return
    const mode = this.owner.getPermissionMode()
    try {
      const modeId = mapPermissionModeToOrvan(mode)
      await this.send('session/set_mode', { sessionId: engineSessionId, modeId })
    } catch (error) {
      this.owner.debug(`Orvan mode switch failed: ${(error as Error).message}`)
    }
    if (this.owner.getPermissionMode() === mode) this.isModePending = false
  }

  /** Brings the agent's own choices to a session that was created, loaded or is used again. False without its model. */
  async applySessionSettings(engineSessionId: string): Promise<boolean> {
    const [hasModel] = await Promise.all([
      this.forwardModel(engineSessionId, false),
      this.hasOwnMode ? this.forwardPermissionMode(engineSessionId) : undefined,
    ])
    return hasModel
  }

  /** Kept also while no engine session is live: the next one starts with it. */
  async setDataSource(dataSourceId: string, engineSessionId: string | undefined): Promise<void> {
    this.dataSourceId = dataSourceId
    if (engineSessionId !== undefined) await this.setOption(engineSessionId, 'data_source_id', dataSourceId)
  }

  /** An empty one stands for the data source's own. */
  async setDatabase(database: string, engineSessionId: string | undefined): Promise<void> {
    this.database = database
    if (engineSessionId !== undefined) await this.setOption(engineSessionId, 'database', database)
  }

  /** A switch that the live session could not take at once. */
  async repeatDataSource(engineSessionId: string): Promise<void> {
    const options = { data_source_id: this.dataSourceId, database: this.database }
    for (const [name, value] of Object.entries(options)) {
      if (value === undefined) continue
      await this.setOption(engineSessionId, name, value).catch((error: Error) =>
        this.owner.debug(`Orvan data source switch failed: ${error.message}`),
      )
    }
  }

  /** What a new or loaded engine session is told of the warehouse. */
  buildSessionMeta(): Record<string, string> {
    const dataSourceId = this.dataSourceId ?? this.config.session?.dataSourceId
    const database = this.database ?? this.config.session?.database
    return { ...(dataSourceId && { data_source_id: dataSourceId }), ...(database && { database }) }
  }

  private setOption(engineSessionId: string, configId: string, value: string): Promise<unknown> {
    return this.send('session/set_config_option', { sessionId: engineSessionId, configId, value })
  }

  private send(method: string, params: LooseRecord): Promise<unknown> {
    return this.connection.callAcp(method, params, { timeoutMs: SETTING_TIMEOUT_MS })
  }
}
