import { expect, it } from 'vitest'
import type { ChatMessage } from '../model/model-client'
import { buildChatMessages } from './chat-messages'
import { writeConversation } from './written-conversation'

it('keeps an earlier summary whole where all else has to be shortened', () => {
  const summary = Array.from({ length: 100 }, (_, i) => `Decision ${i}: so and so.`).join('\n')
  const payload = { type: 'system', subtype: 'compaction', systemPayload: { summary } } as const
  const record = { ...payload, uuid: 'a', sessionId: 's', timestamp: new Date().toISOString() }
  const answers: ChatMessage[] = Array.from({ length: 100 }, () => ({
    role: 'assistant',
    content: 'Long answer. '.repeat(200),
  }))
  const text = writeConversation([...buildChatMessages([record], { skills: [] }), ...answers], 40_000)
  expect(text).toContain(summary)
  expect(text.length).toBeLessThan(41_000)
})
