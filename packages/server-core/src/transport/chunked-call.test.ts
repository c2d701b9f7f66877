/*
 * Runs a whole chunked call against a fake client that drops the second chunk a chosen number of
 * times, then compares the order of calls, the outcome and the reported progress.
 */
import { expect, test, vi } from 'vitest'
import { invokeChunked } from './chunked-call'

// Without this each retry would wait a real second.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

/** A server whose line loses the second chunk so many times. */
async function sendOver(losses: number) {
  const calls: string[] = []
  const client = {
    invoke: async (channel: string, { index }: { index?: number }) => {
      calls.push(channel.replace('transfer:', ''))
      // Only chunk calls carry an index, so `losses` counts down on the second chunk alone.
      if (index === 1 && losses-- > 0) throw new Error('Connection lost')
      return { transferId: 't' }
    },
  }
  const progress = vi.fn()
  const call = {
    client,
    channel: 'sessions:import',
    args: [0, 'x'.repeat(5 * 1024 * 1024)],
    largeArgIndex: 1,
  }
  const outcome = await invokeChunked({ ...call, onProgress: progress }).catch(
    (error: Error) => error.message,
  )
  return { calls, outcome, progress: progress.mock.calls.map(([sent]: number[]) => sent) }
}

test('a lost chunk is sent again, and given up after the third time', async () => {
  // Five chunk calls: one for the first, three for the second, one for the third.
  expect(await sendOver(2)).toEqual({
    calls: ['start', 'chunk', 'chunk', 'chunk', 'chunk', 'chunk', 'commit'],
    outcome: { transferId: 't' },
    progress: [1, 2, 3],
  })
  expect(await sendOver(3)).toEqual({
    calls: ['start', 'chunk', 'chunk', 'chunk', 'chunk', 'abort'],
    outcome: 'Chunk 2/3 failed after 3 attempts: Connection lost',
    progress: [1],
  })
})
