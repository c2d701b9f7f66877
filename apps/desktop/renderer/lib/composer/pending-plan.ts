import { errorText } from '@lumet/core/error-text'
import type { DesktopApi } from '../../../transport/desktop-api'

type PlanApi = Pick<DesktopApi, 'getPendingPlanExecution' | 'sessionCommand'>

const CONNECTION_LOSS = /Connection closed|Client disconnected|transport|socket/

/**
 * Carries out a plan that was approved before its conversation was compacted. Every window of the session may try, and
 * again after a reload: only the one to whom the server grants it sends. True while the compaction still runs.
 */
export async function resumePendingPlan(
  api: PlanApi,
  sessionId: string,
  send: (draftInput?: string) => void,
): Promise<boolean> {
  try {
    const plan = await api.getPendingPlanExecution(sessionId)
    if (!plan || plan.executionDispatched) return false
    if (plan.awaitingCompaction) return true
    const isGranted = await api.sessionCommand<boolean>(sessionId, {
      type: 'markPendingPlanExecutionDispatched',
    })
    if (!isGranted) return false
    send(plan.draftInputSnapshot)
    await api.sessionCommand(sessionId, { type: 'clearPendingPlanExecution' })
  } catch (error) {
    const text = errorText(error)
    if (!CONNECTION_LOSS.test(text)) {
      console.error('[FreeFormInput] Failed to resume pending plan execution:', error)
    }
  }
  return false
}

/** The server tells of a compaction before it has noted it down. */
export async function resumePlanAfterCompaction(
  ...args: Parameters<typeof resumePendingPlan>
): Promise<void> {
  for (const delay of [100, 400, 1500]) {
    await new Promise((resolve) => setTimeout(resolve, delay))
    if (!(await resumePendingPlan(...args))) return
  }
}
