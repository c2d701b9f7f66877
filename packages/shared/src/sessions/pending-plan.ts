import { randomUUID } from 'node:crypto'
import { changeStoredSession, readNewestFields, type SessionFields } from './session-store'
import type { PendingPlanExecution } from './session-types'

// `live`: see `changeStoredSession`.

export async function setPendingPlanExecution(
  workspaceRoot: string,
  id: string,
  planPath: string,
  draftInputSnapshot?: string,
  live?: SessionFields,
  writer?: string,
): Promise<{ approvalId: string }> {
  const approvalId = randomUUID()
  const plan: PendingPlanExecution = {
    planPath,
    approvalId,
    awaitingCompaction: true,
    executionDispatched: false,
  }
  if (draftInputSnapshot !== undefined) Object.assign(plan, { draftInputSnapshot, writer })
  await changeStoredSession(workspaceRoot, id, (session) => void (session.pendingPlanExecution = plan), live)
  return { approvalId }
}

export async function getPendingPlanExecution(
  workspaceRoot: string,
  id: string,
): Promise<PendingPlanExecution | undefined> {
  return (await readNewestFields(workspaceRoot, id))?.pendingPlanExecution
}

export async function markCompactionComplete(
  workspaceRoot: string,
  id: string,
  live?: SessionFields,
): Promise<void> {
  await changePendingPlan(workspaceRoot, id, (plan) => ({ ...plan, awaitingCompaction: false }), live)
}

/**
 * Whoever wants to send the plan's execution message asks here first, and sends only on true, which one caller gets:
 * a window, a resumed session and a chat gateway may all try.
 */
export async function markPendingPlanExecutionDispatched(
  workspaceRoot: string,
  id: string,
  live?: SessionFields,
): Promise<boolean> {
  let granted: boolean | undefined
  const mark = (plan: PendingPlanExecution): PendingPlanExecution => {
    granted ??= !plan.executionDispatched
    return { ...plan, executionDispatched: true }
  }
  await changePendingPlan(workspaceRoot, id, mark, live)
  return granted ?? false
}

/** Gives the plan that was there. */
export async function clearPendingPlanExecution(
  workspaceRoot: string,
  id: string,
  live?: SessionFields,
): Promise<PendingPlanExecution | undefined> {
  let cleared: PendingPlanExecution | undefined
  const clear = (plan: PendingPlanExecution): undefined => {
    cleared ??= plan
  }
  await changePendingPlan(workspaceRoot, id, clear, live)
  return cleared
}

async function changePendingPlan(
  workspaceRoot: string,
  id: string,
  change: (plan: PendingPlanExecution) => PendingPlanExecution | undefined,
  live?: SessionFields,
): Promise<void> {
  // Every message that is sent asks to clear the plan, and hardly any session has one.
  const stored = await readNewestFields(workspaceRoot, id)
  if (!stored?.pendingPlanExecution && !live?.pendingPlanExecution) return
  const changeSession = (session: SessionFields): void => {
    if (session.pendingPlanExecution) session.pendingPlanExecution = change(session.pendingPlanExecution)
  }
  await changeStoredSession(workspaceRoot, id, changeSession, live)
}
