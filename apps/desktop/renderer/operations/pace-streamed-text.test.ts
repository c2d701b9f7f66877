/*
 * Tests the pacing of streamed text with fake timers: each test feeds events through `take` and
 * compares `seen`, which holds the text of deltas and the type of other events.
 */
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { paceStreamedText } from './pace-streamed-text'

let seen: string[]
let pace: ReturnType<typeof paceStreamedText>
const say = (delta: string, sessionId = 's') => pace.take({ type: 'text_delta', delta, sessionId })

beforeEach(() => {
  vi.useFakeTimers()
  // Must stand before the pacer is made, which adds its key listener to `window` at once.
  vi.stubGlobal('window', new EventTarget())
  seen = []
  pace = paceStreamedText((event: SessionEvent) =>
    seen.push(event.type === 'text_delta' ? event.delta : event.type),
  )
})
afterEach(() => {
  pace.stop()
  vi.useRealTimers()
})

test('the first piece of a text comes at once, the others gathered, and fewer while somebody types', () => {
  for (const piece of ['a', 'b', 'c']) say(piece)
  say('other', 't')
  expect(seen).toEqual(['a', 'other'])
  vi.advanceTimersByTime(150)
  expect(seen).toEqual(['a', 'other', 'bc'])
  window.dispatchEvent(new Event('keydown'))
  say('d')
  vi.advanceTimersByTime(150)
  say('e')
  // The key at 150 ms leaves the running wait alone, so 'd' comes at 300. The next wait lasts 600,
  // so 'e' is held at 750 and comes at 900.
  vi.advanceTimersByTime(450)
  expect(seen.slice(3)).toEqual(['d'])
  vi.advanceTimersByTime(150)
  expect(seen.slice(3)).toEqual(['d', 'e'])
})

test('what follows a text never overtakes its last piece', () => {
  say('a')
  say('b')
  pace.take({ type: 'complete', sessionId: 's' })
  vi.advanceTimersByTime(1000)
  expect(seen).toEqual(['a', 'b', 'complete'])
})
