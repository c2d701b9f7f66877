/*
 * Sends messages through a recording channel and compares what the engine was asked, what was sent
 * back and which hooks ran. Tests of overlapping turns hold the engine's answers back: they start
 * a message without awaiting it, wait until its prompt has arrived, act, and then answer by hand.
 * Awaiting such a message any earlier would hang, unless it is merely collected for a later turn.
 * What goes to console.error is caught in `log`, afresh for each test.
 */
import { writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChannelEnvelope } from '../envelope'
import { getChannelFile } from '../files/channel-files'
import { PairingStore } from '../gates/pairing-store'
import { aRecordingChannel } from '../testing/recording-channel'
import { anEnvelope } from '../testing/try-channel'

let log: string[]
beforeEach(() => {
  log = []
  vi.spyOn(console, 'error').mockImplementation((line: string) => void log.push(line))
  // Vitest runs a function that beforeEach returns as the clean-up after the test.
  return () => vi.restoreAllMocks()
})

/** A channel whose engine answers each prompt when the test says so. */
function aSlowChannel(settings = {}) {
  const { channel, bridge } = aRecordingChannel(settings)
  const answers: ((text: string) => void)[] = []
  // Each prompt leaves its resolver here, so `answers[0]` settles the first prompt and
  // `answers[1]` the second.
  bridge.answer = () => new Promise((resolve) => answers.push(resolve))
  // The text doubles as the message id, which is how hooks such as "end first" tell the turns
  // apart.
  const say = (text: string, fields: Partial<ChannelEnvelope> = {}) =>
    channel.handleInbound(anEnvelope({ text, messageId: text, ...fields }))
  // A prompt goes out some asynchronous steps after `say`, so a test must wait for the count
  // before it touches `answers`.
  const asked = (count: number) => expect.poll(() => answers.length).toBe(count)
  return { channel, bridge, answers, say, asked }
}

test('a stranger is let in by code', async () => {
  const { channel, bridge } = aRecordingChannel({ senderPolicy: 'pairing' })
  await channel.handleInbound(anEnvelope())
  const code = /approve bot (\w{8})$/.exec(channel.sent[0]!)![1]!
  new PairingStore('bot').approve(code)
  await channel.handleInbound(anEnvelope())
  expect(channel.sent.slice(1)).toEqual(['Answer to hello'])
  expect(bridge.openedSessions).toMatchObject([{ cwd: '/work' }])
  // The two halves of handling a message are called separately here. processInbound uses up the
  // mark that preflight set, so the same envelope can't go through twice.
  const envelope = anEnvelope()
  expect(channel.preflightInbound(envelope)).toBe(true)
  await channel.processInbound(envelope)
  await expect(channel.processInbound(envelope)).rejects.toThrow('without a successful preflightInbound')
})

// With a limit of 2, "one" falls out while "two" and "three" stay, and the blank message takes no
// place. The bracket in the name becomes a space, so that a name can't close its own label. The
// second question has neither history nor instructions before it: the first has drained the one
// and claimed the other.
test('a group is answered when it asks, with what it said before', async () => {
  const { channel, bridge } = aRecordingChannel({ groupHistoryLimit: 2, instructions: 'Be kind.' })
  const inGroup = { isGroup: true, chatId: 'g' }
  for (const text of ['one', 'two', '  ', 'three'])
    await channel.handleInbound(anEnvelope({ ...inGroup, text, senderName: 'B]ob' }))
  // Four messages without a mention lead to no prompt, and to no line in the log either.
  expect([log, bridge.prompts]).toEqual([[], []])
  for (const text of ['what?', 'and?'])
    await channel.handleInbound(anEnvelope({ ...inGroup, isMentioned: true, text }))
  expect(bridge.prompts.map(({ text }) => text)).toEqual([
    [
      'Be kind.',
      '',
      '[Chat messages since your last reply - for context]',
      '- [B ob] two',
      '- [B ob] three',
      '',
      '[Current message - respond to this]',
      '[Ann] what?',
    ].join('\n'),
    '[Ann] and?',
  ])
})

test('what is read the next morning is known to be from the evening before', async () => {
  const { channel, bridge } = aRecordingChannel({ groupHistoryLimit: 2 })
  // Month 0 is January, and the parts are local time, as is the 21:00 expected below. Preflight
  // keeps a time that lies this far back instead of setting the present one.
  const inGroup = { isGroup: true, chatId: 'g', writtenAt: new Date(2026, 0, 2, 21).getTime() }
  await channel.handleInbound(anEnvelope({ ...inGroup, text: 'I am late' }))
  await channel.handleInbound(anEnvelope({ ...inGroup, isMentioned: true, text: 'who comes tomorrow?' }))
  expect(bridge.prompts[0]!.text).toMatch('I am late (Fri Jan 02 2026 21:00)\n')
  expect(bridge.prompts[0]!.text).toMatch(
    'who comes tomorrow?\n\nThis message is from Fri Jan 02 2026 21:00:',
  )
})

// Both senders share one session. Ann's "yes" is written while the first turn runs, so it is older
// than the answer that comes before its own turn, and gets the note. The last "yes" is written
// after both answers and gets none.
test('a yes that waits behind the answer to somebody else is known to be none to that', async () => {
  const { channel, bridge } = aRecordingChannel({ sessionScope: 'thread' })
  const say = (text: string, senderId: string) =>
    channel.handleInbound(anEnvelope({ isGroup: true, isMentioned: true, text, senderId }))
  bridge.answer = async () => {
    // The note depends on a strict comparison of milliseconds. Without a pause, message and answer
    // could fall into the same one.
    await sleep(5)
    return 'Shall I delete M1?'
  }
  await Promise.all([say('M2 is to make 350', 'li'), say('yes', 'ann')])
  await say('yes', 'li')
  const isCrossed = bridge.prompts.map(({ text }) => text.includes('before your last answer was there'))
  expect(isCrossed).toEqual([false, true, false])
})

test('a message whose file takes long is not overtaken by the next, but by a command', async () => {
  const { channel, bridge } = aRecordingChannel({ dispatchMode: 'followup' })
  const [picture, question] = [anEnvelope({ text: '(image)' }), anEnvelope({ text: 'what is it?' })]
  // Both are let in before either is processed, and this fixes their order: picture, then
  // question.
  for (const envelope of [picture, question]) expect(channel.preflightInbound(envelope)).toBe(true)
  // Not awaited, since it waits for the picture, which is processed only further down. The command
  // takes no place in the order and is answered in between.
  const second = channel.processInbound(question)
  await channel.handleInbound(anEnvelope({ text: '/who' }))
  expect([channel.sent.length, bridge.prompts]).toEqual([1, []])
  await Promise.all([channel.processInbound(picture), second])
  expect(bridge.prompts.map(({ text }) => text.split('\n')[0])).toEqual(['(image)', 'what is it?'])
})

test('a new message stops the running turn, whose answer is never sent', async () => {
  const { channel, bridge, answers, say, asked } = aSlowChannel()
  const first = say('first')
  await asked(1)
  bridge.emit('textChunk', 'session-1', 'I beg')
  const second = say('second')
  // The cancellation must have been asked for before the next chunk is emitted, or that chunk
  // would still count as part of a running turn.
  await expect.poll(() => bridge.cancelled).toEqual(['session-1'])
  bridge.emit('textChunk', 'session-1', 'in')
  // The stopped turn still has to settle: the second one is queued behind it and is asked only
  // then.
  answers[0]!('I begin')
  await asked(2)
  answers[1]!('Better.')
  await Promise.all([first, second])
  expect(channel.sent).toEqual(['Better.'])
  expect(bridge.prompts[1]!.text).toMatch(/^\[The user sent a new message while .*\n\nsecond$/)
  // The chunk "in" came after the stop and has no hook. The first turn ends as cancelled, with
  // neither "completed" nor "failed".
  expect(channel.hooks).toEqual([
    ...['started', 'chunk I beg', 'cancelled steer', 'end first'],
    ...['started', 'completed', 'end second'],
  ])
})

test('pictures that were sent together do not stop each other', async () => {
  const { channel, bridge, answers, say, asked } = aSlowChannel()
  // The same sender in the default mode would normally stop the running turn. The shared album id
  // prevents that, so the second picture queues and its prompt comes after the first answer.
  const turns = ['compare these', '(image)'].map((text) => say(text, { albumId: '5' }))
  await asked(1)
  answers[0]!('Both?')
  await asked(2)
  answers[1]!('The second is larger.')
  await Promise.all(turns)
  expect(bridge.cancelled).toEqual([])
  expect(channel.sent).toEqual(['Both?', 'The second is larger.'])
})

test('people who ask at the same time in one group all get their answers', async () => {
  const { channel, bridge, answers, say, asked } = aSlowChannel({ sessionScope: 'thread' })
  // Two senders in one session: a message stops a running turn only if that turn is the sender's
  // own, so cem's question waits behind ben's.
  const turns = ['ben', 'cem'].map((senderId) =>
    say('where to?', { senderId, isGroup: true, isMentioned: true }),
  )
  await asked(1)
  answers[0]!('To Rome')
  await asked(2)
  answers[1]!('To Oslo')
  await Promise.all(turns)
  expect(bridge.cancelled).toEqual([])
  expect(channel.sent).toEqual([expect.stringContaining('To Rome'), expect.stringContaining('To Oslo')])
})

test('a turn that breaks off because it was stopped is no failure', async () => {
  const { channel, bridge } = aRecordingChannel()
  let breakOff = () => {}
  // This engine settles its prompt only by rejecting, and does so when it is told to cancel. The
  // poll below makes sure that `breakOff` is set by then.
  bridge.answer = () => new Promise((_resolve, reject) => (breakOff = () => reject(new Error('aborted'))))
  bridge.cancelSession = async () => breakOff()
  const first = channel.handleInbound(anEnvelope())
  await expect.poll(() => bridge.prompts.length).toBe(1)
  // Applies to the second prompt; the first already holds its pending promise. Promise.all would
  // reject if the stopped turn passed on its "aborted".
  bridge.answer = () => 'Better.'
  await Promise.all([first, channel.handleInbound(anEnvelope())])
  expect(channel.sent).toEqual(['Better.'])
})

test('whoever wrote while another turn ran hears of it when theirs fails', async () => {
  const { channel, bridge, answers, say, asked } = aSlowChannel({ dispatchMode: 'collect' })
  const first = say('first')
  await asked(1)
  // Completes as soon as the message is collected, so no caller is left to receive the later
  // error. That is why it has to be told in the chat.
  await say('second')
  bridge.answer = () => {
    throw new Error('no model')
  }
  answers[0]!('')
  await first
  await expect.poll(() => channel.sent).toEqual(['Sorry, something went wrong processing your message.'])
})

// One session serves both chats, but what was collected is split by chat: "second" and "fourth"
// make one prompt, "third" another. Bob's chat goes first because its first message waited
// longest. The single scope also puts the sender's name before each text.
test('those who share a session from chats of their own are answered each in theirs', async () => {
  const { bridge, answers, say, asked } = aSlowChannel({
    dispatchMode: 'collect',
    sessionScope: 'single',
  })
  const first = say('first')
  await asked(1)
  await say('second', { chatId: 'of bob' })
  await say('third')
  await say('fourth', { chatId: 'of bob' })
  // The collected turns are answered at once, so the test needs to release the first one only.
  bridge.answer = () => ''
  answers[0]!('')
  await first
  await expect.poll(() => bridge.prompts).toHaveLength(3)
  expect(bridge.prompts.slice(1).map(({ text }) => text)).toEqual([
    '[Ann] second\n\n[Ann] fourth',
    '[Ann] third',
  ])
})

// Put together, "!" and "rm x" begin like a line for the shell. A merged message skips the look
// for commands and goes to the agent as text, with the images of both, whichever field they came
// in.
test('collected messages become one turn, which is no command though it may read like one', async () => {
  const { channel, bridge, answers, say, asked } = aSlowChannel({
    dispatchMode: 'collect',
    allowedUsers: ['ann'],
  })
  const shellCommand = vi.fn()
  const first = say('first')
  await asked(1)
  Object.assign(bridge, { shellCommand })
  await say('!', { imageBase64: 'x', imageMimeType: 'image/png' })
  const attachments = [{ type: 'image' as const, data: 'y', mimeType: 'image/png' }]
  await say('rm x', { attachments })
  answers[0]!('')
  await first
  await asked(2)
  expect(shellCommand).not.toHaveBeenCalled()
  const images = ['x', 'y'].map((data) => ({ data, mimeType: 'image/png' }))
  expect(bridge.prompts[1]).toEqual({ sessionId: 'session-1', text: '!\n\nrm x', images })
  answers[1]!('Done.')
  // The merged turn bears the id of the last message in it, hence "end rm x".
  await expect
    .poll(() => channel.hooks)
    .toEqual([
      ...['started', 'buffered !', 'buffered rm x', 'completed', 'end first'],
      ...['drained !,rm x', 'started', 'completed', 'end rm x'],
    ])
  expect(channel.sent).toEqual(['Done.'])
})

test('what comes while a cancellation is open is shown only if that fails', async () => {
  const { channel, bridge, answers, say, asked } = aSlowChannel()
  channel.registerCancelCommand()
  const first = say('first')
  await asked(1)
  // A refused cancellation leaves the turn running: the chunk sent before the refusal is known and
  // the one after it both show up.
  bridge.cancelSession = () => Promise.reject(new Error('busy'))
  const refused = say('/cancel')
  bridge.emit('textChunk', 'session-1', 'a')
  await refused
  bridge.emit('textChunk', 'session-1', 'b')
  expect(channel.hooks).toEqual(['started', 'chunk a', 'chunk b'])

  let accept: (() => void) | undefined
  bridge.cancelSession = () => new Promise((resolve) => (accept = resolve))
  const cancelled = say('/cancel')
  // Once `accept` is set, the cancellation is open. The chunk and even the whole answer then
  // arrive before it is accepted, and neither may be shown.
  await expect.poll(() => accept).toBeDefined()
  bridge.emit('textChunk', 'session-1', 'c')
  answers[0]!('abc')
  accept!()
  await Promise.all([cancelled, first])
  expect(channel.sent).toEqual(['Failed to cancel current request.', 'Cancelled current request.'])
  // The first three hooks were checked above. "chunk c" and "completed" are missing, as the
  // accepted cancellation outweighs the answer that came first.
  expect(channel.hooks.slice(3)).toEqual(['cancelled cancel_command', 'end first'])
  await say('/cancel')
  expect(channel.sent.at(-1)).toBe('No request is currently running.')
})

test('a cleared conversation drops what waits, and gives up a turn that hangs', async () => {
  vi.useFakeTimers()
  const { channel, answers, say } = aSlowChannel({ dispatchMode: 'followup' })
  const first = say('first')
  // Advancing by a millisecond also lets pending promises go on, so the first prompt is out before
  // the second message is queued.
  await vi.advanceTimersByTimeAsync(1)
  const second = say('second')
  await vi.advanceTimersByTimeAsync(1)
  const cleared = say('/clear')
  // The first turn never reacts to its cancellation, so /clear completes only once its waiting
  // time is over; 3000 ms cover that.
  await vi.advanceTimersByTimeAsync(3000)
  await cleared
  expect(channel.sent).toEqual(['Session cleared. The next message starts a fresh conversation.'])
  expect(log).toContainEqual(expect.stringContaining('/clear abandoned a wedged turn for session session-1'))
  // The late answer frees the queue but is not sent. The second turn then finds that the session's
  // generation has changed, and drops itself without a "started".
  answers[0]!('late')
  await Promise.all([first, second])
  expect(log).toContainEqual(expect.stringContaining('dropped queued turn from ann'))
  expect(channel.hooks).toEqual(['started', 'cancelled clear', 'end first'])
  // Nobody answers this one, so it can't be awaited. It shows that a new session is opened and
  // that no generation of the old one is kept.
  void say('third')
  await vi.advanceTimersByTimeAsync(1)
  expect(channel.router.getAll()).toMatchObject([{ sessionId: 'session-2' }])
  expect([channel.sent.length, channel.sessionGenerations.size]).toEqual([1, 0])
  // Restoring the mocks doesn't bring back the real timers.
  vi.useRealTimers()
})

test('what waits from somebody who is taken off the list never runs', async () => {
  const { bridge, answers, say, asked } = aSlowChannel({ senderPolicy: 'pairing', dispatchMode: 'followup' })
  const store = new PairingStore('bot')
  store.approve(store.createRequest('eve', 'Eve')!)
  // Both are let in while eve is on the list. The list is asked again when a queued turn starts,
  // so emptying the file stops the second, while the first is already with the engine. A dropped
  // turn completes without an error.
  const said = [say('first', { senderId: 'eve' }), say('second', { senderId: 'eve' })]
  await asked(1)
  writeFileSync(getChannelFile('bot', '-allowlist.json'), '[]')
  answers[0]!('Done')
  await Promise.all(said)
  expect(bridge.prompts).toHaveLength(1)
})

test('of what a group has said meanwhile, only what those say who may still write is asked', async () => {
  const settings = { senderPolicy: 'pairing', sessionScope: 'thread', dispatchMode: 'collect' }
  const { bridge, answers, say, asked } = aSlowChannel(settings)
  const path = getChannelFile('bot', '-allowlist.json')
  writeFileSync(path, '["ann", "eve", "bob", "cid"]')
  const inGroup = { isGroup: true, isMentioned: true }
  const first = say('first', inGroup)
  await asked(1)
  for (const senderId of ['eve', 'bob', 'cid'])
    await say(`of ${senderId}`, { ...inGroup, senderId, senderName: senderId })
  // Takes away the first and the last of those who were collected, so that neither end of the
  // buffer decides whether bob's message survives.
  writeFileSync(path, '["ann", "bob"]')
  answers[0]!('')
  await first
  await asked(2)
  expect(bridge.prompts[1]!.text).toBe('[bob] of bob')
})

// Both an engine that throws and a reply that can't be sent make the turn "failed" and reject the
// caller's promise. Neither blocks the queue: the third message is answered as usual.
test('a failed turn is reported, and the next one runs', async () => {
  const { channel, bridge } = aRecordingChannel()
  bridge.answer = () => {
    throw new Error('no model')
  }
  await expect(channel.handleInbound(anEnvelope())).rejects.toThrow('no model')
  bridge.answer = () => 'ok'
  channel.sendError = new Error('offline')
  await expect(channel.handleInbound(anEnvelope())).rejects.toThrow('offline')
  channel.sendError = undefined
  await channel.handleInbound(anEnvelope())
  expect(channel.sent).toEqual(['ok'])
  expect(channel.hooks).toEqual([
    'started',
    'failed',
    'end',
    'started',
    'failed',
    'end',
    'started',
    'completed',
    'end',
  ])
})

test('a long answer can go out in blocks, of which an intermediate remark is none', async () => {
  const { channel, bridge } = aRecordingChannel({
    blockStreaming: 'on',
    blockStreamingChunk: { minChars: 5, maxChars: 20 },
  })
  // "Hm." has 3 characters, fewer than the minimum of 5, and is still held when the boundary
  // discards it. The blank line then parts the blocks, and the rest goes out at the final flush.
  // The returned text repeats what was streamed, so it is not pushed again.
  bridge.answer = ({ sessionId }) => {
    bridge.emit('textChunk', sessionId, 'Hm.')
    bridge.emit('responseBoundary', sessionId)
    bridge.emit('textChunk', sessionId, 'First part.\n\nSecond')
    bridge.emit('textChunk', sessionId, ' part.')
    return 'First part.\n\nSecond part.'
  }
  await channel.handleInbound(anEnvelope())
  expect(channel.sent).toEqual(['First part.', 'Second part.'])
})

test.each([
  ['ann', {}, '$ ls\n```\na\n```\nExit code: 2'],
  // Everybody may write to an open bot, but not run commands.
  ['eve', {}, 'Answer to !ls'],
  ['ann', { isGroup: true, isMentioned: true }, 'Shell commands (`!`) are disabled in group chats.'],
])('a line for the shell from %s with %j', async (senderId, fields, reply) => {
  const { channel, bridge } = aRecordingChannel({ allowedUsers: ['ann'] })
  // With a shell at hand, what differs between the cases is the sender and the chat. The group's
  // refusal comes before a session is even looked up.
  Object.assign(bridge, { shellCommand: async () => ({ output: 'a', exitCode: 2 }) })
  await channel.handleInbound(anEnvelope({ text: '!ls', senderId, ...fields }))
  expect(channel.sent).toEqual([reply])
})

// "compress" is recognized by its other name and stays bare, as the engine needs the slash first.
// It doesn't claim the instructions, so the unknown command after it still brings them, and is
// labelled with its sender like ordinary text.
test('a command of the agent reaches it as it was written, also in a group and as the first message', async () => {
  const { channel, bridge } = aRecordingChannel({ instructions: 'Be kind.' })
  bridge.availableCommands = [{ name: 'compact', description: '', altNames: ['compress'] }]
  for (const text of ['/compress now', '/unknown'])
    await channel.handleInbound(anEnvelope({ isGroup: true, isMentioned: true, text }))
  expect(bridge.prompts.map(({ text }) => text)).toEqual(['/compress now', 'Be kind.\n\n[Ann] /unknown'])
})
