/*
 * Runs chats against servers that are stopped and started again, and checks that messages, names,
 * modes, statuses and files come through. An engine program built for the run talks to a local
 * model endpoint, so the answers are known beforehand. A test gets its servers from startServer()
 * and moves on with restart(), which flushes, stops and starts anew, or calls stop() without a
 * flush to leave only what is already on the disk. The home folder, the main workspace and the
 * model endpoint are shared by the tests, so several of them delete their chats or put the status
 * file back at the end.
 */
import { listShownFiles } from '@lumet/core/shown-files'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { createWorkspaceAtPath } from '@lumet/shared/config/workspaces/workspace-folder'
import { addWorkspace, removeWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import type { Message } from '@lumet/shared/sessions/message-types'
import { getSessionPlansPath } from '@lumet/shared/sessions/session-folders'
import { createSource } from '@lumet/shared/sources/create-source'
import { loadStatusConfig, saveStatusConfig } from '@lumet/shared/statuses/status-file'
import { createStatus } from '@lumet/shared/statuses/status-operations'
import {
  cpSync,
  existsSync,
  unlinkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../../../tests/engine-program'
import {
  startModelEndpoint,
  type ChatMessage,
  type ModelEndpoint,
} from '../../../../tests/model-endpoint/model-endpoint'
import { findShownFile } from '../services/shown-files'
import { setSessionPlatform } from './host-hooks'
import { setOwnPermissionMode } from './requests/permission-mode'
import { SessionManager } from './session-manager'

let program: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint
let workspace: Workspace
/**
 * Servers that startServer() has made since the last cleanup. Keeping them here lets afterEach
 * stop them even when an assertion fails halfway through a test.
 */
const servers: SessionManager[] = []

beforeAll(async () => {
  program = await buildEngineProgram()
  model = await startModelEndpoint({
    // A request that offers tools is taken for a turn of the chat, one without tools for the
    // request for a title. Answers queued in model.answers are used in place of this.
    fallback: ({ tools, messages }) => ({ text: tools ? `Answer ${countQuestions(messages)}` : 'A title' }),
  })
  writeEngineSettings(model.url)
  process.env.ORVAN_CODE_CLI = program.cliPath
  const logger = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const root = homedir()
  setSessionPlatform({
    appRootPath: root,
    resourcesPath: root,
    isPackaged: false,
    isDebugMode: false,
    logger,
  })
  // From the outside in: the config folder, an empty config, the workspace's own folder, and last
  // its entry in the registry, which yields the workspace that the tests use.
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  const rootPath = mkdtempSync(join(homedir(), 'workspace-'))
  createWorkspaceAtPath(rootPath, 'Test')
  workspace = addWorkspace({ name: 'Test', rootPath })
})

/**
 * Counts the questions in the history that the engine sends, not the requests made so far. "Answer
 * 3" therefore proves that two earlier questions went along; had a restart lost one of them, the
 * answer would read "Answer 2".
 */
function countQuestions(messages: ChatMessage[]): number {
  return messages.filter(({ role }) => role === 'user').length
}

afterEach(() => {
  // splice(0) hands out all servers and empties the list, so the next test starts with none.
  // Servers that a test has stopped itself are still listed, so stop() has to bear a second call.
  for (const server of servers.splice(0)) stop(server)
})

afterAll(async () => {
  await model.close()
  program.remove()
})

/** A server that starts on what the earlier ones left on the disk. */
async function startServer(): Promise<SessionManager> {
  const server = new SessionManager()
  // Listed before initialize(), so that a server whose start fails is stopped as well.
  servers.push(server)
  server.setEventSink(() => {})
  await server.initialize()
  return server
}

/** As abrupt as a kill: nothing that still waits gets written. */
function stop(server: SessionManager) {
  // The sessions are disposed of and marked as deleted before cleanup() runs. Whoever needs the
  // latest state on the disk has to call flushAllSessions() first; afterwards it is too late.
  for (const managed of server.context.sessions.values()) {
    managed.dadud?.dispose()
    managed.isDeleted = true
  }
  // Not awaited, so stop() stays synchronous and the next server may start right behind it.
  void server.cleanup()
}

async function say(server: SessionManager, sessionId: string, text: string) {
  await server.sendMessage(sessionId, text)
  // sendMessage() may resolve before the turn is over, hence the wait. It asks for exactly false:
  // an unknown session gives undefined, and the wait then fails by its timeout instead of passing.
  await vi.waitFor(() => expect(server.context.sessions.get(sessionId)?.isProcessing).toBe(false))
}

/**
 * Gives the chat as "role: content" lines, in order. It goes through getSession(), so a former id
 * works too, and an unknown chat gives undefined, which no expected list equals.
 */
async function read(server: SessionManager, sessionId: string) {
  const session = await server.getSession(sessionId)
  return session?.messages.map(({ role, content }) => `${role}: ${content}`)
}

async function startAgain(previous: SessionManager): Promise<SessionManager> {
  // The flush must come before stop(), which drops whatever still waits to be written.
  await previous.flushAllSessions()
  stop(previous)
  return startServer()
}

/** The next server, with the engine's list already taken in. */
async function restart(previous: SessionManager): Promise<SessionManager> {
  const server = await startAgain(previous)
  await server.refreshExternalSessions()
  return server
}

test('a session keeps its messages over restarts, another folder and a branch', async () => {
  let server = await startServer()
  const { id: firstId } = await server.createSession(workspace.id, { labels: ['mine'] })
  await say(server, firstId, 'First question')
  const firstTurn = ['user: First question', 'assistant: Answer 1']
  expect(await read(server, firstId)).toEqual(firstTurn)

  server = await restart(server)
  // Taking the rest as others proves that there is one entry only, not one from the server's own
  // file and another from the engine's list. This relies on the workspace having no other chats
  // yet.
  const [listed, ...others] = server.getSessions(workspace.id)
  expect(others).toEqual([])
  expect(listed).toMatchObject({ name: 'A title', preview: 'First question', labels: ['mine'] })
  const { id } = listed!
  // Once the engine has listed the chat it goes by another id. The first id must still lead to it,
  // as windows and other holders of an id don't learn of the change.
  expect(id).not.toBe(firstId)
  expect(await read(server, firstId)).toEqual(firstTurn)

  // Two sources in a row, so that "stock" becomes a former one while "shop" is the current one.
  // Both are checked further down, the second by way of the branch.
  await server.setSessionDataSource(id, 'stock')
  await server.setSessionDataSource(id, 'shop')
  await say(server, id, 'Second question')
  await server.renameSession(id, 'My name')
  const otherFolder = join(homedir(), 'other-folder')
  mkdirSync(otherFolder)
  await server.updateWorkingDirectory(id, otherFolder)
  // startAgain() rather than restart(): the engine's list has not been taken in, so the next
  // message has to find its chat, and the changed folder, from what the server itself kept.
  server = await startAgain(server)
  // Before anybody has asked for a list.
  await say(server, id, 'Third question')
  server = await startAgain(server)
  await say(server, id, 'Fourth question')
  expect(server.context.sessions.get(id)).toMatchObject({
    workingDirectory: otherFolder,
    formerFolders: [{ path: workspace.rootPath }],
    formerDataSources: [{ id: 'stock' }],
  })
  // The numbers run on to 4 although two restarts and a change of folder lie between the second
  // and the fourth question, so the engine still had the whole history.
  const allTurns = [
    ...firstTurn,
    ...['user: Second question', 'assistant: Answer 2'],
    ...['user: Third question', 'assistant: Answer 3'],
    ...['user: Fourth question', 'assistant: Answer 4'],
  ]
  expect(await read(server, id)).toEqual(allTurns)

  const { messages } = (await server.getSession(id))!
  // messages[1] is "Answer 1", so the branch takes over the first turn and none of the three later
  // ones.
  const branch = await server.createSession(workspace.id, {
    branchFromSessionId: id,
    branchFromMessageId: messages[1]!.id,
  })
  expect(server.getSessionDataSource(branch.id)).toBe('shop')
  await say(server, branch.id, 'Other question')
  // The model must get the copied history with the branch's first question. It doesn't come as a
  // user message of its own: the count is 1, and the reply expected below is "Answer 1", not
  // "Answer 2".
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('First question')

  server = await restart(server)
  server = await restart(server)
  const sessions = server.getSessions(workspace.id)
  // The branch was used last and so comes first. The reads below follow the same order, which is
  // why their results can be compared by position.
  expect(sessions).toMatchObject([{ preview: 'Other question' }, { name: 'My name' }])
  expect(await read(server, firstId)).toEqual(allTurns)
  const found = await Promise.all(sessions.map((session) => read(server, session.id)))
  expect(found).toEqual([[...firstTurn, 'user: Other question', 'assistant: Answer 1'], allTurns])
})

test('a chat that began with a name keeps the later one, also when it is renamed without being opened', async () => {
  let server = await startServer()
  const { id } = await server.createSession(workspace.id, { name: 'Morning report' })
  await say(server, id, 'A question')
  server = await restart(server)
  // Nothing has read this chat or written to it since the restart, so the rename has to work on a
  // chat whose messages were not asked for. The id is the one from before the restart.
  await server.renameSession(id, 'My name')
  for (let i = 0; i < 2; i++) server = await restart(server)
  expect((await server.getSession(id))?.name).toBe('My name')
})

test('a session keeps a mode of its own over a restart, whatever the app’s mode', async () => {
  let server = await startServer()
  await server.setGlobalPermissionMode('auto-edit')
  const { id } = await server.createSession(workspace.id, { ownPermissionMode: 'safe' })
  // The cast gets a mode that doesn't exist past the type checker. The request has to be refused
  // at run time, and the line below shows that the app's mode is untouched by either request.
  await expect(server.createSession(workspace.id, { ownPermissionMode: 'any' as never })).rejects.toThrow()
  expect(server.context.globalPermissionMode).toBe('auto-edit')
  await server.flushAllSessions()
  stop(server)
  server = await startServer()
  // The app now allows everything, so a chat that had lost its own mode and followed the app would
  // show "allow-all" instead of "safe".
  await server.setGlobalPermissionMode('allow-all')
  const own = { permissionMode: 'safe', changedBy: 'automation' }
  expect(server.getSessionPermissionModeState(id)).toMatchObject(own)
  await server.setSessionPermissionMode(id, 'ask')
  await expect(server.getSession(id)).resolves.toMatchObject({ permissionMode: 'ask' })
  await server.deleteSession(id)
})

test('who goes back to Plan mode after a restart means also the chat that an accepted plan freed', async () => {
  let server = await startServer()
  await server.setGlobalPermissionMode('safe')
  const { id } = await server.createSession(workspace.id)
  const plan = { id: 'plan', role: 'plan', content: '', planPath: '/plan.md', timestamp: 1 } as const
  // The agent may plan anew meanwhile.
  for (const planId of ['plan', 'next']) {
    server.context.sessions.get(id)!.messages.push({ ...plan, id: planId })
    await server.setPendingPlanExecution(id, '/plan.md')
    expect(server.getSessionPermissionModeState(id)).toMatchObject({ permissionMode: 'allow-all' })
    if (planId === 'plan') setOwnPermissionMode(server.context, server.context.sessions.get(id)!, 'safe')
  }
  await server.flushAllSessions()
  stop(server)
  server = await startServer()
  expect(server.getSessionPermissionModeState(id)).toMatchObject({ permissionMode: 'allow-all' })
  // The app was set to "safe" at the start of the test as well. Choosing the same mode again must
  // still reach the chat, which the plan had taken out of it.
  await server.setGlobalPermissionMode('safe')
  expect(server.getSessionPermissionModeState(id)).toMatchObject({ permissionMode: 'safe' })
  await server.deleteSession(id)
})

test('a chat whose status is taken out of the file has that of all others at once, as after a restart', async () => {
  const { rootPath } = workspace
  // Read before the status is created, so saving it again further down is what takes the status
  // out of the file.
  const before = loadStatusConfig(rootPath)
  const { id: sessionStatus } = createStatus(rootPath, { label: 'Blocked', category: 'open' })
  const server = await startServer()
  server.setupConfigWatcher(rootPath, workspace.id)
  const { id } = await server.createSession(workspace.id)
  await server.setSessionStatus(id, sessionStatus)
  saveStatusConfig(rootPath, before)
  // Tells the server of the change directly, so the test doesn't depend on when the file system
  // reports it.
  server.notifyConfigFileChange(rootPath, 'statuses/config.json')
  await vi.waitFor(async () => expect((await server.getSession(id))?.sessionStatus).toBe('todo'))
  // Chosen in a menu that was open meanwhile.
  await server.setSessionStatus(id, sessionStatus)
  expect((await server.getSession(id))?.sessionStatus).toBe('todo')
  await server.deleteSession(id)
})

test('a chat comes back to its status also when the server was started again meanwhile', async () => {
  const { rootPath } = workspace
  const before = loadStatusConfig(rootPath)
  const { id: sessionStatus } = createStatus(rootPath, { label: 'Waiting', category: 'open' })
  // The file with the new status in it. Saving this copy later brings back the same id, whereas
  // creating the status again might not.
  const withIt = loadStatusConfig(rootPath)
  let server = await startServer()
  const ids = await Promise.all([1, 2].map(async () => (await server.createSession(workspace.id)).id))
  // Compares with the ids that the chats were created with. That holds here because these chats
  // have had no message; one that has been used may be listed under another id after a restart.
  const getStatuses = () =>
    ids.map((id) => server.getSessions().find((each) => each.id === id)?.sessionStatus)
  for (const id of ids) await server.setSessionStatus(id, sessionStatus)
  saveStatusConfig(rootPath, before)
  server = await restart(server)
  expect(getStatuses()).toEqual(['todo', 'todo'])
  // This one is written meanwhile.
  await server.flagSession(ids[0]!)
  server = await restart(server)
  server.setupConfigWatcher(rootPath, workspace.id)
  saveStatusConfig(rootPath, withIt)
  server.notifyConfigFileChange(rootPath, 'statuses/config.json')
  await vi.waitFor(() => expect(getStatuses()).toEqual([sessionStatus, sessionStatus]))
  for (const id of ids) await server.deleteSession(id)
  // The workspace is shared, so the status goes out of its file again.
  saveStatusConfig(rootPath, before)
})

test('after a restart one engine lists the chats of all workspaces', async () => {
  const rootPath = mkdtempSync(join(homedir(), 'workspace-'))
  createWorkspaceAtPath(rootPath, 'Other')
  const other = addWorkspace({ name: 'Other', rootPath })
  let server = await startServer()
  const { id } = await server.createSession(other.id, { name: 'Mine' })
  await say(server, id, 'Hello there')
  server = await restart(server)
  await server.flushAllSessions()
  stop(server)

  server = await startServer()
  // One server is asked for the lists of two workspaces in turn. The single entry in agents
  // afterwards shows that the second request did not start an engine of its own.
  await server.refreshExternalSessions(workspace.id)
  await server.refreshExternalSessions(other.id, { isFirst: true })
  expect(server.getSessions(other.id)).toMatchObject([{ name: 'Mine' }])
  expect(server.context.engineMirror.agents.size).toBe(1)
})

/**
 * The path of the first file that a message shows, as its text has it now. It throws when the
 * message shows none.
 */
const pathIn = ({ content }: Message): string => listShownFiles(content)[0]!.name

test('a workspace that was moved, or away at the start, has all its chats, and branches their files', async () => {
  const rootPath = mkdtempSync(join(homedir(), 'workspace-'))
  createWorkspaceAtPath(rootPath, 'Movable')
  const before = addWorkspace({ name: 'Movable', rootPath })
  let server = await startServer()
  const { id } = await server.createSession(before.id, { name: 'Mine' })
  const table = join(server.getSessionPath(id)!, 'data', 'table.json')
  writeFileSync(table, '{}')
  // The chat was given a name, so no request for a title can use up this answer before the
  // question does.
  model.answers = [{ text: `![](${table})` }]
  await say(server, id, 'Hello there')
  // The file is changed right below, so the wait makes sure that the answer has been given its
  // shownFiles while the content was still "{}".
  await vi.waitFor(() => expect(server.context.sessions.get(id)!.messages[1]).toHaveProperty('shownFiles'))
  writeFileSync(table, '{"later":true}')
  server = await restart(server)

  const moved = `${rootPath}-moved`
  renameSync(rootPath, moved)
  await removeWorkspace(before.id)
  const after = addWorkspace({ name: 'Movable', rootPath: moved })
  server.getSessions()
  await server.refreshExternalSessions(after.id)
  expect(server.getSessions(after.id)).toMatchObject([{ name: 'Mine' }])
  // The folder is gone before the next server starts, so that one can't find the chats at first.
  // It must show none, yet not give them up for good.
  renameSync(moved, `${moved}-away`)
  server = await restart(server)
  expect(server.getSessions(after.id)).toEqual([])
  renameSync(`${moved}-away`, moved)
  // Forgets when the lists were last taken in, so that the refresh really asks again now that the
  // folder is back.
  server.context.engineMirror.syncedAt.clear()
  await server.refreshExternalSessions()
  const [listed] = server.getSessions(after.id)
  expect(listed).toMatchObject({ name: 'Mine', preview: 'Hello there', workingDirectory: moved })
  // The time has to be that of the talk, which took place within this test. A chat found again
  // without its time would fail here.
  expect(listed!.lastMessageAt).toBeGreaterThan(Date.now() - 60_000)
  await say(server, listed!.id, 'And again')
  const { messages } = (await server.getSession(listed!.id))!
  // Two turns of a question and an answer each: the move has neither lost the first nor doubled
  // it.
  expect(messages).toHaveLength(4)
  // What was said of the chat's own files leads to where they are now.
  expect(pathIn(messages[1]!)).toMatch(moved)
  expect(existsSync(pathIn(messages[1]!))).toBe(true)

  const point = { branchFromSessionId: listed!.id, branchFromMessageId: messages[1]!.id }
  const branch = await server.createSession(after.id, point)
  // Deleting the parent right after branching shows that the branch has files of its own and
  // doesn't reach into the parent's folder.
  await server.deleteSession(listed!.id)
  // Nor does anything lead to it by its former id.
  expect(readdirSync(join(moved, 'sessions'))).toEqual([branch.id])
  const [, copied] = (await server.getSession(branch.id))!.messages
  expect(existsSync(pathIn(copied!))).toBe(true)
  const folder = server.getSessionPath(branch.id)!
  const shown = await findShownFile(copied!.shownFiles![0]!, folder, (path) => Promise.resolve(path))
  // The table held "{}" when the answer showed it and was overwritten afterwards. The branch must
  // still find the content as it was shown, not the later one.
  expect(readFileSync(shown!, 'utf8')).toBe('{}')
})

test('a chat deleted in a copied workspace stays in the original, though that is on a stick that is away', async () => {
  const stick = mkdtempSync(join(homedir(), 'stick-'))
  const rootPath = join(stick, 'field')
  createWorkspaceAtPath(rootPath, 'Field')
  const original = addWorkspace({ name: 'Field', rootPath })
  let server = await startServer()
  await say(server, (await server.createSession(original.id)).id, 'Hello there')
  server = await restart(server)
  const laptop = `${stick}-copy`
  // verbatimSymlinks keeps link targets as they are written. Otherwise cpSync would turn relative
  // links into absolute ones, and links in the copy would lead back into the original.
  cpSync(rootPath, laptop, { recursive: true, verbatimSymlinks: true })
  renameSync(stick, `${stick}-away`)
  // An empty folder takes the place of the stick, as a mount point does. The parent of the
  // workspace thus exists while the workspace itself doesn't, which must not be read as its chats
  // having been deleted.
  mkdirSync(stick)
  const copy = addWorkspace({ name: 'Laptop', rootPath: laptop })
  await server.refreshExternalSessions()
  const [copied] = server.getSessions(copy.id)
  await server.deleteSession(copied!.id)
  server = await restart(server)
  // rmdirSync takes away an empty folder only, so this also fails if a server has written anything
  // there in the meantime.
  rmdirSync(stick)
  renameSync(`${stick}-away`, stick)
  server.context.engineMirror.syncedAt.clear()
  await server.refreshExternalSessions()
  expect(server.getSessions(copy.id)).toEqual([])
  const [kept] = server.getSessions(original.id)
  expect(await read(server, kept!.id)).toContain('user: Hello there')
  await server.deleteSession(kept!.id)
  // Deleting the copy's chat had to leave the engine's transcript alone, since the original still
  // needed it. With the last chat gone the transcript goes too, though perhaps a moment later.
  await vi.waitFor(() => expect(existsSync(getTranscriptPath(kept!.id))).toBe(false))
})

test('a chat that a backup has doubled is shown once, and gone once it is deleted', async () => {
  let server = await startServer()
  const { id } = await server.createSession(workspace.id, { name: 'Backed up' })
  await say(server, id, 'Hello there')
  server = await restart(server)
  const folder = server.getSessionPath(id)!
  // The entry under the chat's first id, next to the folder that it now lives in. It is a link,
  // which is why unlinkSync can remove it; a full copy of the folder then takes its place, as a
  // backup that follows links would leave it.
  const former = join(folder, '..', id)
  unlinkSync(former)
  cpSync(folder, former, { recursive: true })
  server = await restart(server)
  const find = () => server.getSessions(workspace.id).filter(({ name }) => name === 'Backed up')
  // Under the id that drafts and messengers know.
  expect(find().map((session) => session.id)).toEqual([basename(folder)])
  await server.deleteSession(find()[0]!.id)
  server = await restart(server)
  expect(find()).toEqual([])
})

test('a message that is refused while the chat’s file is locked costs nothing of the chat', async () => {
  let server = await startServer()
  const { id } = await server.createSession(workspace.id)
  await say(server, id, 'Before')
  server = await restart(server)
  const file = join(server.getSessionPath(id)!, 'session.jsonl')
  // A folder with the file's name stands in for the lock: the server can't write its file, so
  // sendMessage() has to reject before it takes the message on.
  renameSync(file, `${file}.away`)
  mkdirSync(file)
  await expect(server.sendMessage(id, 'Locked')).rejects.toThrow('not a regular file')
  rmdirSync(file)
  renameSync(`${file}.away`, file)
  const said = ['user: Before', 'assistant: Answer 1']
  // The refused message must not show up later, and the turn before it must still be there.
  expect(await read(server, id)).toEqual(said)

  // As a power cut may leave it: the engine still has all that was said.
  await server.flushAllSessions()
  stop(server)
  // Written after stop(), so that the old server can't put its own state over it. The file now
  // holds 200 zero bytes and no readable line, so the messages can only come from the engine.
  writeFileSync(file, Buffer.alloc(200))
  server = await startServer()
  await server.refreshExternalSessions()
  expect(await read(server, id)).toEqual(said)
})

test.each(['empty', 'old'])('each stop in an %s chat is told once over restarts', async (age) => {
  let server = await startServer()
  const { id } = await server.createSession(workspace.id, { name: 'A name' })
  if (age === 'old') await say(server, id, 'Before')
  // A command that sleeps for five seconds leaves enough time to stop the third message in the
  // middle of its turn.
  model.answers = [{ toolCalls: [{ name: 'run_shell_command', arguments: { command: 'sleep 5' } }] }]
  // Maps each text to the content that the last message must have before the stop. The first two
  // wait only for their own question to appear, so they are stopped before any answer; the third
  // waits until the tool is running.
  const stops = { '/compact': '/compact', 'Too early': 'Too early', 'In the middle': 'Running Bash...' }
  for (const [text, last] of Object.entries(stops)) {
    // The badge covers the whole text, for "Too early" from 0 to 9. It marks the three questions,
    // so that they can be counted after the restarts.
    const badge = { type: 'context' as const, placeholder: text, byte_range: { start: 0, end: text.length } }
    void server.sendMessage(id, text, { options: { textElements: [badge] } })
    // Looks again on each turn of the event loop. vi.waitFor pauses between its tries and could
    // miss the short time before the answer begins.
    while (server.context.sessions.get(id)!.messages.at(-1)?.content !== last) await setImmediate()
    await server.cancelProcessing(id)
    await vi.waitFor(() => expect(server.context.sessions.get(id)!.isProcessing).toBe(false))
  }
  const said = await read(server, id)
  expect(said?.filter((text) => text === 'info: Response interrupted')).toHaveLength(3)
  // Twice, since a notice that is added again while a chat is loaded may show only when what was
  // saved is read once more.
  for (let i = 0; i < 2; i++) {
    server = await restart(server)
    expect(await read(server, id)).toEqual(said)
    const { messages } = (await server.getSession(id))!
    expect(messages.filter(({ textElements }) => textElements)).toHaveLength(3)
  }
})

test('windows that are open over a restart know each answer by its id, also that of a command', async () => {
  let server = await startServer()
  const { id } = await server.createSession(workspace.id)
  await say(server, id, 'Before')
  await say(server, id, '/compact')
  // Pairs of id and content for the answers alone. After the restart both have to be the same,
  // although the list is then made from what was saved.
  const readAnswers = async () =>
    (await server.getSession(id))!.messages.flatMap((message) =>
      message.role === 'assistant' ? [[message.id, message.content]] : [],
    )
  const answers = await readAnswers()
  expect(answers).toHaveLength(2)
  server = await restart(server)
  expect(await readAnswers()).toEqual(answers)
})

test('a message that waited when the server ended is sent by the next one, once', async () => {
  const server = await startServer()
  const { id } = await server.createSession(workspace.id)
  await say(server, id, 'Before')
  model.answers = [{ toolCalls: [{ name: 'run_shell_command', arguments: { command: 'sleep 5' } }] }]
  void server.sendMessage(id, 'Long work')
  // Once the tool's message is the last one the turn is under way, so the next message has to
  // queue instead of starting a turn.
  await vi.waitFor(() => expect(server.context.sessions.get(id)!.messages.at(-1)?.role).toBe('tool'))
  await server.sendMessage(id, 'Waiting')
  // Stopped without a flush: the waiting message must already have been on the disk when
  // sendMessage() resolved.
  stop(server)

  const next = await startServer()
  await next.refreshExternalSessions()
  await next.getSession(id)
  await vi.waitFor(async () => expect((await read(next, id))?.at(-1)).toMatch(/^assistant: Answer/))
  const messages = (await read(next, id))!.filter((message) => message.startsWith('user'))
  expect(messages).toEqual(['user: Before', 'user: Long work', 'user: Waiting'])
  // Splitting at a word that occurs once gives two parts, so the model got the waiting message
  // exactly once.
  expect(JSON.stringify(model.requests.at(-1)!.messages).split('Waiting')).toHaveLength(2)
})

test.each([
  ['plan', 'SubmitPlan'],
  ['auth-request', 'source_credential_prompt'],
])('a message that waited behind the %s does so after a restart too', async (role, tool) => {
  const api = { baseUrl: 'https://shop.example/', authType: 'bearer' } as const
  const source = { name: 'Shop', type: 'api', provider: 'shop', api } as const
  const { slug: sourceSlug } = await createSource(workspace.rootPath, source)
  const server = await startServer()
  const { id } = await server.createSession(workspace.id, { name: 'Named', permissionMode: 'allow-all' })
  await say(server, id, 'Before')
  const managed = server.context.sessions.get(id)!
  const planPath = join(getSessionPlansPath(workspace.rootPath, managed.id), 'plan.md')
  writeFileSync(planPath, '# The plan')
  const args = role === 'plan' ? { planPath } : { sourceSlug, mode: 'bearer' }
  // The first answer keeps the turn busy for two seconds, long enough to queue a message. The
  // second makes the agent submit its plan or ask for the credential, after which it is the user's
  // turn.
  model.answers = [
    { toolCalls: [{ name: 'run_shell_command', arguments: { command: 'sleep 2' } }] },
    { toolCalls: [{ name: `mcp__session__${tool}`, arguments: args }] },
  ]
  void server.sendMessage(id, 'Plan it')
  await vi.waitFor(() => expect(managed.messages.at(-1)?.role).toBe('tool'))
  const notes = {
    type: 'text',
    path: 'a.txt',
    name: 'a.txt',
    mimeType: 'text/plain',
    size: 1,
    text: 'a',
  } as const
  await server.sendMessage(id, 'Waiting', { attachments: [notes] })
  // The plan or the request is the last message, so the queued one has not been sent although the
  // agent has paused.
  await vi.waitFor(() => expect(managed.messages.at(-1)?.role).toBe(role))
  stop(server)

  const next = await startServer()
  await next.refreshExternalSessions()
  await next.getSession(id)
  await next.sendMessage(id, 'Go on')
  const asked = async () => (await read(next, id))!.filter((message) => message.startsWith('user'))
  // "Go on" was sent last but answers the plan or the request, so it goes ahead of "Waiting",
  // which follows only when that turn is over.
  const inOrder = ['user: Before', 'user: Plan it', 'user: Go on', 'user: Waiting']
  await vi.waitFor(async () => expect(await asked()).toEqual(inOrder))
  await vi.waitFor(() => expect(next.context.sessions.get(id)?.isProcessing).toBe(false))
})

test('an edit takes back its own turn only, whatever happened to the turns before', async () => {
  let server = await startServer()
  // Else the title would be asked for first.
  const { id } = await server.createSession(workspace.id, { name: 'A name' })
  // The first turn fails at the model, and the second has a tool call and a chart that can't be
  // drawn. Turns like these don't line up one to one with plain questions and answers, so the edit
  // can't find its place by counting.
  model.answers = [{ status: 401, text: 'Authentication failed' }]
  await say(server, id, 'One')
  const brokenChart = '```chart\n{broken\n```'
  const look = { name: 'list_directory', arguments: { path: '.' } }
  model.answers = [{ text: brokenChart, toolCalls: [look] }]
  await say(server, id, 'Two')
  await server.renameSession(id, 'My name')
  const stopped = server.sendMessage(id, 'Three')
  // Before the engine has heard of it.
  while (server.context.sessions.get(id)!.messages.at(-1)!.content !== 'Three') await setImmediate()
  await server.cancelProcessing(id)
  await stopped
  await vi.waitFor(() => expect(server.context.sessions.get(id)!.isProcessing).toBe(false))
  const shown = await read(server, id)

  const { messages } = server.context.sessions.get(id)!
  const third = messages.findLast(({ role }) => role === 'user')!
  const badge = { type: 'source' as const, placeholder: 'Drei', byte_range: { start: 0, end: 4 } }
  await server.updateMessageContent(id, third.id, 'Drei', [badge])
  await vi.waitFor(() => expect(server.context.sessions.get(id)!.isProcessing).toBe(false))
  // All that was shown before the third question. The comparison takes one line more, the new
  // question, and leaves out the answer behind it.
  const kept = shown!.slice(0, shown!.indexOf('user: Three'))
  expect((await read(server, id))!.slice(0, kept.length + 1)).toEqual([...kept, 'user: Drei'])
  // "Three" was stopped before the engine heard of it, so the model must not get it with the
  // edited question either.
  expect(JSON.stringify(model.requests.map((request) => request.messages))).not.toContain('Three')
  const ids = (await server.getSession(id))!.messages.map((message) => message.id)

  server = await restart(server)
  const session = (await server.getSession(id))!
  expect(session.name).toBe('My name')
  // Keeps questions and answers only and leaves out notices, tool messages and the report on the
  // broken chart, so that the order of what was said can be compared.
  const isSaid = (text: string) => /^(user|assistant)/.test(text) && !text.includes('chart_render_error')
  const said = (await read(server, id))!.filter(isSaid)
  expect(said).toEqual([...kept.filter(isSaid), 'user: Drei', expect.stringMatching(/^assistant: Answer/)])
  expect(said.filter((text) => text === 'user: One')).toHaveLength(1)
  expect(session.messages.findLast(({ role }) => role === 'user')!.textElements).toMatchObject([badge])
  const lastId = session.messages.at(-1)!.id
  // The last message has the id that it had before the restart, so a window that stayed open still
  // recognises it.
  expect(ids).toContain(lastId)
})
