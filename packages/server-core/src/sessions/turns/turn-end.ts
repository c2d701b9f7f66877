import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import { releaseBrowserPanes } from '../browser/browser-control'
import { releaseRestingChats } from '../chat-release'
import { noteNews } from '../edits/read-state'
import { applyEvent, flushDelta, pushEvents } from '../event-push'
import { findLastAnswer } from '../last-answer'
import { markEngineHistoryCurrent, type ManagedSession } from '../managed-session'
import { clearPendingPermissionRequests } from '../requests/permission-answers'
import type { SessionContext } from '../session-context'
import type { ProcessingStopReason } from '../session-operations'
import { flushManagedSession } from '../session-persistence'
import { isViewed } from '../viewed-sessions'
import { getLastApiError } from './api-error'
import { maybeSendChartRepairFeedback } from './chart-repair'
import { followCompactionEnd } from './plan-approval'
import { setProcessing } from './processing-state'
import { errorOfRefusedRequest, toErrorEvent } from './translate-agent-events'

/** What the end of the turn compares with. */
export function noteTurnStart(managed: ManagedSession): void {
  managed.lastMessageAt = Date.now()
  managed.turnStartFinalMessageId = findLastAnswer(managed.messages)?.id
  managed.turnStartMessageCount = managed.messages.length
}

/**
 * Ends the running turn, however it came to its end, and starts the next one when messages wait. The caller may know the
 * session by a former id, and during the waits it may take another one.
 */
export async function onProcessingStopped(
  context: SessionContext,
  sessionId: string,
  reason: ProcessingStopReason,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  context.log.info(`Processing stopped for session ${managed.id}: ${reason}`)
  managed.tellOfStop?.()
  flushDelta(context, managed)
  setProcessing(context, managed, false)
  managed.stopRequested = false
  managed.lastMessageAt = Date.now()
  const ended = { type: 'complete', wasCutShort: reason !== 'complete' } as const
  managed.messages = foldEvent(managed.messages, ended)
  const { turnStartFinalMessageId, turnStartMessageCount, turnMessageId } = managed
  const finalMessageId = findLastAnswer(managed.messages)?.id
  const hasNewAnswer = finalMessageId !== undefined && finalMessageId !== turnStartFinalMessageId
  const hasFailed = managed.messages.at(-1)?.role === 'error'
  clearPendingPermissionRequests(context, managed)
  markEngineHistoryCurrent(managed)
  context.persist(managed)
  // Not before its end is stored: a server that is killed in between would leave a question without a word.
  const kept = context.isStopping ? managed.unheardMessageId : undefined
  const said = context.unfinished.listSaid(managed).filter((id) => id !== kept)
  void context.unfinished.removeAfter(flushManagedSession(managed), said)
  // The engine may have refused the title while it had nothing of the session yet.
  if (managed.name) void context.operations.syncExternalBackendTitleIfSupported(managed, managed.name)

  try {
    await managed.stopTold
    const asked = managed.messages.find(({ id }) => id === turnMessageId)
    if (asked && isCompactCommand(asked.content)) await followCompactionEnd(context, managed)
    await context.browserPanes?.clearVisualsForSession(managed.id)
    // Whoever looks at it could not mark it as read while it worked.
    if (isViewed(context, managed.id)) {
      await context.operations.markSessionRead(managed.id)
    } else if (hasFailed || (reason === 'complete' && hasNewAnswer)) noteNews(context, managed)
    if (reason === 'complete') await finishMiniAgent(context, managed)
    applyOutsideChanges(context, managed)
  } catch (error) {
    // Clients would show the session as busy for ever.
    context.log.error(`Failed to wind up the turn of session ${managed.id}:`, error)
  }

  // A message that came during these waits has started a turn, whose own end goes on from here.
  if (managed.isProcessing || managed.isDeleted) return
  if (managed.messageQueue.length > 0 && !context.isStopping) {
    return context.operations.processNextQueuedMessage(managed.id)
  }
  void releaseBrowserPanes(context, managed.id)
  void releaseRestingChats(context)
  const { tokenUsage, hasUnread } = managed
  pushEvents(context, managed, { ...ended, tokenUsage, hasUnread })
  context.originClients.delete(managed.id)
  if (reason === 'complete' && managed.systemPromptPreset !== 'mini') {
    maybeSendChartRepairFeedback(context, managed, turnStartMessageCount)
  }
}

async function finishMiniAgent(context: SessionContext, managed: ManagedSession): Promise<void> {
  const { id, systemPromptPreset, sessionStatus } = managed
  if (systemPromptPreset !== 'mini' || sessionStatus === 'done') return
  context.log.info(`Auto-completing mini agent session ${id}`)
  await context.operations.setSessionStatus(id, 'done')
}

/** Somebody edited the session's file while it was busy. */
function applyOutsideChanges(context: SessionContext, managed: ManagedSession): void {
  const header = managed.pendingExternalMetadata
  if (!header) return
  managed.pendingExternalMetadata = undefined
  context.log.info(`Applying deferred external metadata for session ${managed.id} after processing stop`)
  context.operations.applyExternalSessionMetadata(managed, header)
}

/** A turn that ended well but without a word: the model's API may have refused the request. */
export function explainMissingAnswer(context: SessionContext, managed: ManagedSession): void {
  const last = managed.messages.findLast(
    ({ role, isIntermediate, isQueued }) =>
      role === 'error' || (role === 'user' && !isQueued) || (role === 'assistant' && !isIntermediate),
  )
  if (last?.role !== 'user') return
  context.log.warn(
    `Session ${managed.id} completed without assistant response - possible context overflow or API issue`,
  )
  const refusal = getLastApiError(getSessionPath(managed.workspace.rootPath, managed.id))
  if (refusal?.status === 400)
    return applyEvent(context, managed, toErrorEvent(errorOfRefusedRequest(refusal.message)))
  // Whose steps show, needs no last word; but nobody should wait for an answer that was empty.
  const hasWorked = managed.messages.slice(managed.messages.indexOf(last)).some(({ role }) => role === 'tool')
  if (!last.isHidden && !hasWorked)
    applyEvent(context, managed, toErrorEvent("The model's answer broke off before it began"))
}
