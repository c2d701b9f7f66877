import type { DadudBackend, LlmQueryResult } from '@lumet/shared/dadud/core/agent-types'
import { SESSION_TOOL_PREFIX } from '@lumet/shared/dadud/session-tools'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import type * as z from 'zod'
import { buildCallLlmRequest, type CallLlmSchema } from './models/call-llm'
import type { SessionToolResult } from './session-tool'
import { createSessionToolPool } from './session-tool-pool'

// For a backend that offers the session's tools to its model by itself, and not through the session's pool.

const HAND_OVER_TO_USER = [
  'SubmitPlan',
  'source_oauth_trigger',
  'source_google_oauth_trigger',
  'source_slack_oauth_trigger',
  'source_microsoft_oauth_trigger',
  'source_credential_prompt',
]

interface SessionPlace {
  sessionId: string
  workspacePath: string
}

/** Shows the user the plan or the sign-in with which the tool ended the turn; nothing for all other tools. */
export async function handleSessionMcpToolCompletion(
  { sessionId, workspacePath }: SessionPlace,
  toolName: string,
  args: Record<string, unknown>,
): Promise<SessionToolResult | undefined> {
  if (!HAND_OVER_TO_USER.includes(toolName)) return undefined
  const pool = createSessionToolPool({ id: sessionId }, workspacePath)
  const usual = toolName === 'source_credential_prompt' ? { mode: 'bearer' } : {}
  return pool.callTool(SESSION_TOOL_PREFIX + toolName, { ...usual, ...args })
}

export async function preExecuteCallLlm(
  { sessionId, workspacePath }: SessionPlace,
  agent: Pick<DadudBackend, 'queryLlm'>,
  input: z.infer<typeof CallLlmSchema>,
): Promise<LlmQueryResult> {
  const sessionPath = getSessionPath(workspacePath, sessionId)
  return agent.queryLlm(await buildCallLlmRequest(input, { sessionPath }))
}
