/*
 * Checks how a user's answer to a permission request finds its agent, and how long an admin
 * approval is remembered. Sessions 'one' and 'two' share a single answer mock, so a call on it
 * shows that an agent was answered, and the session passed in tells which one. Requests are put
 * straight into the pending map for session 'one'; those for admin approval are registered with
 * the broker as well, which has to agree before the agent hears a yes. The clock stands still at
 * 1,000,000 ms unless a test moves it.
 */
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestContext, fakeAgent, type TestContext } from '../fixtures/test-context'
import { hasActiveAdminRememberApproval } from './admin-approvals'
import {
  clearPendingPermissionRequests,
  pushOpenPermissionRequests,
  respondToPermission,
} from './permission-answers'

const command = 'brew install --cask firefox'
let context: TestContext
const answer = vi.fn()

beforeEach(() => {
  // Only Date is faked, so real timers still run.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 })
  answer.mockClear()
  context = createTestContext()
  context.addSession('one', { dadud: fakeAgent({ respondToPermission: answer }), isProcessing: true })
  context.addSession('two', { dadud: fakeAgent({ respondToPermission: answer }), isProcessing: true })
})
afterEach(() => void vi.useRealTimers())

function ask(requestId: string, fields: Partial<PermissionRequest> = {}): PermissionRequest {
  const request: PermissionRequest = { requestId, toolName: 'Bash', description: '', type: 'bash', ...fields }
  context.pendingPermissions.set(requestId, { sessionId: 'one', request })
  return request
}

function askForAdmin(requestId: string, directory?: string): string {
  // The broker must know the request first: its hash goes into the pending request and is handed
  // back when the approval is resolved.
  const { commandHash } = context.privilegedBroker.createRequest({ requestId, sessionId: 'one', command })
  ask(requestId, { type: 'admin_approval', command, commandHash, directory })
  return commandHash
}

test('an answer goes to the agent that asked, and to no other', () => {
  ask('r1')
  // Session 'two' has an agent of its own, so what refuses this is the session id stored with the
  // request.
  expect(respondToPermission(context, 'two', 'r1', true, false)).toBe(false)
  expect(answer).not.toHaveBeenCalled()
  expect(respondToPermission(context, 'one', 'r1', true, true, { answers: { '0': 'yes' } })).toBe(true)
  expect(answer).toHaveBeenCalledWith('r1', true, true, { answers: { '0': 'yes' } })
  // The refused try above left no event, as it returns before the request is taken off.
  expect(context.events).toEqual([{ type: 'permission_answered', sessionId: 'one', requestId: 'r1' }])
  // Somebody else's, who did not see that.
  expect(respondToPermission(context, 'one', 'r1', false, false)).toBe(false)
  expect(answer).toHaveBeenCalledOnce()
  // Has no agent, which is refused before the request is even looked up.
  context.addSession('idle')
  expect(respondToPermission(context, 'idle', 'r1', true, false)).toBe(false)
})

test('a page that comes late is shown what still waits for an answer', () => {
  const open = ask('r1')
  ask('r2')
  // A denial settles a request as much as an approval does, so only r1 is left to show.
  respondToPermission(context, 'one', 'r2', false, false)
  pushOpenPermissionRequests(context, 'one', 'late')
  expect(context.eventSink).toHaveBeenCalledExactlyOnceWith(
    SESSIONS.onSessionEvent,
    { to: 'client', clientId: 'late' },
    { type: 'permission_request', sessionId: 'one', workspaceId: 'ws', request: open },
  )
})

test('what a turn asked leaves all screens with it, though the next turn begins at once', () => {
  ask('r1')
  clearPendingPermissionRequests(context, context.sessions.get('one')!)
  expect(context.events).toEqual([{ type: 'permission_answered', sessionId: 'one', requestId: 'r1' }])
})

test('an approval that the broker refuses reaches the agent as a denial', () => {
  askForAdmin('late')
  // 120,001 ms after the request was made, the broker no longer accepts the approval.
  vi.setSystemTime(1_120_001)
  expect(respondToPermission(context, 'one', 'late', true, false, { rememberForMinutes: 5 })).toBe(false)
  // The agent is answered although the call returned false; otherwise its turn would go on
  // waiting.
  expect(answer).toHaveBeenCalledExactlyOnceWith('late', false, false)
  expect(context.adminApprovals.size).toBe(0)
})

// Minutes are raised to at least 1, rounded down, and cut at 60.
test.each([
  { minutes: 0.5, kept: 1 },
  { minutes: -3, kept: 1 },
  { minutes: 2.7, kept: 2 },
  { minutes: 90, kept: 60 },
])('an approval remembered for $minutes minutes holds for $kept', ({ minutes, kept }) => {
  const hash = askForAdmin('r1')
  expect(respondToPermission(context, 'one', 'r1', true, false, { rememberForMinutes: minutes })).toBe(true)
  // The last millisecond still counts: with 2 minutes kept, the approval holds at 1,120,000 and
  // has ended at 1,120,001.
  vi.setSystemTime(1_000_000 + kept * 60_000)
  expect(hasActiveAdminRememberApproval(context, 'one', hash)).toBe(true)
  expect(hasActiveAdminRememberApproval(context, 'two', hash)).toBe(false)
  vi.setSystemTime(1_000_001 + kept * 60_000)
  expect(hasActiveAdminRememberApproval(context, 'one', hash)).toBe(false)
})

test('an approval is remembered for its folder', () => {
  const hash = askForAdmin('r1', '/downloads')
  respondToPermission(context, 'one', 'r1', true, false, { rememberForMinutes: 5 })
  const holdsIn = (folder?: string) => hasActiveAdminRememberApproval(context, 'one', hash, folder)
  // An approval with a folder doesn't hold for a question that names none.
  expect(['/downloads', '/other', undefined].map(holdsIn)).toEqual([true, false, false])
})

test('nothing is remembered of a denial, or for no time', () => {
  const hash = askForAdmin('r1')
  respondToPermission(context, 'one', 'r1', false, false, { rememberForMinutes: 5 })
  // All three are falsy, so nothing is stored, whereas the -3 above is truthy and gets the minimum
  // of one minute.
  for (const rememberForMinutes of [undefined, 0, NaN]) {
    askForAdmin('r2')
    respondToPermission(context, 'one', 'r2', true, false, { rememberForMinutes })
  }
  // The hash from r1 serves for r2 too, since both ask for the same command.
  expect(hasActiveAdminRememberApproval(context, 'one', hash)).toBe(false)
})
