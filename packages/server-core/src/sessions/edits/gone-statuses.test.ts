import { createStatus, deleteStatus } from '@lumet/shared/statuses/status-operations'
import { loadStatusConfig, saveStatusConfig } from '@lumet/shared/statuses/status-file'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { getAutomationMetadata } from '../managed-session'
import { followStatuses } from './gone-statuses'
import { setSessionStatus } from './session-metadata'

test('chats come back to a status that was gone for a while, but for those that the user has sorted since', async () => {
  const context = createTestContext({ saveSession: async () => {} })
  const [resting, sorted] = ['resting', 'sorted'].map((id) =>
    context.addSession(id, { sessionStatus: 'in-qa' }),
  )
  const { rootPath } = resting!.workspace
  createStatus(rootPath, { label: 'In QA', category: 'open' })
  const before = loadStatusConfig(rootPath)
  followStatuses(context, rootPath)
  // The status exists, so nothing changes and no event is pushed.
  expect(context.events).toEqual([])

  deleteStatus(rootPath, 'in-qa')
  followStatuses(context, rootPath)
  expect([resting!.sessionStatus, sorted!.sessionStatus]).toEqual(['todo', 'todo'])
  // No automation is to hear of it, neither now nor when it is back.
  expect(getAutomationMetadata(resting!).sessionStatus).toBe('in-qa')
  await setSessionStatus(context, 'sorted', 'todo')
  // Brings the status back under the same id, by which sessions find it again.
  saveStatusConfig(rootPath, before)
  followStatuses(context, rootPath)
  expect([resting!.sessionStatus, sorted!.sessionStatus]).toEqual(['in-qa', 'todo'])
})
