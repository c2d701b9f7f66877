/*
 * Handles a request for a further session: with `help` it answers with the connections, sources
 * and defaults to choose from, otherwise it checks the prompt and hands the choices to the agent's
 * `onSpawnSession`. Nothing is stored here: the connections come from the configuration, the
 * sources and the permission mode from the agent passed in. A refused request comes out as a
 * rejected promise.
 */
import { getDefaultLlmConnection, getLlmConnections } from '../../config/connections/llm-connections'
import { expandPath } from '../../utils/paths'
import type { DadudBackend, SpawnSessionRequest, SpawnSessionResult } from './agent-types'

type SpawningAgent = Pick<
  DadudBackend,
  'onSpawnSession' | 'getAllSources' | 'isSourceServerActive' | 'getPermissionMode'
>

/** What the model can choose from when it opens a further session. */
function getSpawnSessionHelp(agent: SpawningAgent) {
  const defaultConnection = getDefaultLlmConnection()
  return {
    connections: getLlmConnections().map(({ slug, name, providerType, models = [], defaultModel }) => ({
      slug,
      name,
      isDefault: slug === defaultConnection,
      providerType,
      models: models.map((model) => model.id),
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

/** An agent opens a further session, or asks what there is to choose from. */
export async function spawnFurtherSession(
  agent: SpawningAgent,
  input: Partial<SpawnSessionRequest> & { help?: boolean },
): Promise<SpawnSessionResult | ReturnType<typeof getSpawnSessionHelp>> {
  const { help, prompt, workingDirectory, ...choices } = input
  if (help) return getSpawnSessionHelp(agent)
  if (!prompt?.trim()) {
    throw new Error('prompt is required when not in help mode. Call with help=true to see available options.')
  }
  // Checked after the help branch, so an agent without a handler can still list what there is.
  if (!agent.onSpawnSession) throw new Error('spawn_session is not available in this context.')
  // An absent or empty folder is left out altogether instead of being sent as undefined, and the
  // prompt goes on untrimmed.
  return agent.onSpawnSession({
    ...choices,
    prompt,
    ...(workingDirectory && { workingDirectory: expandPath(workingDirectory) }),
  })
}
