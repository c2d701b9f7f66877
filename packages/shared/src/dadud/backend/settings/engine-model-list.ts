import { join } from 'node:path'
import { getOrvanConfigDir } from '../../../utils/orvan-config-dir'
import { readJsonFileSync } from '../../../utils/json-files'
import type { EngineModel } from '../../core/agent-types'
import { toOrvanModelDefinition } from './engine-models'
import { callOrvanSettingsAcpMethod, type OrvanAcpCallOptions } from './engine-settings-client'
import { asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'

export interface EngineModelList {
  models: EngineModel[]
  /** May be empty, and need not be among the models. */
  serverDefault: string
}

function readUserEntries(): LooseRecord[] {
  let settings: unknown
  try {
    settings = readJsonFileSync(join(getOrvanConfigDir(), 'settings.json'))
  } catch {
    // Without a readable file there are no entries either.
  }
  return asRecords(asRecord(asRecord(settings).modelProviders).openai)
}

/** The providers that the user connected, as the engine's settings file lists them. */
function readUserProviders(): { ids: string[]; baseUrls: string[]; models: EngineModel[] } {
  const entries = readUserEntries()
  const models = entries
    .filter((entry) => asText(entry.id) !== undefined)
    .map((entry) => toOrvanModelDefinition({ modelId: entry.id, name: entry.name, supportsThinking: false }))
    .filter((model) => model !== undefined)
  return {
    ids: models.map((model) => model.id),
    baseUrls: entries.map((entry) => asText(entry.baseUrl)).filter((url) => url !== undefined),
    models,
  }
}

export function readUserModelIds(): string[] {
  return readUserProviders().ids
}

/** The models that the same provider offers for the same key, with the named one. */
export function listModelsOfSameProvider(modelId: string | undefined): { id: string }[] {
  const entries = readUserEntries()
  const own = entries.find(({ id }) => id === modelId)
  return entries.flatMap(({ id, baseUrl, envKey }) =>
    typeof id === 'string' && own && baseUrl === own.baseUrl && envKey === own.envKey ? { id } : [],
  )
}

/** The engine may name a model at more length than the user did, or the other way round. */
export function isUserModel(id: string, userIds: readonly string[]): boolean {
  return userIds.some((wanted) => id.includes(wanted) || wanted.includes(id))
}

/** The engine's models, as far as they belong to the providers that the user connected. */
export function selectUserModels(
  answer: LooseRecord,
  user: ReturnType<typeof readUserProviders>,
): EngineModelList {
  if (user.ids.length === 0 && user.baseUrls.length === 0) return { models: [], serverDefault: '' }
  const all = asRecords(answer.providers)
  const own = all.filter((provider) => user.baseUrls.includes(provider.baseUrl as string))
  const entries = (own.length > 0 ? own : all).flatMap((provider) => asRecords(provider.models))

  const models = new Map<string, EngineModel>()
  let serverDefault = asText(asRecord(answer.current).modelId) ?? ''
  for (const entry of entries) {
    const model = toOrvanModelDefinition(entry)
    if (!model) continue
    if (serverDefault === '' && entry.isCurrent === true) serverDefault = model.id
    if (!models.has(model.id)) models.set(model.id, model)
  }
  if (models.size === 0) throw new Error('Orvan ACP workspace providers did not return models')

  const isWanted = ({ id }: EngineModel) => user.ids.length === 0 || isUserModel(id, user.ids)
  const wanted = [...models.values()].filter(isWanted)
  return { models: wanted.length > 0 ? wanted : user.models, serverDefault }
}

export async function fetchOrvanModelsViaSharedAcp(options: OrvanAcpCallOptions): Promise<EngineModelList> {
  const answer = await callOrvanSettingsAcpMethod(options, 'orvan/status/workspace/providers')
  return selectUserModels(answer, readUserProviders())
}
