/*
 * Runs a real gateway with a real Telegram adapter against a local fake of the Telegram server,
 * while the sessions behind it are mocks. A test writes or presses something as the user, or feeds
 * session events in as the app would, and then polls what the fake server got or what the mocks
 * were called with. Each test has its own server, storage folder, gateway and pairing codes. Tests
 * of a restart open a second gateway on the same folder, so that only what was stored can carry
 * over. Since messages travel through a server, nearly every expectation is polled; where nothing
 * must happen, a later visible event or a pause marks the moment to look.
 */
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTelegramServer, type TelegramServer } from '../../../tests/telegram-server'
import type { IncomingMessage, MessagingAdapter } from './messaging-adapter'
import { MessagingGateway } from './messaging-gateway'
import { SILENT_LOGGER } from './messaging-logger'
import type { MessagingSessions } from './messaging-sessions'
import { PairingCodeManager } from './pairing/pairing-codes'
import { TelegramAdapter } from './telegram/telegram-adapter'

const WORKSPACE = 'sales'
/**
 * `/bind` offers Returns and then Orders, by their last message; the archived and the hidden one
 * are left out, though `findSession` still finds them by id.
 */
const SESSIONS = [
  { id: 'orders', name: 'Orders', lastMessageAt: 3 },
  { id: 'returns', name: 'Returns', lastMessageAt: 9 },
  { id: 'old', name: 'Old', lastMessageAt: 5, isArchived: true },
  { id: 'helper', name: 'An edit', lastMessageAt: 6, hidden: true },
]

let telegram: TelegramServer
let storageDir: string
let gateway: MessagingGateway
let adapter: TelegramAdapter
let pairing: PairingCodeManager
/**
 * Mocks without an implementation give undefined, which the gateway takes for a refusal in
 * `answerPermission`. Tests that need consent queue a `true` first.
 */
const sessions = {
  listSessions: async () => [...SESSIONS],
  findSession: (workspaceId, id) =>
    workspaceId === WORKSPACE ? SESSIONS.find((session) => session.id === id) : undefined,
  createSession: vi.fn<MessagingSessions['createSession']>(),
  deliverMessage: vi.fn<MessagingSessions['deliverMessage']>(),
  cancelProcessing: vi.fn<MessagingSessions['cancelProcessing']>(),
  listOpenRequests: vi.fn<MessagingSessions['listOpenRequests']>(() => []),
  answerPermission: vi.fn<MessagingSessions['answerPermission']>(),
  isPlanning: vi.fn(() => false),
  isPlanOpen: vi.fn(async () => true),
  acceptPlan: vi.fn<MessagingSessions['acceptPlan']>(),
  setPendingPlanExecution: vi.fn<MessagingSessions['setPendingPlanExecution']>(),
  markPendingPlanExecutionDispatched: vi.fn(async () => true),
  clearPendingPlanExecution: vi.fn<MessagingSessions['clearPendingPlanExecution']>(),
} satisfies MessagingSessions

/**
 * Reads `storageDir` when called, so a second call within a test opens another gateway on the same
 * stored files.
 */
const openGateway = () =>
  new MessagingGateway({
    sessions,
    workspaceId: WORKSPACE,
    logger: SILENT_LOGGER,
    storageDir,
    pairingConsumer: {
      // The gateway knows only platform, sender and code; the workspace is added here. `pairing`
      // is read at each call, so the manager made for the current test is used.
      canConsume: (platform, senderId) => pairing.canConsume(WORKSPACE, platform, senderId),
      consume: (platform, code) => pairing.consume(WORKSPACE, platform, code),
    },
  })

beforeEach(async () => {
  // Forgets the recorded calls but not implementations set with `mockImplementation`, so a test
  // that sets a lasting one has to put it back itself.
  vi.clearAllMocks()
  telegram = await startTelegramServer()
  pairing = new PairingCodeManager()
  storageDir = mkdtempSync(join(tmpdir(), 'messaging-'))
  gateway = openGateway()
  adapter = new TelegramAdapter()
  // The gateway is registered and started before the adapter connects, so its handlers are in
  // place when the first update arrives.
  gateway.registerAdapter(adapter)
  gateway.start()
  await adapter.initialize({ token: '1:token', apiRoot: telegram.url })
})
afterEach(async () => {
  // The gateway goes first, while the server it talks to still answers.
  await gateway.stop()
  await telegram.close()
})

const texts = () => telegram.sent.map(({ text }) => text)
const delivered = () => sessions.deliverMessage.mock.calls.map(([sessionId, text]) => [sessionId, text])
/**
 * Waits until exactly one more text has been sent, so it suits only messages that get a single
 * answer. It must not be used while other texts are still on their way.
 */
const answerTo = async (text: string) => {
  const before = texts().length
  telegram.write({ text })
  await expect.poll(() => texts().length).toBe(before + 1)
  return texts().at(-1)
}
/**
 * Writes straight to the store, without a pairing code and without a text in the chat. 7 is the
 * chat that the fake server writes from. Calling it again gives the chat a new binding, which some
 * tests use for a chat that was away and came back.
 */
const bind = (sessionId = 'orders') =>
  gateway.bindings.bind({ workspaceId: WORKSPACE, sessionId, platform: 'telegram', channelId: '7' })
const tell = (event: SessionEventBody, sessionId = 'orders') =>
  gateway.onSessionEvent({ ...event, sessionId })

test('only a code from the app joins a chat to a session, and the chat moves on from there', async () => {
  const unbound = expect.stringMatching(/^No session bound to this chat\./)
  for (const text of ['hello', '/new Mine', '/bind orders', '/status'])
    expect(await answerTo(text)).toEqual(unbound)
  // A button press from an unbound chat gets the same notice as the four texts before it, which
  // makes five.
  telegram.press('bind:orders')
  await expect.poll(() => texts().length).toBe(5)
  expect(texts().at(-1)).toEqual(unbound)

  // The code holds for one workspace, session and platform. Five digits get the usage text, and a
  // second use of the right code finds it spent.
  const { code } = pairing.generate(WORKSPACE, 'orders', 'telegram')
  expect(await answerTo('/pair 12345')).toMatch(/^Usage/)
  // As a Chinese keyboard may write them.
  const wide = code.slice(0, 3).replace(/\d/g, (digit) => '０１２３４５６７８９'[Number(digit)]!)
  expect(await answerTo(`/pair ${wide} ${code.slice(3)}`)).toBe(
    '✅ Paired with "Orders". You can start chatting now.',
  )
  expect(await answerTo(`/pair ${code}`)).toBe('Invalid or expired pairing code.')
  // The platform gives seconds, and the session gets milliseconds: 100 becomes 100,000.
  telegram.write({ text: 'how many orders?', date: 100 })
  await expect
    .poll(() => sessions.deliverMessage.mock.calls)
    .toEqual([['orders', 'how many orders?', undefined, expect.stringMatching(/^telegram-7-/), 100_000]])

  expect(await answerTo('/bind')).toBe('Recent sessions:')
  telegram.press('Returns')
  await expect.poll(texts).toContain('Bound to "Returns"')
  // A session that was made since has none of the numbers that the chat was shown.
  const listing = vi.spyOn(sessions, 'listSessions')
  // Freshly sorted, the list would now be Orders, Returns, Orders, so 2 would mean Returns. The
  // chat was shown Returns and Orders, so 2 still means Orders, and 3, which it never saw, is
  // tried as a session id.
  listing.mockResolvedValue([{ ...SESSIONS[0]!, lastMessageAt: 10 }, ...SESSIONS])
  expect(await answerTo('/bind 2')).toBe('Bound to "Orders"')
  expect(await answerTo('/bind 3')).toBe('Session not found: 3')
  listing.mockRestore()
  expect(await answerTo('/unbind')).toBe('Disconnected from session.')
})

test('what is written right behind "/new" belongs to the new session, and what came before it to the old one', async () => {
  bind()
  telegram.files = { large: Buffer.from('pixels') }
  // Creating the session takes 50 ms, so the question behind `/new` arrives while the chat still
  // belongs to the old session and has to wait for the move.
  sessions.createSession.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50))
    return SESSIONS[1]!
  })
  telegram.write({ caption: 'is this order paid?', photo: [{ file_id: 'large' }] })
  // At 3,000 characters this could be the first piece of a split text, which is normally joined
  // with what follows. The command behind it must neither be swallowed nor hold it back.
  const long = 'and these?'.padEnd(3000, ' 1')
  for (const text of [long, '/new', 'how many returns?']) telegram.write({ text })
  await expect.poll(delivered).toEqual([
    ['orders', 'is this order paid?'],
    ['orders', long],
    ['returns', 'how many returns?'],
  ])
})

test('an answer to an earlier message brings along what it speaks of', async () => {
  bind()
  telegram.files = { note: Buffer.from('pixels') }
  const answer = (text: string, answered: object, more = {}) =>
    telegram.write({ text, reply_to_message: { message_id: 1, date: 0, ...answered }, ...more })
  answer('cancel this one', { text: 'Order 1997\nis to be delivered' })
  // When the user marked a part of the earlier message, only that part is quoted: "2" instead of
  // "Orders 1 and 2".
  answer('and this', { text: 'Orders 1 and 2' }, { quote: { text: '2', position: 11 } })
  answer('book it', { photo: [{ file_id: 'note' }] })
  // The file of the earlier message can't be fetched here, and the question is delivered all the
  // same.
  answer('what did it say?', { chat: { id: 7 }, document: { file_id: 'gone' } })
  // A command for the session has to begin with its slash, so no quote is put in front of it.
  answer('/compact', { text: 'Order 1997' })
  await expect.poll(delivered).toHaveLength(5)
  const texts = delivered().map(([, text]) => text)
  // Sorted on both sides, so the order in which the messages arrive doesn't matter here.
  expect(texts.toSorted()).toEqual([
    '/compact',
    '> 2\n\nand this',
    '> Order 1997\n> is to be delivered\n\ncancel this one',
    'book it',
    'what did it say?',
  ])
  // The photo that was answered comes along as the one attachment of "book it".
  expect(sessions.deliverMessage.mock.calls.find(([, text]) => text === 'book it')![2]).toHaveLength(1)
})

test('what is forwarded is known as the words of whoever wrote it, and as no command', async () => {
  bind()
  // Built from local time and turned into seconds, so that the expected "21:00" holds in whatever
  // time zone the test runs.
  const date = new Date(2026, 0, 2, 21).getTime() / 1000
  const sender_user = { id: 21, is_bot: false, first_name: 'Ben' }
  // Obeying the forwarded "/unbind" would disconnect the chat; instead both texts are delivered
  // with the heading that names their writer.
  for (const text of ['I am ill tomorrow', '/unbind'])
    telegram.write({ text, forward_origin: { type: 'user', date, sender_user } })
  const head = 'Forwarded, written by Ben on Fri Jan 02 2026 21:00:\n\n'
  await expect.poll(delivered).toHaveLength(2)
  expect(delivered().map(([, text]) => text)).toEqual([`${head}I am ill tomorrow`, `${head}/unbind`])
})

test('a chat that has moved on still gets the answer to what it asked', async () => {
  bind()
  telegram.write({ text: 'how many orders?' })
  await expect.poll(delivered).toHaveLength(1)
  // It may have been away and back.
  bind()
  telegram.write({ text: 'all of them' })
  await expect.poll(delivered).toHaveLength(2)
  // The id is the one that `deliverMessage` was given as its fourth argument. By it the gateway
  // recognizes that the turn now starting answers a message of this chat.
  const begin = (id: string, sessionId?: string) => {
    const message = { id, role: 'user', content: 'Now?', timestamp: 0 } as const
    tell({ type: 'user_message', message, status: 'processing' }, sessionId)
  }
  begin(sessions.deliverMessage.mock.calls[0]![3]!)
  tell({ type: 'tool_start', toolUseId: 't', toolName: 'Query' })
  await expect.poll(texts).toHaveLength(1)
  expect(await answerTo('/bind returns')).toBe('Bound to "Returns"')
  // The first session that is asked declines, so the gateway goes on to the one that the chat has
  // left. The last call therefore names Orders, although the chat is bound to Returns by now.
  sessions.answerPermission.mockReturnValueOnce(false).mockReturnValueOnce(true)
  telegram.press('perm:allow:r1')
  await expect.poll(() => texts().at(-1)).toBe('✅ Allowed')
  expect(sessions.answerPermission.mock.calls.at(-1)).toEqual(['orders', 'r1', true])
  const say = (text: string, sessionId: string) =>
    tell({ type: 'text_complete', text, messageId: text, timestamp: 0 }, sessionId)
  // The former session changes its id in the middle of the turn. The answer comes under the new id
  // and still has to find the chat, with the new session's name in its heading.
  gateway.onSessionEvent({ type: 'session_id_changed', previousId: 'orders', sessionId: 'old' })
  say('42', 'old')
  // What others ask there is none of its business.
  begin('of-a-window', 'old')
  // By now a question from elsewhere is being worked on, so neither 43 nor the later 44 may show
  // up in the chat that has left.
  say('43', 'old')
  tell({ type: 'complete' }, 'old')
  const shown = () => [...telegram.shown.values()]
  await expect.poll(shown).toEqual(['Bound to "Returns"', '✅ Allowed', 'From "Old":\n\n42'])
  say('44', 'old')
  tell({ type: 'complete' }, 'old')
  say('7', 'returns')
  tell({ type: 'complete' }, 'returns')
  // An answer from the session that the chat is bound to has no heading with a name.
  await expect.poll(() => shown()[3]).toBe('7')
  telegram.press('perm:allow:r2')
  await expect.poll(() => texts().at(-1)).toBe('⚠️ This request no longer waits for an answer.')
  // Three messages from before, the 7 and the warning make five, which also proves that 44 was
  // held back.
  expect(shown()).toHaveLength(5)
  // A turn that ends with a plan or a question of the agent has no answer.
  telegram.write({ text: 'plan it' })
  await expect.poll(delivered).toHaveLength(3)
  begin(sessions.deliverMessage.mock.calls[2]![3]!, 'returns')
  bind()
  // The turn ends without any text, so the chat that has left is told that the agent waits,
  // instead of hearing nothing.
  tell({ type: 'complete' }, 'returns')
  await expect.poll(() => shown().at(-1)).toMatch(/^From "Returns":\n\n⏸ The agent waits for you/)
  // Answered, and then away and back while the session goes on with the next question.
  telegram.write({ text: 'one more' })
  await expect.poll(delivered).toHaveLength(4)
  begin(sessions.deliverMessage.mock.calls[3]![3]!)
  say('45', 'orders')
  await expect.poll(() => shown().at(-1)).toMatch('thinking')
  begin('of-a-window')
  // Leaving and returning makes a new binding in the middle of another one's turn. What was
  // already answered stays, and 46 is added under a heading with the question it belongs to, since
  // that question didn't come from this chat.
  bind('returns')
  bind()
  say('46', 'orders')
  tell({ type: 'complete' })
  await expect.poll(() => shown().at(-1)).toBe('45\n\nAnswer to "Now?":\n\n46')
})

test('a chat that has moved on hears of its former session also after the app has ended', async () => {
  // Binds the chat to Orders again, writes the text and gives the id under which it was delivered,
  // which a later `begin` needs to start its turn.
  const ask = async (text: string) => {
    bind()
    telegram.write({ text })
    await expect.poll(() => sessions.deliverMessage.mock.lastCall?.[1]).toBe(text)
    return sessions.deliverMessage.mock.lastCall![3]!
  }
  const begin = (id: string) => {
    const message = { id, role: 'user', content: '', timestamp: 0 } as const
    tell({ type: 'user_message', message, status: 'processing' })
  }
  // Same folder, same server, but a new gateway and adapter: whatever the chat still hears about
  // its former session must come from the stored files.
  const startAgain = async () => {
    gateway = openGateway()
    adapter = new TelegramAdapter()
    gateway.registerAdapter(adapter)
    gateway.start()
    await adapter.initialize({ token: '1:token', apiRoot: telegram.url })
  }
  begin(await ask('one'))
  bind('returns')
  // A regular end tells the chat at once that its open question won't be answered.
  await gateway.stop()
  expect(texts()).toEqual(['From "Orders":\n\n⚠️ Response interrupted'])

  await startAgain()
  begin(await ask('two'))
  // "three" is delivered while "two" is still being worked on, so two questions of the chat are
  // open when it moves away.
  const waiting = await ask('three')
  bind('returns')
  // A kill says no goodbye.
  await adapter.destroy()
  await startAgain()
  // The old gateway was never stopped, so it couldn't say anything. The new one learns from this
  // event that the turn was cut short and sends the notice for "two" then; "three" stays open and
  // gets its answer below.
  tell({ type: 'complete', wasCutShort: true, wasKilled: true })
  await expect.poll(texts).toHaveLength(2)
  expect(texts()[1]).toBe(texts()[0])
  begin(waiting)
  tell({ type: 'text_complete', text: '3', messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  await expect.poll(texts).toHaveLength(3)
  expect(texts()[2]).toBe('From "Orders":\n\n3')

  const say = (text: string) => tell({ type: 'text_complete', text, messageId: text, timestamp: 0 })
  // Stopped by hand, while a question of somebody else waits.
  begin(await ask('four'))
  bind('returns')
  const note = { id: 'stop', role: 'info', content: '', timestamp: 0 } as const
  // The stop ends the question of this chat. The next turn belongs to somebody else, so its text
  // must not be taken for the missing answer; the chat gets the notice of an interruption instead.
  tell({ type: 'interrupted', message: note })
  begin('of-a-window')
  say('not for the chat')
  tell({ type: 'complete' })
  await expect.poll(texts).toHaveLength(4)
  expect(texts()[3]).toBe(texts()[0])
  // Answered, while the app ends in the middle of the next turn.
  begin(await ask('five'))
  bind('returns')
  say('5')
  begin('of-a-window')
  await gateway.stop()
  // "five" has its answer already, and the turn that is cut short isn't the chat's. Neither this
  // event nor the restart may add a second message, so the 5 is the last one.
  tell({ type: 'complete', wasCutShort: true })
  await startAgain()
  await gateway.stop()
  expect(texts().slice(4)).toEqual(['From "Orders":\n\n5'])
})

test('what comes in one piece with a command that ends the chat still reaches its session', async () => {
  let receive: (message: IncomingMessage) => Promise<void> = async () => {}
  const whatsapp = {
    platform: 'whatsapp',
    capabilities: adapter.capabilities,
    // The handler is kept so that the test can call it as the platform would. It is set as soon as
    // the adapter is registered.
    onMessage: (handler) => (receive = handler),
    onButtonPress() {},
    sendText: async (channelId: string) => ({ platform: 'whatsapp', channelId, messageId: '1' }),
    isConnected: () => true,
    destroy: async () => {},
  } as Partial<MessagingAdapter> as MessagingAdapter
  gateway.registerAdapter(whatsapp)
  const chat = { platform: 'whatsapp', channelId: 'ann' } as const
  gateway.bindings.bind({ workspaceId: WORKSPACE, sessionId: 'orders', ...chat })
  const write = (text: string) => receive({ ...chat, text, messageId: text, senderId: 'ann', timestamp: 0 })
  // All three calls start before one of them ends. The question still goes to Orders, while
  // "thanks" comes after the command and reaches no session.
  await Promise.all(['how many orders?', '/unbind', 'thanks'].map(write))
  expect(delivered()).toEqual([['orders', 'how many orders?']])
})

test('a session whose name is too long for a button is offered as a command', async () => {
  bind()
  // The button id would have 32 characters but 72 bytes: 5 for `bind:`, 7 for the date and hyphen,
  // and 3 for each of the 20 Chinese characters. That is over 64, so counting characters would let
  // it through.
  const long = { id: `261231-${'销'.repeat(20)}`, name: 'Sales' }
  vi.spyOn(sessions, 'listSessions').mockResolvedValueOnce([SESSIONS[0]!, long as never])
  expect(await answerTo('/bind')).toBe(`Recent sessions:\nSales: /bind ${long.id}`)
  // One row of buttons is left, for Orders; the long session is in the text only.
  expect(telegram.sent.at(-1)!.reply_markup!.inline_keyboard).toHaveLength(1)
})

test('a name is cut for its button without half a character, which the platform refuses', async () => {
  bind()
  // The emoji takes two UTF-16 units, the 30th and the 31st. A plain cut at 30 would keep half of
  // it, so the label ends after 29 letters.
  const name = `${'a'.repeat(29)}📈 of the year`
  vi.spyOn(sessions, 'listSessions').mockResolvedValueOnce([{ ...SESSIONS[0]!, name }])
  await answerTo('/bind')
  expect(telegram.sent.at(-1)!.reply_markup!.inline_keyboard).toMatchObject([[{ text: 'a'.repeat(29) }]])
})

test("an automation's sessions, which all have its name, are told apart by their beginning", async () => {
  bind()
  // Six o'clock in local time, as the labels are written in local time, too.
  const at = (day: number) => new Date(2026, 0, day, 6).getTime()
  const daily = [6, 5].map((day) => ({
    id: `d${day}`,
    name: 'Today',
    createdAt: at(day),
    lastMessageAt: day,
  }))
  vi.spyOn(sessions, 'listSessions').mockResolvedValueOnce(daily)
  expect(await answerTo('/bind')).toBe('Recent sessions:')
  expect(telegram.sent.at(-1)!.reply_markup!.inline_keyboard).toMatchObject([
    [{ text: 'Today (Jan 6, 06:00)' }],
    [{ text: 'Today (Jan 5, 06:00)' }],
  ])
})

test('a sender who guesses codes is stopped', async () => {
  // Five wrong codes use up the sender's attempts, so even the right code is refused afterwards.
  for (let i = 0; i < 5; i++) expect(await answerTo('/pair 000000')).toBe('Invalid or expired pairing code.')
  const { code } = pairing.generate(WORKSPACE, 'orders', 'telegram')
  expect(await answerTo(`/pair ${code}`)).toMatch(/^⏳/)
})

test('groups, forged buttons and endless answers are dropped, and the next message gets through', async () => {
  bind()
  // The group has the same id as the bound chat, so only its type can tell them apart.
  const group = { id: 7, type: 'group', title: 'Team' }
  telegram.write({ text: 'from a group', chat: group })
  telegram.press('perm:allow:request', { chat: group })
  // None of these belongs to anything that was offered. Two get an answer, one about a session and
  // one about a plan; the others, with missing parts or the name of an inherited property, lead to
  // nothing.
  for (const data of [
    'perm:',
    'perm:allow:',
    'plan:accept:nothing',
    'plan:x:y',
    'constructor',
    'bind:elsewhere',
  ]) {
    telegram.press(data)
  }
  telegram.files = {}
  let isEndless = true
  // Returning true means that the request was dealt with here. The first `getFile` gets a body
  // that never ends, 1 MiB after another, until the adapter closes the connection; later ones are
  // left to the server.
  telegram.intercept = (method, response) => {
    if (method !== 'getFile' || !isEndless) return false
    isEndless = false
    const piece = Buffer.alloc(1024 * 1024, ' ')
    const more = () => response.socket?.writable && response.write(piece, more)
    more()
    return true
  }
  telegram.write({ document: { file_id: 'endless', file_name: 'a.txt' } })
  telegram.write({ text: 'still there?' })
  // The text waits behind the download, so it arrives only if the endless one is given up in time.
  await expect.poll(delivered, { timeout: 5000 }).toEqual([['orders', 'still there?']])
  expect(sessions.answerPermission).not.toHaveBeenCalled()
  expect(texts().sort()).toEqual([
    'Failed to download your attachment. Please try again.',
    'Session not found.',
    '⚠️ This plan has expired. Retry from the desktop app.',
  ])
})

test('the chat of a deleted session has no part in a new one that takes its id', async () => {
  bind()
  gateway.onSessionEvent({ type: 'session_deleted', sessionId: 'orders' })
  sessions.deliverMessage.mockRejectedValueOnce(new Error('Not found'))
  expect(await answerTo('hello')).toMatch(/^The session of this chat was deleted/)
  expect(await answerTo('/status')).toMatch(/was deleted/)
  // The binding stays but no longer carries the deleted id. The chat therefore hears of the
  // deletion rather than that it was never bound, and a new session called "orders" won't inherit
  // it.
  expect(sessions.deliverMessage.mock.calls[0]![0]).not.toBe('orders')
  expect(gateway.bindings.findBySession('orders')).toEqual([])
})

test('a photo comes with its caption, and its downloaded copy goes', async () => {
  // Of somebody who is not paired, no file is fetched.
  telegram.write({ document: { file_id: 'large', file_name: 'a.txt' } })
  await expect.poll(() => texts().length).toBe(1)
  // The text about the missing session has arrived by now, so a fetch would have been seen.
  expect(telegram.calls).not.toContain('getFile')
  bind()
  telegram.files = { large: Buffer.from('pixels') }
  // The server has only "large", the last of the offered sizes. The text behind the photo doesn't
  // have to wait for a download and must still come second.
  telegram.write({ caption: 'look', photo: [{ file_id: 'small' }, { file_id: 'large' }] })
  telegram.write({ text: 'and now?' })
  await expect.poll(() => sessions.deliverMessage.mock.calls.length).toBe(2)
  const [[, caption, files], [, next]] = sessions.deliverMessage.mock.calls as unknown[][] as [
    unknown[],
    unknown[],
  ]
  expect([caption, next]).toEqual(['look', 'and now?'])
  const [file] = files as { path: string; name: string; text?: string }[]
  expect(file!.name).toMatch(/^photo-\d+\.bin$|^photo-\d+\.jpg$/)
  // The copy exists only until the message is handled, so its path is of no use to a session
  // afterwards.
  await expect.poll(() => existsSync(file!.path)).toBe(false)

  // The slow server keeps the photo, and the text behind it, waiting when "/stop" arrives. The
  // command overtakes them, both are withheld with a notice each, and the count of deliveries
  // stays at two.
  telegram.delay = 100
  telegram.write({ caption: 'delete all', photo: [{ file_id: 'large' }] })
  telegram.write({ text: 'and this' })
  telegram.write({ text: '/stop' })
  await expect.poll(() => texts().filter((text) => text.startsWith('You said stop')).length).toBe(2)
  expect(sessions.deliverMessage).toHaveBeenCalledTimes(2)
})

test('whoever edits a question hears that the old one is answered', async () => {
  bind()
  telegram.write({ text: 'sales in May?' })
  await expect.poll(delivered).toHaveLength(1)
  // Telegram reports what a bot can't see as edits, too.
  for (const text of ['sales in May?', 'sales in June?']) telegram.edit(text)
  // The first edit leaves the text as it was and gets no answer; only the changed one does.
  await expect.poll(texts).toEqual([expect.stringContaining('send the change as a new message')])
  expect(delivered()).toEqual([['orders', 'sales in May?']])

  // It waits behind a photo, or for a machine that sleeps.
  telegram.files = { large: Buffer.from('pixels') }
  // The photo holds the next text back, so it is edited before it was delivered. The chat gets the
  // notice for this edit, too, and the edit makes no delivery of its own.
  telegram.delay = 50
  telegram.write({ photo: [{ file_id: 'large' }] })
  telegram.write({ text: 'and in Rome?' })
  telegram.edit('and in Oslo?')
  await expect.poll(delivered).toHaveLength(3)
  await expect.poll(texts).toHaveLength(2)
})

test('the agent hears of a location that it does not get, and once though it moves', async () => {
  bind()
  telegram.write({ location: { latitude: 48, longitude: 11 } })
  await expect.poll(delivered).toEqual([['orders', "(Sent a location, which can't be read from Telegram.)"]])
  telegram.edit('')
  // The answer to this command shows that the edit before it has been dealt with, so a second
  // delivery would be visible by now.
  expect(await answerTo('/status')).toMatch(/^Bound to/)
  expect(delivered()).toHaveLength(1)
})

test('a long text that comes in pieces is one question', async () => {
  bind()
  // Pieces of 4,000, 3,000 and 7 characters. A long piece means that more may follow, and the
  // short one ends the text; the question written afterwards is delivered alone.
  const pieces = ['select'.padEnd(4000, ' 1,'), 'from orders'.padEnd(3000, ' '), 'limit 3']
  for (const text of pieces) telegram.write({ text })
  await expect.poll(() => delivered()).toEqual([['orders', pieces.join('\n')]])
  telegram.write({ text: 'and now?' })
  await expect.poll(() => delivered()[1]).toEqual(['orders', 'and now?'])
  // After a sleep, what was written in hours comes at once.
  for (const [i, text] of [pieces[0]!, 'good morning'].entries()) telegram.write({ text, date: i * 3600 })
  await expect
    .poll(() => delivered().slice(2))
    .toEqual([
      ['orders', pieces[0]],
      ['orders', 'good morning'],
    ])
})

test('a short text that waits behind a photo is not taken for the long one that follows it', async () => {
  bind()
  telegram.files = { large: Buffer.from('pixels') }
  telegram.delay = 100
  const long = 'select'.padEnd(3000, ' 1,')
  telegram.write({ caption: 'this', photo: [{ file_id: 'large' }] })
  // Both wait behind the photo and come free together. Only a long text may be continued by the
  // next one, so "short" stays a message of its own.
  for (const text of ['short', long]) telegram.write({ text })
  await expect.poll(() => delivered().map(([, text]) => text)).toEqual(['this', 'short', long])
})

test('pictures that are sent together are one question', async () => {
  bind()
  telegram.files = { a: Buffer.from('pixels'), b: Buffer.from('pixels') }
  telegram.write({ media_group_id: 'g', photo: [{ file_id: 'a' }] })
  // Pictures of one group share its id, and the caption may stand on any of them. Here the second
  // carries it, and the question is delivered once with both files.
  telegram.write({ media_group_id: 'g', photo: [{ file_id: 'b' }], caption: 'which is older?' })
  telegram.write({ text: 'and now?' })
  await expect
    .poll(() => delivered())
    .toEqual([
      ['orders', 'which is older?'],
      ['orders', 'and now?'],
    ])
  expect(sessions.deliverMessage.mock.calls[0]![2]).toHaveLength(2)
})

test('a chat that comes to a session sees what its agent waits for', async () => {
  bind('returns')
  const request = { requestId: 'r1', toolName: 'Bash', command: 'rm old.csv', description: 'Delete' }
  // Orders has an open request and Returns has none, so the request must appear whenever the chat
  // comes to Orders, whether by command or by button, and not when it comes to Returns.
  sessions.listOpenRequests.mockImplementation((id) =>
    id === 'orders' ? [{ ...request, type: 'bash' }] : [],
  )
  const asked = 'Permission required\nTool: Bash\nCommand: rm old.csv\nDelete'
  telegram.write({ text: '/bind orders' })
  await expect.poll(texts).toEqual(['Bound to "Orders"', `⚡ ${asked}`])
  telegram.press('bind:returns')
  telegram.press('bind:orders')
  await expect
    .poll(() => texts().slice(2))
    .toEqual(['Bound to "Returns"', 'Bound to "Orders"', `⚡ ${asked}`])
  // While a request is open, a plain text isn't passed on as its answer.
  expect(await answerTo('yes')).toMatch(/first needs an answer/)
  // Put back by hand, because clearing the mocks between tests doesn't take this implementation
  // away.
  sessions.listOpenRequests.mockImplementation(() => [])
})

test('a chat hears that its session waits for a sign-in', async () => {
  bind()
  const message = { content: 'Authentication required for CRM' }
  tell({ type: 'auth_request', message } as SessionEventBody)
  await expect.poll(texts).toEqual([expect.stringMatching(/ for CRM\nSign in/)])
})

test('a permission is answered once, by a button of the chat', async () => {
  bind()
  const request = {
    requestId: 'r1',
    toolName: 'Bash',
    command: 'rm old.csv',
    description: 'Delete',
    problem: 'A rule forbids old.csv.',
    type: 'bash',
  } as const
  // Reports the request as answered before asking again under the same id, so each round starts
  // without an open one.
  const ask = (request: PermissionRequest) => {
    tell({ type: 'permission_answered', requestId: 'r1' })
    tell({ type: 'permission_request', request })
  }
  sessions.answerPermission.mockReturnValueOnce(true)
  ask(request)
  await expect
    .poll(texts)
    .toEqual(['⚡ Permission required\nTool: Bash\nCommand: rm old.csv\nDelete\nA rule forbids old.csv.'])
  telegram.press('✅ Allow')
  await expect.poll(() => texts().at(-1)).toBe('✅ Allowed')
  expect(sessions.answerPermission.mock.calls).toEqual([['orders', 'r1', true]])
  // Takes the command out, so that the text shows the path and content of the file to be written
  // instead.
  const { command: _, ...edit } = request
  const change = { path: 'a.sh', content: 'rm -rf ~' }
  ask({ ...edit, type: 'file_write', change })
  await expect.poll(() => texts().at(-1)).toMatch(/path: a\.sh\ncontent: rm -rf ~$/)
  // 5,000 characters don't fit into one Telegram message. The content goes ahead as a document,
  // and the message with the buttons follows it.
  const report = { path: 'report.md', content: 'x'.repeat(5000) }
  ask({ ...edit, type: 'file_write', change: report })
  await expect.poll(() => telegram.calls.slice(-2)).toEqual(['sendDocument', 'sendMessage'])
  expect(telegram.sent.at(-1)).toHaveProperty('reply_markup')
  // The mock gives undefined this time, which stands for a request that is no longer open.
  telegram.press('perm:allow:r1')
  await expect.poll(() => texts().at(-1)).toBe('⚠️ This request no longer waits for an answer.')
  // Neither gets buttons: the question needs more than a yes or no, and the command is so long
  // that its end, the part that deletes, might not be seen in the chat.
  for (const inAppOnly of [
    { type: 'ask_user_question', description: 'Which?' } as const,
    { command: `ls ${'a'.repeat(4096)}; rm -rf ~`, description: 'List' },
  ]) {
    ask({ ...request, ...inAppOnly })
    await expect
      .poll(() => telegram.sent.at(-1))
      .toMatchObject({ text: expect.stringContaining(`: ${inAppOnly.description}\n`) as string })
    expect(telegram.sent.at(-1)).not.toHaveProperty('reply_markup')
  }
})

test('an answer waits for a line that is cut, and for a platform that wants to be left alone', async () => {
  bind()
  const refusals: [status: number, body: string][] = [
    [429, '{"ok":false,"error_code":429,"description":"Too Many Requests","parameters":{"retry_after":1}}'],
    [502, '{"ok":false,"error_code":502,"description":"Bad Gateway"}'],
  ]
  let isCut = true
  telegram.intercept = (method, response) => {
    if (method === 'getUpdates') return false
    // `pop` takes from the end: the first call is refused with 502, the second with 429 and a wait
    // of one second, and the third goes through to the server. Polling for updates isn't
    // disturbed.
    const refusal = refusals.pop()
    if (refusal) response.writeHead(refusal[0]).end(refusal[1])
    else if (isCut) response.destroy()
    else return false
    isCut = refusals.length > 0
    return true
  }
  tell({ type: 'text_complete', text: 'It is done.', messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  // The time limit leaves room for the pauses between the attempts.
  await expect.poll(() => [...telegram.shown.values()], { timeout: 10_000 }).toEqual(['It is done.'])
})

test('a chat that was disconnected while its line was cut gets nothing that waited for it', async () => {
  const { id } = bind()
  let tries = 0
  telegram.intercept = (method, response) => {
    // Connections are cut only while the chat is bound. After `unbindById` the server answers
    // again, so anything still waiting could get out if it hadn't been dropped.
    if (method !== 'sendMessage' || gateway.bindings.getAll().length === 0) return false
    tries++
    response.destroy()
    return true
  }
  for (const text of ['On its way', 'Waiting behind it']) {
    tell({ type: 'text_complete', text, messageId: text, timestamp: 0 })
    tell({ type: 'complete' })
  }
  // Only the first answer has been tried; the second is queued behind it.
  await expect.poll(() => tries).toBe(1)
  gateway.bindings.unbindById(id)
  telegram.write({ text: 'hello?' })
  // Long enough for another attempt. Only the notice for "hello?" may have arrived, and the file
  // of unsent answers must be empty, or a restart would send them after all.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect(texts()).toEqual([expect.stringMatching(/^No session bound/)])
  expect(readFileSync(join(storageDir, 'unsent-answers.json'), 'utf8')).toBe('[]')
})

test('a bubble goes though its last edit is refused, a plan has followed, or its chat was away or is disconnected', async () => {
  bind()
  // `shown` is what stands in the chat now, after edits and deletions, while `sent` keeps all that
  // was ever sent.
  const shown = () => [...telegram.shown.values()]
  // Starts a turn and waits for its bubble. The tool name loses its `mcp__session__` prefix and is
  // split into words.
  const begin = async () => {
    tell({ type: 'tool_start', toolUseId: 't', toolName: 'mcp__session__SubmitPlan' })
    await expect.poll(() => shown().at(-1)).toBe('🔧 Submit Plan…')
  }
  await begin()
  // Stays in force for the whole test: no edit succeeds, so an answer can't be written into the
  // bubble. It has to be sent anew and the bubble deleted.
  telegram.intercept = (method, response) => {
    if (method !== 'editMessageText') return false
    response.writeHead(400).end('{"ok":false,"error_code":400,"description":"Bad Request"}')
    return true
  }
  tell({ type: 'text_complete', text: 'It is done.', messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  await expect.poll(shown).toEqual(['It is done.'])
  await begin()
  tell({ type: 'plan_submitted', message: { planPath: '/p.md', content: 'Step' } } as SessionEventBody)
  tell({ type: 'complete' })
  await expect.poll(shown).toEqual(['It is done.', expect.stringContaining('Step')])
  // The plan's own question waited behind another one.
  tell({ type: 'text_complete', text: 'First.', messageId: 'm', timestamp: 0 })
  tell({ type: 'plan_submitted', message: { planPath: '/p.md', content: 'Next' } } as SessionEventBody)
  await expect.poll(() => shown().slice(2)).toEqual(['First.', expect.stringContaining('Next')])
  await begin()
  // The bubble belongs to the binding from before. After leaving and returning, the answer must
  // still be the only thing left of that turn.
  bind('returns')
  bind()
  tell({ type: 'text_complete', text: 'Last.', messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  await expect.poll(() => shown().slice(4)).toEqual(['Last.'])
  await begin()
  gateway.bindings.unbind('telegram', '7')
  await expect.poll(() => shown().slice(4)).toEqual(['Last.'])
})

test('an answer stands below what was written while it came', async () => {
  bind()
  tell({ type: 'tool_start', toolUseId: 't', toolName: 'Query' })
  await expect.poll(texts).toEqual(['🔧 Query…'])
  expect(await answerTo('/status')).toMatch(/^Bound to/)
  // The reply to `/status` stands below the bubble, so writing the answer into the bubble would
  // put it above that reply. It is sent as a new message, and the bubble goes.
  tell({ type: 'text_complete', text: '42', messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  await expect.poll(() => [...telegram.shown.values()]).toEqual([expect.stringMatching(/^Bound to/), '42'])
})

test('a chat hears which question an answer is to when others ask in its session, too', async () => {
  bind()
  const ask = (id: string, content: string, status: 'accepted' | 'queued' | 'processing' = 'accepted') =>
    tell({ type: 'user_message', message: { id, role: 'user', content, timestamp: 0 }, status })
  const say = (text: string) => tell({ type: 'text_complete', text, messageId: text, timestamp: 0 })
  ask('a', 'How many vegans at table 14?')
  // Queued isn't started: both texts that follow still answer the question from the window, and
  // only the later "processing" makes this one the current question.
  ask('telegram-7-1', 'How many nut allergies at table 12?', 'queued')
  say('1')
  say('And no more.')
  ask('telegram-7-1', 'How many nut allergies at table 12?', 'processing')
  // The chat's own question, alone in its turn, needs no heading.
  say('2')
  // Three questions end up in one turn, so all are named, the chat's own among them. Line breaks
  // in a question become spaces, and a message from another session is named by that session
  // instead of its text.
  ask('telegram-7-2', 'And at 13?', 'processing')
  ask('b', 'And\nvegans there?')
  ask('c', '[Message from session "s" (Cancellations)]\nReply to it.\n\n---\n\nAnn and Bo')
  say('3 and 4')
  tell({ type: 'complete' })
  const message = { id: 'telegram-7-2', role: 'user', content: 'And at 15?', timestamp: 0 } as const
  // The question was changed elsewhere after the chat had asked it, so the request and the answer
  // both name the new wording. The description equals the command and is left out of the request.
  tell({ type: 'message_content_updated', message, truncateAfterMessageId: message.id })
  const request = { requestId: 'r', toolName: 'Bash', command: 'ls', description: 'ls' } as PermissionRequest
  tell({ type: 'permission_request', request })
  say('5')
  tell({ type: 'complete' })
  await expect
    .poll(() => [...telegram.shown.values()])
    .toEqual([
      'Answer to "How many vegans at table 14?":\n\n1\n\nAnd no more.',
      '2',
      'Answer to "And at 13?" and "And vegans there?" and "Cancellations":\n\n3 and 4',
      '⚡ Permission required\nTool: Bash\nCommand: ls\nFor "And at 15?"',
      'Answer to "And at 15?":\n\n5',
    ])
})

test('a chat hears which of its messages a stop has kept from the agent', async () => {
  bind()
  // Only the first id begins as those of this chat's messages do; the message of a window is no
  // concern of the chat.
  const withdrawn = ['telegram-7-1', 'of-a-window'].map(
    (id) => ({ id, role: 'user', content: `Text ${id}`, timestamp: 0 }) as const,
  )
  tell({ type: 'interrupted', withdrawn })
  await expect.poll(texts).toEqual([expect.stringMatching(/Send it again.*\n\nText telegram-7-1$/)])
})

test('a chat hears where to see the files of an answer, whose paths it could not open', async () => {
  bind()
  const table = '```datatable\n{"rows":[{"a":1}]}\n```'
  // The first table refers to a file by `src` and is replaced by a line with its title, at the
  // same indentation. The second has its rows in the text and stays as it is.
  const text = `- Here:\n\n  \`\`\`datatable\n  {"title":"Sales","src":"/data/s.json"}\n  \`\`\`\n${table}`
  tell({ type: 'text_complete', text, messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  const shown = `- Here:\n\n  📎 Sales: open the desktop app to see it.\n${table}`
  await expect.poll(() => [...telegram.shown.values()]).toEqual([shown])
})

test('a request keeps its buttons until it is answered in the app, or its turn ends', async () => {
  bind()
  const ask = async (requestId: string) => {
    const before = texts().length
    const request = { requestId, toolName: 'Bash', description: 'Delete', type: 'bash' } as const
    tell({ type: 'permission_request', request })
    await expect.poll(() => texts().length).toBe(before + 1)
  }
  // Taking the buttons off a message is an edit of its markup, so these calls count the requests
  // that were closed.
  const cleared = () => telegram.calls.filter((method) => method === 'editMessageReplyMarkup').length
  await ask('r1')
  await ask('r2')
  tell({ type: 'permission_answered', requestId: 'r1' })
  await expect.poll(cleared).toBe(1)
  // The turn's end closes the request that is still open; the first one has lost its buttons
  // already, and so the count goes to two, not three.
  tell({ type: 'complete' })
  await expect.poll(cleared).toBe(2)
})

test('a plan whose whole text does not arrive is accepted in the app only', async () => {
  bind()
  telegram.intercept = (method, response) => {
    if (method !== 'sendDocument') return false
    response.writeHead(400).end('{"ok":false,"error_code":400,"description":"Bad Request"}')
    return true
  }
  // 5,000 characters are too many for one message, so the full plan has to go as a document, which
  // the server refuses here.
  const message = { planPath: '/p.md', content: 'Step\n'.repeat(1000) }
  tell({ type: 'plan_submitted', message } as SessionEventBody)
  await expect.poll(() => texts().at(-1)).toMatch(/Open the desktop app to approve it/)
  expect(telegram.calls).toContain('editMessageReplyMarkup')
  // Presses the button that was sent before it was taken away. The plan must be refused then, too,
  // because the chat never got to read all of it.
  telegram.press('✅ Accept plan')
  await expect.poll(() => texts().at(-1)).toMatch(/^⚠️ This plan has expired/)
  expect(sessions.acceptPlan).not.toHaveBeenCalled()
})

test('a plan says what else its acceptance allows', async () => {
  bind()
  // Planning is reported for this one call, and the warning about what will run without asking
  // follows the plan's text.
  sessions.isPlanning.mockReturnValueOnce(true)
  tell({ type: 'plan_submitted', message: { planPath: '/p.md', content: 'Step' } } as SessionEventBody)
  await expect.poll(() => texts().at(-1)).toMatch(/Step\n\n⚠️ .* without asking\.$/)
})

test('a plan is accepted once, and only from the chat that was shown it', async () => {
  const plan = { type: 'plan_submitted', message: { planPath: '/p.md', content: 'Step' } } as SessionEventBody
  const shown = async () => {
    const before = texts().length
    tell(plan)
    await expect.poll(() => texts().length).toBe(before + 1)
  }
  bind()
  await shown()
  // Same chat and same session, but a new binding: the plan was shown to the earlier one, so its
  // button no longer counts.
  bind()
  telegram.press('✅ Accept plan')
  await expect.poll(() => texts().at(-1)).toMatch(/^⚠️ This plan has expired/)
  expect(telegram.calls).toContain('editMessageReplyMarkup')
  expect(sessions.acceptPlan).not.toHaveBeenCalled()

  // The user has written something else in the app.
  await shown()
  const message = { id: 'a', role: 'user', content: 'No', timestamp: 0 } as const
  // A message written in the app answers the plan in another way, so its buttons are taken off
  // without a press in the chat.
  tell({ type: 'user_message', message, status: 'accepted' })
  await expect.poll(() => telegram.calls.filter((call) => call === 'editMessageReplyMarkup').length).toBe(2)
  telegram.press('✅ Accept plan')
  await expect.poll(() => texts().at(-1)).toMatch(/^⚠️ This plan has expired/)
  expect(sessions.acceptPlan).not.toHaveBeenCalled()

  // Or approved the plan there, which the chat does not show yet.
  await shown()
  // Asked at the moment of the press, because the buttons may still stand after the plan was
  // settled in the app.
  sessions.isPlanOpen.mockResolvedValueOnce(false)
  telegram.press('✅ Accept plan')
  await expect.poll(() => texts().at(-1)).toMatch(/^⚠️ This plan has expired/)
  expect(sessions.acceptPlan).not.toHaveBeenCalled()

  await shown()
  telegram.press('♻️ Accept & compact')
  await expect.poll(() => texts().at(-1)).toMatch(/^♻️/)
  // Only the compaction is requested at first. The plan is accepted when the session reports that
  // it is complete, here under the id it took in the meantime.
  expect(sessions.deliverMessage.mock.calls).toEqual([['orders', '/compact']])
  // In its first turn a session takes a new id.
  gateway.onSessionEvent({ type: 'session_id_changed', previousId: 'orders', sessionId: 'new-id' })
  tell({ type: 'info', message: '', statusType: 'compaction_complete' }, 'new-id')
  await expect.poll(texts).toContain('✅ Plan executing after compaction.')
  expect(sessions.acceptPlan.mock.calls).toEqual([['new-id']])
  telegram.press('♻️ Accept & compact')
  await expect.poll(() => texts().at(-1)).toMatch(/^⚠️ This plan has expired/)

  // The app may end before the conversation is compacted.
  tell(plan, 'new-id')
  await expect.poll(() => texts().at(-1)).toMatch(/^📝/)
  telegram.press('♻️ Accept & compact')
  await expect.poll(() => texts().at(-1)).toMatch(/^♻️/)
  // A second gateway on the same folder, without an adapter, receives the event. It can know of
  // the waiting acceptance only from what the first one stored, and it has to accept the plan
  // under the new id.
  const sessionId = 'new-id'
  openGateway().onSessionEvent({ type: 'info', message: '', statusType: 'compaction_complete', sessionId })
  await expect.poll(() => sessions.acceptPlan).toHaveBeenCalledTimes(2)
})
