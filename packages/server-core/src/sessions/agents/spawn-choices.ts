/*
 * Gathers the connections, models, sources and defaults that an agent may pick from for a new
 * session. Connections come from the global config, while sources and permission mode come from
 * the asking agent.
 */
import { getDefaultLlmConnection, getLlmConnections } from '@lumet/shared/config/connections/llm-connections'
import type { Agent, EngineModel } from '@lumet/shared/dadud/core/agent-types'
import type { SessionContext } from '../session-context'

/**
 * Empty when there is no model registry or it knows nothing of the connection, so such a
 * connection is still listed, just without models.
 */
export function listConnectionModels({ connectionModels }: SessionContext, slug: string): EngineModel[] {
  return connectionModels?.getRuntimeModelState(slug)?.models ?? []
}

/** What an agent can choose from when it opens a further session. */
export function describeSpawnChoices(context: SessionContext, agent: Agent) {
  const defaultConnection = getDefaultLlmConnection()
  return {
    connections: getLlmConnections().map(({ slug, name, providerType, defaultModel }) => ({
      slug,
      name,
      isDefault: slug === defaultConnection,
      providerType,
      models: listConnectionModels(context, slug).map(({ id }) => id),
      defaultModel,
    })),
    sources: agent.getAllSources().map(({ config: { slug, name, type } }) => ({
      slug,
      name,
      type,
      enabled: agent.isSourceServerActive(slug),
    })),
    defaults: { defaultConnection, permissionMode: agent.getPermissionMode() },
  }
}
