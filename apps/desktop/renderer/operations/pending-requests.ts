import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialResponse, PermissionResponseOptions } from '@lumet/shared/protocol/session-requests'
import { i18n } from '@lumet/shared/i18n/setup'
import type { WritableAtom } from 'jotai'
import { toast } from 'sonner'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { updateSessionMetaAtom } from '@/atoms/session-writes'
import { workspaceSessionsAtom } from '@/atoms/sessions'
import { pendingCredentialsAtom, pendingPermissionsAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { getWorkspaceSessionMetas } from '@/atoms/workspace-sessions'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import type { Root, Store } from './root'

type Queues<Request> = ReadonlyMap<string, Request[]>
type QueuesAtom<Request> = WritableAtom<Queues<Request>, [Queues<Request>], void>

/** False for one that waits already: the server tells of open requests whenever a page loads their session. */
export function queueRequest<Request extends { requestId: string }>(
  store: Store,
  atom: QueuesAtom<Request>,
  sessionId: string,
  request: Request,
): boolean {
  const queue = store.get(atom).get(sessionId) ?? []
  if (queue.some(({ requestId }) => requestId === request.requestId)) return false
  setQueue(store, atom, sessionId, [...queue, request])
  return true
}

function dropRequest<Request extends { requestId: string }>(
  store: Store,
  atom: QueuesAtom<Request>,
  sessionId: string,
  requestId: string,
): void {
  const queue = store.get(atom).get(sessionId) ?? []
  setQueue(
    store,
    atom,
    sessionId,
    queue.filter((request) => request.requestId !== requestId),
  )
}

function setQueue<Request>(
  store: Store,
  atom: QueuesAtom<Request>,
  sessionId: string,
  queue: Request[],
): void {
  const queues = new Map(store.get(atom))
  if (queue.length > 0) queues.set(sessionId, queue)
  else if (!queues.delete(sessionId)) return
  store.set(atom, queues)
}

export function dropRequestsOfSession(store: Store, sessionId: string): void {
  setQueue(store, pendingPermissionsAtom, sessionId, [])
  setQueue(store, pendingCredentialsAtom, sessionId, [])
}

/** For a window that leaves a workspace: from then on, only the list of that says whose agent waits for an answer. */
export function leaveRequests({ leftQuestions, store }: Root): void {
  const workspaceId = store.get(windowWorkspaceIdAtom)
  const sessions = getWorkspaceSessionMetas(store.get(workspaceSessionsAtom), workspaceId)
  for (const [sessionId, requests] of store.get(pendingPermissionsAtom)) {
    for (const { requestId } of requests)
      if (readBegunForm(requestId)) leftQuestions.set(requestId, { sessionId, workspaceId })
  }
  const asked = new Set([
    ...store.get(pendingPermissionsAtom).keys(),
    ...store.get(pendingCredentialsAtom).keys(),
  ])
  for (const { id, isAsking = false } of sessions) {
    if (isAsking !== asked.has(id)) store.set(updateSessionMetaAtom, id, { isAsking: asked.has(id) })
  }
  store.set(pendingPermissionsAtom, new Map())
  store.set(pendingCredentialsAtom, new Map())
}

/** For a window that is back in a workspace: nobody has told it what was answered there meanwhile. */
export async function endAnsweredQuestions(root: Root): Promise<void> {
  const { api, leftQuestions, store } = root
  const shown = store.get(windowWorkspaceIdAtom)
  for (const [requestId, { sessionId, workspaceId }] of leftQuestions) {
    if (workspaceId !== shown) continue
    // Before its answer, the server tells again what is still open.
    const session = await api.getSessionMessages(sessionId, { last: 1 })
    if (store.get(windowWorkspaceIdAtom) !== shown) return
    leftQuestions.delete(requestId)
    if (!isWaiting(root, requestId)) endRequest(root, session?.id ?? NEW_SESSION_DRAFT_ID, requestId)
  }
}

/** The request leaves the screen also when its agent is gone meanwhile. */
export async function handleRespondToPermission(
  root: Root,
  sessionId: string,
  requestId: string,
  allowed: boolean,
  alwaysAllow: boolean,
  options?: PermissionResponseOptions,
): Promise<void> {
  const begun = readBegunForm<BegunAnswer[]>(requestId)
  // The server tells of this answer, too, before it says whether it took it.
  forgetBegunForm(requestId)
  let isTaken
  try {
    isTaken = await root.api.respondToPermission(sessionId, requestId, allowed, alwaysAllow, options)
  } catch (error) {
    if (begun) keepBegunForm(requestId, begun)
    throw error
  }
  dropRequest(root.store, pendingPermissionsAtom, sessionId, requestId)
  if (!isTaken) sayTooLate(root, sessionId, begun)
}

/** What one has typed into a question so far. */
interface BegunAnswer {
  other: string
}

/** Somebody has answered, here or in another window. */
export function endRequest(root: Root, sessionId: string, requestId: string): void {
  const begun = readBegunForm<BegunAnswer[]>(requestId)
  forgetBegunForm(requestId)
  dropRequest(root.store, pendingPermissionsAtom, sessionId, requestId)
  if (begun) sayTooLate(root, sessionId, begun)
}

/** The turn has ended, or somebody has stopped it. */
export function endRequestsOfSession(root: Root, sessionId: string): void {
  const waiting = root.store.get(pendingPermissionsAtom).get(sessionId) ?? []
  for (const { requestId } of waiting) endRequest(root, sessionId, requestId)
  dropRequestsOfSession(root.store, sessionId)
}

/** Of a session that was read anew: the server has told by now what still waits. */
export function endUntoldRequests(root: Root, sessionId: string, before: PermissionRequest[] = []): void {
  for (const { requestId } of before) if (!isWaiting(root, requestId)) endRequest(root, sessionId, requestId)
}

const isWaiting = ({ store }: Root, requestId: string): boolean =>
  [...store.get(pendingPermissionsAtom).values()].flat().some((request) => request.requestId === requestId)

/** What was typed stands in the composer then. */
function sayTooLate({ drafts }: Root, sessionId: string, begun: BegunAnswer[] = []): void {
  toast.info(i18n.t('permission.tooLate'))
  // Untrimmed: somebody may be in the middle of a sentence.
  const typed = begun.map(({ other }) => other).filter((text) => text.trim())
  if (typed.length > 0) drafts.add(sessionId, typed.join('\n'))
}

/** True when the request still waited for the answer. */
export async function handleRespondToCredential(
  { api, store }: Root,
  sessionId: string,
  requestId: string,
  response: CredentialResponse,
): Promise<boolean> {
  const isTaken = await api.respondToCredential(sessionId, requestId, response)
  dropRequest(store, pendingCredentialsAtom, sessionId, requestId)
  return isTaken
}
