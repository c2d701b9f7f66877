/*
 * Answers what a client asks about the server itself, such as its workspaces, memory, health and
 * running sessions, and creates new workspaces. The handlers read live state from the session
 * manager and the process at each request, so nothing here is cached. Storage problems are the
 * exception: they wait in memory until a client first collects them, and from then on are pushed
 * to all clients. That buffer and its flag belong to one call of the registering function.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import {
  ensureDefaultWorkspacesDir,
  generateSlug,
  getDefaultWorkspacesDir,
} from '@lumet/shared/config/workspaces/workspace-paths'
import { addWorkspace, setActiveWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { HealthCheck, WorkspaceInfo } from '@lumet/shared/protocol/app-requests'
import { SERVER_INFO } from '@lumet/shared/protocol/contracts/server-info'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { onStorageProblem, type StorageProblem } from '@lumet/shared/utils/storage-problems'
import type { HandlerDeps, ServerHandlerContext } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'

const GIB = 1024 ** 3
/**
 * Comes to 1,610,612,736 bytes. A heap of exactly this size already fails the check, since only
 * smaller ones pass.
 */
const UNHEALTHY_HEAP_BYTES = 1.5 * GIB

/** What a client can learn of the server before it has chosen a workspace. */
export function registerServerHandlers(
  server: RpcServer,
  deps: HandlerDeps,
  serverContext: ServerHandlerContext,
): void {
  const { sessionManager: sessions, platform } = deps
  let isHeard = false
  // Problems may turn up before any client is there to be told, so they are kept in order of
  // arrival until the first request for them.
  const unheard: StorageProblem[] = []
  onStorageProblem((problem) => {
    if (isHeard) server.push(SERVER_INFO.onStorageProblem, { to: 'all' }, problem)
    else unheard.push(problem)
  })
  registerHandlers(server, SERVER_INFO, {
    takeStorageProblems: () => {
      // Raising the flag and emptying the list happen in one synchronous step, so no problem can
      // slip between them or be delivered twice. The flag is not lowered again: a second caller
      // gets an empty list and hears of later problems by push.
      isHeard = true
      return unheard.splice(0)
    },
    getServerWorkspaces: () => {
      const workspaces = sessions.getWorkspaces().map(toWorkspaceInfo)
      // The log gets ids and names only, though the answer holds more.
      const names = workspaces.map(({ id, name }) => ({ id, name }))
      platform.logger.info(`[server:getWorkspaces] returning ${names.length} workspaces:`, names)
      return workspaces
    },
    createServerWorkspace: makeOnce((_ctx, name: unknown) => createServerWorkspace(deps, name)),
    // Uptime is given in whole seconds, so 90,400 ms reads as 90. Memory figures stay in bytes.
    getServerReport: () => {
      const { heapUsed, heapTotal, rss } = process.memoryUsage()
      return {
        serverId: serverContext.serverId,
        version: platform.appVersion,
        uptime: Math.round((Date.now() - serverContext.startedAt) / 1000),
        connectedClients: serverContext.getConnectedClientCount(),
        workspaces: sessions.getWorkspaces().map(({ id, name, slug }) => ({
          id,
          name,
          slug,
          activeSessions: sessions.getActiveSessionCount(id),
          ...sessions.getWorkspaceAutomationSummary(id),
        })),
        memory: { heapUsed, heapTotal, rss },
      }
    },
    getServerHealth: () => getHealthCheck(deps),
    getActiveSessions: () => sessions.getActiveSessionsInfo(),
    getServerHomeDir: () => homedir(),
  })
}

/**
 * Taking these three fields out by name keeps them from the client, but a field newly added to the
 * workspace type passes through unless it is listed here too.
 */
function toWorkspaceInfo(workspace: Workspace): WorkspaceInfo {
  const { rootPath: _root, createdAt: _created, remoteServer: _remote, ...info } = workspace
  return info
}

function createServerWorkspace({ sessionManager, platform }: HandlerDeps, given: unknown): WorkspaceInfo {
  // Anything but a string becomes empty and is refused just like a name of blanks.
  const name = typeof given === 'string' ? given.trim() : ''
  if (!name) throw new Error('Workspace name is required')
  ensureDefaultWorkspacesDir()
  const root = join(getDefaultWorkspacesDir(), generateSlug(name))
  let rootPath = root
  // Tries names until one is free: if `notes` and `notes-1` exist, the loop ends at `notes-2`. A
  // plain file of that name counts as taken too.
  for (let i = 1; existsSync(rootPath); i++) rootPath = `${root}-${i}`

  const workspace = addWorkspace({ name, rootPath })
  setActiveWorkspace(workspace.id)
  // Its automations are to run from now on, not only after a restart.
  sessionManager.setupConfigWatcher(workspace.rootPath, workspace.id)
  platform.logger.info(`Created workspace "${name}" at ${workspace.rootPath} (server:createWorkspace)`)
  return toWorkspaceInfo(workspace)
}

function getHealthCheck({ sessionManager }: HandlerDeps): HealthCheck {
  const { heapUsed } = process.memoryUsage()
  const checks: HealthCheck['checks'] = [
    checkSessionManager(sessionManager),
    {
      name: 'memory',
      status: heapUsed < UNHEALTHY_HEAP_BYTES ? 'pass' : 'fail',
      message: `Heap: ${Number((heapUsed / GIB).toFixed(2))} GB`,
    },
  ]
  // One failed check is enough to make the whole server unhealthy; the list still shows which one
  // it was.
  return { status: checks.every(({ status }) => status === 'pass') ? 'ok' : 'unhealthy', checks }
}

function checkSessionManager(sessionManager: HandlerDeps['sessionManager']): HealthCheck['checks'][number] {
  const name = 'session_manager'
  // A session manager that throws here becomes a failed check, so the health request itself still
  // gets an answer.
  try {
    const { length } = sessionManager.getWorkspaces()
    return { name, status: 'pass', message: `${length} workspace(s) loaded` }
  } catch {
    return { name, status: 'fail', message: 'SessionManager not initialized' }
  }
}
