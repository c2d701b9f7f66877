/*
 * Runs callOverCuts on fake timers with a send that loses its connection once, and checks that the
 * second attempt gives the answer.
 */
import { CONNECTION_LOST } from '@lumet/shared/protocol/connection-state'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'
import { afterEach, expect, test, vi } from 'vitest'
import { callOverCuts } from './call-over-cuts'

afterEach(() => void vi.useRealTimers())

test('a line that is tried again only after a minute still takes what was to go', async () => {
  vi.useFakeTimers()
  const send = vi.fn(async () => 'sent')
  send.mockRejectedValueOnce(new CodedError(CONNECTION_LOST, 'Connection lost'))
  const line = {
    onTransportConnectionStateChanged: (tell: (state: never) => void) => {
      // 65 seconds lie within the 120 that callOverCuts waits after the first failure.
      setTimeout(tell, 65_000, { status: 'connected' })
      return () => {}
    },
  }
  const answer = callOverCuts(line, send)
  await vi.advanceTimersByTimeAsync(65_000)
  expect(await answer).toBe('sent')
})

test('a file that was on its way for minutes sets out again after a cut', async () => {
  vi.useFakeTimers()
  const lost = new CodedError(CONNECTION_LOST, 'Connection lost')
  const send = vi.fn(async () => 'stored')
  // Fails after 180 seconds, more than the whole patience of 120: the retry happens only because
  // the limit counts from the failure, not from the call.
  send.mockImplementationOnce(() => new Promise((_, reject) => setTimeout(reject, 180_000, lost)))
  const line = {
    onTransportConnectionStateChanged: (tell: (state: never) => void) => {
      // Reports during the subscription itself, before the caller holds the function that ends it.
      tell({ status: 'connected' } as never)
      return () => {}
    },
  }
  const answer = callOverCuts(line, send)
  await vi.advanceTimersByTimeAsync(180_000)
  expect(await answer).toBe('stored')
})
