/*
 * Ends a chat's session on command. Permission and confirmation are settled first, then the
 * session leaves the router, and only then is its remaining work wound down: questions, collected
 * messages, the running turn, the queue. A turn that doesn't stop when cancelled is given up, so
 * the command still finishes.
 */
import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSession, isSharedSession } from '../base/shared-sessions'
import type { ChannelEnvelope } from '../envelope'
import { clearPendingGroupHistory } from '../history/group-history'
import { senderLabel } from '../inbound/prompt-text'
import { logChannel, logId } from '../text/channel-log'
import { cancelAndAwaitActive, CLEAR_CANCEL_TIMEOUT_MS } from '../turns/cancel-turn'
import { dropCollectBuffer } from '../turns/collect-buffer'
import type { PromptState } from '../turns/prompt-state'
import { callHook } from '../turns/task-events'
import { generationOf } from '../turns/turn-queue'

/** Ends the chat's conversation, and gives what to tell the chat. */
export async function clearSession(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  args: string,
): Promise<string> {
  if (!isAuthorizedForSharedSession(channel, envelope))
    return 'Only authorized members can clear this shared session.'
  const isShared = isSharedSession(channel, envelope)
  if (isShared && args.trim().toLowerCase() !== 'confirm')
    return 'This clears the shared session for everyone who shares it. Re-send with "confirm" (e.g. /clear confirm) to proceed.'

  // Comes before the wait in endSession, so that the router no longer holds the session while its
  // turn winds down. The group's pending history goes too, even if there turns out to be no
  // session.
  const [sessionId] = channel.router.removeSession(envelope)
  clearPendingGroupHistory(channel, envelope)
  if (sessionId === undefined) return 'No active session to clear.'
  if (isShared)
    logChannel(
      channel,
      `shared session ${logId(sessionId)} cleared by ${senderLabel(envelope)} (sender ${logId(envelope.senderId)})`,
    )
  await endSession(channel, sessionId)
  return 'Session cleared. The next message starts a fresh conversation.'
}

async function endSession(channel: ChannelBase, sessionId: string) {
  const { sessionGenerations, sessionQueues, activePrompts } = channel
  // One above the present number, say 3 after 2. The local copy lets the cleanup at the end see
  // whether a later clear has raised it again.
  const generation = generationOf(channel, sessionId) + 1
  // What is queued for it drops itself.
  sessionGenerations.set(sessionId, generation)
  channel.pendingPermissions.removeSession(sessionId)
  dropCollectBuffer(channel, sessionId)
  const running = activePrompts.get(sessionId)
  if (running && !(await cancelAndAwaitActive(channel, running, sessionId)))
    evictTurn(channel, running, sessionId)

  channel.instructedSessions.delete(sessionId)
  activePrompts.delete(sessionId)
  const queue = sessionQueues.get(sessionId)
  sessionQueues.delete(sessionId)
  // Not awaited, so the reply needn't wait for the old queue. The number must outlive that queue,
  // whose entries are recognized as outdated by it. It is deleted only if no new queue has started
  // and no later clear has replaced it: with 4 stored, the cleanup that holds 3 leaves it alone.
  void (queue ?? Promise.resolve()).then(() => {
    if (!sessionQueues.has(sessionId) && sessionGenerations.get(sessionId) === generation)
      sessionGenerations.delete(sessionId)
  })
}

/** Gives up a turn that doesn't end, so that the platform's channel can clean up after it. */
function evictTurn(channel: ChannelBase, state: PromptState, sessionId: string) {
  const { chatId, messageId, envelope } = state
  logChannel(
    channel,
    `/clear abandoned a wedged turn for session ${logId(sessionId)} (chat ${logId(chatId)}${messageId ? `, message ${logId(messageId)}` : ''}): it did not wind down within ${CLEAR_CANCEL_TIMEOUT_MS}ms`,
  )
  state.clearEvicted = true
  callHook(
    channel,
    () => channel.onPromptEnd(chatId, sessionId, envelope?.messageId),
    `onPromptEnd threw during /clear eviction for session ${logId(sessionId)}`,
  )
}
