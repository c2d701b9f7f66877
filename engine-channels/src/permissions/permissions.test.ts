/*
 * Checks the life of a permission request: how its text is built, who may answer it, and which
 * response goes back to the bridge. Requests are emitted on a fake bridge, the answers are said as
 * chat messages, and the results are read from the channel's sent texts and the bridge's recorded
 * answers. The tests of the wording call the formatter directly. Most flows start from a group in
 * which Ann's first message has opened "session-1", the session that the sample requests name.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { PermissionRequestEvent } from '../bridge/channel-bridge'
import { aRecordingChannel } from '../testing/recording-channel'
import { markdownToTelegramHtml } from '../telegram/markdown-html'
import { htmlToPlainText } from '../telegram/split-html'
import { anEnvelope } from '../testing/try-channel'
import { parseOutboundMediaMarkers } from '../wecom/outbound-media'
import { takeImageMarkers } from '../weixin/image-markers'
import { markdownToPlainText } from '../weixin/plain-text'
import { formatPermissionRequest } from './permission-texts'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return () => vi.restoreAllMocks()
})

const options = [
  { optionId: 'once', name: 'Yes', kind: 'allow_once' },
  { optionId: 'always', name: 'Always ls', kind: 'allow_always' },
  { optionId: 'no', name: 'No', kind: 'reject_once' },
]

/**
 * The line break in the command matters: a preview of the first line alone would hide "--all". The
 * last argument replaces whole fields of the request, so a changed toolCall has to bring its own
 * title and input.
 */
const ask = (requestId: string, request: Partial<PermissionRequestEvent['request']> = {}) => ({
  requestId,
  sessionId: 'session-1',
  request: { toolCall: { title: 'List files', rawInput: { command: 'ls\n--all' } }, options, ...request },
})

/** A group in which each has a session of their own, and Ann has asked something. */
async function aGroup(settings = {}) {
  const { channel, bridge } = aRecordingChannel({ allowedUsers: ['ann', 'bob'], ...settings })
  const say = (text: string, senderId = 'ann') =>
    channel.handleInbound(anEnvelope({ isGroup: true, isMentioned: true, text, senderId }))
  // Opens Ann's session, without which a request for "session-1" would have no chat and be
  // refused.
  await say('go')
  // Drops the reply to "go" in place, so that a test sees just what follows.
  channel.sent.length = 0
  return { channel, bridge, say }
}

test('the chat sees the whole command, and whose turn asks decides', async () => {
  const { channel, bridge, say } = await aGroup()
  bridge.emit('permissionRequest', ask('1'))
  // Nothing is awaited after the emit, so the question has to be sent in the same tick. Ann's turn
  // is over, hence no line that quotes her question. The commands are padded to the 15 characters
  // of "/approve-always", which puts seven blanks and the separating one after "/approve".
  expect(channel.sent).toEqual([
    [
      ...[
        'Permission required to run a tool',
        '',
        'List files',
        '',
        'Command:',
        '```',
        'ls\n--all',
        '```',
        '',
        'Mention the bot, and write:',
      ],
      ...['/approve        allow once', '/approve-always Always ls', '/deny           deny'],
    ].join('\n'),
  ])
  // Bob is allowed to use the bot, but the request belongs to Ann's session, so his yes finds
  // nothing and leaves it open for her.
  await say('/approve', 'bob')
  await say('/approve')
  await say('/approve')
  expect(channel.sent.slice(1)).toEqual([
    'No pending permission request for this chat.',
    'Permission approved.',
    'No pending permission request for this chat.',
  ])
  expect(bridge.permissionAnswers).toEqual([
    { requestId: '1', response: { outcome: { outcome: 'selected', optionId: 'once' } } },
  ])
})

test('a yes that is sent twice allows only what was asked before it, whatever others answer meanwhile', async () => {
  const { channel, bridge, say } = await aGroup()
  await say('go', 'bob')
  bridge.emit('permissionRequest', ask('1'))
  await say('/approve')
  bridge.emit('permissionRequest', { ...ask('of-bob'), sessionId: 'session-2' })
  await say('/approve', 'bob')
  // Arrives well within the two seconds of reading time after Ann's yes, as the clock is real
  // here. Bob's answer in between is noted under his own session and must not wipe out hers.
  bridge.emit(
    'permissionRequest',
    ask('2', { toolCall: { title: 'Clean up', rawInput: { command: 'rm -rf ~' } } }),
  )
  await say('/approve')
  expect(bridge.permissionAnswers).toHaveLength(2)
  expect(channel.sent.at(-1)).toMatch(/Read it/)
  // A no is taken at once, since it allows nothing that is unread.
  await say('/deny')
  expect(bridge.permissionAnswers).toHaveLength(3)
})

test('whoever writes while the agent waits for a permission hears what becomes of their message', async () => {
  const { channel, bridge, say } = await aGroup({ sessionScope: 'thread' })
  let stop = () => {}
  // The turn stays open until cancelSession calls stop, which resolves this very promise even
  // after bridge.answer is replaced below.
  bridge.answer = () => new Promise((resolve) => (stop = () => resolve('late')))
  bridge.cancelSession = async () => stop()
  // Not awaited, because it would wait for the turn that the permission holds up.
  const asked = [say('go on')]
  // The two are "go" from the setup and "go on"; the request must not come before the second turn
  // runs.
  await expect.poll(() => bridge.prompts).toHaveLength(2)
  bridge.emit('permissionRequest', ask('1'))
  bridge.answer = () => 'fine'
  asked.push(say('and M2?', 'bob'))
  await expect.poll(() => channel.sent.at(-1)).toMatch(/first needs an answer/)
  asked.push(say('yes'))
  // Settles only if the held turn was really cancelled, so a hang here means that nobody called
  // stop.
  await Promise.all(asked)
  expect(channel.sent).toContainEqual(expect.stringMatching(/has stopped .* by \/approve$/))
})

/**
 * Holds what some platform could take for markup: single backticks, image marks, an HTML tag, and
 * a fence of three backticks before a line break, which could end the code block early.
 */
const trick = 'ls `$(rm a)` [IMAGE: ; rm -rf ~ ] <i>b</i> ```\n$(touch c) [IMAGE: d]'

test.each([
  ['Telegram', (text: string) => htmlToPlainText(markdownToTelegramHtml(text))],
  ['Weixin', (text: string) => markdownToPlainText(takeImageMarkers(text).text)],
  ['WeCom', (text: string) => parseOutboundMediaMarkers(text).text],
])('on %s, nothing of a command is taken for markup', (_platform, show) => {
  const toolCall = { title: 'See ```', rawInput: { command: trick, directory: '/home/other' } }
  // The formatter parts doubled backticks with a zero-width space; it is taken out again to
  // compare with the original command.
  const shown = show(formatPermissionRequest({ request: { toolCall, options } })).replaceAll('\u200B', '')
  expect(shown).toContain(trick)
  expect(shown).toContain('Folder: /home/other')
})

test('of a long path, the end is shown too', () => {
  // 410 characters, while the heading is cut at 160. The end is still there because an edit also
  // lists its input.
  const title = `${'./'.repeat(200)}../.bashrc`
  const toolCall = { kind: 'edit', title, rawInput: { path: title } }
  expect(formatPermissionRequest({ request: { toolCall, options } })).toContain(title)
})

test('a change of a file is shown, though not a whole book', () => {
  const show = (content: string) => {
    const toolCall = { kind: 'edit', title: 'a.sh', rawInput: { path: 'a.sh', content } }
    return formatPermissionRequest({ request: { toolCall, options } })
  }
  expect(show('rm -rf ~')).toContain('content: rm -rf ~')
  // The input is listed as "path: a.sh", a line break and "content: " before the 5000 characters:
  // 10 + 1 + 9 + 5000 = 5020, of which 3000 are shown and 2020 counted.
  expect(show('x'.repeat(5000))).toMatch(/x\n… \(2020 more characters\)/)
})

test('a tool of a server is shown with all that it is given', () => {
  // Has a command field, yet showing that alone, as for a shell call, would hide the SQL.
  const rawInput = { command: 'query', sql: 'DROP TABLE orders' }
  const toolCall = { kind: 'other', title: 'mcp__shop__query', rawInput }
  expect(formatPermissionRequest({ request: { toolCall, options } })).toContain(
    'mcp__shop__query\n\nCommand:\n```\ncommand: query\nsql: DROP TABLE orders\n```',
  )
})

test('a plan is read before it is agreed to', () => {
  const toolCall = { kind: 'switch_mode', title: 'Go ahead?', rawInput: { plan: '1. Drop orders\n2. Rest' } }
  expect(formatPermissionRequest({ request: { toolCall, options } })).toContain('1. Drop orders\n2. Rest')
})

test('among several questions the reply names one', async () => {
  const { channel, bridge, say } = await aGroup()
  // Without options there is nothing for "/approve-always" to select, and a denial falls back to
  // the outcome "cancelled".
  bridge.emit('permissionRequest', ask('1', { options: [] }))
  bridge.emit('permissionRequest', ask('2'))
  channel.sent.length = 0
  await say('/deny')
  // Fails without closing the request, so the "/deny 1" after it still finds it.
  await say('/approve-always 1')
  await say('/deny 1')
  // Stands for an engine that no longer knows the request. It also records nothing, so the list of
  // answers stays at one.
  bridge.respondToPermission = () => false
  await say('/deny')
  expect(channel.sent).toEqual([
    'Multiple permission requests are pending for this chat. Reply with /deny <request-id>.\n- 1: List files\n- 2: List files',
    'This permission request has no always-allow option.',
    'Permission denied.',
    'Permission request is no longer pending.',
  ])
  expect(bridge.permissionAnswers).toEqual([
    { requestId: '1', response: { outcome: { outcome: 'cancelled' } } },
  ])
})

test('a question that was withdrawn is in the way of no other', async () => {
  const { channel, bridge, say } = await aGroup()
  bridge.emit('permissionRequest', ask('1'))
  bridge.emit('permissionResolved', { requestId: '1', outcome: { outcome: 'cancelled' } })
  bridge.emit('permissionRequest', ask('2'))
  // Names no id, which works because the withdrawn request no longer counts as a second one.
  await say('/approve')
  expect(channel.sent.at(-1)).toBe('Permission approved.')
})

test('what nobody can be asked is refused', async () => {
  const { channel, bridge } = await aGroup()
  bridge.emit('permissionRequest', { ...ask('1'), sessionId: 'of-another-channel' })
  // The request is already registered when sending fails, so it has to be removed again as well as
  // refused.
  channel.sendError = new Error('offline')
  bridge.emit('permissionRequest', ask('2'))
  await expect.poll(() => bridge.permissionAnswers.map(({ requestId }) => requestId)).toEqual(['1', '2'])
  expect(channel.pendingPermissions.get('2')).toBeUndefined()
})

test('a stranger whom an open channel lets in can not let the agent act', async () => {
  const { channel, bridge, say } = await aGroup({ allowedUsers: ['bob'] })
  bridge.emit('permissionRequest', ask('1'))
  await expect
    .poll(() => bridge.permissionAnswers)
    .toMatchObject([{ response: { outcome: { outcome: 'cancelled' } } }])

  // From here on the chat shares one session, so a request from Ann's side can be answered by Bob,
  // who is listed. Her own yes still changes nothing.
  channel.config.sessionScope = 'single'
  bridge.emit('permissionRequest', ask('2'))
  await say('/approve')
  expect(bridge.permissionAnswers).toHaveLength(1)
  await say('/approve', 'bob')
  expect(bridge.permissionAnswers).toHaveLength(2)

  // Bob doesn't read what the stranger writes to the bot alone, and all would wait for him.
  await channel.handleInbound(anEnvelope({ text: 'go', senderId: 'eve', chatId: 'eve' }))
  bridge.answer = () => new Promise(() => {})
  void channel.handleInbound(anEnvelope({ text: 'go on', senderId: 'eve', chatId: 'eve' }))
  await expect.poll(() => channel.activePrompts.size).toBe(1)
  // The id is read from the running turn. That turn's chat decides whom to ask, here Eve's own,
  // even if the shared session was opened for the group.
  bridge.emit('permissionRequest', { ...ask('3'), sessionId: [...channel.activePrompts.keys()][0]! })
  await expect.poll(() => bridge.permissionAnswers).toHaveLength(3)
})
