import type { SessionMeta } from '@/atoms/session-meta'
import { refreshSessionsMetadataAtom } from '@/atoms/session-writes'
import { pendingPermissionsAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { loadedSessionsAtom, sessionMetaMapAtom } from '@/atoms/sessions'
import { showStoredPermissionMode } from './global-permission-mode'
import { holdSession } from './hold-session'
import { watchServer } from './leave-server'
import { sayIfNotOnServer } from './missing-workspace'
import { notifyOfAnswer } from './notifications'
import {
  forgetModeVersions,
  reconcileLoadedSessionPermissionModes,
  syncSessionOptionsFromSession,
} from './permission-modes'
import { endUntoldRequests } from './pending-requests'
import { readSessions } from './reused-session-ids'
import type { Root } from './root'
import { dispatchSessionEvent } from './session-events'
import { getWorkspaceIds, loadSessionsFromServer } from './session-list'
import { waitUntilMoved } from './switch-workspace'

export type SessionRefreshOutcome = 'refreshed' | 'preserved_stale_messages' | 'failed'

/** The server may still be starting an agent, or reading a history. */
const RETRY_DELAYS_MS = [2000, 4000]

/** When the line is back. Stale: the server could not replay what was missed. */
export async function recoverAfterReconnect(root: Root, isStale: boolean): Promise<void> {
  void showStoredPermissionMode(root)
  if (!isStale && !root.hasListFailed) return
  await waitUntilMoved(root)
  if (root.hasListFailed) await loadSessionsFromServer(root)
  if (!isStale) return
  forgetModeVersions(root)
  const { store, view } = root
  console.warn('[App] Reconnected without replay: refreshing sessions')
  const before = findWorking(store.get(sessionMetaMapAtom))
  const shown = store.get(sessionMetaMapAtom).get(view.getSelectedSessionId() ?? '')
  const metas = (await refreshSessionListMetadataFromServer(root)) ?? store.get(sessionMetaMapAtom)
  if (shown && (await wasDeleted(root, shown, metas))) {
    dispatchSessionEvent(root, { type: 'session_deleted', sessionId: shown.id })
  }
  // Any session may have gone on: its messages are read anew when it is shown.
  store.set(loadedSessionsAtom, new Set<string>())
  // What an agent still asks is told again to whoever loads its session. The rest can't be answered any more.
  const asked = store.get(pendingPermissionsAtom)
  store.set(pendingPermissionsAtom, new Map())
  for (const id of getSessionsToRefreshAfterStaleReconnect(metas, view.getSelectedSessionId(), before)) {
    const outcome = await refreshPatiently(root, id, before.includes(id))
    if (outcome !== 'failed') endUntoldRequests(root, id, asked.get(id))
  }
}

/** What the user looks at comes first. The server knows sessions by their former ids too. */
function getSessionsToRefreshAfterStaleReconnect(
  metas: ReadonlyMap<string, SessionMeta>,
  selectedSessionId: string | null,
  workingBefore: string[],
): Set<string> {
  return new Set([selectedSessionId ?? [], workingBefore, findWorking(metas)].flat())
}

/** By somebody else, while the line was cut. */
async function wasDeleted(
  { api }: Root,
  { id, workspaceId }: SessionMeta,
  metas: ReadonlyMap<string, SessionMeta>,
): Promise<boolean> {
  // A server that runs without its data lists no others either, and will have the session again.
  const hasOthers = [...metas.values()].some((other) => other.workspaceId === workspaceId)
  // One that only has another id is still found.
  return hasOthers && !metas.has(id) && (await api.getSessionMessages(id).catch(() => true)) === null
}

const findWorking = (metas: ReadonlyMap<string, SessionMeta>): string[] =>
  [...metas.values()].flatMap(({ id, isProcessing }) => (isProcessing ? id : []))

async function refreshPatiently(root: Root, id: string, wasWorking: boolean): Promise<SessionRefreshOutcome> {
  let outcome = await refreshSessionFromServer(root, id, wasWorking)
  for (const delay of RETRY_DELAYS_MS) {
    if (outcome === 'refreshed') break
    console.warn(`[App] Retrying session refresh for ${id} in ${delay} ms, after ${outcome}`)
    await new Promise((resolve) => setTimeout(resolve, delay))
    outcome = await refreshSessionFromServer(root, id, wasWorking)
  }
  return outcome
}

/** The page may have missed the end of a turn, or pieces of it. */
export async function refreshSessionFromServer(
  root: Root,
  id: string,
  wasWorking = false,
): Promise<SessionRefreshOutcome> {
  try {
    const isHere = watchServer(root)
    const session = await root.api.getSessionMessages(id)
    if (!session || !isHere()) return 'failed'
    holdSession(root, session)
    const isEmptyAnswer = session.messages.length === 0 && session.messageCount !== 0
    if (isEmptyAnswer) return 'preserved_stale_messages'
    // Nobody has heard of its end.
    if (wasWorking && !session.isProcessing) notifyOfAnswer(root, session)
    return 'refreshed'
  } catch (error) {
    console.warn(`[App] Failed to refresh session ${id}:`, error)
    return 'failed'
  }
}

/** Brings the list up to date without a sign of it: what is shown and loaded stays. */
export async function refreshSessionListMetadataFromServer(
  root: Root,
): Promise<Map<string, SessionMeta> | null> {
  const { store } = root
  await waitUntilMoved(root)
  const workspaceId = store.get(windowWorkspaceIdAtom)
  try {
    const sessions = await readSessions(root)
    if (store.get(windowWorkspaceIdAtom) !== workspaceId) return null
    const scope = workspaceId ? getWorkspaceIds(store, workspaceId) : undefined
    const metas = store.set(refreshSessionsMetadataAtom, sessions, store.get(loadedSessionsAtom), scope)
    for (const session of sessions) syncSessionOptionsFromSession(root, session)
    await Promise.all([
      reconcileLoadedSessionPermissionModes(root, sessions),
      sayIfNotOnServer(root, sessions),
    ])
    return metas
  } catch (error) {
    console.warn('[App] Failed to refresh session list metadata:', error)
    return null
  }
}
