import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { ScriptedBridge } from '../testing/scripted-bridge'
import { SessionRouter } from './session-router'

const INVALIDATED = 'Session route operation was invalidated'

let bridge: ScriptedBridge
let path: string
beforeEach(() => {
  bridge = new ScriptedBridge()
  path = join(mkdtempSync(join(tmpdir(), 'routes-')), 'sessions.json')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return () => vi.restoreAllMocks()
})

const lazyRouter = () => new SessionRouter(bridge, '/work', 'user', path, { recoveryMode: 'lazy' })
const savedFile = () => JSON.parse(readFileSync(path, 'utf8')) as Record<string, { sessionId: string }>

/** Makes the next call of the bridge wait; `end` completes it. */
function hold(method: 'newSession' | 'loadSession') {
  let end = () => {}
  const isHeld = new Promise<void>((resolve) => (end = resolve))
  const original = bridge[method].bind(bridge) as (...args: unknown[]) => Promise<string>
  vi.spyOn(bridge, method).mockImplementationOnce(async (...args: unknown[]) => {
    await isHeld
    return original(...args)
  })
  return end
}

test('messages that arrive together share one session, and scopes say who shares it later', async () => {
  const router = new SessionRouter(bridge, '/work')
  const ask = (sender: string, chat: string, thread?: string) => router.resolve('bot', sender, chat, thread)
  expect(await Promise.all([ask('ann', 'c'), ask('ann', 'c')])).toEqual(['session-1', 'session-1'])
  expect(await ask('bob', 'c')).toBe('session-2')

  router.setChannelScope('bot', 'thread')
  const shared = await ask('ann', 'c', '7')
  expect(await ask('bob', 'c', '7')).toBe(shared)
  // Another group's thread may have the same number.
  expect(await ask('bob', 'd', '7')).not.toBe(shared)

  router.setChannelScope('bot', 'single')
  expect(await ask('ann', 'c')).toBe(await ask('bob', 'd', '7'))
  expect(router.removeSession('bot', 'ann')).toEqual([])
})

test('a chat that is cleared while its session opens gets another one', async () => {
  const discarded: string[] = []
  Object.assign(bridge, { discardSession: (id: string) => void discarded.push(id) })
  const router = lazyRouter()
  const end = hold('newSession')
  const waiting = [1, 2].map(() => expect(router.resolve('bot', 'ann', 'c')).rejects.toThrow(INVALIDATED))
  await Promise.resolve()
  router.removeSession('bot', 'ann', 'c')
  end()
  await Promise.all(waiting)
  expect(discarded).toContain('session-1')
  expect(await router.resolve('bot', 'ann', 'c')).toBe('session-2')
})

test('a session that died before its chat had it is not used', async () => {
  const router = new SessionRouter(bridge, '/work')
  const end = hold('newSession')
  const session = router.resolve('bot', 'ann', 'c')
  await Promise.resolve()
  await Promise.resolve()
  router.handleSessionDied('session-1')
  end()
  expect(await session).toBe('session-2')
})

test('after a restart each chat goes on with its session once it speaks, or with a new one', async () => {
  const first = lazyRouter()
  for (const sender of ['ann', 'bob']) await first.resolve('bot', sender, 'c', undefined, '/home', true)
  writeFileSync(path, JSON.stringify({ ...savedFile(), broken: { sessionId: 'x' } }))

  const router = lazyRouter()
  expect(router.restoreRoutes()).toEqual({ restored: 2, dropped: 1 })
  expect(Object.keys(savedFile())).toEqual(['bot:ann:c', 'bot:bob:c'])
  const load = vi.spyOn(bridge, 'loadSession')
  await Promise.all([router.resolve('bot', 'ann', 'c'), router.resolve('bot', 'ann', 'c')])
  expect(load.mock.calls.map(([id, cwd]) => [id, cwd])).toEqual([['session-1', '/home']])
  expect(router.getTarget('session-1')).toMatchObject({ isGroup: true })
  router.handleSessionDied('session-1')
  expect(await router.resolve('bot', 'ann', 'c')).toBe('session-1')
  expect(load).toHaveBeenCalledTimes(2)

  load.mockRejectedValueOnce(new Error('gone'))
  const replaced = await router.resolve('bot', 'bob', 'c')
  expect(replaced).not.toBe('session-2')
  expect(savedFile()['bot:bob:c']!.sessionId).toBe(replaced)

  router.clearAll()
  expect(existsSync(path)).toBe(false)
})

test('all sessions can be loaded at once, and chats wait for theirs', async () => {
  const make = () => new SessionRouter(bridge, '/work', 'user', path)
  const first = make()
  for (const sender of ['ann', 'bob']) await first.resolve('bot', sender, 'c')

  const router = make()
  const load = vi
    .spyOn(bridge, 'loadSession')
    .mockResolvedValueOnce('other')
    .mockRejectedValueOnce(new Error('gone'))
  const restored = router.restoreSessions()
  const [ann, bob] = await Promise.all([router.resolve('bot', 'ann', 'c'), router.resolve('bot', 'bob', 'c')])
  expect(await restored).toEqual({ restored: 1, failed: 1 })
  expect([ann, load.mock.calls.length]).toEqual(['other', 2])
  expect(savedFile()).toMatchObject({ 'bot:ann:c': { sessionId: 'other' }, 'bot:bob:c': { sessionId: bob } })
})

test('a file that holds no routes is kept aside', () => {
  for (const content of ['[]', '{']) {
    writeFileSync(path, content)
    expect(lazyRouter().restoreRoutes()).toEqual({ restored: 0, dropped: 0 })
    expect(existsSync(path)).toBe(false)
  }
  expect(readdirSync(join(path, '..')).every((name) => name.includes('.corrupt-'))).toBe(true)
})

test('a channel keeps a copy of its own routes, and puts back those that are missing', async () => {
  const router = lazyRouter()
  await router.resolve('bot', 'ann', 'c')
  await router.resolve('other', 'ann', 'c')
  const copy = router.exportRoutes('bot')
  expect(Object.keys(copy)).toEqual(['bot:ann:c'])
  expect(router.adoptRoutes(copy)).toBe(0)
  router.clearAll()
  expect(router.adoptRoutes(copy)).toBe(1)
  expect(await router.resolve('bot', 'ann', 'c')).toBe('session-1')
})
