/*
 * Runs loadHistoryUpdates against a mocked engine connection, with the collectors map as the
 * channel through which repeated updates arrive.
 */
import { expect, test, vi } from 'vitest'
import type { UpdateCollectors } from '../session/engine-session-operations'
import { loadHistoryUpdates } from './history-updates'

test('an engine that can not list the updates repeats the session', async () => {
  const update = { sessionUpdate: 'plan' }
  const collectors: UpdateCollectors = new Map()
  const request = vi.fn((method: string): Promise<unknown> => {
    if (method !== 'session/load') return Promise.reject(new Error('Method not found'))
    // The update is delivered before the answer, so the collector must already be registered by
    // then.
    collectors.get('engine-1')!(update)
    return Promise.resolve({})
  })
  const load = (isTurnRunning = false) =>
    loadHistoryUpdates({
      connection: { callAcp: request },
      collectors,
      engineSessionId: 'engine-1',
      cwd: '/work',
      workspacePath: '/work',
      mcpServers: [],
      isTurnRunning,
      debug: () => {},
    })
  expect(await load()).toEqual([update])
  expect(collectors.size).toBe(0)
  await expect(load(true)).rejects.toThrow('Method not found')

  request.mockResolvedValueOnce({ updates: [update, 'x'] })
  // The 'x' is no record and is dropped.
  expect(await load()).toEqual([update])
  // Two calls for the fallback, one for the running turn, which must not repeat the session, and
  // one for the listed updates.
  expect(request).toHaveBeenCalledTimes(4)
})
