import { isCompactCommand } from '../dadud/compact-command'
import type { Message } from './message-types'

/** The plan that waits for its answer. A compaction is none: it comes before the plan is carried out. */
export function findOpenPlan(messages: readonly Message[]): Message | undefined {
  const last = messages.findLast(
    ({ role, content, isHidden }) =>
      role === 'plan' || (role === 'user' && !isHidden && !isCompactCommand(content)),
  )
  return last?.role === 'plan' ? last : undefined
}

/** Of the message that approves a plan and says nothing else: however many send it, the plan is carried out once. */
export const getApprovalId = (planId: string): string => `approval-${planId}`
