/*
 * Checks, with the shared contracts and a fake client, that page calls reach `invoke` and
 * subscriptions reach `on`, each with its channel put before the arguments.
 */
import { ALL_CONTRACTS } from '@lumet/shared/protocol/all-contracts'
import { expect, test, vi } from 'vitest'
import { buildClientApi } from './build-client-api'

test('makes the page methods of the contracts', async () => {
  const end = () => {}
  const client = { invoke: vi.fn(async () => 'answer'), on: vi.fn(() => end) }
  const api = buildClientApi(client, ALL_CONTRACTS)
  const call = (name: string, ...args: unknown[]) => (api[name] as (...args: unknown[]) => unknown)(...args)

  expect(await call('createSession', 'ws', { name: 'x' })).toBe('answer')
  expect(client.invoke).toHaveBeenLastCalledWith('sessions:create', 'ws', { name: 'x' })
  const callback = () => {}
  expect(call('onSessionEvent', callback)).toBe(end)
  expect(client.on).toHaveBeenLastCalledWith('session:event', callback)
  // The key browserPane.emptyStateLaunch is split at its dot, so the method sits in a nested
  // object.
  expect(Object.keys(api.browserPane as object)).toContain('emptyStateLaunch')
  expect(api.isChannelAvailable('anything')).toBe(true)
})
