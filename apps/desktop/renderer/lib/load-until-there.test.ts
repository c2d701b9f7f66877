/*
 * Checks the retries of `loadUntilThere` and its undo on fake timers.
 */
import { expect, test, vi } from 'vitest'
import { loadUntilThere } from './load-until-there'

test('what fails is asked again, until it answers or nobody wants it', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const take = vi.fn()
  const load = vi.fn(async () => {
    if (load.mock.calls.length < 3) throw new Error('Locked')
    return 'there'
  })
  loadUntilThere(load, take)
  // Calls fall at 0, 1 and 3 seconds; the rest of the minute shows that an answer ends the asking.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(take.mock.calls).toEqual([['there']])

  load.mockReset().mockRejectedValue(new Error('Locked'))
  const end = loadUntilThere(load, take)
  // The second call has failed by now, and its two-second timer is pending.
  await vi.advanceTimersByTimeAsync(1500)
  end()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(load).toHaveBeenCalledTimes(2)
})
