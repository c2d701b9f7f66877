/*
 * Looks up known models by id, makes readable names for unknown ones, and picks a small model from
 * a connection's own list, without asking the registry there.
 */
import type { LlmConnection } from '../config-types'

export interface ModelDefinition {
  id: string
  name: string
  shortName: string
  description: string
  provider: string
  /** In tokens. */
  contextWindow: number
}

const DEFAULT_MODEL = 'orvan3-coder'

export const MODEL_REGISTRY: readonly ModelDefinition[] = [
  {
    id: DEFAULT_MODEL,
    name: 'Orvan3 Coder',
    shortName: 'Orvan',
    description: 'Default Orvan Code model',
    provider: 'orvan',
    contextWindow: 1_000_000,
  },
]

export function getModelsByProvider(provider: string): ModelDefinition[] {
  return MODEL_REGISTRY.filter((model) => model.provider === provider)
}

function getModelById(modelId: string): ModelDefinition | undefined {
  return MODEL_REGISTRY.find((model) => model.id === modelId)
}

export function getModelDisplayName(modelId: string): string {
  return getModelById(modelId)?.name ?? humanizeModelId(modelId)
}

/** In tokens. */
export function getModelContextWindow(modelId: string): number | undefined {
  // Unlike the name, the size has no fallback: an unknown model gives undefined.
  return getModelById(modelId)?.contextWindow
}

/** A readable name for a model that the registry doesn't know. */
function humanizeModelId(modelId: string): string {
  // 'orvan4-coder' becomes 'Orvan 4-coder', then the pieces 'Orvan 4' and 'coder', then 'Orvan 4
  // Coder'. In 'orvan-max' the hyphen is gone before the split, so 'max' stays in one piece with
  // 'Orvan' and keeps its small letter.
  const name = modelId.slice(modelId.lastIndexOf('/') + 1) || modelId
  return name
    .replace(/^orvan[-_]?/i, 'Orvan ')
    .split(/[-_]/)
    .filter((piece) => piece !== '')
    .map((piece) =>
      /^orvan/i.test(piece) ? `Orvan${piece.slice(5)}` : piece.charAt(0).toUpperCase() + piece.slice(1),
    )
    .join(' ')
    .trimEnd()
}

/** The model for quick side tasks, such as titles and summaries. */
export function findSmallModel(connection: Pick<LlmConnection, 'models'>): string | undefined {
  const ids = (connection.models ?? []).map((model) => (typeof model === 'string' ? model : model.id))
  // Without a flash model the last one is taken, so the list's order matters; an empty list gives
  // undefined.
  return ids.find((id) => id.toLowerCase().includes('flash')) ?? ids.at(-1)
}

export const getMiniModel = findSmallModel
