/*
 * Runs one Telegram channel against a local server that plays the Bot API, with a scripted bridge
 * in place of the agent. A test writes an update to the server, polls until a prompt has reached
 * the bridge or a message has come back to the server, and compares what was collected. Channel,
 * server and bridge live for the whole run and the tests share them, so a replaced answer or
 * interception stays in force until something sets it again. The collected messages, prompts and
 * log lines start empty for each test, which is why counts are totals within one test.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedBridge } from '../testing/scripted-bridge'
import { startTelegramServer, type TelegramServer } from '../../../tests/telegram-server'
import { allAnswered, tryChannel } from '../testing/try-channel'
import { tellOfKilledTurns } from '../turns/unanswered-messages'
import { MovedGroups } from './moved-groups'
import { plugin } from './plugin'
import type { TelegramChannel } from './telegram-channel'

const TOKEN = '1:token'

let telegram: TelegramServer
let channel: TelegramChannel
let bridge: ScriptedBridge
let log: string[]

beforeAll(async () => {
  telegram = await startTelegramServer(TOKEN)
  const tried = tryChannel(plugin, { token: TOKEN, apiRoot: telegram.url, allowedUsers: ['7'] })
  channel = tried.channel as TelegramChannel
  bridge = tried.bridge
  // Written before the first poll, which drops pending updates. Were it kept, its answer could
  // turn up in the first test, which compares the complete list of sent texts.
  telegram.write({ text: 'written while the bot was away' })
  await channel.connect()
  await telegram.listening()
})
afterAll(async () => {
  await channel.disconnect()
  await telegram.close()
})
beforeEach(() => {
  log = []
  // The channel logs through `console.error`, so its lines land in `log`, where tests compare them
  // word for word.
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  // Emptied in place rather than replaced, so whoever holds the same array goes on filling the one
  // that is read here.
  telegram.sent.length = 0
  bridge.prompts.length = 0
  // Vitest runs a function returned from `beforeEach` as cleanup after the test.
  return () => vi.restoreAllMocks()
})
// A turn still running at the end of a test would otherwise put its answer among the messages of
// the next.
afterEach(() => allAnswered(channel))

const texts = () => telegram.sent.map(({ text }) => text)
/**
 * `count` is the total since the test began, not the number of new prompts: after `prompted()`,
 * the next one is awaited with `prompted(2)`. The array returned is the live one, so later prompts
 * show up in it too.
 */
const prompted = async (count = 1) => {
  await expect.poll(() => bridge.prompts.length).toBe(count)
  return bridge.prompts
}
/** What is written before an answer is there cancels it, and says so to the agent. */
const answered = async (count = 1) => {
  // The prompt must be there first, since before it arrives there is no turn whose end could be
  // awaited.
  await prompted(count)
  await allAnswered(channel)
  return bridge.prompts
}

test('a group reaches the bot by its name, and gets an answer with the status of somebody who types', async () => {
  const group = { id: -5, type: 'supergroup', title: 'Team' }
  const mention = (text: string, type: string, length: number) =>
    telegram.write({ chat: group, text, entities: [{ type, offset: 0, length }] })
  telegram.write({ chat: group, text: 'not for the bot' })
  mention('@helper_bot *hi*', 'mention', 11)
  // Comparing the whole list also shows that the message without a mention got no answer. The
  // echoed `*hi*` comes back as `<i>hi</i>`, because answers are converted from Markdown.
  await expect.poll(texts).toEqual(['Answer to [Ann Lee] <i>hi</i>'])
  expect(telegram.calls).toContain('sendChatAction')
  mention('/start@Helper_Bot', 'bot_command', 17)
  await expect.poll(texts).toHaveLength(2)
  expect(texts()[1]).toContain('Orvan Code Telegram bot')
})

test('whoever edits a question hears that the old one is answered', async () => {
  telegram.write({ text: 'sales in May?' })
  await answered()
  // The first question is answered by now, so the edit brings a notice and no second prompt.
  telegram.edit('sales in June?')
  await expect.poll(texts).toEqual(['Answer to sales in May?', expect.stringContaining('as a new message')])
  telegram.write({ chat: { id: -5, type: 'supergroup' }, text: 'not for the bot' })
  telegram.edit('nor is this')
  // That nothing happens can't be awaited. This later message gives the test something to wait
  // for, and by its answer the edit before it has been handled.
  telegram.write({ text: 'and now?' })
  await answered(2)
  // The three are the first answer, the notice about the edit and the second answer. The edited
  // group message was never put to the agent, so its edit stays without a reply.
  expect(texts()).toHaveLength(3)
})

test('a question of the agent is answered by a reply to it, and a forum hears all in the topic of the question', async () => {
  const ask = async (message: object) => {
    let finish = (_answer: string) => {}
    // Keeps the turn open until `finish` is called, because the permission request has to come in
    // the middle of a turn.
    bridge.answer = () => new Promise((resolve) => (finish = resolve))
    telegram.write({
      text: '@Helper_Bot go',
      entities: [{ type: 'mention', offset: 0, length: 11 }],
      ...message,
    })
    const { sessionId } = (await prompted()).at(-1)!
    const options = [{ optionId: 'once', name: 'Yes', kind: 'allow_once' }]
    bridge.emit('permissionRequest', {
      requestId: 'r',
      sessionId,
      request: { toolCall: { title: 'ls' }, options },
    })
    await expect.poll(texts).toHaveLength(1)
    // In a group the command is offered together with the mention, without which it might not
    // reach the bot.
    expect(texts()[0]).toContain('@Helper_Bot /approve')
    // There is no mention here: being a reply to the bot has to be enough. The spread comes before
    // `reply_to_message` and the thread number, so these two are the same in both rounds.
    telegram.write({
      text: '/approve',
      ...message,
      reply_to_message: { from: { id: 99 } },
      message_thread_id: 5,
    })
    await expect.poll(texts).toHaveLength(2)
    finish('Done')
    await expect.poll(texts).toHaveLength(3)
    expect(texts().slice(1)).toEqual(['Permission approved.', 'Done'])
  }
  // Here the number stands for the message that was answered.
  await ask({ chat: { id: -5, type: 'supergroup' } })
  // The reply carried thread number 5 but no `is_topic_message`, so nothing may be sent with a
  // thread number.
  expect(telegram.sent.filter((sent) => sent.message_thread_id)).toEqual([])
  // `ask` counts prompts and texts from one, so both lists must be empty before the second round.
  telegram.sent.length = 0
  bridge.prompts.length = 0
  await ask({ chat: { id: -6, type: 'supergroup' }, is_topic_message: true, message_thread_id: 5 })
  // The question, the confirmation and the final answer, all in topic 5.
  expect(telegram.sent.map((sent) => sent.message_thread_id)).toEqual([5, 5, 5])
  // Brings back the echoing answer that later tests compare with.
  bridge.answer = ({ text }) => `Answer to ${text}`
})

test('the agent reads what a message answers: the marked part, or else all of it', async () => {
  const reply_to_message = { from: { id: 99 }, text: 'Row 1: 5\nRow 2: 7' }
  // The quote starts at 9, behind the eight characters of `Row 1: 5` and the line break. It takes
  // the place of the whole text in the prompt.
  telegram.write({ text: 'why?', reply_to_message, quote: { text: 'Row 2: 7', position: 9 } })
  expect((await answered())[0]!.text).toBe('[Replying to: "Row 2: 7"]\n\nwhy?')
  // Without a quote all of the answered message is used, and for media that is its caption.
  telegram.write({ text: 'and this?', reply_to_message: { from: { id: 7 }, caption: 'Sales' } })
  expect((await prompted(2))[1]!.text).toBe('[Replying to: "Sales"]\n\nand this?')
})

test('a command that names another bot is left to that one', async () => {
  for (const text of ['/who@Other_Bot', '/status@helper_bot'])
    telegram.write({ text, entities: [{ type: 'bot_command', offset: 0, length: text.length }] })
  // Two commands go in and one text comes out. That it holds the status shows which of them was
  // answered.
  await expect.poll(texts).toHaveLength(1)
  expect(texts()[0]).toContain('Access:')
})

test('those who write in the name of a channel are told apart, though Telegram gives them one account', async () => {
  for (const [i, title] of ['News', 'Gossip'].entries())
    telegram.write({
      chat: { id: -5, type: 'supergroup' },
      from: { id: 136817688, first_name: 'Channel' },
      sender_chat: { id: -100 - i, type: 'channel', title },
      text: '@Helper_Bot hi',
      entities: [{ type: 'mention', offset: 0, length: 11 }],
    })
  const [one, other] = await prompted(2)
  expect([one!.text, other!.text]).toEqual(['[News] hi', '[Gossip] hi'])
  expect(one!.sessionId).not.toBe(other!.sessionId)
})

test('a group that has long been a supergroup hears what is sent to its old id, and goes on with its conversation', async () => {
  const entities = [{ type: 'mention', offset: 0, length: 11 }]
  const write = (text: string) =>
    telegram.write({ chat: { id: -1004, type: 'supergroup' }, text: `@Helper_Bot ${text}`, entities })
  write('hi')
  const [before] = await prompted()
  // The answer to the first message must be out before the interception below is set, or it would
  // be the one that is refused.
  await expect.poll(() => telegram.sent).toHaveLength(1)
  telegram.intercept = (method, response) => {
    if (method !== 'sendMessage') return false
    // Disarms itself on the first call, so that the repeated request with the new id gets through.
    telegram.intercept = () => false
    const parameters = { migrate_to_chat_id: -1004 }
    response
      .writeHead(400)
      .end(JSON.stringify({ ok: false, error_code: 400, description: 'moved', parameters }))
    return true
  }
  await channel.pushProactive({ channelName: 'bot', senderId: '7', chatId: '-4' }, '*hi*')
  // The id is a number because the channel passes on `migrate_to_chat_id` as it came. In the next
  // test it is a string, since there it has gone through the table of moved groups.
  expect(telegram.sent.at(-1)).toMatchObject({ chat_id: -1004, text: '<i>hi</i>' })
  write('still there?')
  const [, after] = await prompted(2)
  // The new id had a conversation of its own before the move became known. It must not be tied to
  // the old id, or this message would land in another session.
  expect(after!.sessionId).toBe(before!.sessionId)
})

test('a supergroup goes on as the group that it was, also after a restart', async () => {
  const group = { id: -6, type: 'group' }
  const supergroup = { id: -1006, type: 'supergroup' }
  // Neither text below mentions the bot, so the second one gets through just because the setting
  // of the old group still holds under the new id.
  const groups = { '-6': { requireMention: false } }
  Object.assign(channel.config.groups, groups)
  telegram.write({ chat: group, text: 'hi' })
  telegram.write({ chat: group, migrate_to_chat_id: supergroup.id })
  telegram.write({ chat: supergroup, text: 'still there?' })
  const [before, after] = await prompted(2)
  expect(after!.sessionId).toBe(before!.sessionId)
  // Inside, the group keeps its old id, while what is sent goes to the new one.
  await expect.poll(() => telegram.sent.at(-1)?.chat_id).toBe('-1006')
  // A fresh instance of the same name stands for the restart: it has to know the move without
  // having been told.
  expect(new MovedGroups('bot', groups).toOwnId('-1006')).toBe('-6')
  // A group that has settings under its new id keeps that id and is not led back to the old one.
  expect(new MovedGroups('bot', { '-1006': {} }).toOwnId('-1006')).toBe('-1006')
})

test('a question below the photo of somebody else comes with that photo', async () => {
  telegram.files = { big: Buffer.from('photo') }
  telegram.write({ text: 'which order is this?', reply_to_message: { photo: [{ file_id: 'big' }] } })
  expect(await answered()).toMatchObject([{ text: 'which order is this?', images: [{}] }])
})

test('photos and files come with their message, and a file that does not come is told of', async () => {
  telegram.files = { big: Buffer.from('photo'), doc: Buffer.from('text') }
  // Telegram lists a photo in several sizes. The server has no file `small`, so this works just
  // when the last one is fetched.
  telegram.write({ photo: [{ file_id: 'small' }, { file_id: 'big' }] })
  expect(await answered()).toMatchObject([
    { text: '(image)', images: [{ data: Buffer.from('photo').toString('base64'), mimeType: 'image/jpeg' }] },
  ])
  // The name tries to climb out of its folder. The path must still end in the folder for channel
  // files, with `a.txt` as the bare name.
  telegram.write({ document: { file_id: 'doc', file_name: '../../a.txt' }, caption: 'see' })
  const path = /saved to: (.*\/channel-files\/.*\/a\.txt)$/.exec((await answered(2))[1]!.text)![1]!
  expect(readFileSync(path, 'utf8')).toBe('text')
  telegram.write({ video: { file_id: 'doc', file_name: 'b.mp4' }, caption: 'and this?' })
  expect((await answered(3))[2]!.text).toMatch(/^and this\?\n\nUser sent a video "b\.mp4"/)
  telegram.write({ voice: { file_id: 'none' } })
  // The text starts with the line breaks because the placeholder is taken away before the notice
  // is appended to what is left.
  expect((await prompted(4))[3]!.text).toBe('\n\n(User sent a voice message but download failed)')
  expect(log).toEqual(['[Telegram:bot] Failed to download voice message: HTTP 404'])
  telegram.write({ contact: { phone_number: '1', first_name: 'Ann' } })
  // There is nothing to download here. A sentence takes the place of the text, so the agent learns
  // that something came.
  expect((await prompted(5))[4]!.text).toBe("(Sent a contact, which can't be read from Telegram.)")
})

test('an album, and a long text that Telegram cuts, are one message each', async () => {
  telegram.files = { a: Buffer.from('a'), b: Buffer.from('b') }
  const group = { chat: { id: -5, type: 'supergroup' }, media_group_id: '1' }
  const entities = { caption_entities: [{ type: 'mention', offset: 0, length: 11 }] }
  telegram.write({ ...group, photo: [{ file_id: 'a' }], caption: '@Helper_Bot compare', ...entities })
  // This photo has neither caption nor mention. It reaches the agent through the album number it
  // shares with the first.
  telegram.write({ ...group, photo: [{ file_id: 'b' }] })
  expect(await prompted()).toMatchObject([{ text: '[Ann Lee] compare', images: [{}, {}] }])
  // These are 4000 characters, near the 4096 that a message can hold, so the text that follows
  // counts as its continuation.
  const long = 'word '.repeat(800)
  for (const text of [long, 'end']) telegram.write({ text })
  expect((await prompted(2))[1]!.text).toBe(`${long}\nend`)
  await allAnswered(channel)
  // Once all turns are over there are still two prompts, so no part has come a second time by
  // itself.
  expect(bridge.prompts).toHaveLength(2)
  // After a cut of the line, all comes at once.
  for (const album of ['2', '3'])
    for (const part of ['a', 'b']) telegram.write({ media_group_id: album, photo: [{ file_id: part }] })
  telegram.write({ text: 'compare them' })
  // Two prompts were there before; the two albums and the text make five. The albums must neither
  // run together nor swallow the text.
  expect((await prompted(5)).slice(2)).toMatchObject([
    { images: [{}, {}] },
    { images: [{}, {}] },
    { text: expect.stringContaining('compare them') },
  ])
})

test('nobody waits for a file of somebody else', async () => {
  let sendFile = () => {}
  telegram.intercept = (method, response) => {
    if (method !== 'getFile') return false
    // Leaves the request for the file open until the test calls `sendFile`, as a very slow
    // download would.
    sendFile = () => response.writeHead(404).end('{}')
    return true
  }
  telegram.write({ document: { file_id: 'doc', file_name: 'a.txt' }, caption: 'read this' })
  telegram.write({ text: 'and then this' })
  const [chat, from] = [
    { id: 8, type: 'private' },
    { id: 8, first_name: 'Bob' },
  ]
  // Another sender in another chat, whose message has to overtake the two that wait for the file.
  telegram.write({ text: 'hi', chat, from })
  expect(await prompted()).toMatchObject([{ text: 'hi' }])
  sendFile()
  telegram.intercept = () => false
  // The sender's own messages keep their order: the text written second does not pass the one with
  // the file, even though that download failed.
  expect((await prompted(3)).slice(1)).toMatchObject([
    { text: expect.stringContaining('read this') as string },
    { text: expect.stringContaining('and then this') as string },
  ])
})

test('markup that is refused goes out as plain text, into the thread it was meant for', async () => {
  telegram.refuses = ({ parse_mode }) => parse_mode === 'HTML'
  await channel.pushProactive({ channelName: 'bot', senderId: '7', chatId: '-5', threadId: '3' }, '**a** < b')
  telegram.refuses = () => false
  const withoutPreview = { link_preview_options: { is_disabled: true } }
  // The refused HTML was not delivered, so one message is left. It has no `parse_mode`, `&lt;` is
  // a plain `<` again, and the thread `'3'` has become a number.
  expect(telegram.sent).toEqual([{ chat_id: '-5', text: 'a < b', message_thread_id: 3, ...withoutPreview }])
  expect(
    channel.supportsProactiveTarget({ channelName: 'bot', senderId: '7', chatId: '-5', threadId: 'x' }),
  ).toBe(false)
})

test('a failed turn is apologised for, without the token in the log, and the bot goes on', async () => {
  bridge.answer = () => {
    throw new Error(`no way to /bot${TOKEN}/x`)
  }
  telegram.write({ text: 'one' })
  await expect.poll(texts).toEqual(['Sorry, something went wrong processing your message.'])
  bridge.answer = () => 'fine'
  await channel.disconnect()
  telegram.calls.length = 0
  await channel.connect()
  await telegram.listening()
  telegram.write({ text: 'two' })
  await expect.poll(texts).toHaveLength(2)
  expect(texts()[1]).toBe('fine')
  // One line for the failed turn and none from the reconnect. The token inside the error text is
  // replaced by `***`.
  expect(log).toEqual(['[Telegram:bot] Error handling message: no way to /bot***/x'])
})

test('whose answer meets a revoked token gets it once the bot has another', async () => {
  bridge.answer = () => '42'
  let refused = 0
  telegram.intercept = (method, response) => {
    if (method !== 'sendMessage') return false
    refused++
    response.writeHead(401).end('{"ok":false,"error_code":401,"description":"Unauthorized"}')
    return true
  }
  telegram.write({ text: 'hi' })
  // The first refusal: the answer `42` is kept for later, and nobody gets an apology for it.
  await expect.poll(() => log.join()).toContain('An answer waits')
  // The reply to this command is the second refusal. It is no answer of the agent, so the message
  // itself is remembered and an apology tried.
  telegram.write({ text: '/start' })
  // The apology for it, too.
  await expect.poll(() => refused).toBe(3)
  await allAnswered(channel)
  telegram.intercept = () => false
  // A second channel of the same name stands for the bot started anew. It can send without being
  // connected.
  const next = tryChannel(plugin, { token: TOKEN, apiRoot: telegram.url }).channel
  await tellOfKilledTurns(next)
  // The finished answer is delivered as it was, while the command, of which nothing came, is asked
  // for again.
  expect(texts()).toEqual(['42', expect.stringContaining('Please send it again')])
})

test('a bot that another program has pushed aside listens again, and misses nothing', async () => {
  // With these two replaced, the wait of 30 seconds before the next poll can be skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  telegram.intercept = (method, response) => {
    if (method !== 'getUpdates') return false
    telegram.intercept = () => false
    const conflict = { ok: false, error_code: 409, description: 'Conflict: terminated by other request' }
    response.writeHead(409, { 'content-type': 'application/json' }).end(JSON.stringify(conflict))
    return true
  }
  // Ends the long poll that is open, so that the next `getUpdates` meets the conflict.
  telegram.write({ text: 'hello' })
  await expect.poll(() => log).toContainEqual(expect.stringContaining('Bot launch error: '))
  // Written while nobody polls. It arrives because polling after a conflict, unlike the one on
  // connect, keeps pending updates.
  telegram.write({ text: 'again' })
  vi.advanceTimersByTime(30_000)
  vi.useRealTimers()
  await expect.poll(() => bridge.prompts.map(({ text }) => text)).toContain('again')
})

test('all requests take the way through a proxy, files too', async () => {
  const wanted = new Set<string>()
  const proxy = createServer()
  // Whatever host the tunnel asks for, it leads to the local server, so `telegram.test` need not
  // exist. A request that went around the proxy would find nothing there.
  proxy.on('connect', ({ url }, socket) => {
    wanted.add(url!)
    const way = connect(Number(new URL(telegram.url).port), '127.0.0.1', () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n')
      way.pipe(socket).pipe(way)
    })
    way.on('error', () => socket.destroy())
    socket.on('error', () => way.destroy())
  })
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  // The shared channel must stop first, or it would fetch the updates that are meant for the one
  // behind the proxy.
  await channel.disconnect()
  const behind = tryChannel(
    plugin,
    { token: TOKEN, apiRoot: 'http://telegram.test' },
    { proxy: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}` },
  )
  telegram.calls.length = 0
  telegram.files = { big: Buffer.from('photo') }
  await behind.channel.connect()
  await telegram.listening()
  telegram.write({ photo: [{ file_id: 'big' }] })
  await expect.poll(() => behind.bridge.prompts).toMatchObject([{ images: [{ mimeType: 'image/jpeg' }] }])
  await behind.channel.disconnect()
  // API calls and the file both went through the tunnel, to this one address.
  expect([...wanted]).toEqual(['telegram.test:80'])
  proxy.close()
  proxy.closeAllConnections()
})
