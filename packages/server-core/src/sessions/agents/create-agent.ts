/*
 * Builds the agent of one session and leaves it on `managed.dadud`. What the session still lacks,
 * such as its data source and connection, is filled in first, since the agent's config is read
 * from the managed session. The tool pools start next, because that config carries the address of
 * their server. Only then is the agent created, wired and initialised, and given its sources and
 * permission mode. When a step fails once the pools are being opened, the session's agent is
 * closed and the error goes on to the caller.
 */
import { getMiniModel } from '@lumet/shared/config/connections/model-registry'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import {
  createBackendFromResolvedContext,
  resolveBackendContext,
  type BackendContext,
} from '@lumet/shared/dadud/backend/backend-factory'
import type { Agent, DadudBackendConfig } from '@lumet/shared/dadud/core/agent-types'
import { hydratePreviousPermissionMode, setPermissionMode } from '@lumet/shared/dadud/permission-mode-state'
import { McpPoolServer } from '@lumet/shared/mcp/mcp-pool-server'
import { createSessionToolPool } from '@lumet/session-tools-core/session-tool-pool'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { getSourcesBySlugs } from '@lumet/shared/sources/source-lookup'
import { getBoundDataSource } from '../../warehouse/workspace-bindings'
import { refreshListedSession } from '../engine-sessions/engine-session-mirror'
import { pushEvents } from '../event-push'
import { buildBackendHostRuntimeContext, getSessionPlatform } from '../host-hooks'
import type { ManagedSession } from '../managed-session'
import { getSessionPermissionMode, persistOrvanApprovalMode } from '../requests/permission-mode'
import type { SessionContext } from '../session-context'
import { toolMetadataStore } from '../turns/tool-metadata-store'
import { buildAgentCallbacks, wireAgent } from './agent-callbacks'
import { closeAgent } from './close-agent'
import { connectSources, explainLostSource } from './session-sources'
import { toWaitingEvent } from '../turns/translate-agent-events'
import { composeTavrelSessionContext, giveWarehouseServer } from './warehouse-context'

export async function createAgent(context: SessionContext, managed: ManagedSession): Promise<Agent> {
  const { id, workspace } = managed
  // Only the engine's list says in which folder the session works.
  await refreshListedSession(context, managed)
  await context.operations.ensureMessagesLoaded(managed)
  // A session's own data source wins; the workspace's binding only fills a gap. It has to be
  // settled before `buildAgentConfig` copies `dataSourceId` into the config.
  const bound = managed.dataSourceId ? undefined : getBoundDataSource(workspace.id)
  if (bound) {
    managed.dataSourceId = bound
    const { database } = managed
    pushEvents(context, managed, { type: 'data_source_changed', dataSourceId: bound, database })
  }
  // Looked up only while nothing is set: an empty text counts as set and stays.
  managed.extraSystemPrompt ??= context.instructions.find(managed.instructionsId)
  const backend = resolveBackendContext({
    sessionConnectionSlug: managed.llmConnection,
    workspaceDefaultConnectionSlug: loadWorkspaceConfig(workspace.rootPath)?.defaults.defaultLlmConnection,
    managedModel: managed.model,
  })
  const { slug } = backend.connection
  // The first agent fixes the connection. The slug may come from the workspace's default, so it is
  // written back to the session: a later agent resolves from that, even if the default has changed
  // by then.
  if (!managed.connectionLocked) {
    managed.llmConnection = slug
    managed.connectionLocked = true
    context.persist(managed)
    pushEvents(context, managed, {
      type: 'connection_changed',
      connectionSlug: slug,
      supportsBranching: true,
    })
  }
  const sessionPath = getSessionPath(workspace.rootPath, id)
  toolMetadataStore.setSessionDir(sessionPath)
  try {
    // Must come before `buildAgentConfig`, which reads `mcpPool` and the URL of `poolServer` from
    // the session.
    await openToolPools(context, managed, sessionPath)
    const agent: Agent = createBackendFromResolvedContext({
      context: backend,
      coreConfig: buildAgentConfig(context, managed, backend),
      hostRuntime: buildBackendHostRuntimeContext(),
    })
    // Set before the steps that may still fail: the `catch` below hands `closeAgent` the session,
    // not the agent.
    managed.dadud = agent
    if (managed.poolServer) {
      // A call to a lost source is answered with the explanation, and the agent's own check is
      // asked only when there is none. The hook needs the agent, so it can't be set when the
      // server starts.
      managed.poolServer.checkCall = async (name, args) =>
        explainLostSource(managed, name) ?? agent.checkToolCall(name, args)
    }
    wireAgent(context, managed, agent)
    // A problem with signing in that comes back as a warning doesn't end the creation: the user is
    // told, at level `error` unless another is given.
    const { authWarning, authWarningLevel: level = 'error' } = await agent.postInit()
    if (authWarning) pushEvents(context, managed, { type: 'info', message: authWarning, level })
    managed.mcpPool?.setSummarizeCallback?.(agent.getSummarizeCallback())
    // The engine lists the pool's tools when it opens the session.
    if (managed.enabledSourceSlugs?.length) await connectSources(context, managed, agent, 'agent creation')
    await giveWarehouseServer(context, managed)
    givePermissionMode(context, managed, agent)
    // The session may have been deleted during any of the waits above. Throwing inside the `try`
    // has the new agent closed rather than returned for a session that is gone.
    if (managed.isDeleted) throw new Error(`Session ${id} was deleted`)
    context.log.info(`Created ${agent.backendName} agent for session ${id}`, {
      model: backend.resolvedModel,
      isResuming: Boolean(managed.sdkSessionId),
    })
    return agent
  } catch (error) {
    await closeAgent(context, managed)
    throw error
  }
}

/** Serves the app's own tools and those of the session's sources to its agent. */
async function openToolPools(
  context: SessionContext,
  managed: ManagedSession,
  sessionPath: string,
): Promise<void> {
  const { sourceRuntime } = context
  // The refresh manager is kept from one agent to the next, while the pool below is made anew each
  // time. Without a source runtime both stay undefined, and the server has only the session tools.
  managed.tokenRefreshManager ??= sourceRuntime?.createTokenRefresh()
  const workspaceRootPath = managed.workspace.rootPath
  managed.mcpPool = sourceRuntime?.createPool({
    workspaceRootPath,
    sessionPath,
    onWaiting(slugs) {
      const names = getSourcesBySlugs(workspaceRootPath, slugs).map(({ config }) => config.name)
      // Waiting for sources is shown only while a turn runs; outside of one, nothing is pushed.
      if (managed.isProcessing) pushEvents(context, managed, toWaitingEvent(names))
    },
  })
  const pools = [
    createSessionToolPool(managed, workspaceRootPath),
    ...(managed.mcpPool ? [managed.mcpPool] : []),
  ]
  const server = new McpPoolServer(pools)
  await server.start()
  // Assigned after the start has succeeded, so the config never takes its URL from a server that
  // failed to start.
  managed.poolServer = server
}

/**
 * Turns the session's state into the backend's config, so all of that state must be in place by
 * now. The session's extra prompt travels in `envOverrides`, and only if it isn't empty, while the
 * field `extraSystemPrompt` gets the composed session context. A preset other than `mini` becomes
 * `default`, and a hidden session gets no automation system. The callbacks are spread last and
 * would win over a field of the same name.
 */
function buildAgentConfig(
  context: SessionContext,
  managed: ManagedSession,
  { connection }: BackendContext,
): DadudBackendConfig {
  const { workspace, mcpPool, poolServer, systemPromptPreset, extraSystemPrompt, lastMessageAt } = managed
  const platform = getSessionPlatform()
  return {
    workspace,
    miniModel: getMiniModel(connection) ?? connection.defaultModel,
    thinkingLevel: managed.thinkingLevel,
    session: {
      id: managed.id,
      workspaceRootPath: workspace.rootPath,
      sdkSessionId: managed.sdkSessionId,
      sdkCwd: managed.sdkCwd,
      createdAt: lastMessageAt,
      lastUsedAt: lastMessageAt,
      workingDirectory: managed.workingDirectory,
      timeZone: managed.triggeredBy?.timezone,
      dataSourceId: managed.dataSourceId,
      database: managed.database,
      model: managed.model,
      llmConnection: managed.llmConnection,
      permissionMode: managed.permissionMode,
      previousPermissionMode: managed.previousPermissionMode,
    },
    mcpPool,
    poolServerUrl: poolServer?.url,
    envOverrides: {
      LUMET_WORKSPACE_PATH: workspace.rootPath,
      ...(extraSystemPrompt && { LUMET_EXTRA_SYSTEM_PROMPT: extraSystemPrompt }),
    },
    isHeadless: false,
    // One watcher serves all sessions of a workspace.
    skipConfigWatcher: true,
    automationSystem: managed.hidden ? undefined : context.automationSystems.get(workspace.rootPath),
    systemPromptPreset: systemPromptPreset === 'mini' ? 'mini' : 'default',
    extraSystemPrompt: composeTavrelSessionContext(managed),
    ...(platform?.isDebugMode && {
      debugMode: { enabled: true, logFilePath: platform.getLogFilePath?.() },
    }),
    ...buildAgentCallbacks(context, managed),
  }
}

/**
 * The mode has to agree in three places: on the managed session, in the mode state kept by session
 * id, and in the agent itself.
 */
function givePermissionMode(context: SessionContext, managed: ManagedSession, agent: Agent): void {
  const { id, previousPermissionMode } = managed
  const mode = getSessionPermissionMode(context, managed)
  managed.permissionMode = mode
  setPermissionMode(id, mode, { changedBy: 'restore' })
  if (previousPermissionMode) hydratePreviousPermissionMode(id, previousPermissionMode)
  agent.setPermissionMode(mode)
  // Not awaited, so the agent is handed out without waiting for it. A session with a mode of its
  // own skips this.
  if (!managed.ownPermissionMode) void persistOrvanApprovalMode(context, mode, id)
}
