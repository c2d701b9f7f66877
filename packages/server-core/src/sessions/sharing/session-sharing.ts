/*
 * Puts a copy of a session on the viewer service, replaces it or takes it down. The three exported
 * functions look the session up, refuse what can't be done, and run the rest through `whileBusy`,
 * which turns errors into refusals. Sharing and updating send the same body, built from the stored
 * file with the loaded conversation laid over it. The link and id are kept on the managed session;
 * they are set once the service has answered and cleared once the copy is gone.
 */
import type { ShareResult } from '@lumet/shared/protocol/session-requests'
import { messageToStored } from '@lumet/shared/sessions/message-mapping'
import { makePathsPortable } from '@lumet/shared/sessions/session-bundle'
import { loadSession } from '@lumet/shared/sessions/session-store'
import { pushEvents } from '../event-push'
import { listFoldersOf } from '../former-folders'
import type { ManagedSession } from '../managed-session'
import { requireAllMessages } from '../message-loading'
import type { SessionContext } from '../session-context'
import { flushManagedSession, persistNow } from '../session-persistence'
import { deleteSharedCopy, getViewerAddress } from './viewer-service'

// The viewer service keeps a copy of a shared session, which whoever has the link can read. Nothing is raised.

export async function shareToViewer(context: SessionContext, sessionId: string): Promise<ShareResult> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return refuse('Session not found')
  return whileBusy(context, managed, 'Share', async () => {
    const reply = await upload(context, managed, 'POST')
    if (!reply.ok) return refuseUpload(reply, 'Failed to upload session')
    const { url, id } = (await reply.json()) as { url?: string; id?: string }
    // The error is caught in `whileBusy` and becomes the refusal's text.
    if (!url || !id) throw new Error('The viewer service gave no link')
    // The session was looked up before the upload, which takes time. It may have been deleted
    // meanwhile, when the copy's id was not yet known here.
    if (managed.isDeleted) {
      // Nobody could take the copy back any more.
      await context.deletedShares.revoke(id)
      return refuse('Session not found')
    }
    managed.sharedUrl = url
    managed.sharedId = id
    // Saved before clients are told, so the id needed for revoking is handed to storage before the
    // link is shown.
    await persistNow(context, managed)
    context.log.info(`Session ${managed.id} shared at ${url}`)
    pushEvents(context, managed, { type: 'session_shared', sharedUrl: url })
    return { success: true, url }
  })
}

export async function updateShare(context: SessionContext, sessionId: string): Promise<ShareResult> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return refuse('Session not found')
  // Read before the upload starts: the copy is replaced under its old id, so the old link is also
  // the one returned.
  const { sharedId, sharedUrl: url } = managed
  if (!sharedId) return refuse('Session not shared')
  return whileBusy(context, managed, 'Update share', async () => {
    const reply = await upload(context, managed, 'PUT', sharedId)
    if (!reply.ok) return refuseUpload(reply, 'Failed to update shared session')
    context.log.info(`Session ${managed.id} share updated at ${url}`)
    return { success: true, url }
  })
}

export async function revokeShare(context: SessionContext, sessionId: string): Promise<ShareResult> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return refuse('Session not found')
  const { sharedId } = managed
  if (!sharedId) return refuse('Session not shared')
  return whileBusy(context, managed, 'Revoke', async () => {
    // On failure the link and id stay, so revoking can be tried again. A copy that the service no
    // longer has (404) counts as deleted.
    if (!(await deleteSharedCopy(sharedId))) return refuse('Failed to revoke share')
    managed.sharedUrl = undefined
    managed.sharedId = undefined
    await persistNow(context, managed)
    context.log.info(`Session ${managed.id} share revoked`)
    pushEvents(context, managed, { type: 'session_unshared' })
    return { success: true }
  })
}

const refuse = (error: string): ShareResult => ({ success: false, error })

function refuseUpload({ status }: Response, error: string): ShareResult {
  return refuse(status === 413 ? 'Session file is too large to share' : error)
}

async function upload(
  context: SessionContext,
  managed: ManagedSession,
  method: 'POST' | 'PUT',
  sharedId?: string,
): Promise<Response> {
  // The order matters: the messages must be complete before they are copied, and pending writes
  // must be out before `formatSharedCopy` reads the file. If loading fails, no request is sent and
  // an existing copy stays as it was.
  await requireAllMessages(context, managed)
  await flushManagedSession(managed)
  const body = formatSharedCopy(managed)
  return fetch(getViewerAddress(sharedId), {
    method,
    headers: { 'Content-Type': 'application/json' },
    body,
  })
}

/** The file may lack what the agent engine keeps: messages, name and times. */
function formatSharedCopy({ workspace, id, messages, ...loaded }: ManagedSession): string {
  const stored = loadSession(workspace.rootPath, id)
  if (!stored) throw new Error('Session file not found')
  const { name, createdAt, lastUsedAt, lastMessageAt, tokenUsage = stored.tokenUsage } = loaded
  // Later spreads win, so loaded values replace stored ones, even where a loaded value is
  // undefined: that field then drops out of the JSON. Token usage is the exception, as it falls
  // back to the stored one.
  const copy = {
    ...stored,
    ...{ name, createdAt, lastUsedAt, lastMessageAt, tokenUsage },
    messages: messages.filter(({ role }) => role !== 'status').map(messageToStored),
  }
  // Works on the finished JSON text, so paths are found in whichever field they stand. With
  // `former` as an earlier folder, `<root>/sessions/former/b.csv` becomes
  // `{{SESSION_PATH}}/b.csv`.
  return makePathsPortable(JSON.stringify(copy), listFoldersOf(workspace.rootPath, id))
}

/** Clients show the session as busy meanwhile. */
async function whileBusy(
  context: SessionContext,
  managed: ManagedSession,
  name: string,
  work: () => Promise<ShareResult>,
): Promise<ShareResult> {
  const setBusy = (isOngoing: boolean): void => {
    managed.isAsyncOperationOngoing = isOngoing
    pushEvents(context, managed, { type: 'async_operation', isOngoing })
  }
  setBusy(true)
  try {
    // The await is needed here: if the promise were returned as it is, a rejection would pass the
    // catch by and busy would end too early.
    const result = await work()
    if (!result.success) context.log.error(`${name} of session ${managed.id} failed:`, result.error)
    return result
  } catch (error) {
    context.log.error(`${name} error:`, error)
    const { message, cause } = error as Error
    // A failed fetch tells in its cause what went wrong.
    if (cause instanceof Error) return refuse(`The sharing service can't be reached: ${cause.message}`)
    return refuse(message || 'Unknown error')
  } finally {
    // Runs after the returns above as well, so the session can't stay busy after a refusal or an
    // error.
    setBusy(false)
  }
}
