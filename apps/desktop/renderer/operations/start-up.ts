import { waitAtMost } from '@lumet/core/time-limit'
import { i18n } from '@lumet/shared/i18n/setup'
import type { SetupNeeds } from '@lumet/shared/protocol/app-requests'
import { toast } from 'sonner'
import { initializeSessionsAtom } from '@/atoms/session-writes'
import {
  appStateAtom,
  getServerKey,
  windowWorkspaceAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { rendererPerf } from '@/lib/logging/renderer-perf'
import { callOverCuts } from '../../transport/call-over-cuts'
import { readNotificationsEnabled, readToolDescriptions } from './followed-settings'
import { refreshLlmConnections } from './llm-connections'
import { showStoredPermissionMode } from './global-permission-mode'
import type { Root } from './root'
import { loadSessionsFromServer } from './session-list'
import { handleSelectWorkspace, waitUntilMoved } from './switch-workspace'
import { showCredentialWarning, showSystemWarnings } from './system-warnings'

const PATIENCE_MS = 2000

/** Finds out what the window shows first. */
export async function checkStart(root: Root): Promise<void> {
  const { api, store } = root
  try {
    const [workspaceId, setupNeeds] = await Promise.all([
      api.getWindowWorkspace(),
      api.getSetupNeeds(),
      // Shown from the first moment on, unless the engine that knows it hangs.
      waitAtMost(showStoredPermissionMode(root), PATIENCE_MS),
    ])
    store.set(windowWorkspaceIdAtom, workspaceId ?? null)
    store.set(appStateAtom, getFirstState(workspaceId, setupNeeds))
  } catch (error) {
    console.error('Failed to check auth state:', error)
    const { status } = await api.getTransportConnectionState()
    if (status === 'connected') store.set(appStateAtom, 'onboarding')
    else checkStartWhenConnected(root)
  }
}

/** Nothing is known of a server that is out of reach. The window says so until then. */
function checkStartWhenConnected(root: Root): void {
  const stop = root.api.onTransportConnectionStateChanged(({ status }) => {
    if (status !== 'connected') return
    // The first call comes before there is anything to stop.
    queueMicrotask(() => stop())
    void checkStart(root)
  })
}

/**
 * While the server of the window's workspace is out of reach, all fails that the window asks for when it opens, or moves
 * there. It asks anew once the server is there. Gives back its undo.
 */
export function beginAnewWhenReached(root: Root): () => void {
  const { api, store } = root
  let isNew = true
  let hasFailed = false
  const beginAnew = async () => {
    // The window may have given up waiting: what it holds of that server must go first.
    await waitUntilMoved(root)
    if (store.get(appStateAtom) !== 'ready') return
    store.set(appStateAtom, 'loading')
    void checkStart(root)
  }
  return api.onTransportConnectionStateChanged(({ status }) => {
    if (status === 'connecting') isNew = true
    if (status === 'failed') hasFailed = isNew
    if (status !== 'connected') return
    if (hasFailed) void beginAnew()
    isNew = hasFailed = false
  })
}

function getFirstState(workspaceId: string | null | undefined, { isFullyConfigured }: SetupNeeds) {
  if (!isFullyConfigured) return 'onboarding'
  return workspaceId ? 'ready' : 'workspace-picker'
}

/** A model is connected, or left for later. After a reset the window's workspace is gone, and another takes its place. */
export async function leaveOnboarding(root: Root): Promise<void> {
  const { api, store } = root
  const [windowWorkspaceId, workspaces] = await Promise.all([api.getWindowWorkspace(), api.getWorkspaces()])
  // A first message is only sent where its workspace is known.
  store.set(workspacesAtom, workspaces)
  const workspace = workspaces.find(({ id }) => id === windowWorkspaceId) ?? workspaces[0]
  if (workspace) await pickWorkspace(root, workspace.id)
  else store.set(appStateAtom, 'workspace-picker')
}

/** Loads what the main screen shows; nothing waits for anything else. */
export function loadReadyState(root: Root): void {
  const { api, drafts, store } = root
  // What nothing else reads anew after a short cut. Without the connections, no model could be chosen.
  const once = (load: () => Promise<void>) => callOverCuts(api, load)
  const workspaces = handleRefreshWorkspaces(root)
  const loads = {
    workspaces,
    notifications: once(() => readNotificationsEnabled(root)),
    'tool descriptions': once(() => readToolDescriptions(root)),
    warnings: once(() => showSystemWarnings(api)),
    'state of the credentials': once(() => showCredentialWarning(api)),
    sessions: loadSessionsFromServer(root),
    connections: once(() => refreshLlmConnections(root)),
    // They tell on which server the window is.
    drafts: workspaces.catch(() => {}).then(() => drafts.load(getServerKey(store.get(windowWorkspaceAtom)))),
    debugMode: api.isDebugMode().then((isDebug) => rendererPerf.init(isDebug)),
  }
  for (const [what, load] of Object.entries(loads)) {
    load.catch((error: unknown) => console.warn(`[App] Failed to load ${what}:`, error))
  }
}

export async function handleRefreshWorkspaces({ api, store }: Root): Promise<void> {
  store.set(workspacesAtom, await api.getWorkspaces())
}

/** A window whose own workspace was removed elsewhere goes on with the first that is left. */
export async function followWorkspaces(root: Root): Promise<void> {
  const { store, workspaceSwitch } = root
  const shown = store.get(windowWorkspaceAtom)
  await handleRefreshWorkspaces(root)
  const [first] = store.get(workspacesAtom)
  const isLost = store.get(appStateAtom) === 'ready' && !store.get(windowWorkspaceAtom)
  if (!first || !isLost || workspaceSwitch.target) return
  // Once, also in the window that removed it.
  if (shown) toast.info(i18n.t('toast.removedWorkspace', { name: shown.name }), { id: `removed:${shown.id}` })
  await handleSelectWorkspace(root, first.id)
}

/** The window's server is told before the window shows the workspace. */
export async function pickWorkspace({ api, store }: Root, workspaceId: string): Promise<void> {
  await api.switchWorkspace(workspaceId)
  store.set(windowWorkspaceIdAtom, workspaceId)
  store.set(appStateAtom, 'ready')
}

/** Removes all credentials and settings, and begins anew. */
export async function resetApp({ api, store }: Root): Promise<void> {
  await api.logout()
  store.set(initializeSessionsAtom, [])
  store.set(workspacesAtom, [])
  store.set(windowWorkspaceIdAtom, null)
  store.set(appStateAtom, 'onboarding')
}
