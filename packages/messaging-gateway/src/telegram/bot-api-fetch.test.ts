/*
 * Checks that `botApiFetch` rejects with the abort error when its signal was aborted beforehand.
 */
import { expect, test } from 'vitest'
import { botApiFetch } from './bot-api-fetch'

test('a call that was given up before it began is not made', async () => {
  const call = botApiFetch('http://127.0.0.1:9/', { signal: AbortSignal.abort() })
  await expect(call).rejects.toThrow('This operation was aborted')
})
