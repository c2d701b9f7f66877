/*
 * Goes through the combinations that decide between a loading sign and an empty chat, then through
 * the connection states in which a failed session list is put down to the transport.
 */
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { expect, test } from 'vitest'
import {
  shouldShowForegroundMessageLoading,
  shouldTreatSessionLoadFailureAsTransportFallback,
} from './session-loading'

// An expected count of 0 is believed once messages are loaded, or while nothing hints at content.
// With a hint and nothing loaded, it still counts as loading.
test.each<
  [loaded: boolean, visible: number | undefined, expected: number | undefined, hint: boolean, boolean]
>([
  [false, undefined, undefined, false, true],
  [false, 2, undefined, false, false],
  [false, 0, 0, false, false],
  [false, 0, 0, true, true],
  [false, 0, 2, true, true],
  [true, 0, 0, true, false],
  [true, 0, undefined, false, false],
  [true, 0, 2, true, true],
])('loaded %s, visible %s, expected %s, hint %s: loading %s', (loaded, visible, expected, hint, result) => {
  expect(shouldShowForegroundMessageLoading(loaded, visible, expected, hint)).toBe(result)
})

test('only an outage of a remote server excuses a failed list', () => {
  const isOutage = (state: Partial<TransportConnectionState>) =>
    shouldTreatSessionLoadFailureAsTransportFallback(state as TransportConnectionState)
  const lastError = { kind: 'auth', message: '' } as const
  expect(isOutage({ mode: 'remote', status: 'reconnecting' })).toBe(true)
  // The error's kind is enough, even though the status says connected.
  expect(isOutage({ mode: 'remote', status: 'connected', lastError })).toBe(true)
  expect(isOutage({ mode: 'remote', status: 'connected' })).toBe(false)
  expect(isOutage({ mode: 'local', status: 'failed' })).toBe(false)
})
