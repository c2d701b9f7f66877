/*
 * Drives `BlockStreamer` with fake timers and small limits, and compares the blocks it hands to
 * `send`. Time moves only when a test advances it, so the idle delay can be checked to the
 * millisecond.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { BlockStreamer } from './block-streamer'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

function stream(options = {}) {
  const sent: string[] = []
  const send = async (block: string) => void sent.push(block)
  return {
    sent,
    streamer: new BlockStreamer({ minChars: 400, maxChars: 1000, idleMs: 1500, send, ...options }),
  }
}

test('a long text goes out in blocks cut at spaces, its rest once nothing more comes', async () => {
  const { sent, streamer } = stream()
  streamer.push('word '.repeat(500))
  await vi.advanceTimersByTimeAsync(1499)
  // Of 2500 letters, two cuts at 1000 each lose their last blank and leave 999. The other 500 wait
  // for the idle timer.
  expect(sent.map(({ length }) => length)).toEqual([999, 999])
  await vi.advanceTimersByTimeAsync(1)
  expect(sent.join(' ')).toBe('word '.repeat(500).trim())
  expect(streamer.blockCount).toBe(3)
})

test('short texts wait for the end, and what was stopped is never sent', async () => {
  const { sent, streamer } = stream()
  streamer.push('x'.repeat(300))
  await vi.advanceTimersByTimeAsync(5000)
  streamer.stop()
  // These 302 letters are below `minChars`, so even the paragraph's end doesn't send them; `flush`
  // does, in one block.
  streamer.push(`${'a'.repeat(200)}\n\n${'b'.repeat(100)}`)
  expect(sent).toEqual([])
  await streamer.flush()
  expect(sent).toEqual([`${'a'.repeat(200)}\n\n${'b'.repeat(100)}`])
  streamer.push(`${'c'.repeat(400)}\n\nnext`)
  await streamer.flush()
  expect(sent.slice(1)).toEqual(['c'.repeat(400), 'next'])
})

test('a failed block holds up no other, and no character is cut in half', async () => {
  const tried: string[] = []
  const { streamer } = stream({
    minChars: 1,
    maxChars: 3,
    send: async (block: string) => {
      tried.push(block)
      throw new Error('refused')
    },
  })
  streamer.push('😀😀 \n ')
  await streamer.flush()
  // The blank rest makes no block. The second try shows that the first one's error didn't break
  // the chain of sends.
  expect(tried).toEqual(['😀', '😀'])
})

test('Chinese, which has no blanks, is cut behind a sentence', async () => {
  const { sent, streamer } = stream({ minChars: 1, maxChars: 6, idleMs: 0 })
  streamer.push('一二三。四五六')
  await streamer.flush()
  expect(sent).toEqual(['一二三。', '四五六'])
})

test('code that is cut is code in each block', async () => {
  const { sent, streamer } = stream({ minChars: 1, maxChars: 30, idleMs: 0 })
  streamer.push('See:\n```sql\nselect a*b*c,\n  d_e_f\nfrom t\n```\nIt *adds* up.')
  await streamer.flush()
  // The last line break within 30 letters ends the `select` line. The first block gets a closing
  // fence of its own, and the next repeats the opening one with its language.
  expect(sent).toEqual(['See:\n```sql\nselect a*b*c,\n```', '```sql\n  d_e_f\nfrom t\n```', 'It *adds* up.'])

  sent.length = 0
  // Backticks that close in the same line are no fence, so nothing is reopened in the second
  // block.
  streamer.push('```now()``` gives the time.\n\nNothing else does so.')
  await streamer.flush()
  expect(sent).toEqual(['```now()``` gives the time.', 'Nothing else does so.'])
})
