/*
 * Turns one loosely typed entry of the engine's model list into an EngineModel, or into undefined
 * when it has no usable id. Context size and thinking support are looked up along two lists of
 * dotted paths; the first path that holds a value of the right type wins, so the order within each
 * list is its priority.
 */
import { isRecord } from '@lumet/core/is-record'
import type { EngineModel } from '../../core/agent-types'
import { asNumber, asText, valueAt } from '../lenient-record'

// Where engines of different versions and model makers say it, in order of trust.
const CONTEXT_WINDOW_PATHS = [
  '_meta.contextLimit',
  '_meta.contextWindowSize',
  '_meta.contextWindow',
  'contextLimit',
  'contextWindowSize',
  'contextWindow',
  'maxContextWindowTokens',
  '_meta.generationConfig.contextWindowSize',
  '_meta.generationConfig.contextWindow',
  'generationConfig.contextWindowSize',
  'generationConfig.contextWindow',
  '_meta.capabilities.limits.max_context_window_tokens',
  'capabilities.limits.max_context_window_tokens',
]

/**
 * Only a boolean counts as found, and false counts too: `_meta.supportsThinking: false` beats
 * `enableThinking: true` further down.
 */
const THINKING_PATHS = [
  '_meta.supportsThinking',
  '_meta.supportsReasoning',
  '_meta.enableThinking',
  '_meta.enable_thinking',
  'supportsThinking',
  'supportsReasoning',
  'enableThinking',
  'enable_thinking',
  '_meta.generationConfig.enableThinking',
  '_meta.generationConfig.enable_thinking',
  '_meta.generationConfig.extra_body.enableThinking',
  '_meta.generationConfig.extra_body.enable_thinking',
  'generationConfig.enableThinking',
  'generationConfig.enable_thinking',
  'generationConfig.extra_body.enableThinking',
  'generationConfig.extra_body.enable_thinking',
]

/** One entry of the engine's model list. */
export function toOrvanModelDefinition(value: unknown): EngineModel | undefined {
  if (!isRecord(value)) return undefined
  const id = asText(value.modelId)
  if (id === undefined) return undefined
  const name = asText(value.name) ?? id
  const contextWindow = CONTEXT_WINDOW_PATHS.map((path) => asNumber(valueAt(value, path))).find(
    (size) => size !== undefined,
  )
  const supportsThinking = THINKING_PATHS.map((path) => valueAt(value, path)).find(
    (flag) => typeof flag === 'boolean',
  )
  // A size or flag that no path gave is left out as a key, so a reader can tell unknown thinking
  // support from a plain false.
  return {
    id,
    name,
    shortName: name,
    description: typeof value.description === 'string' ? value.description : '',
    provider: 'orvan',
    ...(contextWindow !== undefined && { contextWindow }),
    ...(supportsThinking !== undefined && { supportsThinking }),
  }
}
