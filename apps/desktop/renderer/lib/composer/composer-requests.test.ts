/*
 * Pins down small helpers of the composer by calling them directly, with no page or server. Only
 * the pending focus lives in a module variable, and its test ends with nothing pending; the other
 * helpers work from their arguments alone.
 */
import { expect, test, vi } from 'vitest'
import { consumePendingFocusForSession, queuePendingFocusForSession } from '../focus/focus-input-events'
import { shouldHandleScopedInputEvent } from './input-event-guards'
import { coerceInputText } from './input-text'
import { getNextPermissionMode } from './permission-mode-cycle'
import { buildPlanApprovalMessage } from './plan-approval-message'

// The request for "b" overwrites "a", and the call without an id changes nothing. So "a" is
// refused, "b" is granted, and asking for "b" again fails because granting cleared it.
test('only the latest request for the focus is kept, and granted once', () => {
  queuePendingFocusForSession('a')
  queuePendingFocusForSession('b')
  queuePendingFocusForSession()
  expect(['a', 'b', 'b'].map(consumePendingFocusForSession)).toEqual([false, true, false])
})

test('an event is for the composer of its session, else for the focused panel', () => {
  const accepts = (isFocusedPanel: boolean, targetSessionId?: string) =>
    shouldHandleScopedInputEvent({ sessionId: 'a', isFocusedPanel, targetSessionId })
  expect([accepts(false, 'a'), accepts(true, 'b'), accepts(true), accepts(false)]).toEqual([
    true,
    false,
    true,
    false,
  ])
})

// Only one level is unwrapped: a text that is itself a record counts as empty, while a bare number
// or boolean is written out.
test.each([
  [{ text: 'draft text', attachments: [] }, 'draft text'],
  [{ text: { text: 'x' } }, ''],
  [{ value: 'x' }, ''],
  [null, ''],
  [42, '42'],
  [false, 'false'],
])('the text of %j is %j', (value, text) => expect(coerceInputText(value)).toBe(text))

test('an approval holds what else was typed', () => {
  const t = vi.fn((key: string) => key)
  expect(buildPlanApprovalMessage(t, '  ')).toBe('plan.approved')
  expect(buildPlanApprovalMessage(t, { text: ' but slowly\n' })).toBe(
    'plan.approved\n\n---\n\n**plan.additionalUserContext**\n\nbut slowly',
  )
})

test('a mode that is switched off is followed by the first of the others', () => {
  // The last mode wraps to the first: index 1 plus 1, modulo 2, is 0.
  expect(getNextPermissionMode('ask', ['allow-all', 'ask'])).toBe('allow-all')
  // A mode missing from the list has index -1, which plus 1 is 0 as well.
  expect(getNextPermissionMode('safe', ['allow-all', 'ask'])).toBe('allow-all')
  expect(getNextPermissionMode('allow-all', ['allow-all'])).toBe('safe')
})
