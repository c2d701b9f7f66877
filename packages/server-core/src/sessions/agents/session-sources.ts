/*
 * Connects the agent of a session to the sources that the session has enabled. A new turn, a
 * reload after changed source files and an agent's wish for a further source lead to one function,
 * which builds servers from the usable sources and hands them to the agent and its bridge. That
 * function reads the enabled slugs from the managed session, so a change to the list has to be
 * made before it is called. Refreshed tokens likewise have to come before the build.
 */
import { isLocalMcpEnabled } from '@lumet/shared/config/workspaces/workspace-folder'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { NOT_SIGNED_IN_HERE, recallSignIns } from '@lumet/shared/sources/save-source'
import { getSourcesBySlugs, isSourceUsable, loadAllSources } from '@lumet/shared/sources/source-lookup'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import type { SourceServers } from './source-seams'

/**
 * One object is handed to whoever builds without a source runtime, so nothing may write into its
 * maps or its error list.
 */
const NO_SERVERS: SourceServers = { mcpServers: {}, apiServers: {}, errors: [] }

function buildSessionServers(
  context: SessionContext,
  managed: ManagedSession,
  sources: LoadedSource[],
): Promise<SourceServers> {
  // Without a runtime the agent still hears the slugs of its usable sources, but gets no servers
  // for them, and activateSource then takes the missing slug for a failed build.
  if (!context.sourceRuntime) return Promise.resolve(NO_SERVERS)
  return context.sourceRuntime.buildServersFromSources(sources, {
    sessionPath: getSessionPath(managed.workspace.rootPath, managed.id),
    tokenRefresh: managed.tokenRefreshManager,
    summarize: managed.dadud?.getSummarizeCallback(),
  })
}

function getUsableSources({ workspace, enabledSourceSlugs = [] }: ManagedSession): LoadedSource[] {
  // The slug of a source that isn't usable stays in the session's list and is passed over here, so
  // the source joins in at a later connect once it is usable.
  return getSourcesBySlugs(workspace.rootPath, enabledSourceSlugs).filter(isSourceUsable)
}

/** Before each turn: the agent hears of all sources, and gets servers for those that the session uses. */
export async function applySessionSources(
  context: SessionContext,
  managed: ManagedSession,
  agent: Agent,
): Promise<void> {
  const { workspace, enabledSourceSlugs = [] } = managed
  // Awaited before the sources are read again below, so that what the agent hears of them, and
  // which ones count as usable, is settled afterwards.
  await recallSignIns(getSourcesBySlugs(workspace.rootPath, enabledSourceSlugs))
  agent.setAllSources(loadAllSources(workspace.rootPath))
  // The agent has heard of the workspace's sources by now, so it can still ask for one, even
  // though the session has none enabled.
  if (enabledSourceSlugs.length === 0) return
  // A failed refresh costs a warning and not the turn: the sources are connected all the same.
  const failed = await refreshOAuthTokensIfNeeded(managed)
  if (failed.length > 0) context.log.warn('[OAuth] Some sources failed token refresh:', failed)
  await connectSources(context, managed, agent, 'send message')
}

/** Gives the slugs of the sources that have to be signed in to again. */
async function refreshOAuthTokensIfNeeded(managed: ManagedSession): Promise<string[]> {
  const { tokenRefreshManager: tokens, workspace, enabledSourceSlugs = [] } = managed
  if (!tokens) return []
  const due = await tokens.getSourcesNeedingRefresh(getSourcesBySlugs(workspace.rootPath, enabledSourceSlugs))
  if (due.length === 0) return []
  const { failed } = await tokens.refreshSources(due)
  return failed.map(({ source }) => source.config.slug)
}

export async function connectSources(
  context: SessionContext,
  managed: ManagedSession,
  agent: Agent,
  reason: string,
): Promise<SourceServers> {
  const { id, workspace, poolServer } = managed
  const sources = getUsableSources(managed)
  const servers = await buildSessionServers(context, managed, sources)
  if (servers.errors.length > 0) context.log.warn('Source build errors:', servers.errors)
  const { mcpServers, apiServers } = servers
  // The slugs are those of the usable sources, whether or not they were built: one whose build
  // failed is named here and has no entry in either map.
  await agent.setSourceServers(
    mcpServers,
    apiServers,
    sources.map(({ config }) => config.slug),
  )
  await agent.applyBridgeUpdates({
    sessionPath: getSessionPath(workspace.rootPath, id),
    enabledSources: sources,
    mcpServers,
    sessionId: id,
    workspaceRootPath: workspace.rootPath,
    context: reason,
    poolServerUrl: poolServer?.url,
  })
  const counts = `${Object.keys(mcpServers).length} MCP, ${Object.keys(apiServers).length} API`
  context.log.info(`Sources applied to session ${id} (${reason}): ${counts}`)
  return servers
}

/** Why a tool may not be called that the turn began with: its user may have taken the source away since. */
export function explainLostSource({ workspace, mcpPool }: ManagedSession, tool: string): string | undefined {
  // A missing pool, or a tool that the pool assigns to no source, gives undefined, which means
  // that nothing speaks against the call.
  const slug = mcpPool?.getSourceSlug(tool)
  if (!slug) return undefined
  // Another machine that shares the folder may say of itself that it has no secret.
  const isThere = ({ config }: LoadedSource): boolean =>
    (isSourceUsable({ config }) || (config.enabled && config.connectionError === NOT_SIGNED_IN_HERE)) &&
    (config.mcp?.transport !== 'stdio' || isLocalMcpEnabled(workspace.rootPath))
  // Looked up anew at each call, so that changes since the turn began count. A deleted source
  // gives an empty list, for which some() is false; a usable stdio source fails too once the
  // workspace has local MCP switched off.
  return getSourcesBySlugs(workspace.rootPath, [slug]).some(isThere)
    ? undefined
    : 'Nothing was done: the source of this tool was deleted, switched off or signed out of during this turn.'
}

/** After changes to source files. A session without an agent, or with a running turn, takes them up by itself. */
export async function reloadSourcesForWorkspace(
  context: SessionContext,
  workspaceRootPath: string,
): Promise<void> {
  // Goes over a copy, since sessions may come and go in the map during the awaits. Whether a turn
  // is running is asked when the loop reaches the session, not at the start.
  for (const managed of [...context.sessions.values()]) {
    const agent = managed.dadud
    if (managed.workspace.rootPath !== workspaceRootPath || managed.isProcessing || !agent) continue
    // Caught for each session by itself, so that one failure doesn't keep the later sessions from
    // their reload.
    try {
      agent.setAllSources(loadAllSources(workspaceRootPath))
      await connectSources(context, managed, agent, 'source reload')
    } catch (error) {
      context.log.error(`Failed to reload the sources of session ${managed.id}:`, error)
    }
  }
}

/** The agent wants a source: true when it has its tools from the next turn on. */
export async function activateSource(
  context: SessionContext,
  managed: ManagedSession,
  agent: Agent,
  slug: string,
): Promise<boolean> {
  const [source] = getSourcesBySlugs(managed.workspace.rootPath, [slug])
  if (!source || !isSourceUsable(source)) {
    const reason = source ? 'is disabled or needs authentication' : 'was not found in the workspace'
    context.log.warn(`Cannot activate source ${slug} in session ${managed.id}: it ${reason}`)
    return false
  }
  if (managed.refusedSourceSlugs?.includes(slug)) {
    context.log.info(`Session ${managed.id} leaves source ${slug} off: the user has switched it off`)
    return false
  }
  const { enabledSourceSlugs: before = [] } = managed
  // The slug has to be in the list before connectSources reads it. The Set keeps it from standing
  // there twice: ['a', 'crm'] with 'crm' stays as it is.
  managed.enabledSourceSlugs = [...new Set([...before, slug])]
  const { mcpServers, apiServers } = await connectSources(context, managed, agent, 'source enable')
  if (!(slug in mcpServers) && !(slug in apiServers)) {
    context.log.warn(`Source ${slug} failed to build in session ${managed.id}`)
    // The user may have changed the others meanwhile.
    const isKept = (other: string): boolean => other !== slug || before.includes(slug)
    // Takes the slug out of the present list instead of putting the old one back: if ['a'] became
    // ['a', 'crm'] and the user added 'b' during the build, ['a', 'b'] remains. A slug that was
    // enabled before the request stays.
    managed.enabledSourceSlugs = managed.enabledSourceSlugs.filter(isKept)
    return false
  }
  // Saved and announced after the build has succeeded, so a failed attempt is neither stored nor
  // shown by this function.
  context.persist(managed)
  pushEvents(context, managed, {
    type: 'sources_changed',
    enabledSourceSlugs: managed.enabledSourceSlugs,
  })
  return true
}
