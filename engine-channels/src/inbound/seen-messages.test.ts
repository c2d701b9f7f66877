import { expect, test, vi } from 'vitest'
import { SeenMessages } from './seen-messages'

test('an order that the platform delivers again an hour later is known, and old ones are forgotten', () => {
  vi.useFakeTimers()
  const seen = new SeenMessages()
  expect([seen.add('order'), seen.add('order')]).toEqual([true, false])
  vi.advanceTimersByTime(60 * 60_000)
  expect(seen.add('order')).toBe(false)
  for (let id = 0; id < 1000; id++) seen.add(String(id))
  expect(seen.has('order')).toBe(false)
  vi.useRealTimers()
})
