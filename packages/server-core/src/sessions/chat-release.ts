import { sessionPersistenceQueue } from '@lumet/shared/sessions/persistence-queue'
import { closeAgent } from './agents/close-agent'
import { copyPersistedFields, flushManagedSession } from './session-persistence'
import { getActivityTime, isBusy, type ManagedSession } from './managed-session'
import { isAskingUser } from './requests/permission-answers'
import type { SessionContext } from './session-context'
import { getListFields } from './session-projection'
import { isViewed } from './viewed-sessions'

/** So many chats stay in memory, beside those that are shown or at work. */
const KEPT_CHATS = 20
/** Whoever has asked for messages may still be at work with them. */
const REST_MS = 5 * 60_000
/** A new agent asks once more what the user has always allowed. */
const AGENT_REST_MS = 30 * 60_000
/** A source's program may hold what somebody comes back to on the same day, such as a browser that is signed in. */
const SOURCES_REST_MS = 8 * 60 * 60_000

/**
 * Lets go of what chats hold that nobody needs now: their messages, and their agents with the programs of their sources.
 * Both come back like after a start of the server. Automations begin a chat with each run, for months.
 */
export async function releaseRestingChats(context: SessionContext): Promise<void> {
  for (const managed of listUnused(context, ({ dadud }) => dadud !== null)) {
    if (isAtRest(context, managed, AGENT_REST_MS)) await closeAgent(context, managed)
  }
  for (const managed of context.sessions.values()) {
    // Agents that stay get their sources again with the next turn.
    if (managed.mcpPool && isAtRest(context, managed, SOURCES_REST_MS)) void managed.mcpPool.sync({})
  }
  for (const managed of listUnused(context, (each) => each.messagesLoaded && each.messages.length > 0)) {
    if (!isAtRest(context, managed)) continue
    await flushManagedSession(managed)
    const isSaved = !sessionPersistenceQueue.hasPending(managed.workspace.rootPath, managed.id)
    if (isSaved && isAtRest(context, managed)) release(managed)
  }
}

function listUnused(
  { sessions }: SessionContext,
  isHeld: (managed: ManagedSession) => boolean,
): ManagedSession[] {
  return [...sessions.values()]
    .filter(isHeld)
    .sort((a, b) => lastUse(b) - lastUse(a))
    .slice(KEPT_CHATS)
}

const lastUse = (managed: ManagedSession): number =>
  Math.max(managed.messagesUsedAt ?? 0, getActivityTime(managed))

function isAtRest(context: SessionContext, managed: ManagedSession, restMs = REST_MS): boolean {
  const { id, backgroundShellCommands, backgroundTaskOutputs, authAnswers } = managed
  const isNeeded =
    isBusy(managed) ||
    managed.isDeleted ||
    managed.isAsyncOperationOngoing ||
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
    !isNeeded &&
    waiting.every((count) => count === 0) &&
    Date.now() - lastUse(managed) > restMs &&
    !isViewed(context, id) &&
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
