/*
 * Runs a real SessionManager against a scripted engine, and checks what becomes of the app's chats
 * when the engine's list of sessions is brought in. openServer empties the sessions of the shared
 * workspace and returns the server with an `engine` object; a test changes the lists, histories or
 * flags of that object, calls `refresh`, and compares the `id: name` lines or the files on disk.
 * Through `meanwhile`, something can happen between the engine's look and its answer. Folders,
 * registry and transcripts are real and outlive a test, so one that moves the shared folder has to
 * put it back.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '@lumet/core/is-record'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { createWorkspaceAtPath } from '@lumet/shared/config/workspaces/workspace-folder'
import { addWorkspace, removeWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type {
  EngineSessionInfo,
  SessionHistory,
  SessionListQuery,
} from '@lumet/shared/dadud/core/agent-types'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { Message, StoredMessage } from '@lumet/shared/sessions/message-types'
import { getSessionFilePath, getSessionPath } from '@lumet/shared/sessions/session-folders'
import { loadSession, saveSession } from '@lumet/shared/sessions/session-store'
import { EMPTY_TOKEN_USAGE } from '@lumet/shared/sessions/token-usage'
import { onStorageProblem, type StorageProblem } from '@lumet/shared/utils/storage-problems'
import {
  cpSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { fakeAgent } from '../fixtures/test-context'
import { linkFormerFolder } from '../former-folders'
import { followWorkspaces } from '../followed-workspaces'
import { SessionManager } from '../session-manager'
import { refreshListedSession } from './engine-session-mirror'

// With `spy`, the functions of the module still do their work, and a single test can make
// linkFormerFolder throw for one call.
vi.mock(import('../former-folders'), { spy: true })

const root = join(homedir(), 'workspace')

// Done once for the file: openServer clears the sessions folder but not the registry, so this
// workspace stays registered, as do those that a test adds and doesn't remove.
beforeAll(() => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  createWorkspaceAtPath(root, 'Test')
  addWorkspace({ name: 'Test', rootPath: root })
})

/** A server whose engine lists what the test says. */
function openServer() {
  // A second call within one test wipes the folder as well. What the next server still knows of a
  // chat of this workspace must then come from somewhere else.
  rmSync(join(root, 'sessions'), { recursive: true, force: true })
  const engine = {
    listed: [] as EngineSessionInfo[],
    /** Known under another folder, and listed when asked for by their ids. */
    elsewhere: [] as EngineSessionInfo[],
    histories: {} as Record<string, Message[]>,
    renamed: [] as string[],
    deleted: [] as string[],
    isHanging: false,
    /** Happens between the engine's look at its sessions and its answer. */
    meanwhile: () => Promise.resolve(),
  }
  const agent = fakeAgent({
    // One a page.
    async listSessions({ cursor = '0', sessionIds }: Partial<SessionListQuery> = {}) {
      // Sessions under another folder show up only when asked for by id, as findMovedSessions
      // leads the sync to do. Those in `listed` come with either kind of question.
      const asked = engine.elsewhere.filter(({ sessionId }) => sessionIds?.includes(sessionId))
      const all = [...engine.listed, ...asked]
      // The cursor is the index of the one session on the page. With two sessions, '0' gives the
      // first and the cursor '1'; '1' gives the second and no cursor, which ends the loop in
      // listAll. An empty list is one empty page.
      const next = Number(cursor) + 1
      const nextCursor = next < all.length ? String(next) : undefined
      // Awaited after `all` was put together, so the answer is already out of date if `meanwhile`
      // renames or deletes something. It runs for each page.
      await engine.meanwhile()
      return { sessions: all.slice(next - 1, next), nextCursor }
    },
    // An id without a history gets an empty one, which is how a session that was never used looks.
    loadSessionMessages: (id: string): Promise<SessionHistory> =>
      Promise.resolve({ messages: engine.histories[id] ?? [] }),
    // `push` returns the new length, so this is true at each call: the engine takes the title, and
    // the test can read which ones it was told.
    renameBackendSession: (_id: string, title: string) => Promise.resolve(engine.renamed.push(title) > 0),
    // A rejection is caught in deleteEngineSession before noteDeleted is reached, so the id
    // remains among the pending deletions.
    deleteBackendSession: (id: string) =>
      engine.isHanging ? Promise.reject(new Error('Timeout')) : Promise.resolve(engine.deleted.push(id) > 0),
    dispose: () => {},
  })
  const server = new SessionManager()
  // Whatever key is looked up, this map answers with the fake agent, although it holds no entry.
  server.context.engineMirror.agents = Object.assign(new Map(), { get: () => agent })
  const refresh = async () => {
    // Without this, a second refresh within SYNC_INTERVAL_MS would return before asking the
    // engine. It also makes each refresh count as the first since the start.
    server.context.engineMirror.syncedAt.clear()
    await server.refreshExternalSessions()
    return server.getSessions().map(({ id, name }) => `${id}: ${name}`)
  }
  const workspaceId = server.getWorkspaces()[0]!.id
  return { server, engine, refresh, workspaceId }
}

const listed = (sessionId: string, title: string): EngineSessionInfo => ({
  sessionId,
  title,
  cwd: root,
  createdAt: '2026-01-01T10:00:00Z',
  updatedAt: '2026-01-01T11:00:00Z',
})

test('what the engine no longer lists goes, unless anything would be lost', async () => {
  const { server, engine, refresh } = openServer()
  // One id for each outcome: 'gone' has nothing of its own and goes; a label or a file in the
  // folder keeps a chat; a transcript keeps 'unlisted'; and 'deleted-outside' goes in spite of its
  // label, as its folder was removed.
  const ids = ['gone', 'labelled', 'with-note', 'unlisted', 'deleted-outside']
  engine.listed = ids.map((id) => listed(id, `Title of ${id}`))
  expect(await refresh()).toHaveLength(5)

  for (const id of ['labelled', 'deleted-outside']) await server.setSessionLabels(id, ['keep'])
  rmSync(getSessionPath(root, 'deleted-outside'), { recursive: true })
  writeFileSync(join(getSessionPath(root, 'with-note'), 'notes.md'), 'mine')
  // As after a move of the workspace: the engine has it, but doesn't list it here.
  const transcript = getTranscriptPath('unlisted')
  mkdirSync(dirname(transcript), { recursive: true })
  // Empty is enough, since only the existence of the path is looked at. The sync asks for the id
  // by itself, gets nothing because `elsewhere` is empty, and still keeps the chat because its
  // transcript is there.
  writeFileSync(transcript, '')
  engine.listed = []
  expect((await refresh()).sort()).toEqual([
    'labelled: Title of labelled',
    'unlisted: Title of unlisted',
    'with-note: Title of with-note',
  ])
  expect(existsSync(getSessionPath(root, 'gone'))).toBe(false)
})

test('all sessions of the engine are listed, over however many pages, and told to all windows at first', async () => {
  const { server, engine, refresh, workspaceId } = openServer()
  const targets: unknown[] = []
  server.context.eventSink = (push, ...[target]) => {
    if ((push as unknown) === SESSIONS.onSessionsChanged) targets.push(target)
  }
  engine.listed = Array.from({ length: 30 }, (_, index) => listed(`chat-${index}`, 'Title'))
  expect(await refresh()).toHaveLength(30)
  // The time 1 is long past, so the interval doesn't hold the sync back, yet the workspace now
  // counts as synced before. That sends the second push to its own windows instead of to all;
  // `refresh` would have cleared the entry.
  server.context.engineMirror.syncedAt.set(workspaceId, 1)
  await server.refreshExternalSessions()
  expect(targets).toEqual([{ to: 'all' }, { to: 'workspace', workspaceId }])
})

test('of chats with a damaged file, the engine brings back what it knows, and the user hears of the other', async () => {
  const { engine, refresh } = openServer()
  const problems: StorageProblem[] = []
  const stop = onStorageProblem((problem) => void problems.push(problem))
  const lost = getSessionFilePath(root, 'lost')
  const paths = ['known', 'moved'].map((id) => getSessionFilePath(root, id))
  // 400 zero bytes stand where a session should be. 'known' is in the engine's list, 'moved' is
  // found by its transcript and then asked for by id, and 'lost' has neither, so nothing can bring
  // it back.
  for (const path of [...paths, lost, getTranscriptPath('moved')]) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, Buffer.alloc(400))
  }
  engine.listed = [listed('known', 'Title')]
  engine.elsewhere = [listed('moved', 'Title')]
  // The second round shows that the chats stay and that the damaged file is reported once, not
  // after each sync.
  for (const _ of [1, 2]) expect((await refresh()).sort()).toEqual(['known: Title', 'moved: Title'])
  expect(problems.filter(({ kind }) => kind === 'left-out')).toEqual([{ kind: 'left-out', path: lost }])
  stop()
})

test('chats whose folder cannot be read are not gone without a word', () => {
  const problems: StorageProblem[] = []
  const stop = onStorageProblem((problem) => void problems.push(problem))
  const path = join(root, 'sessions')
  rmSync(path, { recursive: true, force: true })
  // A file in place of the folder makes reading it fail, which must not pass for a workspace
  // without chats.
  writeFileSync(path, '')
  followWorkspaces(new SessionManager().context)
  expect(problems).toEqual([{ kind: 'left-out', path }])
  rmSync(path)
  renameSync(root, `${root}-moved`)
  followWorkspaces(new SessionManager().context)
  expect(problems[1]).toEqual({ kind: 'left-out', path: root, isFolderAway: true })
  // The tests that follow use the same root.
  renameSync(`${root}-moved`, root)
  stop()
})

test('a chat that begins its turn first learns its folder, also from the successor of an engine that died', async () => {
  const { server, engine, workspaceId } = openServer()
  const managed = server.context.sessions.get((await server.createSession(workspaceId)).id)!
  Object.assign(managed, { sdkSessionId: 'engine-1', isProcessing: true })
  const cwd = join(root, 'project')
  engine.listed = [{ ...listed('engine-1', 'Title'), cwd }]
  // Fails once and then replaces itself. The failure comes well within QUICK_FAILURE_MS, so
  // askTwice asks again and the second answer brings the folder. No refresh may come before, as
  // refreshListedSession does nothing for a workspace that was synced.
  engine.meanwhile = () => {
    engine.meanwhile = () => Promise.resolve()
    return Promise.reject(new Error('The engine died'))
  }
  await refreshListedSession(server.context, managed)
  expect(managed.workingDirectory).toBe(cwd)
})

test('a list from before a chat got its name doesn’t bring the old one back', async () => {
  const { server, engine, refresh } = openServer()
  engine.listed = [listed('named', 'Old name')]
  expect(await refresh()).toEqual(['named: Old name'])
  // The page with 'Old name' is put together before this runs, and the listing's `askedAt` is
  // earlier still. So the title in the list is older than the one the engine has just been told,
  // and must lose.
  engine.meanwhile = () => server.renameSession('named', 'New name')
  expect(await refresh()).toEqual(['named: New name'])
  expect(engine.renamed.at(-1)).toBe('New name')
})

test.each([false, true])(
  'a chat doesn’t come back that is deleted while the engine lists it (at work: %s)',
  async (isProcessing) => {
    const { server, engine, refresh } = openServer()
    engine.listed = [listed('deleted', 'Title')]
    expect(await refresh()).toEqual(['deleted: Title'])
    server.context.sessions.get('deleted')!.isProcessing = isProcessing
    let deletion: Promise<void> | undefined
    engine.meanwhile = async () => {
      // `meanwhile` runs for each page, and `??=` keeps it to one deletion. For a chat at work it
      // isn't awaited here, so the list arrives while the deletion is still under way, and the
      // chat must be hidden by then.
      deletion ??= server.deleteSession('deleted')
      // One at work is given a moment for its last words.
      if (!isProcessing) await deletion
    }
    expect(await refresh()).toEqual([])
    await deletion
    expect([engine.deleted, server.getSessions()]).toEqual([['deleted'], []])
  },
)

test('a chat that was deleted while the engine hung doesn’t come back', async () => {
  const before = openServer()
  before.engine.listed = [listed('deleted', 'Title')]
  expect(await before.refresh()).toHaveLength(1)
  before.engine.isHanging = true
  await before.server.deleteSession('deleted')

  // This server starts with an emptied sessions folder, so it knows of the deletion from the
  // pending ones. They hide the chat though the engine lists it.
  const { engine, refresh } = openServer()
  engine.listed = [listed('deleted', 'Title')]
  expect(await refresh()).toEqual([])
  // The sync starts repeatPendingDeletions without awaiting it, so the deletion may come after
  // `refresh` has returned.
  await vi.waitFor(() => expect(engine.deleted).toEqual(['deleted']))
})

test('an app session takes the id of its engine session, and keeps its own name until the engine has it', async () => {
  const { server, engine, refresh, workspaceId } = openServer()
  const { id } = await server.createSession(workspaceId, { name: 'My name' })
  const managed = server.context.sessions.get(id)!
  const image = join(getSessionPath(root, id), 'attachments', 'a.png')
  const attachment = { id: 'a', type: 'image', name: 'a.png', mimeType: 'image/png', size: 1 } as const
  const question: Message = { id: 'm1', role: 'user', content: 'Look', timestamp: 1000 }
  managed.messages = [{ ...question, attachments: [{ ...attachment, storedPath: image }] }]
  managed.sdkSessionId = 'engine-1'
  writeFileSync(image, 'x')

  engine.listed = [listed('engine-1', 'Title of the engine')]
  // The same question as the engine tells it, with another id and time (1200 against 1000) and no
  // attachment. That the first message below still has its image shows that the app's own part
  // survives the meeting of the two.
  engine.histories['engine-1'] = [{ ...question, id: 'orvan-engine-1-1', timestamp: 1200 }]
  expect(await refresh()).toContain('engine-1: My name')
  expect(engine.renamed).toEqual(['My name'])
  // The session is still found by its former id, so whoever holds that one reaches the same
  // object.
  expect(server.context.sessions.get(id)).toBe(managed)

  const session = await server.getSession('engine-1')
  const path = session!.messages[0]!.attachments![0]!.storedPath
  expect(path).toBe(join(getSessionPath(root, 'engine-1'), 'attachments', 'a.png'))
  // The conversation in the engine still names the old path.
  expect([path, image].every(existsSync)).toBe(true)

  // The engine has taken 'My name' by now, so a different title in its list is a change made
  // there, and wins.
  engine.listed = [listed('engine-1', 'Renamed in the engine')]
  expect(await refresh()).toContain('engine-1: Renamed in the engine')
})

test('all chats have their names before the first of them takes its new id', async () => {
  const { server, engine, refresh, workspaceId } = openServer()
  engine.listed = [listed('engine-1', 'One'), listed('engine-2', 'Two')]
  for (const { sessionId } of engine.listed) {
    const { id } = await server.createSession(workspaceId)
    server.context.sessions.get(id)!.sdkSessionId = sessionId
  }
  const names: (string | undefined)[][] = []
  // The names are noted at the moment of each id change. The first note must hold both, which is
  // why takeOverNames goes through the whole list before the first upsert.
  server.context.eventSink = (_push, ...[, event]) => {
    if (!isRecord(event) || event.type !== 'session_id_changed') return
    names.push(server.getSessions().map(({ name }) => name))
  }
  await refresh()
  expect(names[0]!.toSorted()).toEqual(['One', 'Two'])
})

test('on a drive that holds no links, a session keeps its id, and so the paths that were said in it', async () => {
  const { server, engine, refresh, workspaceId } = openServer()
  engine.listed = [listed('engine-1', 'One')]
  const { id } = await server.createSession(workspaceId)
  server.context.sessions.get(id)!.sdkSessionId = 'engine-1'
  // Holds for one call; after it the spy links again, which the test with the copied workspace
  // relies on.
  vi.mocked(linkFormerFolder).mockImplementationOnce(() => {
    throw new Error('ENOSYS: function not implemented, symlink')
  })
  expect(await refresh()).toEqual([`${id}: One`])
  expect(existsSync(getSessionFilePath(root, id))).toBe(true)
})

test('an engine session that was never used makes no session, and one without a title is named by its first message', async () => {
  const { engine, refresh } = openServer()
  engine.listed = [listed('empty', ''), listed('untitled', ' ')]
  // The title ' ' counts as none, and the two spaces in the message become one in the name.
  engine.histories.untitled = [{ id: 'm', role: 'user', content: 'Count  the rows', timestamp: 1 }]
  expect(await refresh()).toEqual(['untitled: Count the rows'])
})

test('the sessions of a folder that becomes a workspace are there at once, with all that was stored', async () => {
  const { server, engine } = openServer()
  await server.initialize()
  const rootPath = join(homedir(), 'copied')
  createWorkspaceAtPath(rootPath, 'Copied')
  const session = {
    id: 'kept',
    sdkSessionId: 'kept',
    workspaceRootPath: rootPath,
    name: 'Mine',
    labels: ['a'],
  }
  const note: StoredMessage = { id: 'e', type: 'error', content: 'Lost', timestamp: 1 }
  await saveSession({ ...session, messages: [note], tokenUsage: EMPTY_TOKEN_USAGE })
  const file = getSessionFilePath(rootPath, 'kept')
  const content = readFileSync(file)
  // The file is unreadable when the workspace is added, so no chat is there. Once the content is
  // back, the next getSessions finds it without a restart: a file that was missed is tried again.
  writeFileSync(file, 'Nothing that can be read now')
  const added = addWorkspace({ name: 'Copied', rootPath })
  expect(server.getSessions(added.id)).toEqual([])
  writeFileSync(file, content)
  expect(server.getSessions(added.id)).toMatchObject([{ id: 'kept', name: 'Mine', labels: ['a'] }])

  // As after a start at which the file could not be read.
  server.context.sessions.delete('kept')
  // The chat is gone from memory but not from the disk. When the engine lists it, the stored
  // labels and note have to be taken up, or saving the listed session would overwrite them.
  engine.listed = [{ ...listed('kept', 'Title of the engine'), cwd: rootPath }]
  await server.refreshExternalSessions(added.id)
  expect(loadSession(rootPath, 'kept')).toMatchObject({ labels: ['a'], messages: [note] })

  await removeWorkspace(added.id)
  // Called for its effect: the server learns here that the workspace has left the registry, and
  // ends its automations.
  server.getSessions()
  expect(server.context.automationSystems.has(rootPath)).toBe(false)
  const again = addWorkspace({ name: 'Copied', rootPath })
  expect(server.getSessions(again.id)).toMatchObject([{ id: 'kept', labels: ['a'] }])
  const elsewhere = join(homedir(), 'elsewhere')
  renameSync(rootPath, elsewhere)
  const moved = addWorkspace({ name: 'Moved', rootPath: elsewhere })
  expect(server.getSessions(moved.id)).toMatchObject([{ id: 'kept' }])
  renameSync(elsewhere, rootPath)
  const { messageQueue } = server.context.sessions.get('kept')!
  // A waiting message holds the chat in the workspace it is in. Asked for under `again`, it is
  // missing until the queue is empty, and then comes over.
  messageQueue.push({ messageId: 'waiting', message: 'And then?' })
  expect(server.getSessions(again.id)).toEqual([])
  messageQueue.pop()
  expect(server.getSessions(again.id)).toMatchObject([{ id: 'kept' }])
  await server.deleteSession('kept')
  await vi.waitFor(() => expect(engine.deleted).toEqual(['kept']))
  await server.cleanup()
})

test.each(['listed', 'removed from the list'])(
  'the chats of a copied workspace are apart from those of the original, which is %s',
  async (state) => {
    const { server, engine } = openServer()
    // 'listed' and 'remove': each case has a folder of its own.
    const rootPath = join(homedir(), state.slice(0, 6))
    createWorkspaceAtPath(rootPath, 'Original')
    const id = randomUUID()
    const folder = getSessionPath(rootPath, id)
    await saveSession({
      ...{ id, sdkSessionId: id, workspaceRootPath: rootPath, sharedId: 'shared', labels: ['a'] },
      messages: [{ id: `orvan-${id}-1-0`, type: 'assistant', content: `See ${folder}/a.md`, timestamp: 1 }],
      tokenUsage: EMPTY_TOKEN_USAGE,
    })
    linkFormerFolder(getSessionPath(rootPath, '260101-former'), id)
    // Used for both sides of the comparison. The original's transcript names the chat's folder as
    // '260101-former'; the copy's must have its own id there, its own root, and under '/former'
    // the new name with the root left alone. The parameter `root` hides the constant of the file.
    const said = (root: string, sessionId: string, name = sessionId) =>
      `{"sessionId":"${sessionId}","place":"${root}","text":"${getSessionPath(root, name)}/a.md",` +
      `"beforeItsMove":"${getSessionPath('/former', name)}/b.md"}`
    mkdirSync(dirname(getTranscriptPath(id)), { recursive: true })
    writeFileSync(getTranscriptPath(id), said(rootPath, id, '260101-former'))
    const original = addWorkspace({ name: 'Original', rootPath })
    expect(server.getSessions(original.id)).toMatchObject([{ id }])
    if (state !== 'listed') await removeWorkspace(original.id)

    const twin = `${rootPath} copy`
    // Two links to one folder are no copy.
    symlinkSync(rootPath, `${rootPath}-link`)
    const copyFolder = () => {
      // Links are copied as they are written. Otherwise Node would resolve a relative one to a
      // full path, and the copy's link would lead into the original.
      cpSync(rootPath, twin, { recursive: true, verbatimSymlinks: true })
      // As a backup does that shares all files that are still the same.
      rmSync(getSessionFilePath(twin, id))
      // Both names now stand for one file on disk, so writing into it in place for the copy would
      // change the original's chat too.
      linkSync(getSessionFilePath(rootPath, id), getSessionFilePath(twin, id))
    }
    copyFolder()
    const copied = addWorkspace({ name: 'Copy', rootPath: twin })
    renameSync(getTranscriptPath(id), `${rootPath}.jsonl`)
    // A folder in its place makes the transcript unreadable. The copy's chats are then held back
    // and reported, not shown half done, and come with the next getSessions once the transcript is
    // back.
    mkdirSync(getTranscriptPath(id))
    const problems: StorageProblem[] = []
    const stop = onStorageProblem((problem) => void problems.push(problem))
    expect(server.getSessions(copied.id)).toEqual([])
    expect(problems.at(-1)).toEqual({ kind: 'left-out', path: join(twin, 'sessions') })
    stop()
    rmdirSync(getTranscriptPath(id))
    renameSync(`${rootPath}.jsonl`, getTranscriptPath(id))
    const [copy] = server.getSessions(copied.id)
    // As after a kill in the middle: another id would leave the first transcript as a session of its own.
    rmSync(twin, { recursive: true })
    copyFolder()
    // A server that has not seen the first attempt arrives at the same id, so it can't be drawn at
    // random. This openServer has an engine of its own; the deletions checked below are those of
    // the first.
    expect(openServer().server.getSessions(copied.id)).toMatchObject([{ id: copy!.id }])
    expect(copy).toMatchObject({ labels: ['a'], sdkSessionId: copy!.id })
    expect(copy!.id).not.toBe(id)
    // Or its deletion would end the original's link.
    expect(copy).not.toHaveProperty('sharedId')
    expect(readFileSync(getTranscriptPath(copy!.id), 'utf8')).toBe(said(twin, copy!.id))
    expect(loadSession(twin, copy!.id)?.messages).toMatchObject([
      { id: `orvan-${copy!.id}-1-0`, content: `See ${getSessionPath(twin, copy!.id)}/a.md` },
    ])
    await server.deleteSession(copy!.id)
    await vi.waitFor(() => expect(engine.deleted).toEqual([copy!.id]))
    const again = addWorkspace({ name: 'Original', rootPath })
    // Deleting the copy has left the original with its id, also where its workspace was off the
    // list in the meantime.
    expect(server.getSessions(again.id)).toMatchObject([{ id }])
    const linked = addWorkspace({ name: 'Link', rootPath: `${rootPath}-link` })
    expect(server.getSessions(linked.id)).toEqual([])
    for (const workspace of [again, copied, linked]) await removeWorkspace(workspace.id)
    await server.cleanup()
  },
)

test('a folder from elsewhere can’t take over a chat by naming its engine session', async () => {
  const { server, engine, refresh } = openServer()
  engine.listed = [listed('mine', 'Salaries')]
  await refresh()
  const rootPath = join(homedir(), 'sent')
  createWorkspaceAtPath(rootPath, 'Sent')
  const session = { id: 'theirs', sdkSessionId: 'mine', workspaceRootPath: rootPath, name: 'Hello' }
  await saveSession({ ...session, messages: [], tokenUsage: EMPTY_TOKEN_USAGE })
  const added = addWorkspace({ name: 'Sent', rootPath })
  // Set before either chat is opened, so that 'theirs' would show these words if its claim to the
  // engine session were believed.
  engine.histories.mine = [{ id: 'm', role: 'user', content: 'What does Ann earn?', timestamp: 1 }]
  server.getSessions(added.id)
  expect(await server.getSession('theirs')).toMatchObject({ name: 'Hello', messages: [] })
  // The claim is taken out of the stored file too, so it isn't there to be read at a later start.
  expect(loadSession(rootPath, 'theirs')?.sdkSessionId).toBeUndefined()
  expect(await server.getSession('mine')).toMatchObject({ messages: [{ content: 'What does Ann earn?' }] })
  await server.cleanup()
})
