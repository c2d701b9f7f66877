/*
 * Pins down how the data of a failure becomes one readable text, and how a time limit ends a wait.
 * The two tables call pure functions, the second building on the detail that the first checks; the
 * last test runs on real timers of a few milliseconds.
 */
import { expect, test } from 'vitest'
import { JsonRpcError } from '../../../utils/json-rpc-peer'
import { formatOrvanAcpErrorMessage, getAcpErrorDetail, orvanAcpWithTimeout } from './engine-errors'

test.each([
  [undefined, undefined],
  ['  ', undefined],
  [5, '5'],
  [{}, undefined],
  [{ details: ' ', message: 'no key' }, 'no key'],
  [{ error: { message: ' bad ' } }, 'bad'],
  [{ status: 400 }, '{"status":400}'],
])('the detail of %j is %j', (data, detail) => {
  expect(getAcpErrorDetail(data)).toBe(detail)
})

test.each([
  [
    new JsonRpcError(-32603, 'Internal error', { details: 'The model answered 401' }),
    'The model answered 401',
  ],
  [new JsonRpcError(-32000, 'Prompt failed', 'quota'), 'Prompt failed: quota'],
  [new JsonRpcError(-32000, 'Prompt failed: quota', 'quota'), 'Prompt failed: quota'],
  [new Error('Orvan ACP process is not running'), 'Orvan ACP process is not running'],
  [undefined, 'The agent engine failed without a message'],
])('a failure reads well: %s', (error, text) => {
  expect(formatOrvanAcpErrorMessage(error)).toBe(text)
})

test('a request over its limit fails by its name, one without limit never does', async () => {
  // This promise never settles, so only the 5 ms limit can end the wait. The slow one below takes
  // 15 ms and still gives its answer, because a limit of 0 hands back the operation itself.
  const never = new Promise(() => {})
  await expect(orvanAcpWithTimeout(never, 'session/load', 5)).rejects.toThrow(
    'Orvan ACP request timed out: session/load',
  )
  const slow = new Promise((resolve) => setTimeout(resolve, 15, 'answer'))
  await expect(orvanAcpWithTimeout(slow, 'session/prompt', 0)).resolves.toBe('answer')
})
