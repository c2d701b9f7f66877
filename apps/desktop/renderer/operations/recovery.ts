import type { SessionMeta } from '@/atoms/session-meta'
import { refreshSessionsMetadataAtom } from '@/atoms/session-writes'
import { pendingPermissionsAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { loadedSessionsAtom, sessionMetaMapAtom } from '@/atoms/sessions'
import { holdSession } from './hold-session'
import {
  forgetModeVersions,
  reconcileOwnPermissionModes,
  showStoredPermissionMode,
  syncSessionOptionsFromSession,
} from './permission-modes'
import type { Root } from './root'
import { getWorkspaceIds } from './session-list'

export type SessionRefreshOutcome = 'refreshed' | 'preserved_stale_messages' | 'failed'

/** The server may still be starting an agent, or reading a history. */
const RETRY_DELAYS_MS = [2000, 4000]

/** When the line is back. Stale: the server could not replay what was missed. */
export async function recoverAfterReconnect(root: Root, isStale: boolean): Promise<void> {
  void showStoredPermissionMode(root)
  if (!isStale) return
  forgetModeVersions(root)
  const { store, view } = root
  console.warn('[App] Reconnected without replay: refreshing sessions')
  const metas = (await refreshSessionListMetadata(root)) ?? store.get(sessionMetaMapAtom)
  // Any session may have gone on: its messages are read anew when it is shown.
  store.set(loadedSessionsAtom, new Set<string>())
  // What an agent still asks is told again to whoever loads its session. The rest can't be answered any more.
  store.set(pendingPermissionsAtom, new Map())
  for (const id of getSessionsToRefreshAfterStaleReconnect(metas, view.getSelectedSessionId())) {
    await refreshPatiently(root, id)
  }
}

/** What the user looks at comes first. */
function getSessionsToRefreshAfterStaleReconnect(
  metas: ReadonlyMap<string, SessionMeta>,
  selectedId: string | null | undefined,
): string[] {
  const processing = [...metas.values()].filter(({ isProcessing }) => isProcessing).map(({ id }) => id)
  return [...new Set(selectedId ? [selectedId, ...processing] : processing)]
}

async function refreshPatiently(root: Root, id: string): Promise<void> {
  let outcome = await refreshSessionFromServer(root, id)
  for (const delay of RETRY_DELAYS_MS) {
    if (outcome === 'refreshed') return
    console.warn(`[App] Retrying session refresh for ${id} in ${delay} ms, after ${outcome}`)
    await new Promise((resolve) => setTimeout(resolve, delay))
    outcome = await refreshSessionFromServer(root, id)
  }
}

/** The page may have missed the end of a turn, or pieces of it. */
export async function refreshSessionFromServer(root: Root, id: string): Promise<SessionRefreshOutcome> {
  try {
    const session = await root.api.getSessionMessages(id)
    if (!session) return 'failed'
    holdSession(root, session)
    const isEmptyAnswer = session.messages.length === 0 && session.messageCount !== 0
    return isEmptyAnswer ? 'preserved_stale_messages' : 'refreshed'
  } catch (error) {
    console.warn(`[App] Failed to refresh session ${id}:`, error)
    return 'failed'
  }
}

/** Brings the list up to date without a sign of it: what is shown and loaded stays. */
export async function refreshSessionListMetadata(root: Root): Promise<Map<string, SessionMeta> | null> {
  const { api, store } = root
  const workspaceId = store.get(windowWorkspaceIdAtom)
  try {
    const sessions = await api.getSessions()
    if (store.get(windowWorkspaceIdAtom) !== workspaceId) return null
    const scope = workspaceId ? getWorkspaceIds(store, workspaceId) : undefined
    const metas = store.set(refreshSessionsMetadataAtom, sessions, store.get(loadedSessionsAtom), scope)
    for (const session of sessions) syncSessionOptionsFromSession(root, session)
    await reconcileOwnPermissionModes(root, sessions)
    return metas
  } catch (error) {
    console.warn('[App] Failed to refresh session list metadata:', error)
    return null
  }
}
