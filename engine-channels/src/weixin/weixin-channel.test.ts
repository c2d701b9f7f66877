/*
 * Runs the real channel against a scripted WeChat server and a scripted bridge, from the poll to
 * the answer. A test queues updates or calls the channel, then looks at the requests that the
 * server got, the prompts that the bridge got and the lines logged. Server, channel and bridge are
 * shared by the tests, and the cursor runs on from one to the next, so their order matters. The
 * channel works in the background, which is why most results are polled for.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedBridge } from '../testing/scripted-bridge'
import { allAnswered, tryChannel } from '../testing/try-channel'
import { getStateDir, loadCursor, saveAccount } from './account'
import { encryptFile } from './file-store'
import { plugin } from './plugin'
import { startScriptedWeixin, type ScriptedWeixin } from './scripted-weixin'
import type { WeixinChannel } from './weixin-channel'

/**
 * 16 ASCII characters, which is exactly the key length of AES-128.
 */
const KEY = Buffer.from('0123456789abcdef')
/**
 * In latin1 \x89 is one byte, as in a real PNG signature; UTF-8 would make it two. The whole is 12
 * bytes long, so it is 16 when encrypted.
 */
const PNG = Buffer.from('\x89PNG picture', 'latin1')

let weixin: ScriptedWeixin
let channel: WeixinChannel
let bridge: ScriptedBridge
let log: string[]

beforeAll(async () => {
  weixin = await startScriptedWeixin()
  const settings = { baseUrl: weixin.url, mediaUrl: weixin.url, cwd: homedir() }
  const tried = tryChannel(plugin, settings)
  channel = tried.channel as WeixinChannel
  bridge = tried.bridge
  // Must come before saveAccount: without an account, connecting has to fail. The same channel
  // then connects once the token is saved.
  await expect(channel.connect()).rejects.toThrow('WeChat account not configured.')
  saveAccount({ token: 'secret-token' })
  await channel.connect()
})
afterAll(async () => {
  channel.disconnect()
  await weixin.close()
})
beforeEach(() => {
  log = []
  // Keeps log lines out of the test output and collects them. The array is new for each test, and
  // the arrow function reads the variable when called, so it fills the current one.
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  weixin.requests.length = 0
  bridge.prompts.length = 0
  bridge.answer = () => 'fine'
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => vi.restoreAllMocks()
})
afterEach(() => allAnswered(channel))

let lastCursor = 0
function write(...messages: unknown[]) {
  // Each batch gets a cursor of its own, so the poll loop sees a change and saves it.
  weixin.updates.push({ ret: 0, msgs: messages, get_updates_buf: `cursor-${++lastCursor}` })
}
const fromAnn = (...items: object[]) => ({
  message_type: 1,
  from_user_id: 'ann',
  context_token: 'context',
  item_list: items,
})
const textItem = (text: string) => ({ type: 1, text_item: { text } })
/**
 * Gives both forms of key: a Buffer is written as Base64 of its 16 bytes, a string of hex digits
 * as Base64 of that text.
 */
const media = (encrypt_query_param: string, key: Buffer | string = KEY) => ({
  encrypt_query_param,
  aes_key: Buffer.from(key).toString('base64'),
})
const sentItems = () =>
  weixin.requests
    .filter(({ path }) => path === 'sendmessage')
    .map(
      ({ body }) => (body.msg as { item_list: { text_item?: object; image_item?: object }[] }).item_list[0],
    )

test('a message is answered in its context while typing shows, and the next start goes on after it', async () => {
  // Nothing here may lead to a prompt: a string, a message of a bot, and one without a sender.
  // They come first, to show that they don't hold up the real message.
  write('garbage', { message_type: 2, from_user_id: 'bot', item_list: [textItem('own')] }, { item_list: 7 })
  const quote = { message_item: textItem('before') }
  // The quote hangs on the second item but belongs to the whole message. The item of type 3 is
  // neither text, image nor file and is passed over.
  write(fromAnn(textItem('one'), { ...textItem('two'), ref_msg: quote }, { type: 3 }))
  await expect.poll(sentItems).toEqual([{ type: 1, text_item: { text: 'fine' } }])
  // The instructions stand before the first prompt only; the later tests expect bare texts such as
  // "(image)", so this test has to run first.
  expect(bridge.prompts.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^## WeChat Channel[^]*\n\n\[Replying to: "before"\]\n\none\ntwo$/),
  ])
  const { body, authorization } = weixin.requests.find(({ path }) => path === 'sendmessage')!
  expect(authorization).toBe('Bearer secret-token')
  expect(body).toMatchObject({
    msg: { to_user_id: 'ann', context_token: 'context', message_type: 2, message_state: 2 },
    base_info: { channel_version: '2.1.3' },
  })
  const typing = () =>
    weixin.requests.filter(({ path }) => path === 'sendtyping').map((one) => one.body.status)
  // Status 1 turns the sign on and 2 takes it off. The last one must be 2, or the user would go on
  // seeing the bot type.
  await expect.poll(() => [typing().includes(1), typing().at(-1)]).toEqual([true, 2])
  expect(loadCursor()).toBe(`cursor-${lastCursor}`)
  // The mask leaves the permission bits without the file type: the account file, which holds the
  // token, is for its owner alone.
  expect(statSync(join(getStateDir(), 'account.json')).mode & 0o777).toBe(0o600)
  expect(log.join()).not.toContain('secret-token')
})

test('a refused poll is told, and not repeated at once', async () => {
  // A waiting poll has already left its cursor, so a repeat would raise the count. After a first
  // error the loop pauses 2000 ms, longer than this check takes.
  const polls = weixin.cursors.length
  weixin.updates.push({ errcode: 40001, errmsg: 'invalid credential' })
  await expect.poll(() => log.join()).toContain('errcode=40001 invalid credential')
  expect(weixin.cursors.length).toBe(polls)
})

test('images and files are decrypted, and what does not come leaves its message standing', async () => {
  weixin.files = { picture: encryptFile(PNG, KEY), letter: encryptFile(Buffer.from('text'), KEY) }
  // The key goes as hex text here and as raw bytes for the file below, so both branches of
  // parseAesKey are used.
  write(fromAnn({ type: 2, image_item: { media: media('picture', KEY.toString('hex')) } }))
  await expect
    .poll(() => bridge.prompts)
    .toMatchObject([{ text: '(image)', images: [{ data: PNG.toString('base64'), mimeType: 'image/png' }] }])
  // The name brings folders along; the saved path must still run through channel-files and end in
  // letter.txt.
  write(fromAnn({ type: 4, file_item: { media: media('letter'), file_name: '../../letter.txt' } }))
  await expect.poll(() => bridge.prompts).toHaveLength(2)
  const path = /saved to: (.*\/channel-files\/.*\/letter\.txt)$/.exec(bridge.prompts[1]!.text)![1]!
  expect(readFileSync(path, 'utf8')).toBe('text')
  // The store holds nothing under this reference and answers 404. The agent is still told of the
  // file, and one line is logged.
  write(fromAnn({ type: 4, file_item: { media: media('none'), file_name: 'a.txt' } }))
  await expect.poll(() => bridge.prompts[2]?.text).toBe('(User sent a file "a.txt" but download failed)')
  expect(log).toEqual(['[Weixin:bot] Failed to download file: CDN download failed: HTTP 404'])
})

test('a failed turn is apologised for', async () => {
  bridge.answer = () => {
    throw new Error('no model')
  }
  write(fromAnn(textItem('hi')))
  const text = 'Sorry, something went wrong processing your message.'
  await expect.poll(sentItems).toEqual([{ type: 1, text_item: { text } }])
})

test('an answer sends the images that it names, if they may leave the machine', async () => {
  const picture = join(homedir(), 'chart.png')
  const disguised = join(homedir(), 'secret.png')
  writeFileSync(picture, PNG)
  writeFileSync(disguised, 'a private key')
  weixin.files = {}
  // The first marker is in lower case with a blank before its bracket, and still counts. The one
  // in backticks is code, so it stays in the text and loses only its backticks. Taking out the
  // first leaves three line breaks, which become two.
  await channel.sendMessage(
    'ann',
    `See **this**:\n[image: ${picture} ]\n\n\`[IMAGE: /x.png]\` [IMAGE: ${disguised}][IMAGE: /etc/passwd]`,
  )
  const fallback = { type: 1, text_item: { text: '图片发送失败，请稍后重试' } }
  // The text goes first, then one item for each marker in order. The disguised file has a good
  // extension and folder but fails on its first bytes; /etc/passwd fails on its missing extension.
  expect(sentItems()).toEqual([
    { type: 1, text_item: { text: 'See this:\n\n[IMAGE: /x.png]' } },
    { type: 2, image_item: expect.objectContaining({ mid_size: 16 }) as object },
    fallback,
    fallback,
  ])
  const { aeskey } = sentItems()[1]!.image_item as { aeskey: string }
  // ECB gives the same bytes for the same key and content, so encrypting again with the key that
  // was sent shows that the user can decrypt what is stored.
  expect(weixin.files['stored-slot']).toEqual(encryptFile(PNG, Buffer.from(aeskey, 'hex')))
  // Cuts off what the log puts before each reason, so that only the messages of the image check
  // are compared.
  expect(log.map((line) => line.replace(/^.*errcode=undefined\): /, ''))).toEqual([
    'Unrecognized image format: magic bytes do not match any supported type',
    'Image extension not allowed:  (path: /etc/passwd)',
  ])
})
