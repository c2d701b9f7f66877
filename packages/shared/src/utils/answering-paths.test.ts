/*
 * Plays a network drive that hangs: `open` never settles below `/share` until `answer` is called,
 * and fails at once elsewhere, which counts as an answer too.
 */
import { open } from 'node:fs/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { isSilent, untilAnswering } from './answering-paths'

vi.mock('node:fs/promises', { spy: true })
afterEach(() => vi.useRealTimers())

test('a drive that hangs fails its own paths, with a single call that waits, until it answers again', async () => {
  vi.useFakeTimers()
  let answer = () => {}
  vi.mocked(open).mockImplementation(async (path) => {
    if (String(path).startsWith('/share')) await new Promise<void>((resolve) => (answer = resolve))
    throw new Error('no folder')
  })
  // The expectation is attached before the clock moves, or the rejection would count as unhandled.
  const first = expect(untilAnswering('/share/sales')).rejects.toThrow('/share does not answer')
  await untilAnswering('/home/ann')
  await vi.advanceTimersByTimeAsync(15_000)
  await first
  expect(['/share/sales', '/home/ann'].map(isSilent)).toEqual([true, false])
  await expect(untilAnswering('/home/ann', '/share/other')).rejects.toThrow('/share does not answer')
  // Both `/share` paths wait on their common parent, so neither subfolder is ever opened.
  expect(vi.mocked(open).mock.calls.filter(([path]) => String(path).startsWith('/share'))).toHaveLength(1)

  answer()
  vi.mocked(open).mockRejectedValue(new Error('no folder'))
  await vi.advanceTimersByTimeAsync(0)
  await untilAnswering('/share/sales')
  expect(isSilent('/share/sales')).toBe(false)
})
