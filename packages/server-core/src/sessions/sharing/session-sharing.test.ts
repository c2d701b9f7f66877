/*
 * Checks sharing, updating and revoking with the network as the mocked part: `fetch` is replaced
 * by `request`, while the session's file and folders are real. The fresh context of each test
 * collects the pushed events, which show the busy state going on and off. The messages are set on
 * the managed session directly, so what reaches the service must come from memory and not from the
 * stored file.
 */
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { createSession } from '@lumet/shared/sessions/session-store'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestContext, type TestContext } from '../fixtures/test-context'
import { linkFormerFolder } from '../former-folders'
import type { ManagedSession } from '../managed-session'
import { revokeShare, shareToViewer, updateShare } from './session-sharing'

const request = vi.fn<typeof fetch>()
let context: TestContext
let managed: ManagedSession

beforeEach(async () => {
  vi.stubGlobal('fetch', request)
  context = createTestContext({ ensureMessagesLoaded: async () => {} })
  // This session is added for its workspace's root path. It has no stored file, which the last
  // test relies on.
  const { rootPath } = context.addSession('nowhere').workspace
  const { id } = await createSession(rootPath)
  // With the former folder linked to the session, a path into it must become the same placeholder
  // as one into the present folder.
  linkFormerFolder(join(rootPath, 'sessions', 'former'), id)
  managed = context.addSession(id, {
    name: 'Sales',
    messages: [
      { id: 'm1', role: 'user', content: `See ${rootPath}/sessions/${id}/data/a.csv`, timestamp: 1 },
      { id: 'm2', role: 'status', content: 'Compacting', timestamp: 2 },
      { id: 'm3', role: 'assistant', content: `It was ${rootPath}/sessions/former/b.csv`, timestamp: 3 },
    ],
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  // The mock is shared by the tests, so its recorded calls and unused answers would otherwise
  // count in the next one.
  request.mockReset()
})

const eventTypes = () => context.events.map(({ type }) => type)

test('a session is shared with what it holds now, and taken back', async () => {
  request.mockResolvedValueOnce(Response.json({ url: 'https://viewer.test/s/x1', id: 'x1' }))
  expect(await shareToViewer(context, managed.id)).toEqual({ success: true, url: 'https://viewer.test/s/x1' })
  const copy = JSON.parse(request.mock.calls[0]![1]!.body as string) as Record<string, unknown>
  // Arrays are compared by length too, so this also proves that the status message m2 was left
  // out.
  expect(copy).toMatchObject({
    name: 'Sales',
    messages: [
      { type: 'user', content: 'See {{SESSION_PATH}}/data/a.csv' },
      { type: 'assistant', content: 'It was {{SESSION_PATH}}/b.csv' },
    ],
  })
  expect(eventTypes()).toEqual(['async_operation', 'session_shared', 'async_operation'])

  request.mockResolvedValueOnce(new Response(null, { status: 500 }))
  expect(await revokeShare(context, managed.id)).toEqual({ success: false, error: 'Failed to revoke share' })
  // The id has to outlast a failed revoke, or the copy could not be taken back by a second try.
  expect(managed.sharedId).toBe('x1')
  // The service may have dropped it by itself.
  request.mockResolvedValueOnce(new Response(null, { status: 404 }))
  expect(await revokeShare(context, managed.id)).toEqual({ success: true })
  expect(managed.sharedId).toBeUndefined()
})

test('no copy stays of a session that was deleted while it was shared', async () => {
  // The deletion falls between the request and its answer, when the session does not yet know the
  // copy's id.
  request.mockImplementationOnce(async () => {
    managed.isDeleted = true
    return Response.json({ url: 'https://viewer.test/s/x1', id: 'x1' })
  })
  request.mockResolvedValueOnce(new Response(null, { status: 204 }))
  expect(await shareToViewer(context, managed.id)).toEqual({ success: false, error: 'Session not found' })
  expect(request.mock.lastCall).toMatchObject([expect.stringContaining('/s/api/x1'), { method: 'DELETE' }])
})

test('the copy of a deleted session goes once the service is there again, though the server has ended', async () => {
  request.mockRejectedValueOnce(new TypeError('fetch failed'))
  await context.deletedShares.revoke('x1')
  request.mockResolvedValueOnce(new Response(null, { status: 204 }))
  // A second context plays the next server, so the id must have been kept outside the first one.
  createTestContext().deletedShares.resume()
  await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2))
  expect(request.mock.lastCall).toMatchObject([expect.stringContaining('/s/api/x1'), { method: 'DELETE' }])
  // The request is counted before its answer has been dealt with. This turn of the event loop lets
  // that finish, so that the third context finds nothing left to delete.
  await new Promise(setImmediate)
  createTestContext().deletedShares.resume()
  expect(request).toHaveBeenCalledTimes(2)
})

test.each([
  { answer: async () => new Response(null, { status: 413 }), error: 'Session file is too large to share' },
  { answer: async () => new Response(null, { status: 500 }), error: 'Failed to upload session' },
  {
    answer: async () => Promise.reject(new TypeError('fetch failed', { cause: new Error('No network') })),
    error: "The sharing service can't be reached: No network",
  },
])('a failed share says why and ends: $error', async ({ answer, error }) => {
  request.mockImplementationOnce(answer)
  expect(await shareToViewer(context, managed.id)).toEqual({ success: false, error })
  expect(eventTypes()).toEqual(['async_operation', 'async_operation'])
})

test('a copy is not replaced by one that lacks what the engine could not tell', async () => {
  Object.assign(managed, { sharedId: 'x1', sdkSessionId: 'locked', isEngineHistoryMissing: true })
  // A folder where the transcript file is expected can't be read as a file.
  mkdirSync(getTranscriptPath('locked'), { recursive: true })
  expect(await updateShare(context, managed.id)).toMatchObject({ success: false })
  expect(request).not.toHaveBeenCalled()
})

test('there must be something to share or update', async () => {
  // This session is known but has no file, so the refusal comes from the error raised while the
  // copy is built.
  expect(await shareToViewer(context, 'nowhere')).toEqual({ success: false, error: 'Session file not found' })
  expect(await updateShare(context, managed.id)).toEqual({ success: false, error: 'Session not shared' })
  expect(request).not.toHaveBeenCalled()
})
