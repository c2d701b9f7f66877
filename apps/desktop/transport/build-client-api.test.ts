import { expect, test, vi } from 'vitest'
import { buildClientApi } from './build-client-api'
import { CHANNEL_MAP } from './channel-map'

test('makes the page methods of the table', async () => {
  const end = () => {}
  const client = { invoke: vi.fn(async () => ({ setupNeeds: 'needs' })), on: vi.fn(() => end) }
  const api = buildClientApi(client, CHANNEL_MAP)
  const call = (name: string, ...args: unknown[]) => (api[name] as (...args: unknown[]) => unknown)(...args)

  expect(await call('getSetupNeeds')).toBe('needs')
  await call('createSession', 'ws', { name: 'x' })
  expect(client.invoke).toHaveBeenLastCalledWith('sessions:create', 'ws', { name: 'x' })
  const callback = () => {}
  expect(call('onSessionEvent', callback)).toBe(end)
  expect(client.on).toHaveBeenLastCalledWith('session:event', callback)
  expect(Object.keys(api.browserPane as object)).toContain('emptyStateLaunch')
  expect(api.isChannelAvailable('anything')).toBe(true)
})

test('every method named "on…" listens, and only those', () => {
  const odd = Object.entries(CHANNEL_MAP).filter(
    ([name, { type }]) => /(^|\.)on[A-Z]/.test(name) !== (type === 'listener'),
  )
  expect(odd).toEqual([])
})
