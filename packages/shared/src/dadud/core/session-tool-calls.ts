/*
 * Carries out what session tools ask of the agent's owner. A completed tool call is turned into a
 * submitted plan or a request to sign in, and a call to spawn a session is either answered with
 * the available choices or handed to the owner's callback. It keeps no state; what it knows comes
 * from the agent and the configured connections.
 */
import { getDefaultLlmConnection, getLlmConnections } from '../../config/connections/llm-connections'
import type { AuthRequest } from '../../protocol/session-events'
import type { AuthRequestType, CredentialInputMode } from '../../sessions/message-types'
import { expandPath } from '../../utils/paths'
import type { DadudBackend, SpawnSessionRequest, SpawnSessionResult } from './agent-types'

type ToolInput = Record<string, unknown>
type ToolAgent = Pick<
  DadudBackend,
  | 'onPlanSubmitted'
  | 'onAuthRequest'
  | 'onSpawnSession'
  | 'getAllSources'
  | 'isSourceServerActive'
  | 'getPermissionMode'
>

/**
 * Doubles as the list of tools that ask for a sign-in: a name that is missing here is ignored
 * after completion.
 */
const AUTH_TYPES = new Map<string, AuthRequestType>([
  ['source_oauth_trigger', 'oauth'],
  ['source_google_oauth_trigger', 'oauth-google'],
  ['source_slack_oauth_trigger', 'oauth-slack'],
  ['source_microsoft_oauth_trigger', 'oauth-microsoft'],
  ['source_credential_prompt', 'credential'],
])

/** Some session tools only end the turn: what they are for happens here, once they have completed. */
export function handleSessionToolCompletion(
  agent: ToolAgent,
  sessionId: string,
  toolName: string,
  input: ToolInput,
): void {
  const { planPath, sourceSlug } = input
  // Without a text as path, the call goes on to the lookup below, finds no type there and ends
  // without effect.
  if (toolName === 'SubmitPlan' && typeof planPath === 'string') return agent.onPlanSubmitted?.(planPath)
  const type = AUTH_TYPES.get(toolName)
  if (!type || typeof sourceSlug !== 'string') return
  // May find nothing; the request is still sent then, with the slug in place of the name.
  const source = agent.getAllSources().find(({ config }) => config.slug === sourceSlug)
  // The input fields for mode, labels, description and hint are added for a credential alone, with
  // "bearer" when no mode was given. For the OAuth types the spread of false adds no keys.
  agent.onAuthRequest?.({
    type,
    requestId: `${Date.now()}-auth`,
    sessionId,
    sourceSlug,
    sourceName: source?.config.name ?? sourceSlug,
    ...(type === 'credential' && {
      mode: (input.mode as CredentialInputMode | undefined) ?? 'bearer',
      labels: input.labels as AuthRequest['labels'],
      description: input.description as string | undefined,
      hint: input.hint as string | undefined,
    }),
  })
}

/** What the model can choose from when it opens a further session. */
function getSpawnSessionHelp(agent: ToolAgent) {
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

export async function spawnSession(
  agent: ToolAgent,
  input: Partial<SpawnSessionRequest> & { help?: boolean },
): Promise<SpawnSessionResult | ReturnType<typeof getSpawnSessionHelp>> {
  // Splits off the fields that need handling; whatever remains in choices reaches the callback
  // unchanged.
  const { help, prompt, workingDirectory, ...choices } = input
  // Comes before the other checks, so help needs no prompt and also works where no session can be
  // opened.
  if (help) return getSpawnSessionHelp(agent)
  if (!prompt?.trim()) {
    throw new Error('prompt is required when not in help mode. Call with help=true to see available options.')
  }
  if (!agent.onSpawnSession) throw new Error('spawn_session is not available in this context.')
  // The prompt is passed on untrimmed. An empty or missing folder leaves its key out, so the
  // callback does not receive an undefined one.
  return agent.onSpawnSession({
    ...choices,
    prompt,
    ...(workingDirectory && { workingDirectory: expandPath(workingDirectory) }),
  })
}
