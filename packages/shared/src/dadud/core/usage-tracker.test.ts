/*
 * Walks one tracker through a session and checks its figures along the way; the order matters
 * because later totals build on earlier steps.
 */
import { expect, test, vi } from 'vitest'
import { UsageTracker } from './usage-tracker'

test('the last message tells how full the context is, and the turns what was used', () => {
  const onUsageUpdate = vi.fn()
  const tracker = new UsageTracker({ onUsageUpdate })
  tracker.recordTurnComplete()
  expect(tracker.getSessionUsage()).toMatchObject({ messageCount: 0, totalInputTokens: 0 })
  expect(tracker.getContextUsagePercent()).toBeUndefined()

  tracker.setContextWindow(1875)
  tracker.recordMessageUsage({ inputTokens: 1000, cacheReadTokens: 300, cacheCreationTokens: 200 })
  // 1000 + 300 + 200 make 1500 of input; the hit rate is still 0 since no turn has been counted.
  expect(onUsageUpdate).toHaveBeenCalledWith({ inputTokens: 1500, contextWindow: 1875, cacheHitRate: 0 })
  // 1500 of 1875 is exactly 80, and the threshold must be exceeded.
  expect([tracker.getContextUsagePercent(), tracker.isContextFilling()]).toEqual([80, false])
  tracker.setContextWindow(1570)
  expect([tracker.isContextFilling(), tracker.isContextCritical()]).toEqual([true, true])

  tracker.recordTurnComplete()
  tracker.recordTurnComplete({
    inputTokens: 500,
    outputTokens: 1,
    cacheReadTokens: 0,
    cacheCreationTokens: 0,
  })
  // Cache reads of 300 over 1500 + 500 input tokens.
  expect(tracker.getCacheHitRate()).toBe(0.15)
  tracker.reset()
  expect(tracker.buildUsageUpdate()).toEqual({ inputTokens: 0, contextWindow: 1570, cacheHitRate: 0 })
})
