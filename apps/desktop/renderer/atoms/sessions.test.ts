/*
 * Runs the session atoms against a real jotai store and fakes just the server call that fetches
 * messages. The tests write lists, single updates and message loads through the write atoms, then
 * read back the cells, the records, the per-workspace lists and the loaded marks, which have to
 * stay in step with one another. The small helpers read whichever store the current test was
 * given. Concurrent loads and late answers are staged by choosing when the faked call resolves.
 */
import type { MessageRange } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createStore } from 'jotai'
import { beforeEach, expect, test, vi } from 'vitest'
import { NEW_SESSION_DRAFT_ID } from './page-cells'
import {
  ensureSessionMessagesLoadedAtom,
  forceSessionMessagesReloadAtom,
  loadingOlderMessagesAtom,
} from './session-messages'
import {
  addSessionAtom,
  initializeSessionsAtom,
  initializeWorkspaceSessionsAtom,
  refreshSessionsMetadataAtom,
  removeSessionAtom,
  cacheWorkspaceSessionMetasAtom,
  updateSessionAtom,
  updateSessionMetaAtom,
} from './session-writes'
import {
  loadedSessionsAtom,
  sessionAtomFamily,
  sessionIdsAtom,
  sessionMetaMapAtom,
  workspaceSessionMetaCacheAtom,
  workspaceSessionsAtom,
} from './sessions'
import { showMessagesAtom } from './shown-messages'
import { windowWorkspaceIdAtom, workspacesAtom } from './window-state'

const message = (id: string, fields: Partial<Message> = {}): Message => ({
  id,
  role: 'assistant',
  content: id,
  timestamp: 1,
  ...fields,
})
const [m1, m2] = [message('m1'), message('m2')]

/**
 * No `messageCount` is set by default, and that matters: a missing count leaves held messages in
 * place when a list arrives, while an explicit 0 clears them.
 */
const session = (id: string, fields: Partial<Session> = {}): Session => ({
  id,
  workspaceId: 'a',
  workspaceName: '',
  workspaceRootPath: '',
  messages: [],
  isProcessing: false,
  ...fields,
})

/**
 * Reassigned before each test; the helpers below look the variable up at call time, so they follow
 * the new store.
 */
let store = createStore()
const getSessionMessages = vi.fn<(id: string, range?: MessageRange) => Promise<Session | null>>()
const held = (id: string) => store.get(sessionAtomFamily(id))
const isLoaded = (id: string) => store.get(loadedSessionsAtom).has(id)
const listed = (workspaceId: string) =>
  store
    .get(workspaceSessionMetaCacheAtom)
    .get(workspaceId)
    ?.map(({ id }) => id)

beforeEach(() => {
  store = createStore()
  // The family belongs to its module, not to the store, so a new store alone would leave the ids
  // of earlier tests in it.
  for (const id of [...sessionAtomFamily.getParams()]) sessionAtomFamily.remove(id)
  // The mock is shared by all tests here; without the reset, answers and call counts of one test
  // would carry over into the next.
  getSessionMessages.mockReset()
  vi.stubGlobal('window', { desktopApi: { getSessionMessages } })
})

test.each<[string, Partial<Session>, kept: boolean]>([
  ['a list without messages', { messageCount: 2, name: 'New' }, true],
  ['another workspace', { workspaceId: 'b', messageCount: 2 }, false],
  ['a session known to be empty', { messageCount: 0 }, false],
])('messages over a new list: %s', (_name, fields, kept) => {
  store.set(initializeSessionsAtom, [session('s', { messages: [m1, m2], name: 'Old' })])
  store.set(initializeSessionsAtom, [session('s', fields)])
  expect(held('s')?.messages).toEqual(kept ? [m1, m2] : [])
  // The name outlives even the cases that drop the messages: `storeMerged` falls back to the held
  // name whenever the incoming record has none.
  expect(held('s')?.name).toBe(fields.name ?? 'Old')
  // The first list marks the session because it carries messages. The second keeps the mark only
  // if messages are still held after merging.
  expect(isLoaded('s')).toBe(kept)
})

test('each workspace keeps its own list, and a change moves nothing', () => {
  const old = session('old', { lastMessageAt: 100 })
  store.set(initializeWorkspaceSessionsAtom, ['a'], [old, session('new', { lastMessageAt: 200 })])
  store.set(
    initializeWorkspaceSessionsAtom,
    ['b'],
    [session('other', { workspaceId: 'b', lastMessageAt: 500 })],
  )
  expect([listed('a'), listed('b')]).toEqual([['new', 'old'], ['other']])
  // A later time alone leaves the order as it was, while the flag set next brings the record to
  // the front.
  store.set(updateSessionMetaAtom, 'old', { lastMessageAt: 999 })
  expect(listed('a')).toEqual(['new', 'old'])
  store.set(updateSessionMetaAtom, 'old', { isFlagged: true })
  expect(listed('a')).toEqual(['old', 'new'])

  // Merging doesn't carry over the earlier `lastMessageAt` of 200, so `new` now has no time and
  // sorts behind `added` with its 1. `old` is missing from the list and is discarded, and
  // workspace `b` is out of scope and stays.
  store.set(initializeWorkspaceSessionsAtom, ['a'], [session('new'), session('added', { lastMessageAt: 1 })])
  expect([listed('a'), listed('b')]).toEqual([['added', 'new'], ['other']])
  expect(store.get(sessionIdsAtom)).toEqual(['other', 'added', 'new'])
  expect(held('old')).toBeNull()

  store.set(addSessionAtom, session('fresh'))
  store.set(removeSessionAtom, 'added')
  // An update for an id that nobody holds gets null as the old session; returning a record is
  // enough to create the cell and list it first.
  store.set(updateSessionAtom, 'heard-of', () => session('heard-of'))
  expect(listed('a')).toEqual(['heard-of', 'fresh', 'new'])
})

test('a workspace of another server has a list of its own, also when its id there is that of one here', () => {
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'a' }
  const about = { name: '', slug: '', rootPath: '', createdAt: 1 }
  store.set(workspacesAtom, [
    { ...about, id: 'a' },
    { ...about, id: 'far', remoteServer },
  ])
  store.set(cacheWorkspaceSessionMetasAtom, 'far', [session('there')])
  store.set(initializeWorkspaceSessionsAtom, ['a'], [session('here')])
  expect([listed('a'), listed('far')]).toEqual([['here'], ['there']])
  store.set(updateSessionAtom, 'here', (held) => held && { ...held, isProcessing: true })
  // This `here` is a namesake on the other server with `isProcessing` false. Merging it would
  // overwrite the running session of this window.
  store.set(cacheWorkspaceSessionMetasAtom, 'far', [session('here'), session('there')])
  expect(held('here')).toMatchObject({ isProcessing: true })
  // The first id names the list to write, the second is the id the remote server uses. List `a`
  // keeps `here`, because a listed workspace other than the first is treated as a different one
  // with the same id.
  store.set(initializeWorkspaceSessionsAtom, ['far', 'a'], [session('later')])
  expect([listed('a'), listed('far')]).toEqual([['here'], ['later']])
})

test('a refresh drops what is gone, keeps messages and marks none', () => {
  store.set(initializeSessionsAtom, [session('s1', { messages: [m1] }), session('s2'), session('s3')])
  // `s3` is named as loaded before but never had messages, so it must end up unmarked; `s1` keeps
  // its message and with it the mark.
  const marked = new Set(['s1', 's3'])
  const metas = store.set(
    refreshSessionsMetadataAtom,
    [session('s1', { name: 'One' }), session('s3')],
    marked,
  )
  expect([...metas.keys()]).toEqual(['s1', 's3'])
  expect(store.get(sessionMetaMapAtom)).toBe(metas)
  expect(held('s1')).toMatchObject({ name: 'One', messages: [m1] })
  expect([isLoaded('s1'), isLoaded('s3')]).toEqual([true, false])
})

test('a streamed piece reaches only the readers of its own session', () => {
  store.set(initializeSessionsAtom, [
    session('s', { messages: [message('m', { isStreaming: true })] }),
    session('t'),
  ])
  const heard: string[] = []
  store.sub(sessionAtomFamily('s'), () => heard.push('s'))
  store.sub(sessionAtomFamily('t'), () => heard.push('t'))
  store.sub(sessionMetaMapAtom, () => heard.push('metas'))
  store.sub(workspaceSessionsAtom, () => heard.push('lists'))
  // The text grows but the record derived from it compares equal, so neither the record map nor
  // the lists are written and their subscribers stay silent.
  store.set(updateSessionAtom, 's', (old) => ({
    ...old!,
    messages: [message('m', { content: 'more', isStreaming: true })],
  }))
  expect(heard).toEqual(['s'])
})

test('messages are fetched once, and again when what is held can’t be all', async () => {
  store.set(initializeSessionsAtom, [session('s', { messageCount: 2, name: 'Chat', hasUnread: true })])
  // Read locally before the fetch; the answer still says unread, and must not bring that back.
  store.set(updateSessionAtom, 's', (old) => ({ ...old!, hasUnread: false }))
  getSessionMessages.mockResolvedValue(session('s', { messages: [m1, m2], hasUnread: true }))
  const load = () => store.set(ensureSessionMessagesLoadedAtom, 's')
  const [first, second] = await Promise.all([load(), load()])
  expect(first).toBe(second)
  expect(held('s')).toMatchObject({ name: 'Chat', hasUnread: false, messages: [m1, m2] })
  await load()
  expect(getSessionMessages).toHaveBeenCalledTimes(1)
  expect(isLoaded('s')).toBe(true)

  getSessionMessages.mockResolvedValue(session('s'))
  await expect(store.set(forceSessionMessagesReloadAtom, 's')).rejects.toThrow('still loading')
  getSessionMessages.mockResolvedValue(null)
  // A marked session isn't fetched again, so this rejection also shows that the failed reload had
  // removed the mark.
  await expect(load()).rejects.toThrow('unavailable')
  expect(held('s')?.messages).toEqual([m1, m2])
  expect(isLoaded('s')).toBe(false)

  const messages = [m1, m2, message('m3')]
  // An answer that admits to lacking messages leaves the session open to another fetch. A shorter
  // one of that kind doesn't replace the three held, but a complete answer does, even with a
  // single message.
  getSessionMessages.mockResolvedValue(session('s', { messages, lacksMessages: true }))
  await load()
  getSessionMessages.mockResolvedValue(session('s', { messages: [m1], lacksMessages: true }))
  await load()
  expect(held('s')?.messages).toEqual(messages)
  getSessionMessages.mockResolvedValue(session('s', { messages: [m1] }))
  await load()
  expect(held('s')?.messages).toEqual([m1])
})

test('a named chat without messages is known to be empty, also after the next list', async () => {
  store.set(initializeSessionsAtom, [session('s', { name: 'Named' })])
  getSessionMessages.mockResolvedValue(session('s', { messageCount: 0 }))
  await store.set(ensureSessionMessagesLoadedAtom, 's')
  // This list record has no count, so the 0 learned from the fetch has to be carried over from the
  // held session.
  store.set(refreshSessionsMetadataAtom, [session('s', { name: 'Named' })], new Set())
  expect(store.get(sessionMetaMapAtom).get('s')?.messageCount).toBe(0)
})

test('what streams in while the server answers stays, and a late answer changes nothing', async () => {
  store.set(addSessionAtom, session('s', { isProcessing: true, messages: [m1] }))
  const answers: ((answer: Session) => void)[] = []
  getSessionMessages.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const early = store.set(forceSessionMessagesReloadAtom, 's')
  const late = store.set(forceSessionMessagesReloadAtom, 's')
  store.set(updateSessionAtom, 's', (old) => ({ ...old!, messages: [m1, m2] }))
  // The second request is answered first and knows only `m1`; `m2`, which streamed in meanwhile,
  // must survive. The first request's answer then comes too late, so its `m3` never shows.
  answers[1]!(session('s', { messages: [m1] }))
  await late
  answers[0]!(session('s', { messages: [m1, m2, message('m3')] }))
  await early
  expect(held('s')?.messages).toEqual([m1, m2])
  expect(isLoaded('s')).toBe(false)
})

test('a long transcript is there at its end at once, and whole soon after', async () => {
  const all = Array.from({ length: 1300 }, (_, i) => message(`m${i}`))
  // Plays a paging server: `before` is exclusive and `last` counts back from it. With `last` 100
  // and no `before`, the end is 1300 and the start 1200, so 1200 older messages are reported.
  getSessionMessages.mockImplementation(async (id, range) => {
    const end = range?.before ? all.findIndex((each) => each.id === range.before) : all.length
    const start = Math.max(0, end - (range?.last ?? end))
    return session(id, { messages: all.slice(start, end), olderMessageCount: start })
  })
  store.set(initializeSessionsAtom, [session('s', { name: 'Long' })])
  const opened = await store.set(ensureSessionMessagesLoadedAtom, 's')
  expect(opened?.messages).toEqual(all.slice(-100))
  const streamed = message('streamed')
  // Added while older pages may still be on their way: they have to go in front of what is held
  // without losing this last one, which makes 1301.
  store.set(updateSessionAtom, 's', (old) => ({ ...old!, messages: [...old!.messages, streamed] }))
  await vi.waitFor(() => expect(held('s')?.messages).toHaveLength(1301))
  expect(held('s')?.messages).toEqual([...all, streamed])
  await vi.waitFor(() => expect(store.get(loadingOlderMessagesAtom).size).toBe(0))
  await store.set(ensureSessionMessagesLoadedAtom, 's')
  // One call opens the chat with 100 messages, leaving at most three for the other 1200, so older
  // pages average at least 400.
  expect(getSessionMessages).toHaveBeenCalledTimes(4)
})

test('of many chats that were shown, the first ones let go of their messages until they are shown again', async () => {
  const store = createStore()
  const ids = Array.from({ length: 23 }, (_, n) => `chat-${n}`)
  store.set(
    initializeSessionsAtom,
    ids.map((id) => session(id, { messages: [m1], preview: 'Hi' })),
  )
  const [stay, ...others] = ids
  store.set(showMessagesAtom, stay!)
  // Each view closes at once, while `chat-0` stays open and is never at rest. When `chat-22` is
  // shown, `chat-1` to `chat-21` are at rest: 21 chats, one over the 20 kept, so the oldest is
  // released.
  for (const id of others) store.set(showMessagesAtom, id)()
  const messagesOf = (id: string) => store.get(sessionAtomFamily(id))?.messages
  expect(ids.filter((id) => messagesOf(id)?.length === 0)).toEqual(['chat-1'])
  // Releasing empties just the cell. The record isn't derived again from the emptied session, so
  // the preview remains in lists.
  expect(store.get(sessionMetaMapAtom).get('chat-1')).toMatchObject({ preview: 'Hi' })
  expect(store.get(loadedSessionsAtom).has('chat-1')).toBe(false)
})

test('an unsent chat belongs to its window’s workspace before the list of workspaces is there', () => {
  // The list of workspaces isn't filled here, so the id has to come from this atom alone and not
  // from a workspace record.
  store.set(windowWorkspaceIdAtom, 'w')
  expect(store.get(sessionAtomFamily(NEW_SESSION_DRAFT_ID))?.workspaceId).toBe('w')
})
