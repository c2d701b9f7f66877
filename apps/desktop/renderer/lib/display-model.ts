import type { LlmConnection } from '@lumet/shared/config/config-types'

/**
 * The model that a session shows. One that its connection no longer has gives way to the connection's default; without
 * a list nothing can be said against it.
 */
export function resolveDisplayModel(
  sessionModel: string | undefined,
  connection: Pick<LlmConnection, 'defaultModel' | 'serverDefault' | 'models'> | undefined,
): string {
  const ids = (connection?.models ?? []).map(({ id }) => id).filter(Boolean)
  const isOffered = (model: string | undefined) => !!model && (ids.length === 0 || ids.includes(model))
  const { defaultModel, serverDefault } = connection ?? {}
  return [sessionModel, defaultModel, serverDefault].find(isOffered) ?? ids[0] ?? ''
}
