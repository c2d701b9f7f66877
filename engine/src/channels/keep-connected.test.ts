/*
 * Runs the reconnecting loop on fake time, with a connection that fails until told otherwise.
 */
import { aRecordingChannel } from '@lumet/engine-channels/testing/recording-channel'
import { expect, test, vi } from 'vitest'
import { keepConnected } from './keep-connected'

test('a channel is connected again and again until it works or is ended', async () => {
  vi.useFakeTimers()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { channel } = aRecordingChannel()
  const connect = vi.spyOn(channel, 'connect').mockRejectedValue(new Error('offline'))
  const end = keepConnected(channel)
  // Attempts fall at 0, 5 and 15 seconds, which makes three.
  await vi.advanceTimersByTimeAsync(5000 + 10_000)
  expect(connect).toHaveBeenCalledTimes(3)
  connect.mockResolvedValueOnce()
  // The third pause is 20 seconds; the fourth attempt succeeds.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(log).toHaveBeenLastCalledWith('[bot] connected')

  const endOther = keepConnected(channel)
  await vi.advanceTimersByTimeAsync(1)
  await Promise.all([end(), endOther()])
  await vi.advanceTimersByTimeAsync(600_000)
  // The other loop's first attempt was the fifth; ended during its pause, it makes no more.
  expect(connect).toHaveBeenCalledTimes(5)
  vi.useRealTimers()
  vi.restoreAllMocks()
})
