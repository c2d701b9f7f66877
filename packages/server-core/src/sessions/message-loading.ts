import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import type { MessageRange } from '@lumet/shared/protocol/session-requests'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import { storedToMessage } from '@lumet/shared/sessions/message-mapping'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { readFirstLine } from '@lumet/shared/sessions/session-file'
import { loadSession } from '@lumet/shared/sessions/session-store'
import { endToolsOfLostProcess } from '@lumet/shared/sessions/tool-messages'
import { tellLeftOut } from '@lumet/shared/utils/storage-problems'
import { isMissingFileError } from '@lumet/shared/utils/stored-json'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { releaseRestingChats } from './chat-release'
import { loadEngineHistory, needsEngineHistory } from './engine-sessions/engine-history'
import { isEngineHistoryId } from './engine-sessions/own-messages'
import { flushDelta } from './event-push'
import { getAnsweringModel, isOrvanCanonicalManagedSession, type ManagedSession } from './managed-session'
import { isAskingUser } from './requests/permission-answers'
import type { SessionContext } from './session-context'
import { copyPersistedFields, flushManagedSession, persistNow } from './session-persistence'
import { managedToSession } from './session-projection'
import { dropGivenBack } from './turns/given-back-messages'
import { recoverQueue } from './turns/recover-queue'

/** The session with its messages, or with some of them: a long transcript opens at its end. */
export async function getSession(
  context: SessionContext,
  sessionId: string,
  range?: MessageRange,
): Promise<Session | null> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return null
  await ensureMessagesLoaded(context, managed)
  // The text that the answer holds already must not reach the page again behind it.
  flushDelta(context, managed)
  const messages = [...managed.messages, ...getStreamingMessage(managed)]
  // Says that nothing is missing, even if the session was given a name already, or somebody looked at its commands.
  const isUnstarted = messages.length === 0 && (!managed.sdkSessionId || isUntouched(managed))
  const isLost = messages.length === 0 && hasLostTranscript(managed)
  if (isLost) tellOfLostTranscript(getTranscriptPath(managed.sdkSessionId!))
  return managedToSession(managed, {
    model: getAnsweringModel(managed),
    llmConnection: managed.llmConnection,
    ...(range ? takeRange(messages, range) : { messages }),
    ...((isUnstarted || isLost) && { messageCount: 0 }),
    ...(managed.isEngineHistoryMissing && !isLost && { lacksMessages: true }),
    ...(isAskingUser(context, managed.id) && { isAsking: true }),
  })
}

/** The engine was asked for the session's history, and nobody has ever said anything in it. */
function isUntouched(managed: ManagedSession): boolean {
  return !managed.preview && !managed.lastMessageRole && !managed.isProcessing && !needsEngineHistory(managed)
}

/**
 * Something was said in it, but the engine's file is gone, as when only the app's own folder was brought to a new machine, or
 * full of zeros after a power cut. No later try would find more.
 */
function hasLostTranscript(managed: ManagedSession): boolean {
  const { sdkSessionId, preview, lastMessageRole, isProcessing } = managed
  if (!isOrvanCanonicalManagedSession(managed) || isProcessing || !(preview || lastMessageRole)) return false
  try {
    return !readFirstLine(getTranscriptPath(sdkSessionId!)).startsWith('{')
  } catch (error) {
    return isMissingFileError(error)
  }
}

/** Without the folder of them all, a notice for each chat would say nothing new. */
function tellOfLostTranscript(path: string): void {
  const folder = dirname(path)
  tellLeftOut(existsSync(folder) ? path : folder, { isTranscript: true })
}

function takeRange(
  messages: Message[],
  { last, before }: MessageRange,
): Pick<Session, 'messages' | 'olderMessageCount'> {
  const end = before === undefined ? messages.length : messages.findIndex(({ id }) => id === before)
  const start = Math.max(0, end - last)
  return { messages: messages.slice(start, Math.max(0, end)), olderMessageCount: start }
}

/** What the model has said of the text that it is at: a page that is opened in mid-turn goes on from there. */
function getStreamingMessage({ isProcessing, streamingText, streamingKind }: ManagedSession): Message[] {
  if (!isProcessing || !streamingText) return []
  const message: Message = {
    id: generateMessageId(),
    role: 'assistant',
    content: streamingText,
    timestamp: Date.now(),
    isStreaming: true,
    isPending: true,
  }
  return [streamingKind ? { ...message, isIntermediate: true, intermediateKind: streamingKind } : message]
}

/** Messages are loaded when something first needs them; whoever comes meanwhile waits for the same load. */
export async function ensureMessagesLoaded(context: SessionContext, managed: ManagedSession): Promise<void> {
  managed.messagesUsedAt = Date.now()
  if (managed.messagesLoaded && !needsEngineHistory(managed)) return
  managed.messageLoad ??= loadMessages(context, managed).finally(() => (managed.messageLoad = undefined))
  await managed.messageLoad
  void releaseRestingChats(context)
}

/** For a copy that leaves the session: nobody there would know that something is missing. What is lost, is. */
export async function requireAllMessages(context: SessionContext, managed: ManagedSession): Promise<void> {
  await context.operations.ensureMessagesLoaded(managed)
  const { isEngineHistoryMissing, sdkSessionId = '' } = managed
  if (isEngineHistoryMissing && existsSync(getTranscriptPath(sdkSessionId)))
    throw new Error("The agent engine can't tell now what was said in this chat. Try again in a moment.")
}

async function loadMessages(context: SessionContext, managed: ManagedSession): Promise<void> {
  if (!managed.messagesLoaded) {
    // So that the file has what was changed since the start.
    await flushManagedSession(managed)
    takeOverFile(managed)
    // What counted as current were no messages at all.
    managed.externalMessagesLoadedThroughAt = undefined
  }
  const outcome = needsEngineHistory(managed) ? await loadEngineHistory(context, managed) : undefined
  managed.messagesLoaded = true
  // The engine may have taken a waiting message into its turn just before the server was killed.
  if (outcome !== 'failed') recoverQueue(context, managed)
  if (outcome !== 'loaded') return
  await persistNow(context, managed)
}

function takeOverFile(managed: ManagedSession): void {
  const stored = loadSession(managed.workspace.rootPath, managed.id)
  if (!stored) return
  const { lastReadMessageId, hasUnread, sharedUrl, sharedId, enabledSourceSlugs } = stored
  const { transferredSessionSummary, transferredSessionSummaryApplied, transferredSummaryEnd } = stored
  Object.assign(managed, {
    tokenUsage: stored.tokenUsage,
    lastReadMessageId,
    hasUnread,
    enabledSourceSlugs,
    sharedUrl,
    sharedId,
    transferredSessionSummary,
    transferredSessionSummaryApplied,
    transferredSummaryEnd,
    pendingPlanExecution: stored.pendingPlanExecution,
    sdkSessionId: stored.sdkSessionId ?? managed.sdkSessionId,
    engineHistoryStart: stored.engineHistoryStart,
    sdkCwd: stored.sdkCwd ?? managed.sdkCwd,
    workingDirectory: stored.workingDirectory ?? managed.workingDirectory,
    thinkingLevel: stored.thinkingLevel ?? managed.thinkingLevel,
  })
  // The engine names the sessions whose file has no name.
  if (stored.name || !isOrvanCanonicalManagedSession(managed)) managed.name = stored.name
  managed.messages = endToolsOfLostProcess(dropGivenBack(managed.id, stored.messages.map(storedToMessage)))
  managed.writtenFields = copyPersistedFields(managed)
}

/** The message that a client wants to edit. Ids of the engine's history change whenever it is loaded again. */
export function findMessageForContentUpdate(
  { messages, sdkSessionId }: ManagedSession,
  messageId: string,
): { message: Message; index: number } | undefined {
  let index = messages.findIndex(({ id }) => id === messageId)
  if (index < 0 && isEngineHistoryId(messageId, sdkSessionId)) {
    index = messages.findLastIndex(({ role }) => role === 'user')
  }
  const message = messages[index]
  return message && { message, index }
}
