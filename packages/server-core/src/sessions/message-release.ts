import { sessionPersistenceQueue } from '@lumet/shared/sessions/persistence-queue'
import { copyPersistedFields, flushManagedSession } from './session-persistence'
import { getActivityTime, type ManagedSession } from './managed-session'
import { isAskingUser } from './requests/permission-answers'
import type { SessionContext } from './session-context'
import { getListFields } from './session-projection'

/** So many chats stay in memory, beside those that are shown or at work. */
const KEPT_CHATS = 20
/** Whoever has asked for messages may still be at work with them. */
const REST_MS = 5 * 60_000

/** Lets go of the messages of chats that nobody needs now. They are read again like after a start of the server. */
export async function releaseRestingMessages(context: SessionContext): Promise<void> {
  const resting = [...context.sessions.values()]
    .filter((managed) => managed.messagesLoaded && managed.messages.length > 0)
    .sort((a, b) => lastUse(b) - lastUse(a))
    .slice(KEPT_CHATS)
  for (const managed of resting) {
    if (!isAtRest(context, managed)) continue
    await flushManagedSession(managed)
    const isSaved = !sessionPersistenceQueue.hasPending(managed.workspace.rootPath, managed.id)
    if (isSaved && isAtRest(context, managed)) release(managed)
  }
}

const lastUse = (managed: ManagedSession): number =>
  Math.max(managed.messagesUsedAt ?? 0, getActivityTime(managed))

function isAtRest(context: SessionContext, managed: ManagedSession): boolean {
  const { id, workspace, backgroundShellCommands, backgroundTaskOutputs, authAnswers } = managed
  const isBusy =
    managed.isProcessing ||
    managed.isDeleted ||
    managed.isAsyncOperationOngoing ||
    managed.messageLoad ||
    // Then the file and the engine don't have all of them.
    managed.isEngineHistoryMissing
  const waiting = [
    managed.messageQueue.length,
    managed.messagesInTransit.size,
    backgroundShellCommands.size,
    backgroundTaskOutputs.size,
    authAnswers?.size ?? 0,
  ]
  return (
    !isBusy &&
    waiting.every((count) => count === 0) &&
    Date.now() - lastUse(managed) > REST_MS &&
    context.viewedSessions.get(workspace.id) !== id &&
    !isAskingUser(context, id)
  )
}

function release(managed: ManagedSession): void {
  Object.assign(managed, getListFields(managed), {
    messages: [],
    messagesLoaded: false,
    externalMessagesLoadAttempted: undefined,
    externalMessagesLoadedThroughAt: undefined,
  })
  managed.writtenFields = copyPersistedFields(managed)
}
