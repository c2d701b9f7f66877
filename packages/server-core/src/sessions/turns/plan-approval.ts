import * as store from '@lumet/shared/sessions/pending-plan'
import { findOpenPlan, getApprovalId } from '@lumet/shared/sessions/open-plan'
import type { PendingPlanExecution } from '@lumet/shared/sessions/session-types'
import { pushToClient } from '../event-push'
import type { ManagedSession } from '../managed-session'
import { setOwnPermissionMode } from '../requests/permission-mode'
import type { SessionContext } from '../session-context'
import { findWindowOf, giveBackAsDraft } from './given-back-messages'

// An accepted plan may have to wait until the conversation is compacted. Its record outlives reloads and restarts.

const PLAN_APPROVAL_MESSAGE = 'Plan approved, please execute.'

export async function getPendingPlanExecution(
  { sessions, approvedPlans }: SessionContext,
  sessionId: string,
): Promise<PendingPlanExecution | null> {
  const managed = sessions.get(sessionId)
  const plan = managed && (await store.getPendingPlanExecution(managed.workspace.rootPath, managed.id))
  return plan && approvedPlans.isNoted(plan.approvalId) ? plan : null
}

export async function setPendingPlanExecution(
  context: SessionContext,
  sessionId: string,
  planPath: string,
  draftInputSnapshot?: string,
  clientId?: string,
  seenPlanId?: string,
): Promise<void> {
  const { sessions, approvedPlans, operations, log } = context
  const managed = sessions.get(sessionId)
  if (!managed) return
  await operations.ensureMessagesLoaded(managed)
  const planId = seenPlanId ?? managed.messages.findLast(({ role }) => role === 'plan')?.id
  // Another window may have answered it already, and got another plan.
  checkPlanIsOpen(managed, planId)
  const { workspace, id } = managed
  const { rootPath } = workspace
  const former = await getPendingPlanExecution(context, sessionId)
  // Its compaction has failed, or was cut off: what was typed beside it then was never sent, and counts still.
  const isAgain = former?.awaitingCompaction && former.planPath === planPath
  const typed = new Set([isAgain && former.draftInputSnapshot, draftInputSnapshot].filter(Boolean))
  const writer = clientId && context.getWriter(clientId)
  const plan = await store.setPendingPlanExecution(
    rootPath,
    id,
    planPath,
    [...typed].join('\n\n') || draftInputSnapshot,
    managed,
    writer,
  )
  approvedPlans.note(plan.approvalId)
  managed.acceptedPlanId = undefined
  leavePlanMode(context, managed, planId)
  managed.acceptedPlanId = planId
  log.info(`Session ${sessionId}: set pending plan execution for ${planPath}`)
}

/** True once: whoever gets it sends the approval. */
export async function markPendingPlanExecutionDispatched(
  { sessions, log }: SessionContext,
  sessionId: string,
): Promise<boolean> {
  const managed = sessions.get(sessionId)
  if (!managed) return false
  const isGranted = await store.markPendingPlanExecutionDispatched(
    managed.workspace.rootPath,
    managed.id,
    managed,
  )
  log.info(`Session ${sessionId}: marked pending plan execution as dispatched`, { isGranted })
  return isGranted
}

export async function markCompactionComplete({ sessions }: SessionContext, sessionId: string): Promise<void> {
  const managed = sessions.get(sessionId)
  if (managed) await store.markCompactionComplete(managed.workspace.rootPath, managed.id, managed)
}

export async function clearPendingPlanExecution(
  { sessions }: SessionContext,
  sessionId: string,
): Promise<void> {
  const managed = sessions.get(sessionId)
  if (managed) await store.clearPendingPlanExecution(managed.workspace.rootPath, managed.id, managed)
}

/**
 * Whatever else the user says takes the place of an accepted plan. What was typed beside one that still waited for its
 * compaction was never sent, and goes back to the composer.
 */
export async function replacePendingPlan(
  context: SessionContext,
  managed: ManagedSession,
  clientId?: string,
): Promise<void> {
  const plan = await store.clearPendingPlanExecution(managed.workspace.rootPath, managed.id, managed)
  const { awaitingCompaction, draftInputSnapshot: text, approvalId, writer } = plan ?? {}
  if (awaitingCompaction) returnToPlanMode(context, managed)
  if (!awaitingCompaction || !text || !context.approvedPlans.isNoted(approvalId)) return
  const window = findWindowOf(context, managed, { writer }, clientId)
  if (window) pushToClient(context, managed, window, { type: 'draft_returned', text })
  else giveBackAsDraft(managed.id, [text], [], writer)
}

/** Two people may answer a plan at the same time, and a line that was cut brings an answer late. */
export function checkPlanIsOpen({ messages }: ManagedSession, planId: string | undefined): void {
  if (planId && findOpenPlan(messages)?.id !== planId) throw new Error('The plan has another answer already')
}

/**
 * In Plan mode, an accepted plan could not be carried out. One that waits for a compaction is accepted before, and the
 * mode that the user picks meanwhile stays.
 */
export function leavePlanMode(
  context: SessionContext,
  managed: ManagedSession,
  planId: string | undefined,
): void {
  if (!planId) return
  const isAcceptedBefore = managed.acceptedPlanId === planId
  managed.acceptedPlanId = undefined
  if (managed.leftPlanModeFor !== planId) managed.leftPlanModeFor = undefined
  if (isAcceptedBefore || managed.permissionMode !== 'safe') return
  managed.isFreedByPlan ||= !managed.ownPermissionMode
  // The agents of other chats, which may be at work, got no leave to change anything.
  managed.leftPlanModeFor = planId
  setOwnPermissionMode(context, managed, 'allow-all')
}

/** For an accepted plan that is not carried out after all: what the user says next was not allowed by it. */
export function returnToPlanMode(context: SessionContext, managed: ManagedSession): void {
  const { leftPlanModeFor, ownPermissionMode } = managed
  managed.acceptedPlanId = undefined
  managed.leftPlanModeFor = undefined
  // The user may have picked a mode since.
  if (leftPlanModeFor && ownPermissionMode === 'allow-all') setOwnPermissionMode(context, managed, 'safe')
}

/** Nothing is carried out of a plan whose compaction has failed, until the user accepts it again. */
export async function followCompactionEnd(context: SessionContext, managed: ManagedSession): Promise<void> {
  const { awaitingCompaction, approvalId } = managed.pendingPlanExecution ?? {}
  if (!awaitingCompaction) return
  // The word that it went well, or that the plan was accepted again, may still be on its way there.
  const plan = await store.getPendingPlanExecution(managed.workspace.rootPath, managed.id)
  if (plan?.awaitingCompaction && plan.approvalId === approvalId) returnToPlanMode(context, managed)
}

export async function isPlanOpen(
  { sessions, operations }: SessionContext,
  sessionId: string,
  planId: string,
): Promise<boolean> {
  const managed = sessions.get(sessionId)
  if (!managed) return false
  await operations.ensureMessagesLoaded(managed)
  return findOpenPlan(managed.messages)?.id === planId
}

/** On the user's behalf, from outside the app's windows. Completes as soon as the session has the approval. */
export async function acceptPlan(context: SessionContext, sessionId: string): Promise<void> {
  const { sessions, operations } = context
  const managed = sessions.get(sessionId)
  if (!managed) throw new Error(`Session ${sessionId} not found`)
  await operations.ensureMessagesLoaded(managed)
  const planId = findOpenPlan(managed.messages)?.id
  // One that waited for a compaction has its answer, though another agent may have written since.
  if (!planId && !managed.pendingPlanExecution?.executionDispatched)
    throw new Error('No plan waits for an answer')
  const options = planId ? { planId, optimisticMessageId: getApprovalId(planId) } : undefined
  await operations.deliverMessage(sessionId, PLAN_APPROVAL_MESSAGE, { options })
}
