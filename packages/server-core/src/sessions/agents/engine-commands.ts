/*
 * Has an agent list its commands or change its skills, and turns what comes of it into an object
 * with success or an error text. The exported functions all end in withAgent, which works with the
 * session's own agent or with a draft one. Discovery hands it no session and so gets a draft
 * agent, yet applies the snapshot to the session that was found. A skill change is followed by a
 * second look at the commands, which can fail without making the change a failure.
 */
import { getDefaultThinkingLevel } from '@lumet/shared/config/connections/llm-connections'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { resolveBackendContext } from '@lumet/shared/dadud/backend/backend-factory'
import type { Agent, AvailableCommandsSnapshot } from '@lumet/shared/dadud/core/agent-types'
import type {
  OrvanSkillDeleteRequest,
  OrvanSkillDeleteResult,
  OrvanSkillEnableRequest,
  OrvanSkillEnableResult,
  OrvanSkillInstallRequest,
  OrvanSkillInstallResult,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { normalizeThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type {
  AvailableCommandsOptions,
  AvailableCommandsResult,
} from '@lumet/shared/protocol/session-commands'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import type { SkillChangeResult } from '../session-operations'
import { applyAvailableCommandsSnapshot } from './available-commands'
import { withDraftAgent } from './draft-agents'

// The slash commands and skills that the engine offers in a session, or in a chat that is none yet. Nothing is raised.

/** Asks anew: a session's own agent knows only the skills that there were when its engine session was opened. */
export function refreshAvailableCommands(
  context: SessionContext,
  sessionId: string,
  options: AvailableCommandsOptions = {},
): Promise<AvailableCommandsResult> {
  // Undefined for an unknown id as well as for a session of another workspace. The options alone
  // then say where to look.
  const session = findSession(context, sessionId, options)
  // What the caller names goes before what the session has. The draft agent can't be made without
  // a workspace, so a bare session id is enough only because the session fills it in here.
  const place = {
    workspaceId: options.workspaceId ?? session?.workspace.id,
    workingDirectory: options.workingDirectory ?? session?.workingDirectory,
  }
  return withAgent(context, undefined, { ...options, ...place }, 'slash command discovery', async (agent) => {
    if (!agent.refreshAvailableCommands) {
      throw new Error('Provider does not support slash command discovery')
    }
    const snapshot = await agent.refreshAvailableCommands()
    // Skills alone are enough: no commands and one skill pass. With both lists empty, or no
    // snapshot at all, the error comes before anything is applied, so the session keeps what it
    // had.
    if (!snapshot?.availableCommands.length && !snapshot?.availableSkills?.length) {
      throw new Error('No provider slash commands available')
    }
    if (session) applyAvailableCommandsSnapshot(context, session, snapshot, 'explicit refresh')
    return snapshot
  })
}

/** A session of another workspace would show the skills of that one. */
function findSession(
  { sessions }: SessionContext,
  sessionId: string,
  { workspaceId }: AvailableCommandsOptions = {},
): ManagedSession | undefined {
  // Without a workspace id the session is taken wherever it belongs. With one that doesn't match,
  // the callers go on as if there were no session, with a draft agent in the workspace that was
  // named.
  const managed = sessions.get(sessionId)
  return workspaceId === undefined || managed?.workspace.id === workspaceId ? managed : undefined
}

export function installOrvanSkill(
  context: SessionContext,
  sessionId: string,
  request: OrvanSkillInstallRequest,
  options?: AvailableCommandsOptions,
): Promise<SkillChangeResult<OrvanSkillInstallResult>> {
  // An agent that lacks the method gives undefined here, which changeSkill reports as not
  // supported. The same holds for deletion and enabling.
  return changeSkill(context, sessionId, options, 'skill installation', (agent) =>
    agent.installSkill?.(request),
  )
}

export function deleteOrvanSkill(
  context: SessionContext,
  sessionId: string,
  request: OrvanSkillDeleteRequest,
  options?: AvailableCommandsOptions,
): Promise<SkillChangeResult<OrvanSkillDeleteResult>> {
  return changeSkill(context, sessionId, options, 'skill deletion', (agent) => agent.deleteSkill?.(request))
}

export function setOrvanSkillEnabled(
  context: SessionContext,
  sessionId: string,
  request: OrvanSkillEnableRequest,
  options?: AvailableCommandsOptions,
): Promise<SkillChangeResult<OrvanSkillEnableResult>> {
  return changeSkill(context, sessionId, options, 'skill updates', (agent) =>
    agent.setSkillEnabled?.(request),
  )
}

function changeSkill<Skill>(
  context: SessionContext,
  sessionId: string,
  options: AvailableCommandsOptions | undefined,
  purpose: string,
  change: (agent: Agent) => Promise<Skill> | undefined,
): Promise<SkillChangeResult<Skill>> {
  const managed = findSession(context, sessionId, options)
  return withAgent(context, managed, options, purpose, async (agent) => {
    const skill = await change(agent)
    // Thrown inside the work, so that withAgent logs it and the caller gets success: false with
    // this text.
    if (!skill) throw new Error(`Provider does not support ${purpose}`)
    const snapshot = await refreshAfterChange(context, agent)
    if (managed && snapshot) applyAvailableCommandsSnapshot(context, managed, snapshot, `${purpose} refresh`)
    // When the refresh gave nothing, spreading undefined adds no fields, and the result holds the
    // skill alone.
    return { skill, ...snapshot }
  })
}

/** The skill is changed, whatever comes of this. */
async function refreshAfterChange(
  { log }: SessionContext,
  agent: Agent,
): Promise<AvailableCommandsSnapshot | undefined> {
  try {
    // The await matters: a promise returned without it would reject outside this try, and a change
    // that was made would be reported as failed.
    return await agent.refreshAvailableCommands?.()
  } catch (error) {
    log.warn(`Command refresh after a skill change failed: ${(error as Error).message}`)
    return undefined
  }
}

/**
 * The result's own fields are optional because a failure carries only success and error.
 */
type Outcome<Result> = { success: boolean; error?: string } & Partial<Result>

/** The session's agent, or for a chat without a session one that lives for this call only. */
async function withAgent<Result extends object>(
  context: SessionContext,
  managed: ManagedSession | undefined,
  options: AvailableCommandsOptions = {},
  purpose: string,
  work: (agent: Agent) => Promise<Result>,
): Promise<Outcome<Result>> {
  try {
    // Getting the agent stands inside the try as well, so an engine that doesn't start ends as a
    // result with an error, like work that fails.
    const result = managed
      ? await work(await context.operations.getOrCreateDadud(managed))
      : await withAgentOfDraft(context, options, purpose, work)
    return { success: true, ...result }
  } catch (error) {
    const { message } = error as Error
    context.log.warn(`${purpose} failed for ${managed ? `session ${managed.id}` : 'a draft'}: ${message}`)
    return { success: false, error: message } as Outcome<Result>
  }
}

async function withAgentOfDraft<Result>(
  context: SessionContext,
  options: AvailableCommandsOptions,
  purpose: string,
  work: (agent: Agent) => Promise<Result>,
): Promise<Result> {
  const { workspaceId, llmConnection, model, permissionMode, thinkingLevel } = options
  // Only an unknown session leaves the workspace open at this point, as a found one either brought
  // its own agent or lent its workspace id. Hence the wording.
  if (!workspaceId) throw new Error('Session not found')
  const workspace = getWorkspaceByNameOrId(workspaceId)
  if (!workspace) throw new Error(`Workspace ${workspaceId} not found`)
  const defaults = loadWorkspaceConfig(workspace.rootPath)?.defaults
  const backend = resolveBackendContext({
    sessionConnectionSlug: llmConnection,
    workspaceDefaultConnectionSlug: defaults?.defaultLlmConnection,
    managedModel: model,
  })
  // What the caller chose comes first, then the workspace's defaults. For the thinking level there
  // is a third step: if neither value normalizes to a level, getDefaultThinkingLevel decides.
  const draft = {
    workspace,
    backend,
    purpose: `draft ${purpose}`,
    workingDirectory: options.workingDirectory ?? defaults?.workingDirectory,
    model,
    permissionMode: permissionMode ?? context.globalPermissionMode,
    thinkingLevel:
      normalizeThinkingLevel(thinkingLevel) ??
      normalizeThinkingLevel(defaults?.thinkingLevel) ??
      getDefaultThinkingLevel(),
  }
  return withDraftAgent(context, draft, work)
}
