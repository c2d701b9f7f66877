/*
 * Answers auth requests in a test context where sending to the agent and saving a credential are
 * mocks, while the source's config is a real file in the session's workspace. Before each test,
 * session 'one' gets a single pending request r1 for github, and tests that need another kind
 * replace its messages. They then look at three places: what was saved, what the request's message
 * says now, and what the agent was told.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { saveSourceConfig } from '@lumet/shared/sources/save-source'
import { loadSourceConfig } from '@lumet/shared/sources/source-folders'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { SourceRuntime } from '../agents/source-seams'
import { createTestContext, type TestContext } from '../fixtures/test-context'
import type { ManagedSession } from '../managed-session'
import { completeAuthRequest, respondToCredential } from './auth-requests'

/**
 * Leaves out the type, since a test can store the same source as mcp or as api.
 */
const ABOUT = { id: 'github', name: 'GitHub', slug: 'github', enabled: true, provider: 'github' }

const sendMessage = vi.fn(async () => {})
const saveCredential = vi.fn<SourceRuntime['saveCredential']>(async () => {})
let context: TestContext
let managed: ManagedSession

beforeEach(() => {
  // The mocks are shared by the whole module, so calls from an earlier test would otherwise count
  // in the next one.
  vi.clearAllMocks()
  context = createTestContext({ sendMessage, ensureMessagesLoaded: async () => {} })
  context.sourceRuntime = { saveCredential } as Partial<SourceRuntime> as SourceRuntime
  managed = context.addSession('one', { messages: [createRequest({})] })
  const folder = join(managed.workspace.rootPath, 'sources', 'github')
  mkdirSync(folder, { recursive: true })
  const mcp = { transport: 'http', url: 'https://mcp.example.com', authType: 'bearer' }
  // The source is looked up under the workspace's root path. Without this file an answer would end
  // as failed with "not found" before anything is saved.
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ ...ABOUT, type: 'mcp', mcp }))
})

function createRequest(fields: Partial<Message>): Message {
  const auth = { authRequestId: 'r1', authSourceSlug: 'github', authStatus: 'pending' } as const
  // The given fields come last, so they override the pending defaults.
  return { id: 'm1', role: 'auth-request', content: '', timestamp: 1, ...auth, ...fields }
}

describe('a typed credential', () => {
  test.each([
    {
      mode: 'basic',
      response: { username: 'me', password: 'x' },
      stored: '{"username":"me","password":"x"}',
    },
    { mode: 'multi-header', response: { headers: { 'X-Key': '1', 'X-App': '2' } } },
    { mode: 'bearer', response: { value: 'token' }, stored: 'token' },
    { mode: 'header', response: { value: 'key' }, stored: 'key' },
  ] as const)('of mode $mode is saved, and the agent goes on', async ({ mode, response, ...rest }) => {
    managed.messages = [createRequest({ authCredentialMode: mode })]
    expect(await respondToCredential(context, 'one', 'r1', response)).toBe(true)
    // The multi-header row has no stored value of its own; its headers are expected as one JSON
    // object.
    const stored = 'stored' in rest ? rest.stored : '{"X-Key":"1","X-App":"2"}'
    expect(saveCredential.mock.calls[0]?.[1]).toBe(stored)
    expect(managed.messages[0]?.authStatus).toBe('completed')
    expect(managed.enabledSourceSlugs).toEqual(['github'])
    expect(context.events).toContainEqual(
      expect.objectContaining({ type: 'sources_changed', enabledSourceSlugs: ['github'] }),
    )
    const text = 'Authentication completed for github. Credentials have been saved.'
    expect(sendMessage).toHaveBeenCalledExactlyOnceWith('one', text)
  })

  test('of several headers is sent under the names that its form asked for', async () => {
    const { rootPath } = managed.workspace
    const api = { baseUrl: 'https://api.example.com', authType: 'header' } as const
    // Replaces the mcp config from the setup. This one has no header names, so those read back
    // below can only come from the answer.
    saveSourceConfig(rootPath, { ...ABOUT, type: 'api', api })
    managed.messages = [createRequest({ authCredentialMode: 'multi-header' })]
    await respondToCredential(context, 'one', 'r1', { headers: { 'X-Key': '1', 'X-App': '2' } })
    expect(loadSourceConfig(rootPath, 'github')?.api?.headerNames).toEqual(['X-Key', 'X-App'])
  })

  // The source lies at mcp.example.com, and each row records api.example.com in just one of the
  // two fields, so either check has to refuse by itself.
  test.each<Partial<Message>>([
    { authSourceUrl: 'https://api.example.com' },
    { authSourceOrigins: ['https://api.example.com'] },
  ])('is not given to another address than its form showed (%j)', async (shown) => {
    managed.messages = [createRequest(shown)]
    await respondToCredential(context, 'one', 'r1', { value: 'token' })
    expect(saveCredential).not.toHaveBeenCalled()
    expect(managed.messages[0]?.authStatus).toBe('failed')
  })

  test('counts once, whichever window sends it first', async () => {
    const response = { value: 'token' }
    // All three calls start before one is awaited. The first r1 marks the request as being
    // answered, the second finds that mark, and 'other' matches no message.
    const answers = ['r1', 'r1', 'other'].map((id) => respondToCredential(context, 'one', id, response))
    expect(await Promise.all(answers)).toEqual([true, false, false])
    // The mark is gone by now; this time the completed status refuses the answer.
    expect(await respondToCredential(context, 'one', 'r1', response)).toBe(false)
    expect(sendMessage).toHaveBeenCalledTimes(1)
  })

  test('that can’t be saved ends the request as failed', async () => {
    // Rejects a single call, so later tests get the working mock back.
    saveCredential.mockRejectedValueOnce(new Error('The disk is full'))
    await respondToCredential(context, 'one', 'r1', { value: 'token' })
    expect(managed.messages[0]).toMatchObject({ authStatus: 'failed', authError: 'The disk is full' })
    expect(sendMessage).toHaveBeenCalledWith('one', expect.stringContaining('github: "The disk is full"'))
  })
})

test('a sign-in that succeeds after all is told once more, nothing else is', async () => {
  // Cancelling ends the pending state. The failure that follows is then dropped, but the success
  // still gets through, which gives two messages for three results.
  await respondToCredential(context, 'one', 'r1', { cancelled: true })
  const result = { requestId: 'r1', sourceSlug: 'github' }
  await completeAuthRequest(context, 'one', { ...result, success: false, error: 'Denied' })
  await completeAuthRequest(context, 'one', { ...result, success: true, email: 'me@example.test' })
  expect(sendMessage.mock.calls).toEqual([
    ['one', 'Authentication cancelled for github.'],
    [
      'one',
      'Authentication completed for github. Signed in as me@example.test. Credentials have been saved.',
    ],
  ])
})
