/*
 * Checks how an answer that arrives in chunks is cut into messages, retried and finished, and how
 * texts of a scheduled flow are sent. All time is faked: a test pushes chunks, moves the clock and
 * compares what the shared fake sender has recorded. What finish returns is the rest that the
 * caller still has to send.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AnswerStream } from './answer-stream'
import { DeliveryError } from './delivery'
import { ScheduledTexts } from './scheduled-texts'

let sent: string[]
let failures: Error[]
let sendingMs: number

beforeEach(() => {
  vi.useFakeTimers()
  sent = []
  failures = []
  sendingMs = 0
  return () => vi.useRealTimers()
})
afterEach(() => vi.clearAllTimers())

/**
 * One planned failure is used up per attempt, so the length of the list left tells how often
 * sending was tried.
 */
async function send(_chatId: string, text: string) {
  if (sendingMs > 0) await new Promise((resolve) => setTimeout(resolve, sendingMs))
  const failure = failures.shift()
  if (failure) throw failure
  sent.push(text)
}
const aStream = (flushLength = 10) => new AnswerStream({ send, flushLength, maxRetries: 3, log: () => {} })
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

test('an answer goes out where it pauses or grows long, and its end goes out once', async () => {
  const stream = aStream()
  stream.push('chat', 's', 'one ')
  await wait(1500)
  stream.push('chat', 's', 'two')
  // The second chunk restarted the pause: the part is due 2000 ms after "two", not after "one".
  await wait(1999)
  expect(sent).toEqual([])
  await wait(1)
  stream.push('chat', 's', 'x')
  // Makes ten characters with the "x", which reaches flushLength and sends the part without a
  // pause.
  stream.push('chat', 's', 'abcdefghi')
  stream.push('chat', 's', 'end')
  await wait(0)
  expect(sent).toEqual(['one two', 'xabcdefghi'])
  expect(stream.finish('s', 'one twoxabcdefghiend')).toBe('end')
  stream.push('chat', 's', 'a remark')
  stream.drop('s')
  expect(stream.finish('s', 'whole')).toBe('whole')
})

test('a figure goes out whole, however it is written', async () => {
  const stream = aStream()
  // "Berlin: -12" already has 11 characters, over the limit of 10, but a cut there would show a
  // wrong figure.
  for (const chunk of ['Oslo: 7\nBerlin: ', '-', '12', ',480', ' €\n']) stream.push('chat', 's', chunk)
  await wait(0)
  stream.push('chat', 's', 'Rome: 15')
  // Even a long pause doesn't send "Rome: 15", as more digits could follow.
  await wait(5000)
  expect(sent).toEqual(['Oslo: 7', 'Berlin: -12,480 €'])
  expect(stream.finish('s', '')).toBe('Rome: 15')
})

test('code that is cut by a pause is code in both parts', async () => {
  const stream = aStream(100)
  stream.push('chat', 's', '```sql\nselect a*b,')
  await wait(2000)
  failures = [new Error('refused once')]
  stream.push('chat', 's', '\n  c*d\n')
  // Covers the pause of 2000 ms and the retry 2000 ms later. The retried part must open its fence
  // again just once.
  await wait(5000)
  stream.push('chat', 's', '```\nDone')
  expect(sent).toEqual(['```sql\nselect a*b,\n```', '```sql\n  c*d\n```'])
  expect(stream.finish('s', '')).toBe('Done')
})

test('an end that comes while a part is on its way follows it, whatever the session does next', async () => {
  const stream = aStream()
  sendingMs = 1000
  stream.push('chat', 's', 'start')
  await wait(2500)
  stream.push('chat', 's', 'end')
  // Empty, because the stream itself sends "end" once "start" has arrived at 3000 ms.
  expect(stream.finish('s', 'startend')).toBe('')
  stream.push('chat', 's', 'next')
  stream.drop('s')
  await wait(4000)
  expect(sent).toEqual(['start', 'end'])
  stream.push('chat', 's', 'a failed turn')
  // Unlike drop, this lets the unsent text go out, but keeps it apart from the next answer.
  stream.end('s')
  expect(stream.finish('s', 'the next answer')).toBe('the next answer')
  await wait(3000)
  expect(sent.at(-1)).toBe('a failed turn')
})

test('a failed part is tried three times, a refused one once, and then the whole answer is left', async () => {
  const stream = aStream()
  failures = [1, 2, 3].map(() => new Error('network'))
  stream.push('chat', 's', 'text')
  // Attempts come at 2000, 4000 and 8000 ms, so one millisecond before the last of them one
  // failure is left.
  await wait(2000 + 2000 + 3999)
  expect([failures.length, stream.has('s')]).toEqual([1, true])
  await wait(1)
  expect([failures.length, stream.has('s')]).toEqual([0, false])
  expect(stream.finish('s', 'text')).toBe('text')
  failures = [new DeliveryError('FALLBACK_FAILED', 'refused')]
  stream.push('chat', 's', 'text')
  // Long enough for further attempts; since just one failure is planned, a second attempt would
  // succeed and show up in sent.
  await wait(20_000)
  expect([sent, stream.has('s')]).toEqual([[], false])
})

test('what a session says in a scheduled flow is sent, and what it says in a turn is not', async () => {
  const texts = new ScheduledTexts({
    send,
    findChat: () => 'chat',
    isReady: () => true,
    isAnswering: (sessionId) => sessionId === 'busy',
    flushLength: 10,
    log: () => {},
  })
  failures = [new DeliveryError('RATE_LIMITED', 'too much')]
  texts.handleCronTextChunk('s', 'outside')
  await texts.run(async () => {
    texts.handleCronTextChunk('s', 'report')
    texts.handleCronTextChunk('busy', 'answer')
  })
  // The first attempt at 2000 ms is rate limited, and the next follows after 5000 ms instead of
  // 2000.
  await wait(2000 + 4999)
  expect(sent).toEqual([])
  await wait(1)
  expect(sent).toEqual(['report'])
})
