import { optionalText } from '../params'
import {
  asRecord,
  readMergedSettings,
  updateSettings,
  type Settings,
  type SettingsScope,
} from '../settings/settings-file'
import { chooseModel, listModels } from './model-entries'

interface Provider {
  id: string
  label: string
  description: string
  uiGroup?: string
  apiKeyPlaceholder: string
  /** Names the variable under which the key is kept; it also tells which models came with this provider. */
  envKey: string
}

const PROTOCOL = 'openai'

const PROVIDERS: Provider[] = [
  {
    id: 'tavrel-ai-gateway',
    label: 'Tavrel AI Gateway',
    description: 'The models that your warehouse offers',
    uiGroup: 'tavrel',
    apiKeyPlaceholder: 'API key of the gateway',
    envKey: 'TAVREL_AI_GATEWAY_API_KEY',
  },
  {
    id: 'openai-compatible',
    label: 'OpenAI-compatible endpoint',
    description: 'Any server that speaks the chat completions protocol',
    apiKeyPlaceholder: 'API key',
    envKey: 'OPENAI_COMPATIBLE_API_KEY',
  },
]

const MASKED_KEY = '••••'

function describeConfig(settings: Settings, provider: Provider) {
  const isOther = provider.id === 'openai-compatible'
  const known = PROVIDERS.map(({ envKey }) => envKey)
  // Entries that the user wrote into the file by hand have variables of their own.
  const models = listModels(settings).filter(
    ({ envKey }) => envKey === provider.envKey || (isOther && !(envKey && known.includes(envKey))),
  )
  const [first] = models
  if (!first) return undefined
  return {
    protocol: PROTOCOL,
    apiKey: models.some(({ apiKey }) => apiKey) ? MASKED_KEY : '',
    modelIds: models.map(({ id }) => id),
    advancedConfig: { enableThinking: first.supportsThinking, contextWindowSize: first.contextWindow },
  }
}

export function listProviders(cwd: string) {
  const settings = readMergedSettings(cwd)
  return {
    providers: PROVIDERS.map(({ envKey: _envKey, ...provider }, index) => ({
      ...provider,
      protocol: PROTOCOL,
      protocolOptions: [PROTOCOL],
      showAdvancedConfig: true,
      existingConfig: describeConfig(settings, PROVIDERS[index]!),
    })),
  }
}

function isHttpUrl(text: string): boolean {
  return URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)
}

/** Writes the provider's models and key into the settings, in place of what it had there before. */
export function connectProvider(cwd: string, params: Record<string, unknown>) {
  const provider = PROVIDERS.find(({ id }) => id === params.providerId)
  if (!provider) return { success: false, error: `Unknown model provider: ${String(params.providerId)}` }
  const protocol = optionalText(params.protocol) ?? PROTOCOL
  if (protocol !== PROTOCOL) return { success: false, error: `Unsupported protocol: ${protocol}` }
  const baseUrl = typeof params.baseUrl === 'string' ? params.baseUrl.trim().replace(/\/+$/, '') : ''
  if (!isHttpUrl(baseUrl))
    return { success: false, error: 'The base URL must begin with http:// or https://' }
  const given: unknown[] = Array.isArray(params.modelIds) ? params.modelIds : []
  const modelIds = [...new Set(given.filter((id): id is string => typeof id === 'string' && id !== ''))]
  if (modelIds.length === 0) return { success: false, error: 'The provider offers no models' }
  const apiKey = typeof params.apiKey === 'string' ? params.apiKey.trim() : ''

  const { enableThinking, contextWindowSize } = asRecord(params.advancedConfig)
  const generationConfig = {
    ...(typeof contextWindowSize === 'number' && { contextWindowSize }),
    ...(enableThinking === true && { extra_body: { enable_thinking: true } }),
  }
  const entries = modelIds.map((id) => ({
    id,
    name: id,
    baseUrl,
    envKey: provider.envKey,
    ...(Object.keys(generationConfig).length > 0 && { generationConfig }),
  }))
  const scope: SettingsScope = params.scope === 'workspace' ? 'workspace' : 'user'
  updateSettings(scope, cwd, (settings) => {
    const providers = asRecord(settings.modelProviders)
    const stored: unknown[] = Array.isArray(providers.openai) ? providers.openai : []
    const others = stored.map(asRecord).filter(
      // Of two entries with one id only the first is used, and it must be the one just connected.
      ({ id, envKey }) => envKey !== provider.envKey && !modelIds.includes(id as string),
    )
    settings.modelProviders = { ...providers, openai: [...others, ...entries] }
    settings.env = { ...asRecord(settings.env), [provider.envKey]: apiKey }
  })
  return {
    success: true,
    providerId: provider.id,
    providerLabel: provider.label,
    authType: PROTOCOL,
    modelId: modelIds[0],
  }
}

/** Tells whether the engine could call a model: the app decides by it whether set-up is needed. */
export function checkWorkspace(cwd: string) {
  const settings = readMergedSettings(cwd)
  const count = listModels(settings).length
  const model = chooseModel(settings)
  const hasToken = Boolean(model?.apiKey)
  const source = !model ? 'none' : model.envKey && process.env[model.envKey] ? 'environment' : 'settings'
  return {
    cells: [
      { kind: 'auth', status: hasToken ? 'ok' : model ? 'warning' : 'error', detail: { source, hasToken } },
      { kind: 'providers', status: count > 0 ? 'ok' : 'error', detail: { count } },
    ],
  }
}
