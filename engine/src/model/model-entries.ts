import { optionalText } from '../params'
import {
  asRecord,
  readMergedSettings,
  readSettingsInForce,
  updateSettings,
  type Settings,
} from '../settings/settings-file'

/** A model that the settings name, with all that a call of it needs. */
export interface ModelEntry {
  id: string
  /** What its endpoint calls it. */
  endpointModel: string
  name: string
  baseUrl: string
  envKey?: string
  apiKey?: string
  contextWindow?: number
  supportsThinking?: boolean
  /** Sent with every request, as the settings give it. */
  extraBody: Record<string, unknown>
}

type FindKey = (name: string) => string | undefined

/** Those of one file. */
function readModels(settings: Settings, findKey: FindKey): ModelEntry[] {
  const stored = asRecord(settings.modelProviders).openai
  const models = (Array.isArray(stored) ? stored : []).flatMap((value): ModelEntry[] => {
    const entry = asRecord(value)
    const id = optionalText(entry.id)
    const baseUrl = optionalText(entry.baseUrl)
    if (!id || !baseUrl) return []
    const envKey = optionalText(entry.envKey)
    const config = asRecord(entry.generationConfig)
    const extraBody = asRecord(config.extra_body)
    return [
      {
        id,
        endpointModel: optionalText(entry.model) ?? id,
        name: optionalText(entry.name) ?? id,
        baseUrl: baseUrl.replace(/\/+$/, ''),
        envKey,
        // Pasted, or read from a file, it often has a line end.
        apiKey: envKey && findKey(envKey)?.trim(),
        ...(typeof config.contextWindowSize === 'number' && { contextWindow: config.contextWindowSize }),
        ...(typeof extraBody.enable_thinking === 'boolean' && {
          supportsThinking: extraBody.enable_thinking,
        }),
        extraBody,
      },
    ]
  })
  return models.filter((model, index) => models.findIndex(({ id }) => id === model.id) === index)
}

/** Files and environment may call their keys alike: the workspace's endpoints get the workspace's, and nobody else does. */
export function listModels(cwd: string): ModelEntry[] {
  const { user, workspace } = readSettingsInForce(cwd)
  const findUserKey: FindKey = (name) => process.env[name] || optionalText(asRecord(user.env)[name])
  const own = asRecord(workspace.env)
  const ofWorkspace = readModels(workspace, (name) =>
    // An empty one says that the endpoint takes none.
    Object.hasOwn(own, name) ? optionalText(own[name]) : findUserKey(name),
  )
  const ofUser = readModels(user, findUserKey).filter(
    ({ id }) => !ofWorkspace.some((model) => model.id === id),
  )
  return [...ofUser, ...ofWorkspace]
}

/** The wanted model, else the default, else the first that the settings name. */
export function chooseModel(cwd: string, wanted?: string): ModelEntry | undefined {
  const models = listModels(cwd)
  const byDefault = asRecord(readMergedSettings(cwd).model).name
  return models.find(({ id }) => id === wanted) ?? models.find(({ id }) => id === byDefault) ?? models[0]
}

export function setDefaultModel(modelId: string): void {
  updateSettings('user', '', (settings) => {
    settings.model = { ...asRecord(settings.model), name: modelId }
  })
}

const describe = (model: ModelEntry) => ({
  modelId: model.id,
  name: model.name,
  _meta: {
    ...(model.contextWindow && { contextLimit: model.contextWindow }),
    ...(model.supportsThinking !== undefined && { supportsThinking: model.supportsThinking }),
  },
})

export function describeModels(cwd: string, wanted?: string) {
  return {
    availableModels: listModels(cwd).map(describe),
    currentModelId: chooseModel(cwd, wanted)?.id ?? null,
  }
}

/** The same models, gathered by the endpoint that offers them. */
export function describeModelsByEndpoint(cwd: string) {
  const models = listModels(cwd)
  const currentId = chooseModel(cwd)?.id
  return {
    current: { modelId: currentId ?? null },
    providers: [...new Set(models.map(({ baseUrl }) => baseUrl))].map((baseUrl) => ({
      baseUrl,
      models: models
        .filter((model) => model.baseUrl === baseUrl)
        .map((model) => ({ ...describe(model), isCurrent: model.id === currentId })),
    })),
  }
}
