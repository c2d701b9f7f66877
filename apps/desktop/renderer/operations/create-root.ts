import type { DesktopApi } from '../../transport/desktop-api'
import { setServerClock } from '@lumet/ui/lib/server-clock'
import { followAutomations } from './automations'
import { followSettings } from './followed-settings'
import { followLlmConnections } from './llm-connections'
import { followMessagingBindings } from './messaging'
import {
  recoverAfterReconnect,
  refreshSessionFromServer,
  refreshSessionListMetadataFromServer,
} from './recovery'
import { followOtherWorkspaces } from './other-workspaces'
import { paceStreamedText } from './pace-streamed-text'
import { followPermissionMode } from './permission-modes'
import type { Root, Store, WindowView } from './root'
import { SessionDrafts } from './session-drafts'
import { dispatchSessionEvent } from './session-events'
import { beginAnewWhenReached, followWorkspaces } from './start-up'
import { StaleSessionRecovery } from './stale-session-recovery'
import { followStorageProblems } from './storage-problems'
import { startNotifications } from './notifications'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { kbReloadTickAtom } from '@/atoms/knowledge-base'
import { refreshingWorkspacesAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { createWindowDrafts } from '@/lib/storage/window-drafts'

export function createRoot(store: Store, api: DesktopApi, view: WindowView): Root {
  const root: Root = {
    store,
    api,
    view,
    drafts: new SessionDrafts(
      api,
      createWindowDrafts(() => store.get(windowWorkspaceIdAtom)),
    ),
    listRequest: 0,
    workspaceSwitch: { count: 0, last: Promise.resolve() },
    modeChoice: { underWay: 0 },
    modeRequest: 0,
    goneSessionIds: new Set(),
    deletingSessionIds: new Set(),
    sending: new Map(),
    staleSessions: new StaleSessionRecovery(store, (id) => refreshSessionFromServer(root, id)),
  }
  return root
}

/** Hears what the server pushes. Gives back its undo. */
export function startRoot(root: Root): () => void {
  const { api, drafts, store } = root
  window.addEventListener('pagehide', drafts.leavePage)
  const stopFollowing = followDrafts(root)
  const pace = paceStreamedText((event) => dispatchSessionEvent(root, event))
  const readWorkspaces = () => {
    followWorkspaces(root).catch((error: unknown) => console.warn('[App] Failed to load workspaces:', error))
  }
  const readDataSources = () => store.set(dataSourceRefreshAtom, (count) => count + 1)
  const readKnowledge = () => store.set(kbReloadTickAtom, (tick) => tick + 1)
  const refreshed = new Set<string>()
  const undos = [
    api.onSessionEvent(pace.take),
    pace.stop,
    api.onReconnected((isStale) => {
      store.set(refreshingWorkspacesAtom, new Set<string>())
      void drafts.flush()
      void recoverAfterReconnect(root, isStale)
      // Who changed them meanwhile was not heard, or they could not be read.
      for (const read of [readWorkspaces, readDataSources, readKnowledge]) read()
    }),
    api.onSessionsChanged((workspaceId) => {
      if (workspaceId === store.get(windowWorkspaceIdAtom)) void refreshSessionListMetadataFromServer(root)
    }),
    api.onSessionListRefreshStateChanged((workspaceId, isRefreshing) => {
      const refreshing = new Set(store.get(refreshingWorkspacesAtom))
      if (isRefreshing && !refreshed.has(workspaceId)) refreshing.add(workspaceId)
      else refreshing.delete(workspaceId)
      if (!isRefreshing) refreshed.add(workspaceId)
      store.set(refreshingWorkspacesAtom, refreshing)
    }),
    api.onWorkspacesChanged(readWorkspaces),
    api.onTransportConnectionStateChanged(({ serverAheadMs = 0, serverTimeZone }) =>
      setServerClock(serverAheadMs, serverTimeZone),
    ),
    api.onTavrelDataSourcesChanged(readDataSources),
    api.onTavrelKbChanged(readKnowledge),
    beginAnewWhenReached(root),
    root.staleSessions.start(),
    followOtherWorkspaces(root),
    followAutomations(root),
    followMessagingBindings(root),
    followLlmConnections(root),
    startNotifications(root),
    followSettings(root),
    followStorageProblems(root),
    followPermissionMode(root),
    stopFollowing,
    () => window.removeEventListener('pagehide', drafts.leavePage),
    () => void drafts.flush(),
  ]
  return () => undos.forEach((undo) => undo())
}

/** After which the window that was left has saved its drafts. */
const DRAFTS_SAVED_MS = 300

/**
 * The user goes on in another window where this one was left, and while its line is cut, the server may give back a
 * message as a draft. Gives back its undo.
 */
function followDrafts({ api, drafts }: Root): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const save = () => void drafts.flush()
  const read = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      drafts.catchUp().catch((error: unknown) => console.warn('[drafts] Failed to catch up:', error))
    }, DRAFTS_SAVED_MS)
  }
  window.addEventListener('blur', save)
  window.addEventListener('focus', read)
  const stopFollowing = api.onReconnected(read)
  return () => {
    clearTimeout(timer)
    stopFollowing()
    window.removeEventListener('blur', save)
    window.removeEventListener('focus', read)
  }
}
