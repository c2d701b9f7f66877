/*
 * Runs the session store on real temporary folders, together with its write queue. `newRoot` gives
 * a test its own workspace, and `writeHeader` puts a header on disk past the queue, for states
 * that the store would not produce itself. The store remembers the ids it gave for as long as the
 * process runs, so tests compare numbers with the first id they got instead of expecting fixed
 * ones.
 */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createEmptyConfig, saveConfig } from '../config/global-config'
import { markPendingPlanExecutionDispatched, setPendingPlanExecution } from './pending-plan'
import { sessionPersistenceQueue } from './persistence-queue'
import { readSessionHeader } from './session-file'
import { getSessionFilePath, getSessionPath } from './session-folders'
import { EMPTY_TOKEN_USAGE } from './session-header'
import { canUpdateSdkCwd, updateSessionMetadata, updateSessionSdkId } from './stored-metadata-edits'
import {
  clearSessionMessages,
  createSession,
  deleteOldArchivedSessions,
  deleteSession,
  generateSessionId,
  getOrCreateSessionById,
  listArchivedSessions,
  listCompletedSessions,
  listFlaggedSessions,
  listInboxSessions,
  listSessions,
  loadSession,
  saveSession,
} from './session-store'
import type { SessionHeader } from './session-types'

const newRoot = (): string => mkdtempSync(join(tmpdir(), 'store-'))
const DAY_MS = 86_400_000

/**
 * The spread comes last, so `fields` may replace even `id`. The root in the file differs from the
 * real one on purpose: what is loaded must carry the caller's.
 */
function writeHeader(root: string, id: string, fields: Partial<SessionHeader> = {}): string {
  const path = getSessionFilePath(root, id)
  mkdirSync(getSessionPath(root, id), { recursive: true })
  writeFileSync(path, `${JSON.stringify({ id, workspaceRootPath: '/old/place', ...fields })}\n`)
  return path
}

test('sessions of one name get ids of their own, in all workspaces', async () => {
  const [root, other] = [newRoot(), newRoot()]
  const workspace = { id: 'o', name: 'O', slug: 'o', rootPath: other, createdAt: 1 }
  saveConfig({ ...createEmptyConfig(), workspaces: [workspace] })
  const taken = await createSession(other, { name: 'Sales' })
  // Each call takes its id and makes its folder before its first wait, so two started together
  // can't get the same number. The one in the other workspace already holds the plain id.
  const [one, two] = await Promise.all([
    createSession(root, { name: 'Sales' }),
    createSession(root, { name: 'Sales' }),
  ])
  expect([one.id, two.id]).toEqual([`${taken.id}-2`, `${taken.id}-3`])
  // A folder that took another name has left a link in its place.
  renameSync(getSessionPath(root, two.id), getSessionPath(root, 'engine-id'))
  symlinkSync(getSessionPath(root, 'engine-id'), getSessionPath(root, two.id))
  expect((await createSession(root, { name: 'Sales' })).id).toBe(`${taken.id}-4`)
  expect(loadSession(root, one.id)).toMatchObject({
    name: 'Sales',
    sdkCwd: getSessionPath(root, one.id),
    messages: [],
  })
  await deleteSession(root, one.id)
  // Deleting removes the folder but not the memory of the id: 2 is not given again, and the count
  // goes on at 5.
  expect((await createSession(root, { name: 'Sales' })).id).toBe(`${taken.id}-5`)
})

test('a session file that can’t be read now is not taken for an empty one', async () => {
  const root = newRoot()
  const { id } = await createSession(root, { name: 'Sales' })
  const path = getSessionFilePath(root, id)
  renameSync(path, `${path}.away`)
  expect(loadSession(root, id)).toBeNull()
  // A folder in the file's place is there but can't be read. Were this null as well,
  // `getOrCreateSessionById` would take the session for a new one.
  mkdirSync(path)
  expect(() => loadSession(root, id)).toThrow('regular file')
})

test('no session is made in a workspace whose folder is away for now', async () => {
  const root = join(newRoot(), 'not-mounted')
  await expect(createSession(root)).rejects.toThrow('not-mounted is missing')
  // The refusal must come before the recursive mkdir, which would have created this root too.
  expect(existsSync(root)).toBe(false)
})

test('changes made at the same time come to an end though the workspace is out of reach', async () => {
  const root = newRoot()
  const { id } = await createSession(root)
  const session = loadSession(root, id)!
  rmSync(root, { recursive: true })
  // With the root gone this record can't be written, so both changes begin while a failed or
  // failing write is in the queue.
  sessionPersistenceQueue.enqueue(session)
  // It takes two at once to show the danger: each could keep waiting for a write that the other
  // began. Both have to end with an error of their own.
  const changes = [1, 2].map(() => updateSessionMetadata(root, id, { isFlagged: true }))
  const failure = { status: 'rejected' }
  expect(await Promise.allSettled(changes)).toMatchObject([failure, failure])
})

test('a list shows what can be read, newest first, and clears away leftovers', () => {
  const root = newRoot()
  expect(listSessions(root)).toEqual([])
  // Listing only reads, so it must not create the folder.
  expect(existsSync(join(root, 'sessions'))).toBe(false)
  // A copied folder has another name than its file says, and a crafted file may name any path.
  writeHeader(root, 'old', { id: '../../elsewhere', createdAt: 1, todoState: 'done' })
  writeHeader(root, 'new', { createdAt: 1, lastUsedAt: 2, sessionStatus: 'gone', workingDirectory: '~' })
  writeFileSync(writeHeader(root, 'damaged'), 'nonsense')
  // Opening a pipe that nobody writes to would normally block for ever, so the reader has to turn
  // away anything but a regular file. Windows has no `mkfifo`.
  if (process.platform !== 'win32') {
    const pipe = writeHeader(root, 'pipe')
    rmSync(pipe)
    execFileSync('mkfifo', [pipe])
  }
  const leftover = join(getSessionPath(root, 'old'), 'session.jsonl.tmp')
  writeFileSync(leftover, 'half a ses')
  mkdirSync(join(getSessionPath(root, 'old'), 'plans'))
  writeFileSync(join(getSessionPath(root, 'old'), 'plans', 'p.md'), '')

  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(listSessions(root)).toMatchObject([
    { id: 'new', workspaceRootPath: root, sessionStatus: 'todo', sdkCwd: process.env.HOME },
    { id: 'old', sessionStatus: 'done', planCount: 1 },
  ])
  expect(loadSession(root, 'old')?.id).toBe('old')
  warn.mockRestore()
  expect(existsSync(leftover)).toBe(false)
})

test('sessions are listed by what the user made of them', () => {
  const root = newRoot()
  writeHeader(root, 'open', { sessionStatus: 'todo', isFlagged: true })
  writeHeader(root, 'closed', { sessionStatus: 'done' })
  writeHeader(root, 'archived', { sessionStatus: 'todo', isArchived: true })
  // The archived session has an open status and still stays out of the inbox, because the lists by
  // category start from the sessions that are not archived.
  const lists = [listInboxSessions, listCompletedSessions, listFlaggedSessions, listArchivedSessions]
  expect(lists.map((list) => list(root).map(({ id }) => id))).toEqual([
    ['open'],
    ['closed'],
    ['open'],
    ['archived'],
  ])
})

test('a cleared session keeps all but its chat, and begins anew in the engine', async () => {
  const root = newRoot()
  expect(await getOrCreateSessionById(root, 'mine')).toMatchObject({ sdkCwd: getSessionPath(root, 'mine') })
  expect(canUpdateSdkCwd(root, 'mine')).toBe(true)
  await updateSessionMetadata(root, 'mine', { name: 'Sales' })
  await updateSessionSdkId(root, 'mine', 'engine-1')
  // Storing the engine's id turns the answer from yes to no.
  expect(canUpdateSdkCwd(root, 'mine')).toBe(false)
  expect(await getOrCreateSessionById(root, 'mine')).toMatchObject({
    name: 'Sales',
    sdkSessionId: 'engine-1',
  })
  const messages = [{ id: 'm', type: 'user' as const, content: 'Hi', timestamp: 1 }]
  await saveSession({ ...loadSession(root, 'mine')!, messages })
  await clearSessionMessages(root, 'mine')
  const cleared = loadSession(root, 'mine')
  expect(cleared).toMatchObject({ name: 'Sales', messages: [], formerSdkSessionIds: ['engine-1'] })
  expect(cleared?.sdkSessionId).toBeUndefined()
})

test('a change keeps what is pending, what others edited, and the live record', async () => {
  const root = newRoot()
  const { id } = await createSession(root, { name: 'Mine' })
  const path = getSessionFilePath(root, id)
  // Written past the queue, as another process would do it; the store has seen neither the label
  // nor the unread mark.
  writeFileSync(
    path,
    `${JSON.stringify({ ...readSessionHeader(path), labels: ['theirs'], hasUnread: true })}\n`,
  )
  const live = { id, name: 'Mine', hasUnread: true }
  // `hasUnread` is set in `live`, so `undefined` clears it. `labels` is not set there, so the same
  // value changes nothing and the outside label has to survive.
  await updateSessionMetadata(root, id, { name: 'New', hasUnread: undefined, labels: undefined }, live)
  expect(readSessionHeader(path)).toMatchObject({ name: 'New', labels: ['theirs'] })
  expect(readSessionHeader(path)).not.toHaveProperty('hasUnread')
  // The object passed in is itself changed. Otherwise its next save would bring the old name back.
  expect(live).toEqual({ id, name: 'New', hasUnread: undefined })

  const messages = [{ id: 'm', type: 'user' as const, content: 'Hi', timestamp: 1 }]
  // Not waited for, so the messages may exist only in memory when the next change starts. That
  // change has to build on this record and not on the older file.
  sessionPersistenceQueue.enqueue({
    ...live,
    workspaceRootPath: root,
    messages,
    tokenUsage: { ...EMPTY_TOKEN_USAGE },
  })
  await updateSessionMetadata(root, id, { isFlagged: true })
  expect(loadSession(root, id)).toMatchObject({ isFlagged: true, messages })
})

test('of all who want to send an accepted plan only one may', async () => {
  const root = newRoot()
  const { id } = await createSession(root)
  // Without a pending plan there is nothing to claim.
  expect(await markPendingPlanExecutionDispatched(root, id)).toBe(false)
  await setPendingPlanExecution(root, id, '/p.md', 'Draft')
  // All three start before one has finished, so looking whether the plan was sent and marking it
  // must happen with no wait between them.
  const tries = [1, 2, 3].map(() => markPendingPlanExecutionDispatched(root, id))
  expect((await Promise.all(tries)).filter(Boolean)).toHaveLength(1)
  expect(loadSession(root, id)?.pendingPlanExecution).toMatchObject({
    planPath: '/p.md',
    draftInputSnapshot: 'Draft',
    awaitingCompaction: true,
    executionDispatched: true,
  })
})

test('a session whose transcript the engine keeps stays without times of its own', async () => {
  const root = newRoot()
  // An engine id without times or token usage is what marks a session as kept by the engine.
  const path = writeHeader(root, 's', { sdkSessionId: 'engine' })
  const session = loadSession(root, 's')
  if (!session) throw new Error('not loaded')
  expect(session.workspaceRootPath).toBe(root)
  // `createdAt` is offered on purpose: if it reached the file, the next save would no longer
  // recognize the session as the engine's.
  await saveSession({ ...session, name: 'New name', createdAt: 5, isFlagged: true })
  // The order is that of `SESSION_PERSISTENT_FIELDS`. `sdkCwd` is missing because `saveSession`
  // unsets it for these sessions.
  expect(Object.keys(readSessionHeader(path) ?? {})).toEqual([
    'id',
    'workspaceRootPath',
    'sdkSessionId',
    'name',
    'isFlagged',
  ])
})

test('no write brings a deleted session back', async () => {
  const root = newRoot()
  const { id } = await createSession(root)
  const session = loadSession(root, id)
  if (!session) throw new Error('not loaded')
  // Left running, so that the deletion meets a write that is queued or under way. It is awaited
  // later to show that its end leaves no folder behind.
  const saved = saveSession(session)
  expect(await deleteSession(root, id)).toBe(true)
  await saved
  expect(existsSync(getSessionPath(root, id))).toBe(false)
  expect(await deleteSession(root, id)).toBe(false)
  // The first two lead to the sessions folder itself, `..` to the workspace and `../x` to a folder
  // beside the sessions. In each case the parent is not the sessions folder, which is what the
  // check compares.
  for (const notAnId of ['', '.', '..', '../x'])
    await expect(deleteSession(root, notAnId)).rejects.toThrow('Not a session id')
})

test('archived sessions are deleted by age, told by the file when nothing else tells it', async () => {
  const root = newRoot()
  const now = Date.now()
  const archived = (days: number): Partial<SessionHeader> => ({
    isArchived: true,
    archivedAt: now - days * DAY_MS,
  })
  writeHeader(root, 'old', archived(31))
  // The very old `createdAt` must not matter, since the time of archiving is known and 29 days are
  // within the 30.
  writeHeader(root, 'recent', { ...archived(29), createdAt: 1 })
  writeHeader(root, 'not-archived', { createdAt: 1 })
  // With no time in the header the file's own decides: this one was written just now and stays,
  // while the next is set back 40 days and goes.
  writeHeader(root, 'no-time', { isArchived: true })
  const longAgo = new Date(now - 40 * DAY_MS)
  utimesSync(writeHeader(root, 'no-time-old', { isArchived: true }), longAgo, longAgo)
  expect(await deleteOldArchivedSessions(root, 30)).toBe(2)
  expect(
    listSessions(root)
      .map((session) => session.id)
      .sort(),
  ).toEqual(['no-time', 'not-archived', 'recent'])
})

test('an id of a workspace that cannot be listed is still made', () => {
  const root = newRoot()
  // A plain file in place of the folder exists, yet `readdirSync` throws on it.
  writeFileSync(join(root, 'sessions'), '')
  const rootPath = root
  saveConfig({
    ...createEmptyConfig(),
    workspaces: [{ id: 'x', name: 'X', slug: 'x', rootPath, createdAt: 1 }],
  })
  // Asked for a different root, because a failure in the workspace that gets the session is passed
  // on; only the others are skipped.
  expect(generateSessionId(newRoot(), 'Hint')).toMatch(/-hint$/)
})
