/*
 * Checks how a report is read from the chat, how token counts are shortened, and which percentage
 * wins. All of it runs on plain values, without rendering.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test } from 'vitest'
import { formatTokenCount, formatUsagePercent, getUsagePercent } from './context-amounts'
import { getLatestContextUsageReport } from './context-report'

const message = (role: Message['role'], content: string): Message => ({
  id: role,
  role,
  content,
  timestamp: 1,
})

test('the answer to /context tells how full the context is, until somebody says more', () => {
  // Only the line with the used tokens varies; the heading and a window of 128k stay.
  const report = (used: string) =>
    message('assistant', `## Context Usage\n\nContext window: 128k tokens\n${used}`)
  expect(getLatestContextUsageReport([report('Used 12,345 tokens (9.6%)')])).toEqual({
    inputTokens: 12_345,
    contextWindow: 128_000,
    usagePercent: 9.6,
    inputTokensDisplay: '12,345',
    contextWindowDisplay: '128k',
  })
  // The capital unit is read as a million and comes back in lower case.
  expect(getLatestContextUsageReport([report('Used 1.5M tokens (75%)')])).toMatchObject({
    inputTokens: 1_500_000,
    inputTokensDisplay: '1.5m',
  })
  expect(getLatestContextUsageReport([report('Used 1 tokens (1%)'), message('user', 'Hi')])).toBeUndefined()
  // A heading and a window without the used tokens are no report.
  expect(getLatestContextUsageReport([report('')])).toBeUndefined()
})

test.each([
  [999, '999'],
  [1250, '1.3k'],
  [9999, '10.0k'],
  [10_500, '11k'],
  [999_999, '1000k'],
  [1_250_000, '1.3M'],
])('%d tokens are %s', (tokens, text) => expect(formatTokenCount(tokens)).toBe(text))

test('the percentage is what the agent reports, else what was counted', () => {
  const percent = (usedTokens: number, totalTokens?: number, usagePercent?: number) =>
    getUsagePercent({ usedTokens, totalTokens, usagePercent })
  // In order: 79.5 is rounded to 80, a reported 10 beats the counted 75, 120 is cut to 100, and a
  // total of 0 gives nothing.
  expect([
    percent(159_000, 200_000),
    percent(150_000, 200_000, 10),
    percent(1, 1, 120),
    percent(5, 0),
  ]).toEqual([80, 10, 100, undefined])
  expect([81.25, 25].map(formatUsagePercent)).toEqual(['81.3', '25'])
})
