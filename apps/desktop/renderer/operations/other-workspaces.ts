import { errorText } from '@lumet/core/error-text'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { UnreadSummary } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { failWorkspaceListAtom, cacheWorkspaceSessionMetasAtom } from '@/atoms/session-writes'
import { workspaceSessionsAtom } from '@/atoms/sessions'
import {
  workspaceSessionSnapshotLoadingIdsAtom,
  isOnWindowServer,
  windowWorkspaceAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { onPageEvent } from '@/lib/page-events'
import { showSessionNotification } from './notifications'
import { readSessions } from './reused-session-ids'
import type { Root } from './root'

/** After a switch the workspace that is shown comes first. */
const SETTLE_MS = 500
/** An agent that ends without anything unread, as in front of another window, is told of nowhere else. */
const RUNNING_MS = 4000
const FIRST_RETRY_MS = 2000
const LAST_RETRY_MS = 60_000
/** To look for new sessions of the engine each time would be much work. */
const AS_KNOWN = { refreshExternal: false }

/** Keeps the session lists of the workspaces that the window does not show. Gives back its undo. */
export function followOtherWorkspaces(root: Root): () => void {
  const { api, store, goneSessionIds } = root
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  /** Raised whenever all are read anew: what an earlier reading brings comes too late. */
  let round = 0

  const readLater = (workspace: Workspace, delay: number, failures = 0) => {
    const begin = () => {
      timers.delete(workspace.id)
      void read(workspace, failures)
    }
    timers.set(workspace.id, setTimeout(begin, delay))
  }
  /** What has changed during a reading is read soon anyway. */
  const readAgain = (workspace: Workspace, delay: number, failures?: number) => {
    if (!timers.has(workspace.id)) readLater(workspace, delay, failures)
  }
  const stopAwaiting = (id: string) => {
    const awaited = new Set(store.get(workspaceSessionSnapshotLoadingIdsAtom))
    if (awaited.delete(id)) store.set(workspaceSessionSnapshotLoadingIdsAtom, awaited)
  }

  async function read(workspace: Workspace, failures: number): Promise<void> {
    const { id } = workspace
    const current = round
    try {
      // On another server the same id is another session.
      const isSameServer = isOnWindowServer(store.get(windowWorkspaceAtom), workspace)
      const listed = await (isSameServer
        ? readSessions(root, id, AS_KNOWN)
        : readFromOtherServer(api, workspace))
      if (current !== round) return
      // One may have been deleted meanwhile.
      const sessions = listed.filter((session) => !isSameServer || !goneSessionIds.has(session.id))
      const known = store.get(workspaceSessionsAtom).get(id)?.sessionMetaMap
      store.set(cacheWorkspaceSessionMetasAtom, id, sessions)
      for (const session of isSameServer ? [] : sessions) {
        // Another server tells of its chats only where its workspace is shown.
        const hasEnded = known?.get(session.id)?.isProcessing && !session.isProcessing && session.hasUnread
        if (hasEnded && !session.hidden) showSessionNotification(root, session, undefined, id)
      }
      if (sessions.some(({ isProcessing }) => isProcessing)) readAgain(workspace, RUNNING_MS)
    } catch (error) {
      if (current !== round) return
      console.error(`[AppShell] Failed to load sessions for workspace ${id}:`, error)
      store.set(failWorkspaceListAtom, id, errorText(error))
      readAgain(workspace, Math.min(FIRST_RETRY_MS * 2 ** failures, LAST_RETRY_MS), failures + 1)
    }
    stopAwaiting(id)
  }

  const stop = () => {
    round++
    timers.forEach(clearTimeout)
    timers.clear()
  }
  const listOthers = () => {
    const shownId = store.get(windowWorkspaceIdAtom)
    return store.get(workspacesAtom).filter(({ id }) => id !== shownId)
  }
  const readAll = () => {
    stop()
    const others = listOthers()
    const known = store.get(workspaceSessionsAtom)
    store.set(
      workspaceSessionSnapshotLoadingIdsAtom,
      new Set(others.flatMap(({ id }) => (known.has(id) ? [] : id))),
    )
    for (const workspace of others) readLater(workspace, SETTLE_MS)
  }
  const readWhere = (isChanged: (id: string) => boolean) => {
    for (const workspace of listOthers()) {
      if (!isChanged(workspace.id)) continue
      clearTimeout(timers.get(workspace.id))
      readLater(workspace, SETTLE_MS)
    }
  }
  let unread: Record<string, number> = {}
  /** An automation may have started a chat there. */
  const readUnread = ({ byWorkspace }: UnreadSummary) => {
    const before = unread
    unread = byWorkspace
    readWhere((id) => byWorkspace[id] !== before[id])
  }
  const readOne = (changedId: string) => readWhere((id) => id === changedId)
  // The user may have worked there in another window.
  window.addEventListener('focus', readAll)
  const undos = [
    store.sub(workspacesAtom, readAll),
    store.sub(windowWorkspaceIdAtom, readAll),
    onPageEvent('lumet:sessions-sent', readAll),
    api.onUnreadSummaryChanged(readUnread),
    // The engine has named them only now, after a start that took long.
    api.onSessionsChanged(readOne),
    // Somebody else works there, on a server of several people.
    api.onSessionsChangedElsewhere(readOne),
    () => window.removeEventListener('focus', readAll),
    stop,
  ]
  readAll()
  return () => undos.forEach((undo) => undo())
}

async function readFromOtherServer(api: Root['api'], { id, remoteServer }: Workspace): Promise<Session[]> {
  if (!remoteServer) return api.getSessionsForWorkspace(id, AS_KNOWN)
  const { url, token, remoteWorkspaceId } = remoteServer
  const { channel } = SESSIONS.getSessionsForWorkspace
  return (await api.invokeOnServer(url, token, channel, remoteWorkspaceId, AS_KNOWN)) as Session[]
}
