/*
 * Checks that writeConversation, given far more than its token limit, shortens the right passages:
 * summaries, the user's words and the unanswered result stay whole while long answers and old
 * results give way. The last test measures where shortening begins.
 */
import { expect, it } from 'vitest'
import type { ChatMessage } from '../model/chat-types'
import { buildChatMessages } from './chat-messages'
import { countTokens, writeConversation } from './written-conversation'

it('keeps an earlier summary whole where all else has to be shortened', () => {
  const summary = Array.from({ length: 100 }, (_, i) => `Decision ${i}: so and so.`).join('\n')
  const payload = { type: 'system', subtype: 'compaction', systemPayload: { summary } } as const
  const record = { ...payload, uuid: 'a', sessionId: 's', timestamp: new Date().toISOString() }
  // Each answer counts about 800 tokens, so the hundred exceed the 15,000 many times over. The
  // summary has some 2,400 characters, under the 5,000 that a third of the limit grants it as
  // least length.
  const answers: ChatMessage[] = Array.from({ length: 100 }, () => ({
    role: 'assistant',
    content: 'Long answer. '.repeat(200),
  }))
  const text = writeConversation([...buildChatMessages([record], { skills: [] }), ...answers], 15_000)
  expect(text).toContain(summary)
  expect(countTokens(text)).toBeLessThan(15_500)
})

it('keeps what the user asked for and the last result whole where earlier results have to be shortened', () => {
  const list = (name: string) => Array.from({ length: 40 }, (_, i) => `${name} ${6000 + i}.`).join('\n')
  const messages = Array.from({ length: 100 }, (_, i): ChatMessage[] => [
    { role: 'user', content: i === 0 ? list('Leave out account') : 'And the next month?' },
    { role: 'assistant', content: 'Let me look.' },
    { role: 'tool', tool_call_id: `${i}`, content: i === 99 ? list('Due:') : 'Invoice, paid. '.repeat(200) },
  ])
  // All user messages and the last result come to roughly 1,500 tokens, within their third of
  // 5,000.
  const text = writeConversation(messages.flat(), 15_000)
  expect(text).toContain(list('Leave out account'))
  expect(text).toContain(list('Due:'))
  expect(countTokens(text)).toBeLessThan(15_500)
})

it.each([
  ['An answer in English. ', 3000],
  ['用中文回答。', 900],
])('takes as much of "%s" as a model can read', (sentence, length) => {
  const say = (count: number) => {
    // repeat drops the fraction: 3000 / 22 gives 136 sentences, about 850 tokens; six Chinese
    // signs fit 900 exactly.
    const content = sentence.repeat(count / sentence.length)
    return writeConversation([{ role: 'assistant', content }], 1000).includes(content)
  }
  expect([say(length), say(2 * length)]).toEqual([true, false])
})
