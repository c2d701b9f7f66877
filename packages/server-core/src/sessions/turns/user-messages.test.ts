import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test } from 'vitest'
import { addAuthRequest, finishAuthRequest, formatAuthResultMessage } from '../requests/auth-messages'
import { addPlan } from './plan-messages'
import {
  addUserMessage,
  buildUserMessage,
  editUserMessage,
  interruptTurn,
  takeUpQueuedMessage,
} from './user-messages'

const message = (id: string, role: Message['role'], fields: Partial<Message> = {}): Message => ({
  id,
  role,
  content: id,
  timestamp: 1,
  ...fields,
})

test('a message waits in the queue until it is taken up', () => {
  const waiting = buildUserMessage({ id: 'q', content: 'Next', timestamp: 5, isQueued: true })
  const queued = addUserMessage([], waiting, 'page-1')
  expect(queued.events).toEqual([
    { type: 'user_message', message: waiting, status: 'queued', optimisticMessageId: 'page-1' },
  ])
  const messages = [...queued.messages, message('answer', 'assistant')]
  const taken = takeUpQueuedMessage(messages, 'q', { status: 'processing', timestamp: 9 })
  expect(taken.messages).toMatchObject([{ id: 'answer' }, { ...waiting, isQueued: false, timestamp: 9 }])
  expect(taken.events).toMatchObject([{ message: { id: 'q', isQueued: false }, status: 'processing' }])
})

test('a stop takes the queued messages back and ends what ran', () => {
  const messages = [
    message('u', 'user'),
    message('t', 'tool', { toolStatus: 'executing' }),
    ...['q1', 'q2', 'hidden'].map((id) => message(id, 'user', { isQueued: true })),
  ]
  const queue = [
    { messageId: 'q1', message: 'One' },
    { messageId: 'q2', message: 'Two' },
    { messageId: 'hidden', message: 'From the system', options: { hidden: true } },
  ]
  const stopped = interruptTurn(messages, queue, { timestamp: 5 })
  expect(stopped.messages).toMatchObject([
    { id: 'u' },
    { id: 't', toolStatus: 'error', toolResult: 'Interrupted', isError: true },
    { role: 'info', content: 'Response interrupted' },
  ])
  expect(stopped.events).toEqual([
    { type: 'interrupted', message: stopped.messages.at(-1), queuedMessages: ['One', 'Two'] },
  ])
  expect(interruptTurn([], [], { silent: true, timestamp: 5 })).toMatchObject({
    messages: [],
    events: [{ type: 'interrupted' }],
  })
})

test('only the latest user message can be edited, and what followed it goes', () => {
  const attachments: Message['attachments'] = []
  const latest = message('u2', 'user', { textElements: [], attachments })
  const messages = [message('u1', 'user'), message('a1', 'assistant'), latest, message('a2', 'assistant')]
  const edited = editUserMessage(messages, 'u2', '  New text ', 9)
  const replaced = { id: 'u2', role: 'user', content: 'New text', timestamp: 9, attachments }
  expect(edited.messages).toEqual([...messages.slice(0, 2), replaced])
  expect(edited.events).toMatchObject([{ message: replaced, truncateAfterMessageId: 'u2' }])
  expect(() => editUserMessage(messages, 'x', 'New', 9)).toThrow('Message x not found')
  expect(() => editUserMessage(messages, 'a1', 'New', 9)).toThrow('Only user messages can be edited')
  expect(() => editUserMessage(messages, 'u1', 'New', 9)).toThrow(
    'Only the latest sent message can be edited',
  )
  expect(() => editUserMessage(messages, 'u2', ' \n', 9)).toThrow('Message content cannot be empty')
})

test('a submitted plan ends the call that submitted it', () => {
  const call = message('t', 'tool', { toolName: 'mcp__session__SubmitPlan', toolStatus: 'executing' })
  expect(addPlan([call], { path: '/p.md', text: '# Plan' }, 5).messages).toMatchObject([
    { toolStatus: 'completed', toolResult: 'Plan submitted for review' },
    { id: expect.stringMatching(/^plan-/) as string, role: 'plan', content: '# Plan', planPath: '/p.md' },
  ])
})

test('a sign-in request is answered once, and the agent is told how', () => {
  const request = {
    requestId: 'r',
    type: 'credential',
    sessionId: 's',
    sourceSlug: 'crm',
    sourceName: 'CRM',
    mode: 'basic',
  } as const
  const { messages } = addAuthRequest([], request, 5)
  expect(messages).toMatchObject([
    {
      content: 'Authentication required for CRM',
      authRequestId: 'r',
      authStatus: 'pending',
      authCredentialMode: 'basic',
    },
  ])
  const result = { requestId: 'r', sourceSlug: 'crm', success: false }
  const cancelled = finishAuthRequest(messages, { ...result, cancelled: true })
  expect(cancelled.messages).toMatchObject([{ authStatus: 'cancelled' }])
  expect(finishAuthRequest(cancelled.messages, { ...result, success: true }).messages).toBe(
    cancelled.messages,
  )

  expect([
    formatAuthResultMessage({ ...result, cancelled: true }),
    formatAuthResultMessage(result),
    formatAuthResultMessage({ ...result, success: true }),
    formatAuthResultMessage({ ...result, success: true, email: 'a@b.c', workspace: 'W' }),
  ]).toEqual([
    'Authentication cancelled for crm.',
    'Authentication failed for crm: Unknown error',
    'Authentication completed for crm. Credentials have been saved.',
    'Authentication completed for crm. Signed in as a@b.c. Connected to workspace: W. Credentials have been saved.',
  ])
})
