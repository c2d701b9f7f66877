/*
 * Follows one chat through being released from memory and used again, on a test server with a
 * scripted model. The steps are one long test because each needs the state left by the one before:
 * saved messages, then release, then loading by an annotation, a new turn and a compaction. Rest
 * is simulated by setting the times of last use back, not by waiting.
 */
import { getSessionScopedToolCallbacks } from '@lumet/session-tools-core/session-tool-callbacks'
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startSessionServer, type SessionServer } from './fixtures/session-server'
import { fakeAgent } from './fixtures/test-context'
import { createManagedSession } from './managed-session'
import { releaseRestingChats } from './chat-release'

let server: SessionServer

beforeAll(async () => {
  // Requests that offer tools are the chat's turns, the others get a title. The check for "First"
  // further down picks its request by the same mark.
  server = await startSessionServer(({ tools }) => ({ text: tools ? 'An answer' : 'A title' }))
})
afterAll(() => server.close())

test('a chat that nobody has needed for a while leaves the memory, and goes on as if it had not', async () => {
  const { manager, workspace, model } = server
  const { context } = manager
  const { id } = await manager.createSession(workspace.id)
  const managed = context.sessions.get(id)!
  const say = async (text: string) => {
    await manager.sendMessage(managed.id, text)
    await vi.waitFor(() => expect(managed.isProcessing).toBe(false))
  }
  await say('First')
  await manager.flushAllSessions()
  const read = async () => (await manager.getSession(managed.id))!.messages.map(({ content }) => content)
  const before = await read()
  const { id: messageId } = managed.messages.at(-1)!
  const listed = manager.getSessions(workspace.id).find((session) => session.id === managed.id)
  // Twenty chats are kept whatever their age. These twenty are used later than the tested one and
  // hold both messages and an agent, which pushes it out of the kept ones.
  for (let n = 0; n < 20; n++) {
    const messages = [{ id: `m${n}`, role: 'user' as const, content: 'Hi', timestamp: Date.now() }]
    const other = createManagedSession({ id: `other-${n}` }, workspace, { messages, messagesLoaded: true })
    const dadud = fakeAgent({ destroy() {}, dispose() {} })
    context.sessions.set(other.id, Object.assign(other, { lastMessageAt: Date.now(), dadud }))
  }

  // Being surplus isn't enough: the chat was used moments ago, short of the five minutes that
  // messages rest.
  await releaseRestingChats(context)
  expect(managed.messages).not.toEqual([])
  expect(managed.dadud).not.toBeNull()
  // Both times are set, since the later of the two counts as the last use.
  Object.assign(managed, { messagesUsedAt: 1, lastMessageAt: 1 })
  await releaseRestingChats(context)
  expect(managed.messages).toEqual([])
  expect(managed.dadud).toBeNull()
  // They would keep the agent in memory.
  expect(getSessionScopedToolCallbacks(managed.id)).toEqual({})
  expect(manager.getSessions(workspace.id).find((session) => session.id === managed.id)).toEqual({
    ...listed,
    lastMessageAt: 1,
    availableSkillDetails: undefined,
  })

  // A window that shows it still.
  const annotation = { id: 'a', target: { source: { messageId }, selectors: [{ type: 'text-position' }] } }
  // Needs a message that is no longer in memory, so it works only if the chat is loaded again
  // first.
  await manager.addMessageAnnotation(managed.id, messageId, annotation as AnnotationV1)
  expect((await manager.getSession(managed.id))!.messages.at(-1)!.annotations).toHaveLength(1)

  await say('Second')
  expect(await read()).toEqual([...before, 'Second', 'An answer'])
  // The new agent must have been given the earlier talk, not just the new message.
  expect(JSON.stringify(model.requests.findLast(({ tools }) => tools)!.messages)).toContain('First')

  await say('/compact')
  const whole = await read()
  expect(whole.at(-1)).toBe('Compacted')
  Object.assign(managed, { messagesUsedAt: 1, lastMessageAt: 1 })
  await releaseRestingChats(context)
  expect(managed.messages).toEqual([])
  // The compacted chat also comes back from its file unchanged.
  expect(await read()).toEqual(whole)

  // Of those that stay, the programs of their sources end.
  const kept = context.sessions.get('other-0')!
  // The tested chat has no agent now, so the twenty others are within the number kept. This agent
  // stays, and only its sources are emptied after eight hours.
  const sync = vi.fn()
  Object.assign(kept, { lastMessageAt: 1, mcpPool: { sync } })
  await releaseRestingChats(context)
  expect(kept.dadud).not.toBeNull()
  expect(sync).toHaveBeenCalledExactlyOnceWith({})
})
