/*
 * Covers the pet's frame sequences, its picture, the state derived from events and the session
 * cards. Faked timers let the tests step to the exact millisecond at which a state changes. The
 * picture test reads the real file and compares its drawn cells with the frames that the sequences
 * use.
 */
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PetActivity } from './activity'
import { backgroundPositionFor, buildSequence, type PetState } from './animation'
import { withSessionEvent, type SessionCard } from './session-cards'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('an action is shown three times before the pet settles', () => {
  const { frames, loopStartIndex } = buildSequence('running', false)
  // Six frames three times make 18, where the loop starts; six idle frames follow, 24 in all.
  expect([frames.length, loopStartIndex]).toEqual([24, 18])
  expect(frames[17]).toEqual({ rowIndex: 7, columnIndex: 5, durationMs: 220 })
  // The first idle frame lasts 280 ms, slowed down six times: 1680.
  expect(frames[18]).toEqual({ rowIndex: 0, columnIndex: 0, durationMs: 1680 })
  expect(buildSequence('idle', false)).toMatchObject({ loopStartIndex: 0, frames: { length: 6 } })
  expect(buildSequence('running', true)).toEqual({
    frames: [{ rowIndex: 7, columnIndex: 0, durationMs: 120 }],
  })
  // Positions count the gaps between cells: column 3 of 7 is 42.857 %, row 1 of 8 is 12.5 %.
  expect(backgroundPositionFor({ rowIndex: 1, columnIndex: 3, durationMs: 1 })).toBe(
    '42.857142857142854% 12.5%',
  )
})

test('every frame has its cell in the picture, and no other cell is drawn', async () => {
  // Reading and decoding the file is real asynchronous work, which should not depend on the faked
  // clock.
  vi.useRealTimers()
  const file = new URL('../../assets/pets/orvan-spritesheet.webp', import.meta.url).pathname
  const picture = sharp(file)
  expect(await picture.metadata()).toMatchObject({ width: 1536, height: 1872, hasAlpha: true })
  const { data } = await picture.raw().toBuffer({ resolveWithObject: true })
  // Looks at the alpha value, the fourth of four bytes, of the pixel in the middle of the cell.
  const isDrawn = (row: number, column: number) =>
    data[((row * 208 + 104) * 1536 + column * 192 + 96) * 4 + 3]! > 0
  const states = 'idle running-right running-left waving jumping failed waiting running review'.split(
    ' ',
  ) as PetState[]
  for (const [row, state] of states.entries()) {
    const count = buildSequence(state, false).frames.filter(({ rowIndex }) => rowIndex === row).length
    const columns = [0, 1, 2, 3, 4, 5, 6, 7].filter((column) => isDrawn(row, column)).length
    // An action's frames occur three times in its sequence, so `running` has 18 / 3 = 6 cells;
    // idle frames occur once.
    expect([state, columns]).toEqual([state, state === 'idle' ? count : count / 3])
  }
})

test('shows what the agent does, and how it ended', () => {
  let state: PetState = 'idle'
  const activity = new PetActivity((next) => (state = next))
  const take = (type: SessionEvent['type'], waitMs = 0, sessionId = 'a') => {
    activity.take({ type, sessionId })
    vi.advanceTimersByTime(waitMs)
    return state
  }
  expect(take('tool_start')).toBe('idle')
  expect(take('text_delta')).toBe('running')
  expect(take('permission_request')).toBe('waiting')
  // One millisecond short of the silence limit; the next sign starts the ten seconds anew.
  expect(take('text_delta', 9_999)).toBe('running')
  expect(take('status', 10_000)).toBe('idle')
  expect(take('error', 500)).toBe('failed')
  // `complete` replaces the failed flash, which still had 2100 ms to go.
  expect(take('complete', 1_299)).toBe('jumping')
  // The flash has one millisecond left when the request arrives, and the state is read after it
  // has passed.
  expect(take('permission_request', 1)).toBe('waiting')
  // Another session that goes on or ends answers nothing here.
  expect(take('text_delta', 0, 'b')).toBe('waiting')
  // The other session's flash ends after exactly 1300 ms, and the first one still waits.
  expect(take('complete', 1_300, 'b')).toBe('waiting')
  expect(take('session_deleted')).toBe('idle')
})

test('has one card a session, the newest first', () => {
  const events = (...list: [SessionEvent['type'], string][]) =>
    list
      .map(([type, sessionId]) => ({ type, sessionId }) as SessionEvent)
      .reduce(withSessionEvent, [] as SessionCard[])
  // News moves a card to the front, so a passes b when it completes.
  const cards = events(['text_delta', 'a'], ['text_delta', 'b'], ['complete', 'a'])
  expect(cards).toEqual([
    { sessionId: 'a', kind: 'success' },
    { sessionId: 'b', kind: 'running' },
  ])
  // The card is already `running`, so the same list has to come back, not a copy.
  expect(withSessionEvent(cards, { type: 'text_delta', sessionId: 'b', delta: '' })).toBe(cards)
  // A completion after an error must not turn the card into a success.
  expect(events(['error', 'a'], ['complete', 'a'])).toEqual([{ sessionId: 'a', kind: 'error' }])
  expect(events(['text_delta', 'a'], ['session_deleted', 'a'])).toEqual([])
})
