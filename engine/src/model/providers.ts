import { noteFormerModels, wasOfOtherHost } from '@lumet/shared/dadud/former-models'
import { freeSlug } from '@lumet/shared/utils/name-slug'
import { optionalText } from '../params'
import { asRecord, updateSettings, type Settings, type SettingsScope } from '../settings/settings-file'
import { chooseModel, listModels } from './model-entries'

interface Provider {
  id: string
  label: string
  description: string
  /** Begins the names of the variables that hold its keys, one an address; it also tells which models are its. */
  envKey: string
}

const PROTOCOL = 'openai'
/** The app offers the providers of this group. */
const UI_GROUP = 'tavrel'

const PROVIDERS: Provider[] = [
  {
    id: 'tavrel-ai-gateway',
    label: 'Tavrel AI Gateway',
    description: 'The models that your warehouse offers',
    envKey: 'TAVREL_AI_GATEWAY_API_KEY',
  },
  {
    id: 'openai-compatible',
    label: 'OpenAI-compatible endpoint',
    description: 'Any server that speaks the chat completions protocol',
    envKey: 'OPENAI_COMPATIBLE_API_KEY',
  },
]

const MASKED_KEY = '••••'

function belongsTo(provider: Provider, envKey: unknown): boolean {
  return typeof envKey === 'string' && envKey.startsWith(provider.envKey)
}

function describeConfig(cwd: string, provider: Provider) {
  const isOther = provider.id === 'openai-compatible'
  // Entries that the user wrote into the file by hand have variables of their own.
  const models = listModels(cwd).filter(
    ({ envKey }) =>
      belongsTo(provider, envKey) || (isOther && !PROVIDERS.some((each) => belongsTo(each, envKey))),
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
  return {
    providers: PROVIDERS.map(({ envKey: _envKey, ...provider }, index) => ({
      ...provider,
      uiGroup: UI_GROUP,
      protocol: PROTOCOL,
      protocolOptions: [PROTOCOL],
      showAdvancedConfig: true,
      existingConfig: describeConfig(cwd, PROVIDERS[index]!),
    })),
  }
}

/** Some servers list models for search, speech or pictures first, and the first model answers the first chat. */
const IS_NO_CHAT_MODEL = /embed|rerank|moderation|whisper|\btts\b|dall-e/i

function isHttpUrl(text: string): boolean {
  return URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)
}

/** Writes the provider's models and key into the settings, in place of what it had there for the same address. */
export function connectProvider(cwd: string, params: Record<string, unknown>) {
  const provider = PROVIDERS.find(({ id }) => id === params.providerId)
  if (!provider) return { success: false, error: `Unknown model provider: ${String(params.providerId)}` }
  const protocol = optionalText(params.protocol) ?? PROTOCOL
  if (protocol !== PROTOCOL) return { success: false, error: `Unsupported protocol: ${protocol}` }
  const baseUrl = typeof params.baseUrl === 'string' ? params.baseUrl.trim().replace(/\/+$/, '') : ''
  if (!isHttpUrl(baseUrl))
    return { success: false, error: 'The base URL must begin with http:// or https://' }
  const given: unknown[] = Array.isArray(params.modelIds) ? params.modelIds : []
  const offered = [...new Set(given.filter((id): id is string => typeof id === 'string' && id !== ''))]
  const chatModels = offered.filter((id) => !IS_NO_CHAT_MODEL.test(id))
  const modelIds = chatModels.length > 0 ? chatModels : offered
  if (modelIds.length === 0) return { success: false, error: 'The provider offers no models' }
  const apiKey = typeof params.apiKey === 'string' ? params.apiKey.trim() : ''

  const { enableThinking, contextWindowSize } = asRecord(params.advancedConfig)
  const generationConfig = {
    ...(typeof contextWindowSize === 'number' && { contextWindowSize }),
    ...(enableThinking === true && { extra_body: { enable_thinking: true } }),
  }
  const scope: SettingsScope = params.scope === 'workspace' ? 'workspace' : 'user'
  let firstId: string | undefined
  updateSettings(scope, cwd, (settings) => {
    const providers = asRecord(settings.modelProviders)
    const stored = (Array.isArray(providers.openai) ? providers.openai : []).map(asRecord)
    const isSameAddress = (entry: Settings) => optionalText(entry.baseUrl)?.replace(/\/+$/, '') === baseUrl
    const isFormer = (entry: Settings) => belongsTo(provider, entry.envKey) && isSameAddress(entry)
    const modelOf = (entry: Settings) => optionalText(entry.model) ?? optionalText(entry.id) ?? ''
    const formerKey = optionalText(stored.find(isFormer)?.envKey)
    // A variable of the shell would win over the key that was just given, whoever it is for.
    const isTakenKey = (name: string) =>
      Boolean(process.env[name]) || stored.some(({ envKey }) => envKey === name && name !== formerKey)
    const envKey = freeSlug(formerKey ?? provider.envKey, isTakenKey, '_')
    const others = stored.filter(
      (entry) => !isFormer(entry) && !(isSameAddress(entry) && modelIds.includes(modelOf(entry))),
    )
    // Chats know a model by its id alone, so that it stays what it was, and is never that of another address.
    const isTaken = (id: string) =>
      others.some((entry) => entry.id === id) || wasOfOtherHost(settings, id, baseUrl)
    const entries = modelIds.map((model) => {
      const formerId = stored.find((entry) => isSameAddress(entry) && modelOf(entry) === model)?.id as string
      const longId = `${model}@${new URL(baseUrl).host}`
      const id = [formerId, model].find((id) => id && !isTaken(id)) ?? freeSlug(longId, isTaken)
      return {
        id,
        name: id,
        ...(id !== model && { model }),
        baseUrl,
        envKey,
        ...(Object.keys(generationConfig).length > 0 && { generationConfig }),
      }
    })
    const models: Settings[] = [...others, ...entries]
    noteFormerModels(
      settings,
      stored.filter(({ id }) => !models.some((model) => model.id === id)),
    )
    firstId = entries[0]?.id
    settings.modelProviders = { ...providers, openai: models }
    const keys = Object.entries({ ...asRecord(settings.env), [envKey]: apiKey })
    settings.env = Object.fromEntries(
      // No key outlives its models.
      keys.filter(
        ([name]) =>
          !PROVIDERS.some((each) => belongsTo(each, name)) || models.some(({ envKey }) => envKey === name),
      ),
    )
  })
  return {
    success: true,
    providerId: provider.id,
    providerLabel: provider.label,
    authType: PROTOCOL,
    modelId: firstId,
  }
}

/** Tells whether the engine could call a model: the app decides by it whether set-up is needed. */
export function checkWorkspace(cwd: string) {
  const count = listModels(cwd).length
  const model = chooseModel(cwd)
  const hasToken = Boolean(model?.apiKey)
  const source = !model ? 'none' : model.envKey && process.env[model.envKey] ? 'environment' : 'settings'
  return {
    cells: [
      { kind: 'auth', status: hasToken ? 'ok' : model ? 'warning' : 'error', detail: { source, hasToken } },
      { kind: 'providers', status: count > 0 ? 'ok' : 'error', detail: { count } },
    ],
  }
}
