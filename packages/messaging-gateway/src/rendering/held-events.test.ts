/*
 * Fills one HeldEvents with two answers a week apart on a fake clock, then looks at both what it
 * hands over and what stays on disk.
 */
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { StoredBinding } from '../bindings/binding-store'
import { HeldEvents } from './held-events'
import { UnsentAnswers } from './unsent-answers'

afterEach(() => vi.useRealTimers())

test('a chat that was out of reach for long gets the answers of the last day only', () => {
  vi.useFakeTimers()
  const folder = mkdtempSync(join(tmpdir(), 'held-'))
  const held = new HeldEvents(new UnsentAnswers(folder))
  held.start('telegram')
  for (const text of ['Of last week', 'Of today']) {
    // Each answer comes after a jump of seven days, so adding the second finds the first a week
    // old, shifts it out and calls the forget that clears its stored copy.
    vi.advanceTimersByTime(7 * 24 * 3_600_000)
    const event = { type: 'text_complete', text } as SessionEvent
    held.add(event, { platform: 'telegram', channelId: '7' } as StoredBinding)
  }
  expect(held.take('telegram')).toMatchObject([{ event: { text: 'Of today' } }])
  expect(readFileSync(join(folder, 'unsent-answers.json'), 'utf8')).not.toContain('last week')
})
