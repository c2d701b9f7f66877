/*
 * Fills the store with the sessions of the window's workspace and the options that differ from the
 * defaults. A load starts the whole read, puts a faster local snapshot in place where it can, then
 * replaces that with the whole list and has the running sessions load their messages. Loads may
 * overlap: they share a counter on the root, and one that is no longer the latest, or whose
 * workspace has changed, stops writing. Separately, the server's refresh notices are turned into a
 * set of workspaces being read for the first time.
 */
import { DEFAULT_THINKING_LEVEL } from '@lumet/shared/dadud/thinking-level'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { initializeSessionsAtom, initializeWorkspaceSessionsAtom } from '@/atoms/session-writes'
import {
  refreshingWorkspacesAtom,
  sessionListLoadingAtom,
  sessionLoadErrorAtom,
  sessionOptionsAtom,
  sessionsLoadedAtom,
  windowWorkspaceAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { mergeSessionOptions } from '@/atoms/session-options'
import {
  formatSessionLoadFailure,
  shouldTreatSessionLoadFailureAsTransportFallback,
} from '@/lib/sessions/session-loading'
import { sayIfNotOnServer } from './missing-workspace'
import { readRecordedOptions, reconcileLoadedSessionPermissionModes } from './permission-modes'
import { readSessions } from './reused-session-ids'
import type { Root } from './root'

/** Loads the list of the window's workspace: first what the server knows at once, then all of it. */
export async function loadSessionsFromServer(root: Root): Promise<void> {
  const { api, store } = root
  const workspaceId = store.get(windowWorkspaceIdAtom)
  // Each call takes the next number, so a later call makes this one stale, as does a change of
  // workspace. It has to be asked again after each await, before the store is written.
  const request = ++root.listRequest
  const isCurrent = () => root.listRequest === request && store.get(windowWorkspaceIdAtom) === workspaceId
  root.hasListFailed = false
  store.set(sessionLoadErrorAtom, null)
  store.set(sessionListLoadingAtom, true)
  // The server may look for sessions of the engine first, which takes a while.
  const wholeList = readSessions(root)
  // The whole read may fail while the snapshot is still awaited, which would count as an unhandled
  // rejection. The await further down still throws the same error.
  wholeList.catch(() => {})
  let isAwaited = false
  try {
    // Awaited before the whole list, so that the snapshot cannot overwrite it. Its own failures
    // are caught inside and do not end the load.
    await applyFastLocalSessionSnapshot(root, workspaceId, isCurrent)
    const sessions = await wholeList
    if (!isCurrent()) return
    applyLoadedSessions(root, sessions, workspaceId)
    followRunningSessions(root, sessions)
    void reconcileLoadedSessionPermissionModes(root, sessions)
    void sayIfNotOnServer(root, sessions).catch(() => {})
  } catch (error) {
    // A stale load leaves the flags and the error alone, since the newer one has set them for
    // itself.
    if (!isCurrent()) return
    console.error('[App] Failed to load sessions:', error)
    // Set for either outcome below, whether the error is shown or the list goes on as loading.
    root.hasListFailed = true
    const connection = await api.getTransportConnectionState().catch(() => null)
    if (!isCurrent()) return
    // It is read again once the line is back.
    isAwaited = shouldTreatSessionLoadFailureAsTransportFallback(connection)
    if (!isAwaited) store.set(sessionLoadErrorAtom, formatSessionLoadFailure(error))
  }
  store.set(sessionsLoadedAtom, true)
  // Stays true while a lost connection is waited for: no error is set then, and the list goes on
  // showing as loading.
  store.set(sessionListLoadingAtom, isAwaited)
}

/**
 * Does nothing without a workspace, or for one on a remote server; the whole list then comes
 * first.
 */
async function applyFastLocalSessionSnapshot(
  root: Root,
  workspaceId: string | null,
  isCurrent: () => boolean,
): Promise<void> {
  const { api, store } = root
  if (!workspaceId) return
  try {
    if (store.get(workspacesAtom).length === 0) {
      const workspaces = await api.getWorkspaces()
      if (!isCurrent()) return
      store.set(workspacesAtom, workspaces)
    }
    const workspace = store.get(windowWorkspaceAtom)
    if (!workspace || workspace.remoteServer) return
    const sessions = await readSessions(root, workspaceId, { refreshExternal: false })
    if (isCurrent()) applyLoadedSessions(root, sessions, workspaceId)
  } catch (error) {
    console.warn(`[App] No fast list of the sessions of workspace ${workspaceId}:`, error)
  }
}

export function applyLoadedSessions({ store }: Root, sessions: Session[], workspaceId: string | null): void {
  if (workspaceId) {
    store.set(initializeWorkspaceSessionsAtom, getWorkspaceIds(store, workspaceId), sessions)
  } else {
    store.set(initializeSessionsAtom, sessions)
  }
  // Only deviations get an entry. A session with no thinking level and no permission mode of its
  // own counts as default and gets none.
  const options = sessions.flatMap((session) =>
    session.ownPermissionMode || (session.thinkingLevel ?? DEFAULT_THINKING_LEVEL) !== DEFAULT_THINKING_LEVEL
      ? [[session.id, mergeSessionOptions(undefined, readRecordedOptions(session))] as const]
      : [],
  )
  // Replaces the whole map, so options of sessions that are not in this list go.
  store.set(sessionOptionsAtom, new Map(options))
}

/** Notes which lists the server reads for the first time. Gives back its undo. */
export function followListRefreshes({ api, store }: Root): () => void {
  const refreshed = new Set<string>()
  const undos = [
    // The end of one may have been missed.
    api.onReconnected(() => store.set(refreshingWorkspacesAtom, new Set<string>())),
    api.onSessionListRefreshStateChanged((workspaceId, isRefreshing) => {
      const refreshing = new Set(store.get(refreshingWorkspacesAtom))
      // Start, end, start for one workspace: the first start adds it, the end removes and
      // remembers it, and the second start leaves it out.
      if (isRefreshing && !refreshed.has(workspaceId)) refreshing.add(workspaceId)
      else refreshing.delete(workspaceId)
      if (!isRefreshing) refreshed.add(workspaceId)
      store.set(refreshingWorkspacesAtom, refreshing)
    }),
  ]
  return () => undos.forEach((undo) => undo())
}

/** What an agent asked while this page did not listen is told again to whoever loads the session. */
export function followRunningSessions({ store }: Root, sessions: Session[]): void {
  for (const { id, isProcessing } of sessions) {
    if (!isProcessing) continue
    // Not awaited, so that one session that fails to load holds up neither the others nor the
    // list.
    store.set(ensureSessionMessagesLoadedAtom, id).catch((error: unknown) => {
      console.warn(`[App] Failed to load the running session ${id}:`, error)
    })
  }
}

/** The ids under which a workspace's sessions may come: a remote server has its own. */
export function getWorkspaceIds(store: Root['store'], workspaceId: string): string[] {
  const workspace = store.get(workspacesAtom).find(({ id }) => id === workspaceId)
  const remoteId = workspace?.remoteServer?.remoteWorkspaceId
  // Workspace "a" with remote id "r" gives ["a", "r"]; a local or unlisted one gives just ["a"].
  return remoteId ? [workspaceId, remoteId] : [workspaceId]
}
