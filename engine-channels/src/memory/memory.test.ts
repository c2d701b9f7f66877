/*
 * Checks how a chat's messages become memory operations and how the kept facts reach the agent.
 * The phrases are tried directly on the parser, while the longer flows go through a recording
 * channel, whose sent texts and bridge prompts are compared in order. The memory behind that
 * channel is a plain list made anew per test, and messages are awaited one by one because their
 * order decides the outcome.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { aRecordingChannel } from '../testing/recording-channel'
import { anEnvelope } from '../testing/try-channel'
import { formatChannelMemoryContext } from './memory-context'
import { parseChannelMemoryIntent } from './memory-intents'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return () => vi.restoreAllMocks()
})

// A colon is optional after 记一下 but required after 记住, and it must touch the English word.
// "remember:" with nothing but blanks leaves an empty fact, which counts as no intent.
test.each([
  ['记住：喝茶\n和水', 'remember 喝茶\n和水'],
  ['记住喝茶', undefined],
  ['记一下喝茶', 'remember 喝茶'],
  ['Remember: tea', 'remember tea'],
  ['remember : tea', undefined],
  ['remember:  ', undefined],
  ['把这里的记忆清空', 'clear_request'],
  ['CLEAR memory', 'clear_request'],
  ['Confirm clear memory', 'clear_confirm'],
  ['what do you remember？', 'list'],
  ['/remember: tea', undefined],
])('%j means %s', (text, meaning) => {
  const intent = parseChannelMemoryIntent(text)
  expect(intent && (intent.kind === 'remember' ? `remember ${intent.text}` : intent.kind)).toBe(meaning)
})

function aMemory() {
  let facts: string[] = []
  return {
    appendChannelMemory: async (_target: unknown, fact: string) => void facts.push(fact),
    readChannelMemory: async () => facts.join('\n'),
    clearChannelMemory: async () => {
      // Taken before the list is replaced, or it would be false every time.
      const changed = facts.length > 0
      facts = []
      return { changed }
    },
  }
}

test('a chat tells the bot what to remember, and the agent hears of it with its next turn', async () => {
  const classify = vi.fn(async () => ({ intent: 'clear_all', confidence: 0.9 }))
  const { channel, bridge } = aRecordingChannel(
    {},
    { channelMemory: aMemory(), memoryIntentClassifier: { classifyChannelMemoryIntent: classify } },
  )
  const say = (text: string) => channel.handleInbound(anEnvelope({ text }))
  await say('hello')
  await say('remember: Ann likes tea')
  await say('/remember-channel and milk')
  await say('what do you remember?')
  await say('so?')
  await say('and?')
  // The commands are missing here. The memory precedes the first question after it changed and is
  // not repeated with the next.
  expect(bridge.prompts.map(({ text }) => text)).toEqual([
    'hello',
    `${formatChannelMemoryContext('Ann likes tea and milk')}\n\nso?`,
    'and?',
  ])
  await say('confirm clear memory')
  await say('please forget all that')
  await say('confirm clear memory')
  // The call is for "please forget all that"; "hello" and "so?" match no phrase either, but go to
  // the agent unclassified.
  expect(classify).toHaveBeenCalledTimes(1)
  expect(channel.sent.filter((text) => !text.startsWith('Answer'))).toEqual([
    'Channel memory updated.',
    'Channel memory updated.',
    'Ann likes tea and milk',
    'No pending clear request. Say "清空记忆" first.',
    'This clears channel memory for this chat. Say "确认清空记忆" or "confirm clear memory" to proceed.',
    'Channel memory cleared.',
  ])
})

test('a memory that can not be read delays no turn, and is tried again with the next', async () => {
  const channelMemory = aMemory()
  await channelMemory.appendChannelMemory(undefined, 'tea')
  const { channel, bridge } = aRecordingChannel({ instructions: 'Be kind.' }, { channelMemory })
  // The first read fails once; later reads run the real method again.
  vi.spyOn(channelMemory, 'readChannelMemory').mockRejectedValueOnce(new Error('disk'))
  for (const text of ['one', 'two']) await channel.handleInbound(anEnvelope({ text }))
  expect(bridge.prompts.map(({ text }) => text)).toEqual([
    'Be kind.\n\none',
    `${formatChannelMemoryContext('tea')}\n\nBe kind.\n\ntwo`,
  ])
})

test('a long memory is cut, and says so', () => {
  // One character more than the 12,000 that are kept.
  const text = formatChannelMemoryContext('x'.repeat(12_001))
  expect(text).toMatch(
    /^Channel memory for this chat \(truncated; .*\nx{12000}\n\[Channel memory truncated\]\n/,
  )
})
