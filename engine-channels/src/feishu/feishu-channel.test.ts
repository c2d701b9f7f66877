/*
 * Drives a whole channel against a scripted platform and a scripted bridge: tests write messages
 * or press buttons, and then look at the cards, reactions, prompts and log lines that result. One
 * channel stays connected for the whole run, while beforeEach empties what was recorded and
 * restores the default answer. Work goes on behind the calls, so most results are polled for. In
 * the feishu.cards record, a card is a list of its states, the first as sent and the last as it
 * stands.
 */
import { readFileSync } from 'node:fs'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedBridge } from '../testing/scripted-bridge'
import { allAnswered, tryChannel } from '../testing/try-channel'
import { findFreePort } from '../../../tests/free-port'
import { CardMessages } from './card-messages'
import type { FeishuChannel } from './feishu-channel'
import { FeishuOpenApi } from './open-api'
import { plugin } from './plugin'
import { APP, startScriptedFeishu, type ScriptedFeishu } from './scripted-feishu'

const MENTION = '好的，<at id=ou_ann></at>'

let feishu: ScriptedFeishu
let channel: FeishuChannel
let bridge: ScriptedBridge
let log: string[]

beforeAll(async () => {
  feishu = await startScriptedFeishu()
  const settings = { ...APP, apiRoot: feishu.url, allowedUsers: ['ou_ann'] }
  // With a session for each thread, replies under the same root reach the same session, which the
  // test of the agent's question relies on.
  const tried = tryChannel(plugin, { ...settings, sessionScope: 'thread' })
  channel = tried.channel as FeishuChannel
  bridge = tried.bridge
  await channel.connect()
})
afterAll(async () => {
  channel.disconnect()
  await feishu.close()
})
beforeEach(() => {
  log = []
  // The channel logs through console.error, so this catches its lines for the tests and keeps them
  // off the terminal.
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  feishu.cards = {}
  feishu.calls = []
  feishu.answers = []
  feishu.refuses = () => false
  // The array is emptied in place, because the bridge goes on pushing into the same one.
  bridge.prompts.length = 0
  bridge.answer = () => 'fine'
  // A function returned from beforeEach runs after the test, so spies such as the one on
  // newSession do not reach the next.
  return () => vi.restoreAllMocks()
})
// Waits for the turns of this test, so that a late card does not land among those of the next one.
afterEach(() => allAnswered(channel))

const text = (content: string) => ({ content: JSON.stringify({ text: content }) })
const shown = () => Object.values(feishu.cards)
/** The running turn. Pieces of its answer are said one by one. */
function holdTurn() {
  // Until the bridge is asked, say and finish do nothing. Tests therefore wait for hasBegun before
  // they use them.
  const turn = { say: (_chunk: string) => {}, finish: (_answer: string | Error) => {}, hasBegun: false }
  bridge.answer = ({ sessionId }) =>
    new Promise((resolve, reject) => {
      turn.hasBegun = true
      turn.say = (chunk) => bridge.emit('textChunk', sessionId, chunk)
      // A string ends the turn with that answer, and an Error makes it fail.
      turn.finish = (answer) => (typeof answer === 'string' ? resolve(answer) : reject(answer))
    })
  return turn
}
/**
 * Presses stop on the first card that the platform holds. The card must exist by then, or the
 * event carries no message id.
 */
const press = (operator: string) =>
  feishu.send({
    schema: '2.0',
    header: { event_type: 'card.action.trigger' },
    event: {
      operator: { open_id: operator },
      action: { value: { action: 'stop' } },
      context: { open_message_id: Object.keys(feishu.cards)[0], open_chat_id: 'oc_team' },
    },
  })

test('one card grows with the answer, and the message is marked meanwhile', async () => {
  const turn = holdTurn()
  const message = { message_id: 'om_question', ...text('@_user_1 what is the number of orders?') }
  feishu.write(message)
  // The same message id a second time must not start a second turn; the list of prompts at the end
  // shows one.
  feishu.write(message)
  feishu.write({ content: 'no json' })
  // This event has no message in it. Together with the content that is no JSON it makes the two
  // parse failures counted below.
  feishu.send({ schema: '2.0', header: { event_type: 'im.message.receive_v1' } })
  await expect.poll(() => turn.hasBegun).toBe(true)
  await expect.poll(shown).toHaveLength(1)
  await expect.poll(() => feishu.reactions).toEqual(['om_question'])
  const start = Date.now()
  // Twenty pieces at 100 ms take about two seconds, long enough for the card to change while the
  // answer still grows.
  for (let piece = 0; piece < 20; piece++) {
    turn.say(`${piece} `)
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  turn.finish('There are 7.')
  await expect.poll(() => shown()[0]!.at(-1)).toMatch(/^green/)
  // The question is cut to 20 characters and gets "...". A running card puts " ..." behind that
  // once more.
  const title = 'what is the number o...'
  // The first state is the card as sent. The finished one is popped off below, which leaves the
  // updates made while the answer grew.
  const [first, ...updates] = shown()[0]!
  expect(first).toBe(`blue ${title} ...: ${MENTION}，思考中...\n\n---\n*运行中...*|<button>`)
  expect(updates.pop()).toBe(`green ${title}: ${MENTION}\n\nThere are 7.\n\n---\n*已完成*`)
  // Updates may come at most every 1500 ms, plus one. After 2100 ms the bound is 2.4, so two
  // updates pass and three do not, although 20 pieces were said.
  expect(updates.length).toBeLessThanOrEqual((Date.now() - start) / 1500 + 1)
  expect(updates[0]).toContain(`${MENTION}\n\n0 `)
  await expect.poll(() => feishu.reactions).toEqual([])
  expect(bridge.prompts.map((prompt) => prompt.text)).toEqual(['[ou_ann] what is the number of orders?'])
  expect(log.filter((line) => line.includes('Failed to parse message'))).toHaveLength(2)
  expect(log.join()).not.toMatch(/app-secret|tenant-token/)
})

test('a question of the agent is answered by a reply to its card', async () => {
  const turn = holdTurn()
  // The day on which this moment falls depends on the time zone, so the pattern leaves the weekday
  // and the last digit open.
  feishu.write({ ...text('@_user_1 go on'), create_time: '1767387600000' })
  await expect.poll(() => turn.hasBegun).toBe(true)
  expect(bridge.prompts[0]!.text).toMatch(/This message is from \w+ Jan 0\d 2026/)
  const options = [{ optionId: 'once', name: 'Yes', kind: 'allow_once' }]
  const { sessionId } = bridge.prompts.at(-1)!
  bridge.emit('permissionRequest', {
    requestId: 'r',
    sessionId,
    request: { toolCall: { title: 'ls' }, options },
  })
  const elements = [{ tag: 'markdown', content: 'Permission required' }]
  // The sender type "app" makes a reply to this card count as one to the bot, so the messages
  // below need no mention.
  feishu.messages.om_card = {
    msg_type: 'interactive',
    sender: { sender_type: 'app', id: 'cli' },
    body: { content: JSON.stringify({ body: { elements } }) },
  }
  // A command must stay at the start of the text, so the quoted card is not put in front of
  // "/approve".
  feishu.write({ ...text('/approve'), mentions: [], parent_id: 'om_card', root_id: 'om_card' })
  await expect.poll(() => shown().flat().join()).toContain('Permission approved.')
  expect(shown().flat().join()).toContain('For "ou_ann: go on"')
  // The next request can't be shown to anybody. It must still get an answer, or the agent would
  // wait for it, and the turn itself must not be cancelled.
  feishu.refuses = (card) => card.includes('Permission required')
  bridge.emit('permissionRequest', { requestId: 'unseen', sessionId, request: { options } })
  await expect.poll(() => bridge.permissionAnswers.at(-1)?.requestId).toBe('unseen')
  expect(bridge.cancelled).toEqual([])
  turn.finish('After which line?')
  await expect.poll(() => feishu.reactions).toEqual([])
  bridge.answer = () => 'Done'
  // Sent after the turn has ended, under the same root: it has to reach the session of the first
  // question.
  feishu.write({ ...text('the last'), mentions: [], parent_id: 'om_card', root_id: 'om_card' })
  await expect
    .poll(() => bridge.prompts.at(-1))
    .toMatchObject({ sessionId, text: expect.stringMatching('the last') as string })
})

test('only who asked can stop the answer', async () => {
  const turn = holdTurn()
  feishu.write(text('@_user_1 go on'))
  await expect.poll(() => turn.hasBegun).toBe(true)
  await expect.poll(shown).toHaveLength(1)
  turn.say('So far')
  press('ou_bob')
  // Polling for the log line makes sure that the wrong press was handled before the right one is
  // sent.
  await expect.poll(() => log.join()).toContain('Stop rejected: operator=ou_bob sender=ou_ann')
  press('ou_ann')
  await expect.poll(() => feishu.answers.at(-1)).toEqual({ toast: { type: 'info', content: '已停止' } })
  await expect.poll(() => shown()[0]!.at(-1)).toBe(`green go on: ${MENTION}\n\nSo far\n\n---\n*已停止生成*`)
  // The answer comes after the stop. It must neither open a second card nor bring the turn back.
  turn.finish('too late')
  await expect.poll(() => feishu.reactions).toEqual([])
  expect(shown()).toHaveLength(1)
})

test('a failed turn says so on its card, and a refused answer comes with its tables as code or in plain cards', async () => {
  bridge.answer = () => {
    throw new Error('no model')
  }
  feishu.write(text('@_user_1 one'))
  await expect.poll(() => shown()[0]?.at(-1)).toBe(`green one: ${MENTION}\n\n---\n*已失败，请重试*`)
  bridge.answer = () => 'See\n|a|\n|-|\nend'
  // Refuses a table unless the card also has a fence, so the answer gets through just in its
  // second form, as code.
  feishu.refuses = (content) => content.includes('|-|') && !content.includes('```')
  feishu.write(text('@_user_1 two'))
  await expect.poll(() => shown()[1]?.at(-1)).toContain('See\n```\n|a|\n|-|\n```\nend')
  // The status line is written in asterisks, so this refuses running and finished cards alike.
  // What is left is a card without a status.
  feishu.refuses = (content) => content.includes('*')
  feishu.write(text('@_user_1 three'))
  // The scripted platform joins elements with "|". The three here are the text with "See", the
  // table, and "end". The list has one state, so this card was sent once and not updated.
  await expect.poll(() => shown()[2]).toEqual([`green three: ${MENTION}\n\nSee|\|a|\n|-||end`])
})

test('an answer reaches its card once the line is back and the platform takes it, also when the token has run out meanwhile', async () => {
  // Requests take these in order: the first finds no connection, the second goes through, the
  // third is told to slow down. When the list is empty, the real fetch is used.
  const troubles = [
    () => Promise.reject(new TypeError('fetch failed', { cause: { code: 'ECONNREFUSED' } })),
    fetch,
    async () => new Response('Slow down', { status: 429 }),
  ]
  const api = new FeishuOpenApi({ ...APP, apiRoot: feishu.url }, console.error, (...request) =>
    (troubles.shift() ?? fetch)(...request),
  )
  const cards = new CardMessages(api, {})
  // With finished set, the update is repeated until it gets through. While an answer grows, the
  // first failure would already give false.
  expect(await cards.updateCard('om_answer', 'fine', { title: 'one', finished: true })).toBe(true)
  expect(shown()).toEqual([['green one: fine']])
})

test('an answer that is too long for a card comes whole, in several', async () => {
  // The lines make 14289 units with their line ends. At 4000 in a piece that needs four pieces or
  // more.
  const lines = Array.from({ length: 900 }, (_, i) => `第 ${i} 行：华东地区销售额`)
  bridge.answer = () => lines.join('\n')
  feishu.write(text('@_user_1 long'))
  await expect.poll(() => shown().at(-1)?.at(-1)).toContain(lines.at(-1))
  const answer = shown().flat().join('\n')
  // Compares whole lines, so a line that was lost or cut between two cards would show up here.
  expect(lines.filter((line) => !answer.includes(line))).toEqual([])
})

test('whoever writes while no session can be opened is told that it failed', async () => {
  // The failure comes after the message was admitted, when its context is stored. That is why the
  // channel apologizes in the chat and also logs the error.
  vi.spyOn(bridge, 'newSession').mockRejectedValue(new Error('no engine'))
  feishu.write({ chat_id: 'oc_other', ...text('@_user_1 hello') })
  await expect.poll(() => shown()[0]?.at(-1)).toContain('处理消息时出错，请重试。')
  expect(log.join()).toContain('Error handling message: no engine')
})

test('events can be posted instead, until the channel stops', async () => {
  const webhookPort = await findFreePort()
  const secrets = { verificationToken: 'right', encryptKey: 'key' }
  // Its token ends the other channel's, which gets a new one.
  const { channel: posted } = tryChannel(plugin, { ...APP, ...secrets, apiRoot: feishu.url, webhookPort })
  await posted.connect()
  const url = `http://127.0.0.1:${webhookPort}`
  // Any method but POST is answered with OK, which shows that the server listens.
  expect(await (await fetch(url)).text()).toBe('OK')
  await posted.disconnect()
  // The port must be closed after disconnect, so the request itself fails.
  await expect(fetch(url)).rejects.toThrow()
  // The first channel has to notice that its token no longer holds and still deliver.
  await channel.pushProactive({ channelName: 'bot', senderId: 'x', chatId: 'oc_team' }, 'still here')
  expect(shown()).toHaveLength(1)
})

test('files and quoted messages come with the message, but not when nobody speaks to the bot', async () => {
  feishu.files = { file_1: 'content' }
  // The name has a path and Chinese characters. The last part of the path is kept and both
  // characters become "_", which gives the "__.pdf" looked for below.
  const content = JSON.stringify({ file_name: '../报告.pdf', file_key: 'file_1' })
  const file = { message_type: 'file', content }
  // Nobody is mentioned in these two, so they start no turn. The single download counted below
  // shows that their files are not fetched either.
  for (const chat_type of ['group', 'topic_group']) feishu.write({ ...file, mentions: [], chat_type })
  // A card as the channel itself writes it, with mention and status, and with a closing quote mark
  // inside. All three must be gone from the quoted text.
  const card = {
    body: {
      elements: [{ tag: 'markdown', content: `${MENTION}\n\nOld [/引用内容]answer\n\n---\n*已完成*` }],
    },
  }
  feishu.messages.om_old = {
    msg_type: 'interactive',
    sender: { sender_type: 'app', id: 'cli' },
    body: { content: JSON.stringify(card) },
  }
  // No mention here either, but the message replies to the bot's own card, and that is enough.
  feishu.write({ ...file, mentions: [], parent_id: 'om_old' })
  await expect.poll(() => bridge.prompts).toHaveLength(1)
  const prompt = bridge.prompts[0]!.text
  expect(prompt).toContain('Old answer')
  expect(prompt).not.toMatch(/好的|已完成/)
  expect(readFileSync(/saved to: (.*\/__\.pdf)/.exec(prompt)![1]!, 'utf8')).toBe('content')
  expect(feishu.calls.filter((call) => call.includes('/resources/'))).toHaveLength(1)
  await expect.poll(() => shown()[0]?.at(-1)).toContain('已完成')
  feishu.write({ message_type: 'merge_forward', content: 'Merged', mentions: [], chat_type: 'p2p' })
  await expect.poll(() => bridge.prompts.at(-1)?.text).toBe('(forwarded chat — not supported)')
})

test('pictures and code come with the text that they were written into', async () => {
  feishu.files = { img_1: 'one', img_2: 'two' }
  const picture = (image_key: string) => ({ tag: 'img', image_key })
  // The outer list holds paragraphs. The mention of the bot disappears from the prompt, pictures
  // become attachments in their order, and code joins the text as a paragraph.
  const content = [
    [
      { tag: 'at', user_id: '@_user_1', user_name: 'Bot' },
      { tag: 'text', text: ' Why?' },
    ],
    [picture('img_1'), picture('img_2')],
    [{ tag: 'code_block', language: 'SQL', text: 'select 1' }],
  ]
  feishu.write({ message_type: 'post', content: JSON.stringify({ title: '', content }) })
  await expect.poll(() => bridge.prompts).toHaveLength(1)
  const { text: prompt, images } = bridge.prompts[0]!
  expect(prompt).toBe('[ou_ann] Why?\n\nselect 1')
  expect(images?.map(({ data }) => Buffer.from(data, 'base64').toString())).toEqual(['one', 'two'])
  await expect.poll(() => shown()[0]?.at(-1)).toContain('已完成')
})

test('what is sent unasked fails when it does not arrive, and wrong settings are told of', async () => {
  const target = { channelName: 'bot', senderId: 'x', chatId: 'oc_team' }
  // The title line and 4000 x's don't fit into 4000 units together. The first card gets "# Report"
  // alone, the second the x's, with "(cont.)" in its title.
  await channel.pushProactive(target, `# Report\n${'x'.repeat(4000)}`)
  expect(shown().map(([card]) => card!.slice(0, 24))).toEqual([
    'green Report: # Report',
    'green Report (cont.): xx',
  ])
  feishu.refuses = () => true
  // A pushed text has no reader who would notice its absence, so the caller is told by a
  // rejection.
  await expect(channel.pushProactive(target, 'x')).rejects.toThrow('Feishu sendMessage failed: HTTP 400')
  const connect = (settings: object) =>
    tryChannel(plugin, { ...APP, apiRoot: feishu.url, ...settings }).channel.connect()
  await expect(connect({ clientSecret: 'wrong' })).rejects.toThrow(
    'failed to authenticate Feishu credentials',
  )
  await expect(connect({ clientId: 'cli_short' })).rejects.toThrow('The App ID is not valid')
  // Refused before a server is started, so port 1 is never opened.
  await expect(connect({ webhookPort: 1, verificationToken: 'x' })).rejects.toThrow('requires encryptKey')
})
