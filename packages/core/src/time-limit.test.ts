import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { failAfter, waitAtMost, withTimeLimit } from './time-limit'

const untilAborted = (signal: AbortSignal) =>
  new Promise((_resolve, reject) =>
    signal.addEventListener('abort', () => reject(signal.reason as Error), { once: true }),
  )

test('a time limit holds however often memory is cleared, and a stop of the caller comes through', async () => {
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  const caller = new AbortController()
  const late = withTimeLimit(300, caller.signal, untilAborted)
  const stopped = withTimeLimit(60_000, caller.signal, untilAborted)
  const collecting = setInterval(collect, 20)
  await expect(late).rejects.toThrow(expect.objectContaining({ name: 'TimeoutError' }))
  clearInterval(collecting)
  caller.abort(new Error('Stopped'))
  await expect(stopped).rejects.toThrow('Stopped')
  await expect(
    withTimeLimit(60_000, caller.signal, async (signal) => signal.throwIfAborted()),
  ).rejects.toThrow('Stopped')
})

test('who no longer waits hears nothing of a late failure, and of an early one at once', async () => {
  const late = () => new Promise((_resolve, reject) => setTimeout(() => reject(new Error('Broken')), 20))
  await expect(failAfter(late(), 5, () => new Error('Too late'))).rejects.toThrow('Too late')
  expect(await waitAtMost(late(), 5)).toBeUndefined()
  await new Promise((resolve) => setTimeout(resolve, 30))
  for (const waiting of [failAfter(late(), 1000, () => new Error('Too late')), waitAtMost(late(), 1000)])
    await expect(waiting).rejects.toThrow('Broken')
})
