/*
 * Runs a resume against a fake server once for each state of a stored plan, noting which drafts
 * were sent and whether the caller has to go on waiting.
 */
import type { PendingPlanExecution } from '@lumet/shared/sessions/session-types'
import { expect, test, vi } from 'vitest'
import { resumePendingPlan } from './pending-plan'

const ready: PendingPlanExecution = {
  planPath: '/plan.md',
  draftInputSnapshot: 'slowly',
  awaitingCompaction: false,
  executionDispatched: false,
}

// The boolean is the server's answer to the claim. The last two rows would be granted, so it is
// the plan's own state that must stop them.
test.each([
  ['is sent once the server grants it', ready, true, { sent: ['slowly'], waits: false }],
  ['is left to whoever was granted it', ready, false, { sent: [], waits: false }],
  ['waits for the compaction', { ...ready, awaitingCompaction: true }, true, { sent: [], waits: true }],
  ['is not sent again', { ...ready, executionDispatched: true }, true, { sent: [], waits: false }],
])('an approved plan %s', async (_what, plan, isGranted, expected) => {
  const sent: unknown[] = []
  // The same mock answers the claim and the clearing command after it.
  const api = { getPendingPlanExecution: async () => plan, sessionCommand: vi.fn(async () => isGranted) }
  const waits = await resumePendingPlan(api as never, 's', (draft) => sent.push(draft))
  expect({ sent, waits }).toEqual(expected)
})
