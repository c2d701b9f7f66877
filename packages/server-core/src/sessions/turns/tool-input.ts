import { MODEL_REGISTRY } from '@lumet/shared/config/connections/model-registry'
import { formatToolInputPaths } from '@lumet/shared/utils/display-paths'

/** A call's input as the conversation shows it: with short paths, and the id of a model that was named otherwise. */
export function prepareToolInput(
  toolName: string,
  input: Record<string, unknown> | undefined,
): Record<string, unknown> {
  const prepared = formatToolInputPaths(input ?? {})
  if (toolName !== 'mcp__session__call_llm' || typeof prepared.model !== 'string') return prepared
  return { ...prepared, model: findModelId(prepared.model) ?? prepared.model }
}

function findModelId(name: string): string | undefined {
  const lower = name.toLowerCase()
  const model =
    MODEL_REGISTRY.find(({ id }) => id === name) ??
    MODEL_REGISTRY.find(({ shortName }) => shortName.toLowerCase() === lower) ??
    MODEL_REGISTRY.find((each) => each.name.toLowerCase() === lower)
  return model?.id
}
