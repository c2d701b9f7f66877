import { homedir } from 'node:os'
import { join } from 'node:path'
import { readFileSync, statSync } from 'node:fs'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { SessionRouter } from '../routing/session-router'
import { ScriptedBridge } from '../testing/scripted-bridge'
import { allAnswered, openConfig, tryChannel } from '../testing/try-channel'
import { getCredsFilePath } from './credentials'
import { plugin } from './plugin'
import type { QQChannel } from './qq-channel'
import { startScriptedQQ, type ScriptedQQ } from './scripted-qq'

const BOT_ID = 'ab'.repeat(16)

let qq: ScriptedQQ
let channel: QQChannel
let bridge: ScriptedBridge
let router: SessionRouter
let log: string[]

beforeAll(async () => {
  // The gateway must be reached encrypted, and the certificate of this one is its own.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
  qq = await startScriptedQQ()
  bridge = new ScriptedBridge(() => 'fine')
  const routesFile = join(homedir(), 'sessions.json')
  router = new SessionRouter(bridge, '/work', 'user', routesFile)
  const settings = { ...qq.settings, appID: 'app', appSecret: 'app-secret', instructions: 'Be kind.' }
  channel = tryChannel(plugin, settings, { bridge, router }).channel as QQChannel
  await channel.connect()
})
afterAll(async () => {
  channel.disconnect()
  await qq.close()
  vi.unstubAllEnvs()
})
beforeEach(() => {
  log = []
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  qq.sent.length = 0
  qq.frames.length = 0
  bridge.prompts.length = 0
  return () => vi.restoreAllMocks()
})
afterEach(() => allAnswered(channel))

const write = (id: string, content: string) =>
  qq.push('C2C_MESSAGE_CREATE', { id, content, author: { user_openid: 'ann', username: 'Ann' } })
const prompts = () => bridge.prompts.map(({ text }) => text)

test('each message is answered once, as an answer to it', async () => {
  qq.write('no frame')
  qq.push('C2C_MESSAGE_CREATE', { id: 7, content: 'from nobody' })
  write('m1', ' hi [atMention=false]')
  write('m1', ' hi [atMention=false]')
  await expect
    .poll(() => qq.sent)
    .toEqual([
      {
        path: '/v2/users/ann/messages',
        body: { msg_type: 2, markdown: { content: 'fine' }, msg_id: 'm1', msg_seq: 1 },
      },
    ])
  expect(prompts()).toEqual(['Be kind.\n\n[atMention=true] [Ann]: hi'])
  await channel.sendMessage('ann', 'more')
  await channel.sendMessage('ann', ' <noreply>\n')
  expect(qq.sent.map(({ body }) => body.msg_seq)).toEqual([1, 2])
  expect(log.join('\n')).toMatch(/Malformed gateway message.*\n.*missing author/)
  expect(log.join()).not.toContain('app-secret')
})

test('a group reaches the bot by mentioning it, and its members by their ids', async () => {
  const mentions = [{ is_you: true, member_openid: BOT_ID }]
  const author = { member_openid: '0123456789', username: 'Bob' }
  const content = `<@${BOT_ID}> look`
  qq.push('GROUP_AT_MESSAGE_CREATE', { id: 'g1', group_openid: 'team', content, author, mentions })
  await expect.poll(() => qq.sent.map(({ path }) => path)).toEqual(['/v2/groups/team/messages'])
  expect(prompts()[0]).toContain(
    `[atMention=true] [botOpenId:${BOT_ID}] [Bob(01234567…)]: <@${BOT_ID}> look\n机器人 OPENID: ${BOT_ID}`,
  )
  qq.push('GROUP_MSG_REJECT', { group_openid: 'team' })
  await expect.poll(() => log.at(-1)).toContain('Active msg disabled for group team')
  qq.statuses = [400]
  await expect(channel.sendMessage('team', 'more')).rejects.toMatchObject({ code: 'ACTIVE_MSG_DISABLED' })
  expect(qq.sent).toHaveLength(2)
})

test('in a group that the bot reads whole, its questions say that an answer must mention it', async () => {
  const { sessionId, target } = router.getAll().find(({ target }) => target.isGroup)!
  const { groups, allowedUsers } = channel.config
  Object.assign(channel.config, {
    groups: { '*': { requireMention: false } },
    allowedUsers: [target.senderId],
  })
  const request = { toolCall: { title: 'ls' }, options: [] }
  await channel.dispatchPermissionRequest({ requestId: '1', sessionId, request })
  expect(JSON.stringify(qq.sent.at(-1)!.body)).toContain('Mention the bot, and write:')
  Object.assign(channel.config, { groups, allowedUsers })
  channel.pendingPermissions.clear()
})

test('a failed turn is apologised for where the bot was asked', async () => {
  bridge.answer = () => {
    throw new Error('no model')
  }
  write('m-failed', 'hi')
  const apology = { content: 'Sorry, something went wrong processing your message.' }
  await expect.poll(() => qq.sent.map(({ body }) => body.markdown)).toEqual([apology])
  bridge.answer = () => 'fine'
})

test('a lost connection comes back with its session, or with a new one if the platform refuses that', async () => {
  const resumed = { op: 6, d: { token: 'QQBot token', session_id: 'gateway-session' } }
  qq.write({ op: 7 })
  await expect.poll(() => qq.frames).toMatchObject([resumed])
  qq.drop()
  await expect.poll(() => qq.frames).toMatchObject([resumed, resumed])
  qq.write({ op: 9 })
  await expect.poll(() => qq.frames[2]).toMatchObject({ op: 2, d: { intents: 33_558_528, shard: [0, 1] } })
  write('m2', 'still there?')
  await expect.poll(() => qq.sent).toHaveLength(1)
})

test('conversations and their last messages outlive a clean end of the host', async () => {
  const ann = { channelName: 'bot', senderId: 'ann', chatId: 'ann' }
  const sessionId = router.getSession(ann)
  expect(sessionId).toBeDefined()
  channel.disconnect()
  router.clearAll()
  await channel.sendMessage('ann', 'lost')
  expect(qq.sent).toEqual([])
  await channel.connect()
  expect(router.getSession(ann)).toBe(sessionId)
  await channel.sendMessage('ann', 'again')
  expect(qq.sent[0]!.body).toMatchObject({ msg_id: 'm2', msg_seq: 2 })
})

test('what is refused goes out in plainer ways, but never against a rate limit', async () => {
  const kinds = () => qq.sent.map(({ body }) => `${body.msg_type as number}${body.msg_id ? ' reply' : ''}`)
  qq.statuses = [400, 400]
  await channel.sendMessage('ann', 'text')
  expect(kinds()).toEqual(['2 reply', '2', '0'])
  qq.sent.length = 0
  qq.statuses = [400, 429]
  await expect(channel.sendMessage('ann', 'text')).rejects.toMatchObject({ code: 'RATE_LIMITED' })
  expect(kinds()).toEqual(['2 reply', '2'])
  // The refused answers gave their number back.
  await channel.sendMessage('ann', 'text')
  expect(qq.sent.at(-1)!.body.msg_seq).toBe(3)
})

test('a message that can not be sent now is not taken for sent, and goes out once the line is back', async () => {
  await expect(channel.sendMessage('nobody', 'text')).rejects.toMatchObject({ code: 'NO_ROUTE' })
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 3_600_000 })
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new Error('no network for a new token'))
  await expect(channel.sendMessage('ann', 'text')).rejects.toThrow('no network')
  const cut = new TypeError('fetch failed', { cause: { code: 'ECONNREFUSED' } })
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(cut)
  await channel.sendMessage('ann', 'text')
  expect(qq.sent).toHaveLength(1)
  vi.useRealTimers()
})

test('a bot that was bound by its code stays bound', async () => {
  const shown: string[] = []
  vi.spyOn(console, 'log').mockImplementation((text: string) => void shown.push(text))
  const settings = { ...openConfig, ...qq.settings, bindingRoot: qq.settings.apiRoot }
  const startBot = async () => {
    const bot = plugin.createChannel('客服', settings, bridge)
    await bot.connect()
    await bot.disconnect()
  }
  await startBot()
  await startBot()
  expect(shown).toEqual([expect.stringContaining('█'), expect.stringContaining('QQ mobile app')])
  const file = getCredsFilePath('客服')
  expect(getCredsFilePath('销售')).not.toBe(file)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ appId: 'app', appSecret: 'app-secret' })
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(log.join()).not.toContain('app-secret')
})
