/*
 * Runs the channel against a scripted platform on this machine, over a real encrypted socket. One
 * platform, one channel and one bridge serve the tests in turn: the records of sent messages,
 * prompts and log lines are emptied before each test, while the connection carries over. Messages
 * go in through `wecom.write`, and what the channel makes of them is read from `wecom.sent`,
 * `bridge.prompts` and the log. Answers come in their own time, so the checks on them poll.
 */
import { createCipheriv } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getChannelFilesFolder, saveInboundFile } from '../media/inbound-files'
import type { ScriptedBridge } from '../testing/scripted-bridge'
import { allAnswered, tryChannel } from '../testing/try-channel'
import * as download from './guarded-download'
import { plugin } from './plugin'
import { startScriptedWeCom, type ScriptedWeCom } from './scripted-wecom'
import type { WeComChannel } from './wecom-channel'

let wecom: ScriptedWeCom
let channel: WeComChannel
let bridge: ScriptedBridge
let log: string[]

beforeAll(async () => {
  // The certificate of the scripted platform is its own.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
  wecom = await startScriptedWeCom()
  // With "collect", messages that come during a turn are joined into the next prompt; the test of
  // the files depends on it.
  const settings = { botId: 'bot', secret: 'bot-secret', wsUrl: wecom.url, dispatchMode: 'collect' as const }
  const tried = tryChannel(plugin, { ...settings, cwd: homedir() })
  channel = tried.channel as WeComChannel
  bridge = tried.bridge
  // Two calls at once must end in a single connection, which the first test counts.
  await Promise.all([channel.connect(), channel.connect()])
})
afterAll(async () => {
  channel.disconnect()
  await wecom.close()
  vi.unstubAllEnvs()
})
beforeEach(() => {
  log = []
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  wecom.sent.length = 0
  bridge.prompts.length = 0
  bridge.answer = () => 'fine'
  // Vitest runs the returned function after the test, which gives the console and the download
  // functions their own code back.
  return () => vi.restoreAllMocks()
})
afterEach(() => allAnswered(channel))

const KEY = Buffer.alloc(32, 7)
/**
 * The first 16 bytes of the key serve as the initialization vector, and `final` adds the padding.
 */
function encrypt(content: string): Buffer {
  const cipher = createCipheriv('aes-256-cbc', KEY, KEY.subarray(0, 16))
  return Buffer.concat([cipher.update(content), cipher.final()])
}

/**
 * Gives undefined for a message without Markdown, such as an image.
 */
const texts = () => wecom.sent.map(({ markdown }) => (markdown as { content: string } | undefined)?.content)

test('a message is taken once and answered, and what nobody can read costs one line of the log', async () => {
  wecom.send('no frame')
  wecom.send({ cmd: 'aibot_msg_callback', headers: {}, body: { msgtype: 'text', from: [] } })
  const message = { msgid: 'one', text: { content: 'hi' } }
  wecom.write(message)
  // The given msgid replaces the generated one, so the second message is a duplicate, whether the
  // first is still in flight or already seen.
  wecom.write(message)
  await expect.poll(texts).toEqual(['fine'])
  expect(wecom.sent[0]).toMatchObject({ chatid: 'ann', msgtype: 'markdown' })
  expect(wecom.connections).toBe(1)
  // One line each for the text that isn't JSON, the message without a sender and the duplicate.
  expect(log).toHaveLength(3)
  expect(log.join()).toMatch(/Failed to parse.*missing senderId.*duplicate message one/)
})

test('a group reaches the bot by its name, which the platform leaves in the text and tells of nowhere else', async () => {
  const inGroup = (content: string) =>
    wecom.write({ msgid: content, chattype: 'group', chatid: 'team', text: { content } })
  // The body has no field that tells of a mention, and that must count as mentioned.
  inGroup('@RobotA hello robot')
  await expect.poll(texts).toEqual(['fine'])
  inGroup('@RobotA /clear')
  await expect.poll(texts).toEqual(['fine', expect.stringContaining('Session cleared')])
  // The second message was recognized as a command behind its mention, so it never became a
  // prompt.
  expect(bridge.prompts).toHaveLength(1)
})

test('files stay until the turn has ended that they were joined into', async () => {
  const fetched = vi.spyOn(download, 'guardedHttpsDownload')
  vi.spyOn(download, 'isSafeInboundMediaUrl').mockResolvedValue({ safe: true })
  // The content of each file is its own URL, which later shows that both arrived. The name has a
  // folder in it, and the saved path must still end in "a b.txt".
  fetched.mockImplementation(async (url) => ({ content: encrypt(url), fileName: '../a b.txt' }))
  const finish: (() => void)[] = []
  // Each turn hangs until its function in `finish` is called, so the length of `finish` tells how
  // many turns have begun.
  bridge.answer = () => new Promise((resolve) => finish.push(() => resolve('fine')))
  wecom.write({ text: { content: 'begin' } })
  await expect.poll(() => finish.length).toBe(1)
  const file = (url: string) => ({ msgtype: 'file', file: { url, aeskey: KEY.toString('base64') } })
  wecom.write(file('https://a.example/1'))
  wecom.write(file('https://a.example/2'))
  // Both files must be waiting before the first turn ends, or the second prompt could hold only
  // one of them.
  await expect.poll(() => [...channel.collectBuffers.values()].flat()).toHaveLength(2)
  finish[0]!()
  await expect.poll(() => finish.length).toBe(2)
  const paths = [...bridge.prompts[1]!.text.matchAll(/saved to: (.*a b\.txt)/g)].map(([, path]) => path!)
  // Read while the second turn still hangs: the files have outlived the handling of their own
  // messages.
  const contents = paths.map((path) => readFileSync(path, 'utf8'))
  expect(contents.sort()).toEqual(['https://a.example/1', 'https://a.example/2'])
  finish[1]!()
  // The folders are removed without anybody waiting for it, so the check polls.
  await expect.poll(() => paths.map(existsSync)).toEqual([false, false])
})

test('a failed turn is apologised for', async () => {
  bridge.answer = () => {
    throw new Error('no model')
  }
  wecom.write({ text: { content: 'hi' } })
  await expect.poll(texts).toEqual(['Sorry, something went wrong processing your message.'])
})

test('images of the chats can be sent, and no others', async () => {
  const image = await saveInboundFile(Buffer.from('picture'), 'a.png')
  writeFileSync(join(homedir(), 'private.png'), 'private')
  mkdirSync(join(getChannelFilesFolder(), 'x'), { recursive: true })
  // The link itself lies in the allowed folder but its target doesn't, so it must be refused like
  // the target.
  const link = join(getChannelFilesFolder(), 'x', `link-${process.pid}.png`)
  symlinkSync(join(homedir(), 'private.png'), link)
  await channel.sendMessage(
    'ann',
    `See\n\n[image: ${image}]\n\n[IMAGE: private.png][IMAGE:${link}]\n\n\`[IMAGE: x]\``,
  )
  // A marker within inline code stays as text; the undefined is the one image that was sent.
  expect(texts()).toEqual(['See\n\n`[IMAGE: x]`', undefined])
  expect(wecom.sent[1]).toMatchObject({ msgtype: 'image', image: { media_id: 'media' } })
  expect(wecom.uploads).toEqual(['picture'])
  // Two refused images give a line each, and the closing summary repeats both reasons in a third.
  expect(log.filter((line) => line.includes('outside allowed outbound directory'))).toHaveLength(3)
  // The scripted platform takes a refusal off the list for the next message sent, so this one hits
  // the text "x".
  wecom.refusals = [{ errcode: 45_009, errmsg: 'too fast' }]
  await expect(channel.sendMessage('ann', 'x')).rejects.toThrow('errcode=45009 errmsg=too fast')
})

test('an answer that comes while the line is cut waits for it', async () => {
  bridge.answer = async () => {
    wecom.drop()
    // The answer is held back until the channel has noticed the cut, so sending surely begins
    // without a usable client.
    await expect.poll(() => log.join()).toContain('waiting for SDK reconnect')
    return 'fine'
  }
  wecom.write({ text: { content: 'hi' } })
  await expect.poll(texts).toEqual(['fine'])
})

test('the bot comes back when another connection takes over, and when its own is lost', async () => {
  const before = wecom.connections
  wecom.kick()
  await expect.poll(() => log.join()).toContain('reconnected after server kick')
  wecom.drop()
  // One connection after the kick and one after the drop.
  await expect.poll(() => wecom.connections).toBe(before + 2)
  wecom.write({ text: { content: 'hi' } })
  await expect.poll(texts).toEqual(['fine'])
  // Without the lines of the first kick, the polls below can match only what the second one
  // causes.
  log.length = 0
  wecom.kick()
  await expect.poll(() => log.join()).toContain('reconnecting after server kick')
  // Disconnecting during the pause before the new attempt must cancel it, so the count of
  // connections stays as it was.
  channel.disconnect()
  await expect.poll(() => log.join()).toContain('abandoned')
  expect(wecom.connections).toBe(before + 2)
  // The channel is shared, so it is left connected as it was found.
  await channel.connect()
})

test('wrong settings are told of, without the secret', async () => {
  const settings = { botId: 'bot', secret: 'wrong-secret', wsUrl: wecom.url }
  await expect(tryChannel(plugin, settings).channel.connect()).rejects.toThrow(
    'WeCom authentication failed: Authentication failed: invalid secret',
  )
  // These two throw while the channel is being made, before anything is connected.
  expect(() => tryChannel(plugin, { ...settings, wsUrl: 'ws://a.example' })).toThrow(
    'requires wsUrl to use wss://',
  )
  expect(() => tryChannel(plugin, { ...settings, botId: '' })).toThrow('requires botId and secret')
  expect(log.join()).not.toContain('wrong-secret')
})
