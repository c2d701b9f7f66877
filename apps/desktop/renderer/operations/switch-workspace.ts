import { waitAtMost } from '@lumet/core/time-limit'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { unsentChatAtomFamily, UNSENT_CHATS } from '@/atoms/page-cells'
import { sessionFromMeta } from '@/atoms/session-meta'
import { loadedSessionsAtom, workspaceSessionsAtom } from '@/atoms/sessions'
import {
  getServerKey,
  isBetweenServersAtom,
  sessionListLoadingAtom,
  sessionLoadErrorAtom,
  sessionsLoadedAtom,
  windowWorkspaceAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { getWorkspaceSessionMetas } from '@/atoms/workspace-sessions'
import { formatSessionLoadFailure } from '@/lib/sessions/session-loading'
import { isOnServerOf, leaveServer } from './leave-server'
import { endAnsweredQuestions, leaveRequests } from './pending-requests'
import { showStoredPermissionMode } from './global-permission-mode'
import { reconcileLoadedSessionPermissionModes } from './permission-modes'
import { readSessions } from './reused-session-ids'
import type { Root } from './root'
import { orSayWhyNot, sayWhyNot } from './say-why-not'
import { applyLoadedSessions, followRunningSessions } from './session-list'

const DRAFTS_PATIENCE_MS = 3000

export interface SelectWorkspaceOptions {
  /** Shown once the workspace is in place. */
  route?: string
  suppressSessionListLoading?: boolean
}

/** Moves the window to another workspace, one switch after the other, or opens a window for it. */
export async function handleSelectWorkspace(
  root: Root,
  workspaceId: string,
  openInNewWindow = false,
  { route, suppressSessionListLoading }: SelectWorkspaceOptions = {},
): Promise<void> {
  const { api, store, workspaceSwitch } = root
  if (openInNewWindow) {
    // A workspace that is shown has a window already, and that would only come to the front.
    const isShown = store.get(windowWorkspaceIdAtom) === workspaceId
    const opening = isShown ? api.menuNewWindow() : api.openWorkspace(workspaceId)
    return orSayWhyNot(opening, 'toast.failedToOpenWorkspace')
  }
  // One whose way back has failed is shown, but the window is not there.
  const shown = store.get(isBetweenServersAtom) ? null : store.get(windowWorkspaceIdAtom)
  if (workspaceId === (workspaceSwitch.target ?? shown)) {
    // The latest click says what shows there.
    if (workspaceSwitch.target && route !== undefined) workspaceSwitch.pendingRoute = { workspaceId, route }
    return workspaceSwitch.last
  }
  workspaceSwitch.pendingRoute = route === undefined ? undefined : { workspaceId, route }
  workspaceSwitch.target = workspaceId
  store.set(sessionLoadErrorAtom, null)
  if (!suppressSessionListLoading) store.set(sessionListLoadingAtom, true)
  const count = ++workspaceSwitch.count
  workspaceSwitch.stopReading?.()
  // A list that is still on its way is the old workspace's.
  root.listRequest++
  const isNewest = () => workspaceSwitch.count === count
  workspaceSwitch.last = workspaceSwitch.last.then(async () => {
    if (!isNewest()) return
    try {
      await runSwitch(root, workspaceId, isNewest)
    } catch (error) {
      console.error(`[App] Failed to switch workspace to ${workspaceId}:`, error)
      if (isNewest()) {
        sayWhyNot(error, 'toast.failedToOpenWorkspace')
        await stayWhereWeAre(root)
      }
    }
    if (isNewest()) workspaceSwitch.target = undefined
  })
  await workspaceSwitch.last
}

/** While a window moves, its server tells of another workspace than the one that is shown. */
export async function waitUntilMoved({ workspaceSwitch }: Root): Promise<void> {
  while (workspaceSwitch.target) await workspaceSwitch.last
}

async function runSwitch(root: Root, workspaceId: string, isNewest: () => boolean): Promise<void> {
  const { api, drafts, store, workspaceSwitch } = root
  const known = await readListAhead(root, workspaceId)
  // The drafts belong to the server that is left. While it hangs, the window keeps them.
  await waitAtMost(drafts.flush(), DRAFTS_PATIENCE_MS)
  if (!isNewest()) return
  workspaceSwitch.hasLeftServer ||= leavesServer(root, workspaceId)
  if (workspaceSwitch.hasLeftServer) drafts.leaveServer()
  await api.switchWorkspace(workspaceId)
  workspaceSwitch.serverWorkspaceId = workspaceId
  store.set(isBetweenServersAtom, !isOnServerOf(root, store.get(windowWorkspaceAtom), workspaceId))
  if (!isNewest()) return

  const entered = store.get(workspacesAtom).find(({ id }) => id === workspaceId)
  let loadError: string | null = null
  const reading = Promise.all([
    known ??
      readSessions(root).catch((error: unknown): Session[] => {
        console.error(`[App] Failed to load sessions while switching to workspace ${workspaceId}:`, error)
        loadError = formatSessionLoadFailure(error)
        return []
      }),
    workspaceSwitch.hasLeftServer ? drafts.readNext(getServerKey(entered)) : undefined,
  ])
  // A server that hangs must not keep the window from going on.
  const stopped = new Promise<undefined>(
    (resolve) => (workspaceSwitch.stopReading = () => resolve(undefined)),
  )
  const read = await Promise.race([reading, stopped])
  if (!read || !isNewest()) return
  const [sessions, replaceDrafts] = read

  // All at once, so that no frame shows one workspace's name over another's sessions.
  root.listRequest++
  // The folder, sources and labels chosen for a new chat are the old workspace's. Its text comes along.
  for (const id of UNSENT_CHATS) store.set(unsentChatAtomFamily(id), { createOptions: {} })
  leaveRequests(root)
  // One that only was on its way elsewhere still shows what is here.
  if (!isOnServerOf(root, store.get(windowWorkspaceAtom), workspaceId)) leaveServer(root)
  store.set(windowWorkspaceIdAtom, workspaceId)
  store.set(isBetweenServersAtom, false)
  replaceDrafts?.()
  drafts.takeAlong()
  // A workspace beside the one that was left has the same mode, and asking would start its engine.
  if (workspaceSwitch.hasLeftServer) void showStoredPermissionMode(root)
  workspaceSwitch.hasLeftServer = false
  // Nobody told this page what went on there meanwhile: messages that it holds are read anew when they are shown.
  store.set(loadedSessionsAtom, new Set<string>())
  applyLoadedSessions(root, sessions, workspaceId)
  root.hasListFailed = loadError !== null
  store.set(sessionLoadErrorAtom, loadError)
  store.set(sessionsLoadedAtom, true)
  store.set(sessionListLoadingAtom, false)
  followRunningSessions(root, sessions)
  endAnsweredQuestions(root).catch((error: unknown) => {
    console.warn('[App] Failed to ask which questions are still open:', error)
  })
  void reconcileLoadedSessionPermissionModes(root, sessions)
  if (known && !store.get(windowWorkspaceAtom)?.remoteServer) void addEngineSessions(root, workspaceId)
}

/** Where the window really is may be another workspace than the one that is shown. */
function leavesServer(root: Root, workspaceId: string): boolean {
  const { store, workspaceSwitch } = root
  const left = store.get(workspacesAtom).find(({ id }) => id === workspaceSwitch.serverWorkspaceId)
  return !isOnServerOf(root, left ?? store.get(windowWorkspaceAtom), workspaceId)
}

/** The list that was read ahead lacks the sessions that the engine has begun elsewhere, which take a while to find. */
async function addEngineSessions(root: Root, workspaceId: string): Promise<void> {
  const request = root.listRequest
  try {
    const sessions = await readSessions(root, workspaceId)
    // A newer list, or another workspace, has taken its place.
    if (root.listRequest === request) applyLoadedSessions(root, sessions, workspaceId)
  } catch (error) {
    console.warn(`[App] Failed to look for the engine's sessions of workspace ${workspaceId}:`, error)
  }
}

/** What can be known of the list before the switch, so that the workspace appears with it. */
async function readListAhead(root: Root, workspaceId: string): Promise<Session[] | undefined> {
  const { store } = root
  const workspace = store.get(workspacesAtom).find(({ id }) => id === workspaceId)
  if (!workspace?.remoteServer) {
    try {
      return await readSessions(root, workspaceId, { refreshExternal: false })
    } catch (error) {
      console.warn(`[App] Failed to read the sessions of workspace ${workspaceId} ahead:`, error)
    }
  }
  const metas = getWorkspaceSessionMetas(store.get(workspaceSessionsAtom), workspaceId)
  return metas.length > 0 ? metas.map((meta) => sessionFromMeta(meta, workspace?.name)) : undefined
}

/** An earlier switch may have moved the server already: page and server must not differ. */
async function stayWhereWeAre(root: Root): Promise<void> {
  const { api, drafts, store, workspaceSwitch } = root
  store.set(sessionListLoadingAtom, false)
  const shown = store.get(windowWorkspaceIdAtom)
  if (shown && workspaceSwitch.serverWorkspaceId && workspaceSwitch.serverWorkspaceId !== shown) {
    try {
      await api.switchWorkspace(shown)
    } catch (error) {
      return console.error(`[App] Failed to switch back to workspace ${shown}:`, error)
    }
    workspaceSwitch.serverWorkspaceId = shown
    store.set(isBetweenServersAtom, false)
    void showStoredPermissionMode(root)
  }
  workspaceSwitch.hasLeftServer = false
  void drafts.stay()
}

/** Gives the route once, to whoever shows the workspace for which it was meant. */
export function consumePendingWorkspaceSwitchRoute(root: Root, workspaceId: string): string | undefined {
  const pending = root.workspaceSwitch.pendingRoute
  if (pending?.workspaceId !== workspaceId) return undefined
  root.workspaceSwitch.pendingRoute = undefined
  return pending.route
}
