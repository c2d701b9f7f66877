import { getDefaultThinkingLevel } from '@lumet/shared/config/connections/llm-connections'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { resolveBackendContext } from '@lumet/shared/dadud/backend/backend-factory'
import type { Agent, EngineSessionInfo, SessionListQuery } from '@lumet/shared/dadud/core/agent-types'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { normalizeThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { tellLeftOut } from '@lumet/shared/utils/storage-problems'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { followWorkspaces } from '../followed-workspaces'
import { tellOfDamagedSessions } from '../load-sessions'
import { isOrvanCanonicalManagedSession, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { removeSession } from '../session-removal'
import { pushListRefreshState, pushSessionListChanged } from '../workspace-pushes'
import { getListingAgent } from './engine-session-agents'
import { repeatPendingDeletions } from './engine-session-changes'
import {
  findOwners,
  isBareMirror,
  isMirror,
  upsertExternalListedSession,
  takeOverNames,
} from './mirrored-sessions'

const SYNC_INTERVAL_MS = 5000
const QUICK_FAILURE_MS = 5000
/** For each page, the engine looks at all its sessions. */
const PAGE_SIZE = 10_000

/**
 * Brings the engine's own list of sessions into that of a workspace, or of all; with `isFirst`, unless that was done
 * since the start. Never fails.
 */
export async function refreshExternalSessions(
  context: SessionContext,
  workspaceId?: string,
  { isFirst = false } = {},
): Promise<void> {
  followWorkspaces(context)
  const { syncedAt } = context.engineMirror
  const workspaces = getWorkspaces()
    .filter(({ id }) => !workspaceId || id === workspaceId)
    .filter(({ id }) => !isFirst || !syncedAt.has(id))
  await Promise.all(workspaces.map((workspace) => refreshExternalSessionsForWorkspace(context, workspace)))
}

async function refreshExternalSessionsForWorkspace(
  context: SessionContext,
  workspace: Workspace,
): Promise<void> {
  const { syncedAt, running } = context.engineMirror
  if (Date.now() - (syncedAt.get(workspace.id) ?? 0) < SYNC_INTERVAL_MS) return
  let sync = running.get(workspace.id)
  if (!sync) running.set(workspace.id, (sync = runSync(context, workspace)))
  await sync
}

async function runSync(context: SessionContext, workspace: Workspace): Promise<void> {
  const { syncedAt, running, unreachable } = context.engineMirror
  pushListRefreshState(context, workspace.id, true)
  try {
    await askTwice(() => doRefreshExternalSessionsForWorkspace(context, workspace))
    unreachable.delete(workspace.id)
    tellOfDamagedSessions(context, workspace)
  } catch (error) {
    unreachable.add(workspace.id)
    context.log.warn(`Failed to sync provider session list for workspace ${workspace.id}:`, error)
  } finally {
    pushListRefreshState(context, workspace.id, false)
    syncedAt.set(workspace.id, Date.now())
    running.delete(workspace.id)
  }
}

/** An engine that died meanwhile has a successor, and without it the chats have neither names nor folders. */
async function askTwice(ask: () => Promise<void>): Promise<void> {
  const start = Date.now()
  await ask().catch((error: unknown) => {
    if (Date.now() - start > QUICK_FAILURE_MS) throw error
    return ask()
  })
}

/** Nothing where the agents keep no list. */
function openListing(context: SessionContext, workspace: Workspace) {
  const defaults = loadWorkspaceConfig(workspace.rootPath)?.defaults
  const backend = resolveBackendContext({ workspaceDefaultConnectionSlug: defaults?.defaultLlmConnection })
  if (!backend.capabilities.listsSessions) return undefined
  const agent = getListingAgent(context, workspace, backend)
  if (!agent.listSessions) return undefined
  const place = {
    cwd: defaults?.workingDirectory ?? workspace.rootPath,
    workspacePath: workspace.rootPath,
  }
  const settings = {
    llmConnection: backend.connection.slug,
    thinkingLevel: normalizeThinkingLevel(defaults?.thinkingLevel) ?? getDefaultThinkingLevel(),
  }
  return { agent, place, settings, askedAt: performance.now() }
}

/**
 * Until the whole list is there, which takes the engine a while when it has to read all chats anew, the one session that
 * is needed now. Never fails.
 */
export async function refreshListedSession(context: SessionContext, managed: ManagedSession): Promise<void> {
  const { workspace, sdkSessionId } = managed
  if (!sdkSessionId || context.engineMirror.syncedAt.has(workspace.id)) return
  try {
    await askTwice(async () => {
      const listing = openListing(context, workspace)
      if (!listing) return
      const { place, ...listed } = listing
      const sessions = await listAll(listed.agent, { ...place, sessionIds: [sdkSessionId] })
      const owners = findOwners(context, workspace.id)
      for (const info of sessions)
        await upsertExternalListedSession(context, { workspace, owners, ...listed, info })
    })
  } catch (error) {
    context.log.warn(`Failed to ask the engine for session ${sdkSessionId}:`, error)
  }
}

async function doRefreshExternalSessionsForWorkspace(
  context: SessionContext,
  workspace: Workspace,
): Promise<void> {
  const listing = openListing(context, workspace)
  if (!listing) return
  const { agent, place, settings, askedAt } = listing
  const sessions = await listAll(agent, place)
  const movedIds = findMovedSessions(context, workspace, sessions)
  if (sessions.length + movedIds.length === 0) tellIfAllAreLost(context, workspace)
  if (movedIds.length > 0) sessions.push(...(await listAll(agent, { ...place, sessionIds: movedIds })))
  void repeatPendingDeletions(context, agent)
  const owners = findOwners(context, workspace.id)
  const listed = { workspace, owners, agent, settings, askedAt }
  takeOverNames(listed, sessions)
  const seen = new Set<string>()
  for (const info of sessions) {
    if (await upsertExternalListedSession(context, { ...listed, info })) seen.add(info.sessionId)
  }
  const hasRemoved = await removeMissingExternalListedSessions(context, workspace, seen)
  context.log.info(`Synced ${seen.size} provider session(s) for workspace ${workspace.id}`)
  if (seen.size === 0 && !hasRemoved) return
  const { syncedAt, unreachable } = context.engineMirror
  pushSessionListChanged(context, workspace.id, !syncedAt.has(workspace.id) || unreachable.has(workspace.id))
}

/** However many there are: a session that isn't listed can't be found any more. */
async function listAll(agent: Agent, place: SessionListQuery): Promise<EngineSessionInfo[]> {
  const sessions: EngineSessionInfo[] = []
  const cursors = new Set<string | undefined>()
  let cursor: string | undefined
  do {
    if (cursors.has(cursor)) throw new Error(`The engine lists the page ${cursor} again`)
    cursors.add(cursor)
    const page = await agent.listSessions!({ ...place, cursor, size: PAGE_SIZE })
    sessions.push(...page.sessions)
    cursor = page.nextCursor
  } while (cursor)
  return sessions
}

/** As when only the app's own folder was brought to a new machine: each chat is listed, without a name or a word. */
function tellIfAllAreLost({ sessions }: SessionContext, { id }: Workspace): void {
  const hadMessages = (managed: ManagedSession): boolean =>
    managed.workspace.id === id &&
    isOrvanCanonicalManagedSession(managed) &&
    !managed.isProcessing &&
    managed.lastMessageRole !== undefined
  if ([...sessions.values()].some(hadMessages))
    tellLeftOut(dirname(getTranscriptPath('any')), { isTranscript: true })
}

/** The engine still knows them under the workspace's former folder. */
function findMovedSessions(
  { sessions, missedSessions }: SessionContext,
  workspace: Workspace,
  listed: readonly EngineSessionInfo[],
): string[] {
  const listedIds = new Set(listed.map(({ sessionId }) => sessionId))
  const known = [...sessions.values()].filter(isOrvanCanonicalManagedSession)
  // Of one whose file is damaged, only the folder's name says which it is.
  const damaged = [...missedSessions].map((missed) => ({ ...missed, sdkSessionId: missed.id }))
  return [...known, ...damaged].flatMap((each) => {
    const id = each.sdkSessionId!
    const isMissing = each.workspace.id === workspace.id && !listedIds.has(id)
    return isMissing && existsSync(getTranscriptPath(id)) ? [id] : []
  })
}

/** True when a session that the engine has deleted went from here too. */
async function removeMissingExternalListedSessions(
  context: SessionContext,
  workspace: Workspace,
  seen: ReadonlySet<string>,
): Promise<boolean> {
  const isMissing = (managed: ManagedSession): boolean =>
    managed.workspace.id === workspace.id &&
    isMirror(managed) &&
    isOrvanCanonicalManagedSession(managed) &&
    !managed.isProcessing &&
    !seen.has(managed.id)
  let hasRemoved = false
  for (const managed of [...context.sessions.values()].filter(isMissing)) {
    if (!isAbsent(getTranscriptPath(managed.id))) {
      // Not listed any more, for instance since the workspace has moved, but still there.
      if (!managed.createdAt) await context.operations.ensureMessagesLoaded(managed)
    } else if (await isBareMirror(managed)) {
      await removeSession(context, managed)
      hasRemoved = true
    }
  }
  return hasRemoved
}
