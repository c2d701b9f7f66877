/*
 * Runs the retries on a counted clock: each sleep adds its milliseconds to a counter and returns
 * at once, and the first test's call reads that counter to know when Telegram is back.
 */
import { expect, test, vi } from 'vitest'
import { sendPatiently } from './telegram-sending'

let waited = 0
vi.mock('node:timers/promises', () => ({ setTimeout: async (ms: number) => void (waited += ms) }))

test('a message arrives though Telegram was out of reach for hours', async () => {
  const call = async () => {
    if (waited < 3 * 3_600_000) throw new Error('fetch failed')
    return { ok: true }
  }
  await expect(sendPatiently('sendMessage', call)).resolves.toEqual({ ok: true })
})

test('a message that Telegram fails to take holds up the chat for minutes only', async () => {
  // The first test leaves at least three hours in the counter, which would break the limit below.
  waited = 0
  const answer = { ok: false, error_code: 500 }
  await expect(sendPatiently('sendMessage', async () => answer)).resolves.toBe(answer)
  // Pauses of 1, 2, 4, 8 and 16 seconds and then 30 each add up to 871; the next would pass the
  // 900 seconds allowed.
  expect(waited).toBeLessThan(20 * 60_000)
})
