/*
 * Runs a BrimfelChannel against a scripted server and a scripted bridge, and checks what is
 * posted, prompted and logged. A test sends frames through brimfel, sets bridge.answer for the
 * turn, and polls until the expected posts or prompts are there. The tests share one channel,
 * connected from beforeAll to afterAll, and the last adds a second. Connection counts,
 * acknowledgements and remembered messages carry over, so the order of the tests matters.
 */
import { readFileSync } from 'node:fs'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedBridge } from '../testing/scripted-bridge'
import { allAnswered, tryChannel } from '../testing/try-channel'
import type { BrimfelChannel } from './brimfel-channel'
import { plugin } from './plugin'
import { startScriptedBrimfel, type ScriptedBrimfel } from './scripted-brimfel'

const GROUP = { conversationType: '2', conversationId: 'team', isInAtList: true }

let brimfel: ScriptedBrimfel
let channel: BrimfelChannel
let bridge: ScriptedBridge
let log: string[]

beforeAll(async () => {
  brimfel = await startScriptedBrimfel()
  const settings = {
    ...brimfel.settings,
    clientId: 'robot',
    clientSecret: 'client-secret',
    atSender: true,
    dispatchMode: 'collect' as const,
  }
  const tried = tryChannel(plugin, settings)
  channel = tried.channel as BrimfelChannel
  bridge = tried.bridge
  await channel.connect()
})
afterAll(async () => {
  channel.disconnect()
  await brimfel.close()
})
// Posts and prompts are emptied in place, so whoever holds these arrays goes on filling the same
// ones. log is replaced instead, and the spy pushes to whichever array it names at the time.
// Vitest runs the returned function after the test.
beforeEach(() => {
  log = []
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  brimfel.posts.length = 0
  bridge.prompts.length = 0
  bridge.answer = () => 'fine'
  return () => vi.restoreAllMocks()
})
afterEach(() => allAnswered(channel))

const answers = () => brimfel.posts.filter(({ path }) => path === '/hook').map(({ body }) => body)
const reactions = () =>
  brimfel.posts
    .filter(({ path }) => path.includes('/emotion/'))
    .map(({ path, body }) => `${path.split('/').at(-1)} ${body.openMsgId as string}`)
const markdown = (title: string, text: string) => ({ msgtype: 'markdown', markdown: { title, text } })

test('a message is taken once, marked while the agent works on it, and answered', async () => {
  brimfel.send('no frame')
  brimfel.send([1])
  brimfel.send({ type: 'CALLBACK', headers: { topic: 'x' } })
  const message = { msgId: 'one', text: { content: 'hi' } }
  brimfel.write(message)
  brimfel.write(message)
  await expect.poll(answers).toEqual([markdown('fine', 'fine')])
  await expect.poll(reactions).toContain('recall one')
  expect(reactions()).toContain('reply one')
  expect(bridge.prompts).toHaveLength(1)
  // Both copies of the message are acknowledged, although only one became a prompt.
  await expect.poll(() => brimfel.acknowledged.length).toBe(2)
  expect(log.filter((line) => /parse|ignoring|Ignoring/.test(line))).toHaveLength(3)
  expect(log.join()).not.toMatch(/client-secret|token-|\/hook/)
})

test('an answer in a group mentions who asked, also when the question had to wait', async () => {
  let finish = () => {}
  // Each prompt puts its own resolver into finish, so a turn stays open until the test calls it.
  bridge.answer = () => new Promise((resolve) => (finish = () => resolve('fine')))
  const ask = (content: string, staffId: string) =>
    brimfel.write({ ...GROUP, text: { content }, senderStaffId: staffId, senderId: 'same' })
  ask('@Robot\u2005 one', 'bob')
  await expect.poll(() => bridge.prompts.map(({ text }) => text)).toEqual(['[Ann] one'])
  ask('@Robot two', 'bob')
  // The second question must have been taken in before the first turn ends, or it would not have
  // to wait.
  await expect.poll(() => log.filter((line) => line.includes(' message ')).length).toBe(2)
  finish()
  await expect.poll(() => bridge.prompts).toHaveLength(2)
  finish()
  const mention = { msgtype: 'text', text: { content: '@bob\n\nfine' }, at: { atUserIds: ['bob'] } }
  // Both answers carry a mention, because it is kept on the envelope of each question and not on
  // the chat.
  await expect.poll(answers).toEqual([mention, mention])
})

test('media come with their message, and what does not come leaves its name', async () => {
  brimfel.files = { letter: 'text', picture: 'image' }
  const file = (downloadCode: string) => ({
    msgtype: 'file',
    content: { downloadCode, fileName: '../a.txt' },
  })
  brimfel.write(file('letter'))
  await expect.poll(() => bridge.prompts).toHaveLength(1)
  // The name '../a.txt' ends up as a.txt below channel-files, so the directory part of a sender's
  // file name doesn't decide where the file is saved.
  const path = /saved to: (.*\/channel-files\/.*\/a\.txt)$/.exec(bridge.prompts[0]!.text)![1]!
  expect(readFileSync(path, 'utf8')).toBe('text')
  // The server has no file 'none', so the download fails and the placeholder stays as the text.
  brimfel.write(file('none'))
  await expect.poll(() => bridge.prompts[1]?.text).toBe('(file: ../a.txt)')
  const richText = [{ text: ' see ' }, { type: 'picture', downloadCode: 'picture' }]
  const repliedMsg = { senderId: 'robot-user', msgType: 'picture' }
  brimfel.write({
    msgtype: 'richText',
    content: { richText },
    chatbotUserId: 'robot-user',
    text: { isReplyMsg: true, repliedMsg },
  })
  await expect
    .poll(() => bridge.prompts[2])
    .toMatchObject({
      text: '[Replying to: " image "]\n\nsee',
      images: [{ data: Buffer.from('image').toString('base64'), mimeType: 'image/jpeg' }],
    })
  await expect.poll(answers).toHaveLength(3)
})

test('a refused answer is told in the log, also when it comes as a success', async () => {
  brimfel.write({ text: { content: 'hi' }, sessionWebhook: `${brimfel.settings.apiRoot}/expired` })
  // This is the form logDelivery writes for a response that is ok but has an errcode other than 0.
  await expect.poll(() => log).toContain('[Brimfel:bot] sendMessage failed: errcode=300001 no session')
})

test('groups can be written to unasked, with a new token when the old one is refused', async () => {
  const target = { channelName: 'bot', senderId: 'ann', chatId: 'team', isGroup: true }
  // Marks on earlier messages may still go.
  const messages = () =>
    brimfel.posts.filter(({ path }) => !path.includes('/emotion/')).map(({ body }) => body)
  expect(channel.supportsProactiveTarget(target)).toBe(true)
  expect(channel.supportsProactiveTarget({ ...target, isGroup: false })).toBe(false)
  // The 401 meets the first post, so the same message is posted again. Hence the two equal entries
  // below, with msgParam read from the second.
  brimfel.statuses = [401]
  await channel.pushProactive(target, '## Report\nall well')
  const sent = { robotCode: 'robot', openConversationId: 'team', msgKey: 'sampleMarkdown' }
  expect(messages()).toMatchObject([sent, sent])
  expect(messages()[1]!.msgParam).toBe('{"title":"Report","text":"## Report\\nall well"}')
  // The first part goes through and the second is refused. With the two posts from before that
  // makes four, and nothing follows the refused part.
  brimfel.statuses = [200, 500]
  const push = channel.pushProactive(target, 'x'.repeat(8000))
  await expect(push).rejects.toThrow('Brimfel proactive send failed: HTTP 500')
  expect(messages()).toHaveLength(4)
})

test('what a scheduled prompt may do is asked also where nobody has written since the start', async () => {
  const target = { channelName: 'bot', senderId: 'ann', chatId: 'quiet', isGroup: true }
  // The channel is shared with the other tests, so the list is emptied again at the end.
  channel.config.allowedUsers = ['ann']
  bridge.answer = async ({ sessionId }) => {
    const request = { toolCall: { title: 'ls' }, options: [] }
    await channel.dispatchPermissionRequest({ requestId: '1', sessionId, request })
    return 'fine'
  }
  const times = { createdAt: new Date().toISOString(), runCount: 0, consecutiveFailures: 0 }
  const job = {
    id: 'l',
    channelName: 'bot',
    cwd: '/work',
    cron: '* * * * *',
    prompt: 'look',
    createdBy: 'Ann',
  }
  await channel.runLoopPrompt({ ...job, ...times, target, recurring: true, enabled: true })
  // No message has come from 'quiet', so there is no webhook for it. Both the question and the
  // answer have to go out as group messages, found here by openConversationId.
  const asked = brimfel.posts.filter(({ body }) => body.openConversationId === 'quiet')
  expect(asked.map(({ body }) => body.msgParam)).toEqual([
    expect.stringContaining('Permission required'),
    expect.stringContaining('fine'),
  ])
  channel.config.allowedUsers = []
})

test('a connection that is lost or given up is replaced, and a failed turn is apologised for', async () => {
  brimfel.drop()
  // Counted from the start: connect() in beforeAll made the first connection, the drop brings the
  // second and the disconnect frame the third. Waiting for each lets the message below go over the
  // newest one.
  await expect.poll(() => brimfel.connections).toBe(2)
  brimfel.send({ type: 'SYSTEM', headers: { topic: 'disconnect' } })
  await expect.poll(() => brimfel.connections).toBe(3)
  bridge.answer = () => {
    throw new Error('no model')
  }
  brimfel.write({ conversationId: undefined, text: { content: 'hi' } })
  const apology = 'Sorry, something went wrong processing your message.'
  // The title is the first 20 characters of the apology.
  await expect.poll(answers).toEqual([markdown('Sorry, something wen', apology)])
})

test('without its watch, a connection comes back by itself until the channel ends', async () => {
  const settings = { ...brimfel.settings, clientId: 'robot', clientSecret: 'client-secret' }
  const { channel: other } = tryChannel(plugin, { ...settings, useConnectionManager: false })
  const before = brimfel.connections
  await other.connect()
  brimfel.drop()
  // One connection comes from connect() and one from the return after the drop.
  await expect.poll(() => brimfel.connections).toBe(before + 2)
  await other.disconnect()
  expect(() => tryChannel(plugin, { ...settings, clientSecret: '' })).toThrow('requires clientId')
})
