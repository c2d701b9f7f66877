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

const makeRouter = () => new SessionRouter(bridge, '/work', 'user', path)
const place = (senderId: string, chatId = 'c', threadId?: string, channelName = 'bot') => ({
  channelName,
  senderId,
  chatId,
  threadId,
})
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
  const router = makeRouter()
  const ask = (sender: string, chat: string, thread?: string) => router.resolve(place(sender, chat, thread))
  expect(await Promise.all([ask('ann', 'c'), ask('ann', 'c')])).toEqual(['session-1', 'session-1'])
  expect(await ask('bob', 'c')).toBe('session-2')

  router.setChannelScope('bot', 'thread')
  const shared = await ask('ann', 'c', '7')
  expect(await ask('bob', 'c', '7')).toBe(shared)
  // Another group's thread may have the same number.
  expect(await ask('bob', 'd', '7')).not.toBe(shared)

  router.setChannelScope('bot', 'single')
  expect(await ask('ann', 'c')).toBe(await ask('bob', 'd', '7'))
})

test('a chat that is cleared while its session opens gets another one', async () => {
  const discarded: string[] = []
  Object.assign(bridge, { discardSession: (id: string) => void discarded.push(id) })
  const router = makeRouter()
  const end = hold('newSession')
  const waiting = [1, 2].map(() => expect(router.resolve(place('ann'))).rejects.toThrow(INVALIDATED))
  await Promise.resolve()
  router.removeSession(place('ann'))
  end()
  await Promise.all(waiting)
  expect(discarded).toContain('session-1')
  expect(await router.resolve(place('ann'))).toBe('session-2')
})

test('a session that died before its chat had it is not used', async () => {
  const router = makeRouter()
  const end = hold('newSession')
  const session = router.resolve(place('ann'))
  await Promise.resolve()
  await Promise.resolve()
  router.handleSessionDied('session-1')
  end()
  expect(await session).toBe('session-2')
})

test('after a restart each chat goes on with its session once it speaks, or with a new one', async () => {
  const first = makeRouter()
  for (const sender of ['ann', 'bob']) await first.resolve({ ...place(sender), isGroup: true }, '/home')
  writeFileSync(path, JSON.stringify({ ...savedFile(), broken: { sessionId: 'x' } }))

  const router = makeRouter()
  expect(router.restoreRoutes()).toEqual({ restored: 2, dropped: 1 })
  expect(Object.keys(savedFile())).toEqual(['bot:ann:c', 'bot:bob:c'])
  const load = vi.spyOn(bridge, 'loadSession')
  await Promise.all([router.resolve(place('ann')), router.resolve(place('ann'))])
  expect(load.mock.calls.map(([id, cwd]) => [id, cwd])).toEqual([['session-1', '/home']])
  expect(router.getTarget('session-1')).toMatchObject({ isGroup: true })
  router.handleSessionDied('session-1')
  expect(await router.resolve(place('ann'))).toBe('session-1')
  expect(load).toHaveBeenCalledTimes(2)

  load.mockRejectedValueOnce(new Error('gone'))
  const replaced = await router.resolve(place('bob'))
  expect(replaced).not.toBe('session-2')
  expect(savedFile()['bot:bob:c']!.sessionId).toBe(replaced)

  router.clearAll()
  expect(existsSync(path)).toBe(false)
})

test('a file that holds no routes is kept aside', () => {
  for (const content of ['[]', '{']) {
    writeFileSync(path, content)
    expect(makeRouter().restoreRoutes()).toEqual({ restored: 0, dropped: 0 })
    expect(existsSync(path)).toBe(false)
  }
  expect(readdirSync(join(path, '..')).every((name) => name.includes('.corrupt-'))).toBe(true)
})

test('a channel keeps a copy of its own routes, and puts back those that are missing', async () => {
  const router = makeRouter()
  await router.resolve(place('ann'))
  await router.resolve(place('ann', 'c', undefined, 'other'))
  const copy = router.exportRoutes('bot')
  expect(Object.keys(copy)).toEqual(['bot:ann:c'])
  expect(router.adoptRoutes(copy)).toBe(0)
  router.clearAll()
  expect(router.adoptRoutes(copy)).toBe(1)
  expect(await router.resolve(place('ann'))).toBe('session-1')
})

test('all saved sessions can be opened ahead, and all of a sender forgotten', async () => {
  const first = makeRouter()
  for (const [sender, chat] of [
    ['ann', 'c'],
    ['ann', 'd'],
    ['bob', 'c'],
  ] as const)
    await first.resolve(place(sender, chat))

  const router = makeRouter()
  vi.spyOn(bridge, 'loadSession').mockRejectedValueOnce(new Error('gone'))
  vi.spyOn(bridge, 'newSession').mockRejectedValueOnce(new Error('busy'))
  expect(await router.restoreSessions()).toEqual({ restored: 2, failed: 1 })
  const ann = { channelName: 'bot', senderId: 'ann' }
  expect(router.hasSession(ann)).toBe(true)
  expect(router.removeSession(ann)).toEqual(['session-1', 'session-2'])
  expect([router.hasSession(ann), router.hasSession(place('bob'))]).toEqual([false, true])
  router.setChannelScope('bot', 'single')
  expect(router.removeSession({ channelName: 'bot', senderId: 'bob' })).toEqual([])
})
