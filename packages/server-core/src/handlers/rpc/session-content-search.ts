/*
 * Looks up the workspace, lets the search service go through its session files with ripgrep, and
 * removes hidden sessions from what was found. The search id ties the log lines of one search
 * together; when the caller gives none, it is made from the current time.
 */
import { getWorkspaceSessionsPath } from '@lumet/shared/config/workspaces/workspace-paths'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { resolveBackendHostTooling } from '@lumet/shared/dadud/backend/process/engine-runtime'
import type { SessionSearchResult } from '@lumet/shared/protocol/session-requests'
import { createScopedLogger } from '../../runtime/console-logger'
import { searchSessions } from '../../services/session-search'
import type { HandlerDeps } from '../handler-deps'

/** Searches the messages of a workspace's sessions, except those of hidden ones. */
export async function searchSessionContent(
  { sessionManager, platform }: HandlerDeps,
  workspaceId: string,
  query: string,
  searchId = Date.now().toString(36),
  clientId?: string,
): Promise<SessionSearchResult[]> {
  const log = createScopedLogger(platform.logger, 'search')
  const workspace = getWorkspaceByNameOrId(workspaceId)
  // An unknown workspace gives an empty result and a warning, so the client can't tell it from a
  // search without hits.
  if (!workspace) {
    log.warn('SEARCH_SESSIONS: Workspace not found:', workspaceId)
    return []
  }
  // Leads from the engine's session ids back to our own. Sessions without an engine id yet are
  // left out of the map.
  const sessions = sessionManager.getSessions(workspace.id)
  const found = await searchSessions(query, {
    sessionsDir: getWorkspaceSessionsPath(workspace.rootPath),
    engineSessions: new Map(
      sessions.flatMap(({ id, sdkSessionId }) => (sdkSessionId ? [[sdkSessionId, id] as const] : [])),
    ),
    ripgrepPath: resolveBackendHostTooling(platform).ripgrepPath,
    log,
    searchId,
    clientId,
  })
  // Read after the search, so a session hidden while it ran is dropped too.
  const hidden = new Set(sessionManager.getSessions().flatMap(({ id, hidden }) => (hidden ? [id] : [])))
  const results = found.filter(({ sessionId }) => !hidden.has(sessionId))
  log.info('ipc:response', { searchId, resultCount: results.length, totalFound: found.length })
  return results
}
