import { cutText } from '@lumet/core/cut-text'
import { errorText } from '@lumet/core/error-text'
import type { PendingPrompt } from '@lumet/shared/automations/events/pending-prompts'
import { parsePromptReferences } from '@lumet/shared/automations/matching/prompt-references'
import { getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { ensureLabelsExist } from '@lumet/shared/labels/label-operations'
import { skillMentionPattern } from '@lumet/shared/mentions/at-sign-mentions'
import {
  isInterruptionNote,
  ORVAN_RESPONSE_INTERRUPTED_MESSAGE,
} from '@lumet/shared/sessions/interruption-note'
import { loadAllSkills } from '@lumet/shared/skills/skill-folders'
import { loadWorkspaceSources } from '@lumet/shared/sources/source-folders'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** What is to be run; without an automation's name, the session is called after the prompt. */
export type PromptAutomation = Omit<
  PendingPrompt,
  'matcherId' | 'automationName' | 'event' | 'changedSessionId'
> & {
  automationName?: string
  automationIds?: string[]
  /** Called with the new session's id before anything of it is stored: a server that is killed then leaves a trace. */
  onSession?: (sessionId: string) => void
}

export interface PromptAutomationRun {
  sessionId: string
  /** Settles when the first turn has ended; never fails. The session may have got another id by then. */
  ended: Promise<PromptOutcome>
}

export interface PromptOutcome {
  sessionId?: string
  error?: string
  /** What the user should hear of a run that has not failed. */
  remark?: string
}

/** Starts a session with an automation's prompt as its first message. */
export async function executePromptAutomation(
  context: SessionContext,
  workspaceNameOrId: string,
  automation: PromptAutomation,
): Promise<PromptAutomationRun> {
  const { operations, log } = context
  const { prompt, labels, permissionMode = 'safe', mentions, llmConnection, model, timezone } = automation
  const workspace = getWorkspaceByNameOrId(workspaceNameOrId)
  if (!workspace) throw new Error(`Workspace ${workspaceNameOrId} not found`)
  const { id: workspaceId, rootPath } = workspace
  if (llmConnection && !getLlmConnection(llmConnection)) {
    log.warn(`[Automations] llmConnection "${llmConnection}" not found, using default`)
  }
  const mentioned = resolveAutomationMentions(context, rootPath, mentions)
  const automationName = automation.automationName || undefined
  const session = {
    name: automationName ?? `Automation: ${cutText(prompt, 50)}${prompt.length > 50 ? '...' : ''}`,
    slugHint: automationName ?? prompt,
    labels: labels?.length ? ensureLabelsExist(rootPath, labels) : labels,
    ownPermissionMode: permissionMode,
    enabledSourceSlugs: mentioned?.sourceSlugs,
    llmConnection,
    model,
  }
  const { id } = await operations.createSession(workspaceId, session, automation.onSession)
  const managed = context.sessions.get(id)!
  const { automationIds } = automation
  managed.triggeredBy = { automationName, timestamp: Date.now(), timezone, automationIds }
  managed.needsItsModel = model !== undefined && model !== 'fast' && model !== 'default'
  context.persist(managed)
  context.sendEvent({ type: 'session_created', sessionId: id }, workspaceId)
  const { dueAt } = automation
  const options = { skillSlugs: mentioned?.skillSlugs, ...(dueAt && { writtenAt: dueAt }) }
  const ended = operations
    .sendMessage(id, prompt, { options })
    .finally(() => (managed.needsItsModel = false))
    .then(
      () => ({
        sessionId: managed.id,
        error: findTurnError(managed),
        remark: findUnknownMention(managed, prompt, mentions),
      }),
      (error: unknown) => ({ sessionId: managed.id, error: errorText(error) || 'Unknown error' }),
    )
  return { sessionId: id, ended }
}

const QUERIES = /^mcp__tavrel__(execute_|query_)/

/**
 * The error that the turn ended with, if it did, or that it was stopped, or waits for a sign-in, or that of its last
 * query: one that the agent got over doesn't count.
 */
export function findTurnError({ messages, isDeleted }: ManagedSession): string | undefined {
  if (isDeleted) return ORVAN_RESPONSE_INTERRUPTED_MESSAGE
  const last = messages.findLast(
    (message) =>
      message.role === 'error' ||
      message.role === 'plan' ||
      message.role === 'auth-request' ||
      isInterruptionNote(message) ||
      (message.role === 'assistant' && !message.isIntermediate),
  )
  const hasFailed = last && ['error', 'info', 'auth-request'].includes(last.role)
  if (hasFailed) return last.content || 'Unknown error'
  const query = messages.findLast(({ toolName = '' }) => QUERIES.test(toolName))
  return query?.isError ? query.toolResult || 'Unknown error' : undefined
}

/** A name may be that of a source or of a skill; of two with the same name, the source counts. */
function resolveAutomationMentions(
  { log }: SessionContext,
  workspaceRoot: string,
  mentions: readonly string[],
): { sourceSlugs: string[]; skillSlugs: string[] } | undefined {
  if (mentions.length === 0) return undefined
  const sources = new Set(loadWorkspaceSources(workspaceRoot).map(({ config }) => config.slug))
  const skills = new Set(loadAllSkills(workspaceRoot).map(({ slug }) => slug))
  const sourceSlugs = mentions.filter((name) => sources.has(name))
  const skillSlugs = mentions.filter((name) => skills.has(name) && !sources.has(name))
  for (const name of mentions) {
    if (!sources.has(name) && !skills.has(name)) log.warn(`[Automations] Unknown mention: @${name}`)
  }
  return sourceSlugs.length + skillSlugs.length > 0 ? { sourceSlugs, skillSlugs } : undefined
}

/**
 * Of a skill that was renamed, removed or switched off the agent has heard nothing. The name may also be a person's, so
 * this fails no run.
 */
function findUnknownMention(
  { workspace, availableSkillDetails = [] }: ManagedSession,
  prompt: string,
  mentions: readonly string[],
): string | undefined {
  const sources = loadWorkspaceSources(workspace.rootPath).map(({ config }) => config.slug)
  const rest = availableSkillDetails
    .filter(({ modelInvocable }) => modelInvocable !== false)
    .reduce((text, { name }) => text.replace(skillMentionPattern(name), ''), prompt)
  const unknown = parsePromptReferences(rest).find(
    (name) => mentions.includes(name) && !sources.includes(name),
  )
  return unknown && `There is no skill or source @${unknown}`
}
