/*
 * Builds the object that the operations share, then connects it to what the server pushes.
 * createRoot fills it with the store, the api, the view and fresh state; startRoot subscribes and
 * takes the root that createRoot gave. Session events pass through the pacer to the dispatcher,
 * while other pushes start a new read or go to the followers. Each subscription leaves an undo in
 * one list, which the returned function runs.
 */
import type { DesktopApi } from '../../transport/desktop-api'
import { setServerClock } from '@lumet/ui/lib/server-clock'
import { followAutomations } from './automations'
import { followDrafts } from './followed-drafts'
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
import { followPermissionMode } from './global-permission-mode'
import type { Root, Store, WindowView } from './root'
import { SessionDrafts } from './session-drafts'
import { dispatchSessionEvent } from './session-events'
import { followListRefreshes } from './session-list'
import { beginAnewWhenReached, followWorkspaces } from './start-up'
import { StaleSessionRecovery } from './stale-session-recovery'
import { followStorageProblems } from './storage-problems'
import { startNotifications } from './notifications'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { kbReloadTickAtom } from '@/atoms/knowledge-base'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { createWindowDrafts } from '@/lib/storage/window-drafts'

export function createRoot(store: Store, api: DesktopApi, view: WindowView): Root {
  // The recovery callback below names root while it is still being built. That works because it is
  // looked up only when the callback runs; a call during construction would throw.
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
    globalMode: { request: 0, underWay: 0 },
    goneSessionIds: new Set(),
    deletingSessionIds: new Set(),
    leftQuestions: new Map(),
    sending: new Map(),
    staleSessions: new StaleSessionRecovery(store, (id) => refreshSessionFromServer(root, id)),
  }
  return root
}

/** Hears what the server pushes. Gives back its undo. */
export function startRoot(root: Root): () => void {
  const { api, store } = root
  const pace = paceStreamedText((event) => dispatchSessionEvent(root, event))
  const readWorkspaces = () => {
    // The callers drop the promise, so a failure has to end here. The next reconnection or
    // workspace change tries again.
    followWorkspaces(root).catch((error: unknown) => console.warn('[App] Failed to load workspaces:', error))
  }
  // The count carries no data: going from 3 to 4 only makes whatever depends on the atom run
  // again.
  const readDataSources = () => store.set(dataSourceRefreshAtom, (count) => count + 1)
  const readKnowledge = () => store.set(kbReloadTickAtom, (tick) => tick + 1)
  const undos = [
    api.onSessionEvent(pace.take),
    pace.stop,
    api.onReconnected((isStale) => {
      // Not awaited, so the three reads below start without waiting for the recovery.
      void recoverAfterReconnect(root, isStale)
      // Who changed them meanwhile was not heard, or they could not be read.
      for (const read of [readWorkspaces, readDataSources, readKnowledge]) read()
    }),
    api.onSessionsChanged((workspaceId) => {
      // The shown workspace is looked up at each push, so this still holds after a switch.
      if (workspaceId === store.get(windowWorkspaceIdAtom)) void refreshSessionListMetadataFromServer(root)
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
    followDrafts(root),
    followListRefreshes(root),
  ]
  // The undos run in list order, so session events are unsubscribed before the pacer stops.
  return () => undos.forEach((undo) => undo())
}
