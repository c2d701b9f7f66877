/*
 * Starts a real server with its engine against a scripted model endpoint, ends it by SIGKILL or
 * SIGTERM in the middle of work, and checks over RPC what the next server makes of what was left.
 * The tests share one home folder, one workspace and the three variables below, so they run in
 * order, and each but the last leaves a live server and a connected client to the next. The usual
 * path is to script an answer, say something, wait until the model was asked, destroy the client,
 * end the server, restart, connect and read. A scripted delay of a minute holds a turn open.
 */
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { isProcessRunning } from '@lumet/shared/utils/process-running'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  rmdirSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, test, vi } from 'vitest'
import type { ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../tests/running-server'
import { createNodeRpcClient } from '../transport/node-rpc-client'

/**
 * The model endpoint outlives the servers: a restart replaces `running.server` alone, so recorded
 * requests and answers not yet taken carry over to the next one.
 */
let running: Running & { model: ModelEndpoint }
let client: ReturnType<typeof createNodeRpcClient>
let workspaceId: string

beforeAll(async () => {
  running = await startServerWithEngine({
    models: ['scripted-model', 'other-model'],
    // Used when no scripted answer is left. A request with tools is a chat's turn, one without
    // gets a title, so a chat's lines show `An answer` and not the title.
    fallback: ({ tools }) => ({ text: tools ? 'An answer' : 'A title' }),
  })
  // Has to come before `connect()`, which hands this id to the client.
  workspaceId = await createWorkspace(running.server, 'Sales')
  connect()
  // Vitest runs a function that `beforeAll` returns as the teardown after the last test.
  return running.end
})

/**
 * Reads `running.server` at the moment of the call, so it must follow each restart: the client
 * before it knows the url and token of a server that is gone.
 */
function connect() {
  const { url, token } = running.server
  client = createNodeRpcClient(url, { token, workspaceId })
}

async function createChat(name: string): Promise<string> {
  return ((await client.invoke('sessions:create', workspaceId, { name })) as Session).id
}

/**
 * The last argument is the id that the message gets. Commands such as `retryMessage` name it
 * later, and saying the same id twice leaves one message, so each test uses ids of its own.
 */
const say = (id: string, text: string, optimisticMessageId: string) =>
  client.invoke('sessions:sendMessage', id, text, undefined, undefined, { optimisticMessageId })

/**
 * Reduces each message to a line such as `info: Response interrupted`, which keeps ids and times,
 * different in each run, out of the comparisons.
 */
async function read(id: string): Promise<string[]> {
  const session = (await client.invoke('sessions:getMessages', id)) as Session
  return session.messages.map(({ role, content }) => `${role}: ${content}`)
}

/** Before the server has ended: it waits for its clients to leave. */
async function killEnginesOfEndingServer(id: string): Promise<void> {
  // Polled every 5 ms, since what follows has to happen while the server is still ending. The
  // caller's client stays connected until this function returns.
  await vi.waitFor(() => expect(running.server.output()).toContain('Shutting down'), { interval: 5 })
  // Finds the server's direct children with `--acp` in their command line; the `--` before it
  // keeps pgrep from reading it as an option. With no match pgrep exits with 1 and `execFileSync`
  // throws, so a missing engine fails the test here.
  const engines = execFileSync('pgrep', ['-P', String(running.server.pid), '-f', '--', '--acp'])
  // Without `trim()` the last newline would give an empty entry, `Number('')` is 0, and a signal
  // to pid 0 goes to the test's own process group.
  for (const pid of String(engines).trim().split('\n')) process.kill(Number(pid), 'SIGKILL')
  const stopped = `Processing stopped for session ${id}`
  // The server must have noticed the engine's death before the caller lets go of the client, or it
  // could end without having dealt with it.
  await vi.waitFor(() => expect(running.server.output()).toContain(stopped), { interval: 5 })
}

test('what a killed server had taken and not answered is answered by the next one, once', async () => {
  const id = await createChat('Chat')
  await say(id, 'Go on', 'message-1')
  await vi.waitFor(async () => expect(await read(id)).toEqual(['user: Go on', 'assistant: An answer']))

  // The model is still thinking when the server dies, and more waits behind it since before: the same words again.
  running.model.answers = [{ text: 'Too late', delay: 60_000 }]
  await Promise.all([say(id, 'Look', 'message-2'), say(id, 'Go on', 'message-3')])
  // Shows that the turn of `Look` has reached the model, so the kill below hits a request under
  // way and not one still to be sent.
  await vi.waitFor(() => expect(running.model.requests.at(-1)!.messages.at(-1)!.content).toContain('Look'))
  // The four are the first question, its answer, and the two new messages, of which the second
  // still waits.
  await vi.waitFor(async () => expect(await read(id)).toHaveLength(4))
  client.destroy()
  await running.server.end('SIGKILL')

  // Counted once the server is dead, so nothing can add to it. With 5 requests here, the wait
  // below needs at least 7: one for each of the two open messages.
  const requests = running.model.requests.length
  running.server = await running.restart()
  // Nobody looks at the chat.
  await vi.waitFor(() => expect(running.model.requests.length).toBeGreaterThan(requests + 1))
  connect()
  // A window that never heard whether its message got through.
  await say(id, 'Go on', 'message-3')
  // Three questions make six lines. The same words under another id stay a message of their own,
  // while the repeated `message-3` adds neither a question nor an answer.
  const whole = ['Go on', 'Look', 'Go on'].flatMap((text) => [`user: ${text}`, 'assistant: An answer'])
  await vi.waitFor(async () => expect(await read(id)).toEqual(whole))
})

test('a stop that comes as soon as the next server is there ends what that goes on with', async () => {
  const id = await createChat('Stopped early')
  running.model.answers = [{ delay: 60_000 }]
  await say(id, 'Begin', 'early-stop-1')
  // The endpoint takes an entry off the list when a request comes, not when its delay is over. An
  // empty list therefore means that the model has been asked and the turn hangs there.
  await vi.waitFor(() => expect(running.model.answers).toEqual([]))
  client.destroy()
  await running.server.end('SIGKILL')
  running.server = await running.restart()
  connect()
  // The first call after the restart, with no read before it, so the stop may come before the new
  // server has got far with `Begin`. Asked again and not stopped, it would get the fallback's
  // answer, which the expected lines don't have.
  await client.invoke('sessions:cancel', id)
  expect(await read(id)).toEqual(['user: Begin', 'info: Response interrupted'])
})

test('a message that ends every server is given up in the end, and not what waits behind it', async () => {
  const id = await createChat('Deadly')
  // One hanging answer for each of the four servers that are killed below. After those the
  // fallback answers, so a fifth try of `Deadly` would put an answer between the two questions.
  running.model.answers = Array.from({ length: 4 }, () => ({ delay: 60_000 }))
  await Promise.all([say(id, 'Deadly', 'deadly-1'), say(id, 'Behind', 'deadly-2')])
  // Each round waits until one more answer is taken, from 4 to 3 in the first and from 1 to 0 in
  // the last, so that each server dies in the middle of a request.
  for (const left of [3, 2, 1, 0]) {
    await vi.waitFor(() => expect(running.model.answers).toHaveLength(left))
    client.destroy()
    await running.server.end('SIGKILL')
    running.server = await running.restart()
    connect()
  }
  // Notes are left out, as this test is about which messages were answered and not about how often
  // an interruption was noted.
  const said = async () => (await read(id)).filter((text) => !text.startsWith('info'))
  const whole = ['user: Deadly', 'user: Behind', 'assistant: An answer']
  await vi.waitFor(async () => expect(await said()).toEqual(whole))
})

test('a chat whose work was cut off by a power cut says so, also after the next restart', async () => {
  const id = await createChat('Work')
  const toolCalls = [{ name: 'list_directory', arguments: { path: homedir() } }]
  // The first answer calls a tool, and the request that brings back the tool's result hangs. So
  // the chat has a finished text and a finished tool call when the server dies.
  running.model.answers = [{ text: 'I look.', toolCalls }, { delay: 60_000 }]
  await say(id, 'Tidy up', 'work-1')
  await vi.waitFor(() => expect(running.model.answers).toHaveLength(0))
  // The second round kills a server that did no work of its own in this chat. The note has to be
  // there again, and once: a second one would make five lines.
  for (let restart = 0; restart < 2; restart++) {
    client.destroy()
    await running.server.end('SIGKILL')
    running.server = await running.restart()
    connect()
    const said = await read(id)
    // Only the roles are compared, because the tool's content depends on what lies in the home
    // folder.
    expect(said.map((line) => line.split(':')[0])).toEqual(['user', 'assistant', 'tool', 'info'])
    expect(said.at(-1)).toBe('info: Response interrupted')
  }
})

test('a chat whose summing up was cut off by the end of the server says so', async () => {
  const id = await createChat('Long')
  await say(id, 'Begin', 'long-1')
  await vi.waitFor(async () => expect(await read(id)).toHaveLength(2))
  running.model.answers = [{ delay: 60_000 }]
  await say(id, '/compact', 'long-2')
  await vi.waitFor(() => expect(running.model.answers).toHaveLength(0))
  // Not awaited yet: the server stays while a client is connected, and the engine has to die in
  // that time. The client leaves only after that, and then the end is awaited.
  const end = running.server.end('SIGTERM')
  await killEnginesOfEndingServer(id)
  client.destroy()
  await end

  running.server = await running.restart()
  connect()
  // Skips `Begin` and its answer, which were complete before the summing up.
  expect((await read(id)).slice(2)).toEqual(['user: /compact', 'info: Response interrupted'])
})

test('a stop ends what the agent runs, and leaves what waits to the next server, though the engine ends first', async () => {
  const id = await createChat('Stopped')
  // Lets the shell command run without a permission request, which nobody here would answer.
  await client.invoke('sessions:command', id, { type: 'setPermissionMode', mode: 'allow-all' })
  const pidFile = join(homedir(), 'command.pid')
  // The shell puts `sleep` in the background, writes its pid and waits. `sleep` is thus a process
  // of its own, which would live on for five minutes if only the shell or the engine were ended.
  const command = `sleep 300 & echo $! > ${pidFile}; wait`
  running.model.answers = [{ toolCalls: [{ name: 'run_shell_command', arguments: { command } }] }]
  await say(id, 'Begin', 'stopped-1')
  // The shell creates the file before `echo` fills it, so its existence is not enough. The newline
  // shows that the whole pid is written.
  await vi.waitFor(() => expect(existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toMatch(/\n/))
  await say(id, 'Then this', 'stopped-2')
  client.destroy()
  const lock = readFileSync(join(homedir(), '.lumet-dadud', 'server.lock'), 'utf8')
  // Takes all children of the process that the lock names, not just those with `--acp`, since a
  // signal to a whole group would reach them all.
  const children = execFileSync('pgrep', ['-P', String((JSON.parse(lock) as { pid: number }).pid)])
  // As a terminal and systemd do it.
  for (const pid of String(children).trim().split('\n')) process.kill(Number(pid), 'SIGTERM')
  const requests = running.model.requests.length
  // The server takes the dead engine for the end of the turn, and begins the next one before it hears of the stop.
  await vi.waitFor(() => expect(running.server.output()).toContain('Processing queued message'), {
    interval: 5,
  })
  expect(await running.server.end('SIGTERM')).toBe(0)
  // The ending server had begun with `Then this`, but must not have asked the model: the message
  // is left for the next server, which answers it below.
  expect(running.model.requests).toHaveLength(requests)
  // Waits for the end of `sleep` itself, by the pid in the file, since it may come a little after
  // that of the server.
  await vi.waitFor(() => expect(isProcessRunning(Number(readFileSync(pidFile, 'utf8')))).toBe(false))

  running.server = await running.restart()
  connect()
  const after = ['user: Then this', 'assistant: An answer']
  await vi.waitFor(async () => expect((await read(id)).slice(-2)).toEqual(after))
})

test('an answer that was cut since the engine died while the app ended stands there as far as it was heard', async () => {
  const id = await createChat('Cut')
  // The second piece comes a minute after the first, so the chat stands at `Half an ` when the
  // engine is killed.
  running.model.answers = [{ text: ['Half an ', 'answer'], pieceDelay: 60_000 }]
  await say(id, 'Begin', 'cut-message-1')
  await vi.waitFor(async () => expect((await read(id)).at(-1)).toBe('assistant: Half an '))
  const end = running.server.end('SIGTERM')
  await killEnginesOfEndingServer(id)
  client.destroy()
  await end
  const cut = ['user: Begin', 'assistant: Half an ', 'info: Response interrupted']
  running.server = await running.restart()
  connect()
  expect(await read(id)).toEqual(cut)
  await say(id, 'Go on', 'cut-message-2')
  await vi.waitFor(async () => expect((await read(id)).at(-1)).toBe('assistant: An answer'))
  // What was heard of the cut answer is also told to the model with the next question, not just
  // shown in the chat.
  expect(JSON.stringify(running.model.requests.at(-1)!.messages)).toContain('Half an ')
})

test('what a stop gives back stands in the composer or in the chat, and not in both, when the server dies just then', async () => {
  const id = await createChat('Given back')
  running.model.answers = [{ text: 'Too late', delay: 60_000 }]
  await say(id, 'Begin', 'given-back-1')
  await vi.waitFor(() => expect(running.model.answers).toEqual([]))
  await say(id, 'It arrived', 'given-back-2')
  await say(id, 'It did not', 'given-back-3')
  await client.invoke('sessions:cancel', id)
  // Plays a window that had time to store one of the two texts that the stop gave back. So after
  // the kill `It arrived` belongs to the draft alone, and `It did not`, stored nowhere else, has
  // to stand in the chat again.
  await client.invoke('drafts:set', id, { text: 'It arrived' })
  client.destroy()
  await running.server.end('SIGKILL')
  running.server = await running.restart()
  connect()
  const said = (await read(id)).filter((text) => text.startsWith('user'))
  expect(said).toEqual(['user: Begin', 'user: It did not'])
  // Drafts outlive the servers, and a later test expects `drafts:getAll` to give its own draft and
  // nothing else.
  await client.invoke('drafts:delete', id)
})

test('a message that is said, or stopped and tried again, while the server ends is there afterwards', async () => {
  const id = await createChat('Late')
  // The default is evaluated at each call, so `restart()` sends SIGTERM to the server of that
  // moment. A caller that needs to do something while the server ends passes an end that it has
  // already begun.
  const restart = async (end: Promise<unknown> = running.server.end('SIGTERM')) => {
    client.destroy()
    await end
    running.server = await running.restart()
    connect()
  }
  await say(id, 'Begin', 'late-message-1')
  await vi.waitFor(async () => expect(await read(id)).toHaveLength(2))
  await restart()
  await read(id)
  // The engine starts only now.
  await say(id, 'Just now', 'late-message-2')
  await restart()
  const answered = ['user: Just now', 'assistant: An answer']
  await vi.waitFor(async () => expect((await read(id)).slice(-2)).toEqual(answered))

  await restart()
  await read(id)
  await say(id, 'Again', 'late-message-3')
  // Begun but not awaited: the connected client keeps the server up, so the stop and the retry
  // below reach one that is already shutting down.
  const end = running.server.end('SIGTERM')
  await client.invoke('sessions:cancel', id)
  await client.invoke('sessions:command', id, { type: 'retryMessage', messageId: 'late-message-3' })
  await restart(end)
  // Only the message itself is required; whether it has an answer by then is left open.
  await vi.waitFor(async () => expect(await read(id)).toContain('user: Again'))
})

test('what the user is changing is not asked in its old words after the server was killed', async () => {
  const id = await createChat('Changed')
  running.model.answers = [{ delay: 60_000 }]
  await say(id, 'Drop all', 'changed-1')
  await vi.waitFor(() => expect(running.model.answers).toEqual([]))
  await client.invoke('sessions:cancel', id)
  const engines = execFileSync('pgrep', ['-P', String(running.server.pid), '-f', '--', '--acp'])
  const pids = String(engines).trim().split('\n').map(Number)
  // A machine that is busy, or an engine that starts.
  for (const pid of pids) process.kill(pid, 'SIGSTOP')
  const change = { type: 'updateMessageContent', messageId: 'changed-1', content: 'Drop none' }
  // The call can't finish, as the engine is frozen and the server is killed next. Without the
  // `catch` its rejection would go unhandled, which Vitest counts as an error of the run.
  client.invoke('sessions:command', id, change).catch(() => {})
  // Gives the server time to take up the change before it is killed.
  await sleep(300)
  client.destroy()
  await running.server.end('SIGKILL')
  // A stopped process can't react to the loss of its server, but SIGKILL ends it all the same.
  for (const pid of pids) process.kill(pid, 'SIGKILL')
  // `Drop all` was rightly asked once before the stop. Emptying the list leaves only what the next
  // server asks.
  running.model.requests.length = 0
  running.server = await running.restart()
  connect()
  await say(id, 'Next', 'changed-2')
  await vi.waitFor(async () =>
    expect((await read(id)).slice(-2)).toEqual(['user: Next', 'assistant: An answer']),
  )
  const asked = running.model.requests.map(({ messages }) => messages.at(-1)?.content)
  // With the `m` flag the words are also found at the start of a later line, should the prompt
  // have other text above them.
  expect(asked).not.toContainEqual(expect.stringMatching(/^Drop all/m))
})

test('what a locked session file can’t take is refused, and changes nothing', async () => {
  const id = await createChat('Locked')
  const file = join(homedir(), '.lumet-dadud/workspaces/sales/sessions', id, 'session.jsonl')
  renameSync(file, `${file}.away`)
  // A folder in the file's place makes reading and writing fail whoever runs the test, while
  // permission bits would not hold back root.
  mkdirSync(file)
  const flag = () => client.invoke('sessions:command', id, { type: 'flag' })
  await Promise.all([
    expect(flag()).rejects.toThrow('session.jsonl'),
    expect(say(id, 'Count', 'locked-message')).rejects.toThrow('session.jsonl'),
  ])
  // A refused change must not stay in memory either: otherwise the chat would show a flag and a
  // message that the next server knows nothing of.
  expect(await client.invoke('sessions:getMessages', id)).toMatchObject({ isFlagged: false, messages: [] })
  rmdirSync(file)
  renameSync(`${file}.away`, file)

  await flag()
  // The same id as in the refused attempt, which must not count as already said.
  await say(id, 'Count', 'locked-message')
  client.destroy()
  await running.server.end('SIGKILL')
  running.server = await running.restart()
  connect()
  await vi.waitFor(async () => expect(await read(id)).toEqual(['user: Count', 'assistant: An answer']))
  // The server was killed right after the message was taken, so the flag had to be on disk by
  // then.
  expect(await client.invoke('sessions:getMessages', id)).toMatchObject({ isFlagged: true })
})

test('what waited under a server that kept no notes yet is answered after the update, unless it is days old', async () => {
  const id = await createChat('Old')
  client.destroy()
  await running.server.end('SIGTERM')
  const home = join(homedir(), '.lumet-dadud')
  const file = join(home, 'workspaces/sales/sessions', id, 'session.jsonl')
  const [now, day] = [Date.now(), 24 * 60 * 60_000]
  // String keys keep their order, so the message from two days ago is written first and the fresh
  // one waits behind it.
  const waiting = { 'Delete it': now - 2 * day, 'Still here?': now }
  for (const [content, timestamp] of Object.entries(waiting)) {
    const message = { id: `old-${timestamp}`, type: 'user', content, timestamp, isQueued: true }
    appendFileSync(file, `${JSON.stringify(message)}\n`)
  }
  // Without this file the next server has only the `isQueued` lines in the session file to go by.
  rmSync(join(home, 'unfinished-messages.json'))
  running.server = await running.restart()
  connect()
  const old = ['user: Delete it', 'info: Response interrupted']
  const whole = [...old, 'user: Still here?', 'assistant: An answer']
  await vi.waitFor(async () => expect(await read(id)).toEqual(whole))
  // The old message is not answered, but it stays part of what the model is told with the next
  // one.
  expect(JSON.stringify(running.model.requests.at(-1)!.messages)).toContain('Delete it')
})

test('what a server was at when its user folder was copied is not done again by that of the copy', async () => {
  const id = await createChat('Moved')
  running.model.answers = [{ text: 'Too late', delay: 60_000 }]
  await say(id, 'Tell the customer', 'moved-1')
  await vi.waitFor(() => expect(running.model.answers).toEqual([]))
  client.destroy()
  await running.server.end('SIGKILL')
  const home = join(homedir(), '.lumet-dadud')
  // `cp -a` keeps contents, modes and times. After the rename the folder stands at its old path
  // with the same data, yet its files are new ones, with other inode numbers.
  execFileSync('cp', ['-a', home, `${home}-copy`])
  rmSync(home, { recursive: true })
  renameSync(`${home}-copy`, home)
  running.server = await running.restart()
  connect()
  const stopped = ['user: Tell the customer', 'info: Response interrupted']
  await vi.waitFor(async () => expect(await read(id)).toEqual(stopped))
  await say(id, 'Done?', 'moved-2')
  await vi.waitFor(async () =>
    expect(await read(id)).toEqual([...stopped, 'user: Done?', 'assistant: An answer']),
  )
})

test('a draft follows its chat to the id that the engine gave it, though no window is open', async () => {
  const id = await createChat('Drafted')
  await say(id, 'Begin here', 'drafted-1')
  await vi.waitFor(async () => expect(await read(id)).toHaveLength(2))
  await client.invoke('drafts:set', id, { text: 'Half a' })
  client.destroy()
  await running.server.end('SIGTERM')
  running.server = await running.restart()
  connect()
  // Looks the chat up by name, the one thing known of it here that stays the same when its id
  // changes.
  const findId = async () => {
    const sessions = (await client.invoke('sessions:getForWorkspace', workspaceId)) as Session[]
    return sessions.find(({ name }) => name === 'Drafted')!.id
  }
  await vi.waitFor(async () => expect(await findId()).not.toBe(id))
  const newId = await findId()
  // Compares the whole answer, so a draft left behind under the first id would fail it too.
  expect(await client.invoke('drafts:getAll')).toEqual({ [newId]: { text: 'Half a' } })

  // The link that stands under the first id is no chat of its own, also when the file was locked at the start.
  const file = join(homedir(), '.lumet-dadud/workspaces/sales/sessions', newId, 'session.jsonl')
  client.destroy()
  await running.server.end('SIGTERM')
  renameSync(file, `${file}.away`)
  mkdirSync(file)
  running.server = await running.restart()
  connect()
  // Makes the server list the chats while the file can't be read. The list that counts comes after
  // the file is back, without another restart.
  await client.invoke('sessions:getForWorkspace', workspaceId)
  rmdirSync(file)
  renameSync(`${file}.away`, file)
  const sessions = (await client.invoke('sessions:getForWorkspace', workspaceId)) as Session[]
  // `toMatchObject` also compares the length of arrays, so a second entry under the first id would
  // fail here.
  expect(sessions.filter((one) => [id, newId].includes(one.id))).toMatchObject([
    { id: newId, name: 'Drafted' },
  ])
})

test('an approved plan outlives the server, and one that only a session file tells of is none', async () => {
  const id = await createChat('Plan')
  const command = { type: 'setPendingPlanExecution', planPath: '/plan.md', draftInputSnapshot: 'Slowly' }
  await client.invoke('sessions:command', id, command)
  client.destroy()
  await running.server.end('SIGTERM')
  running.server = await running.restart()
  connect()
  // Its compaction was cut off, and the composer is empty now.
  await client.invoke('sessions:command', id, { ...command, draftInputSnapshot: '' })
  const getPlan = () => client.invoke('sessions:getPendingPlanExecution', id)
  // The second command came with an empty snapshot for the same plan, and `Slowly` from before the
  // restart still stands.
  expect(await getPlan()).toMatchObject({ planPath: '/plan.md', draftInputSnapshot: 'Slowly' })

  client.destroy()
  await running.server.end('SIGTERM')
  // As if the session's folder had come from another machine.
  rmSync(join(homedir(), '.lumet-dadud', 'approved-plans.json'))
  running.server = await running.restart()
  connect()
  expect(await getPlan()).toBeNull()
})

test('a transcript that is locked for a moment costs nothing', async () => {
  const id = await createChat('Other')
  await say(id, 'First', 'first-one')
  await vi.waitFor(async () => expect(await read(id)).toHaveLength(2))
  client.destroy()
  await running.server.end('SIGTERM')
  // Any id will do here, as only the folder is used. The transcript's own name isn't known to the
  // test, so it is found by its text: `First` must not turn up in the transcript of an earlier
  // test.
  const folder = dirname(getTranscriptPath('x'))
  const transcript = readdirSync(folder)
    .filter((name) => name.endsWith('.jsonl'))
    .map((name) => join(folder, name))
    .find((path) => readFileSync(path, 'utf8').includes('First'))
  renameSync(transcript!, `${transcript}.away`)
  mkdirSync(transcript!)

  running.server = await running.restart()
  connect()
  await say(id, 'Second', 'second-one')
  await vi.waitFor(async () => expect((await read(id)).at(-1)).toMatch(/^error/))
  rmdirSync(transcript!)
  renameSync(`${transcript}.away`, transcript!)
  await say(id, 'Third', 'third-one')
  await vi.waitFor(async () => expect((await read(id)).at(-1)).toBe('assistant: An answer'))
  const said = (await read(id)).filter((text) => text.startsWith('user'))
  // `Second` got an error and no answer, but stays in the chat. The check below shows that the
  // engine went on with the old history and did not begin an empty one.
  expect(said).toEqual(['user: First', 'user: Second', 'user: Third'])
  expect(JSON.stringify(running.model.requests.at(-1)!.messages)).toContain('First')
})

test('each chat goes on with its own model, whatever was chosen elsewhere, and a new choice lasts too', async () => {
  const choose = (id: string, model: string) => client.invoke('session:setModel', id, workspaceId, model)
  const answering = async (id: string, text: string, messageId: string) => {
    await say(id, text, messageId)
    await vi.waitFor(async () =>
      expect((await read(id)).slice(-2)).toEqual([`user: ${text}`, 'assistant: An answer']),
    )
    // Finds the request by its text, so each call needs words that no other chat has said.
    return running.model.requests.findLast(({ messages }) => JSON.stringify(messages).includes(text))!.model
  }
  const restart = async (signal: NodeJS.Signals = 'SIGTERM') => {
    client.destroy()
    await running.server.end(signal)
    running.server = await running.restart()
    connect()
  }
  const readSettings = () => readFileSync(join(homedir(), '.orvan/settings.json'), 'utf8')
  const defaultModel = () => (JSON.parse(readSettings()) as { model?: { name: string } }).model?.name
  const [first, second, silent] = [
    await createChat('First'),
    await createChat('Second'),
    await createChat('Silent'),
  ]
  expect(await answering(first, 'Secret of A', 'model-message-1')).toBe('scripted-model')
  await choose(second, 'other-model')
  expect(await answering(second, 'Public of B', 'model-message-2')).toBe('other-model')

  await choose(silent, 'scripted-model')
  const { messages } = (await client.invoke('sessions:getMessages', first)) as Session
  // Branches from the last message of a chat that ran on `scripted-model`; the branch is expected
  // to answer with that model further down, although the default is another by then.
  const from = { branchFromSessionId: first, branchFromMessageId: messages.at(-1)!.id }
  const { id: branch } = (await client.invoke('sessions:create', workspaceId, from)) as Session
  // The one for all new chats, also by the settings.
  const setDefault = (defaultModel: string) => client.invoke('LLM_Connection:save', { defaultModel })
  await setDefault('other-model')
  await choose(second, 'other-model')
  // Waits until the engine's settings name `other-model`. From here on the default differs from
  // the model of `first`, `silent` and the branch, so a chat that fell back to it would be
  // noticed.
  await vi.waitFor(() => expect(defaultModel()).toBe('other-model'))

  await restart()
  // As a window lists them.
  await client.invoke('sessions:get')
  expect(await answering(silent, 'First word', 'model-message-5')).toBe('scripted-model')
  expect(await answering(branch, 'Branch of A', 'model-message-6')).toBe('scripted-model')
  expect(await client.invoke('sessions:getMessages', first)).toMatchObject({ model: 'scripted-model' })
  expect(await answering(first, 'More of A', 'model-message-3')).toBe('scripted-model')
  await setDefault('')
  // Nobody has used this chat since the start, and the second thought comes while the engine opens it.
  await choose(second, 'other-model')
  await choose(second, 'scripted-model')
  // Of two choices in quick succession the later one has to win, in the settings as well as in the
  // chat after the restart.
  await vi.waitFor(() => expect(defaultModel()).toBe('scripted-model'))

  await restart()
  expect(await answering(second, 'More of B', 'model-message-4')).toBe('scripted-model')

  const empty = await createChat('Empty')
  // One chat has a history and the other has none. The kill follows at once, so both choices must
  // be stored by the time the calls return.
  for (const id of [second, empty]) await choose(id, 'other-model')
  await restart('SIGKILL')
  expect(await answering(second, 'Still more of B', 'model-message-7')).toBe('other-model')
  expect(await answering(empty, 'Begin', 'model-message-8')).toBe('other-model')

  // The engine dies before it has heard of the choice.
  const engines = execFileSync('pgrep', ['-P', String(running.server.pid), '-f', '--', '--acp'], {
    encoding: 'utf8',
  })
  const signal = (name: NodeJS.Signals) => {
    for (const pid of engines.trim().split('\n')) process.kill(Number(pid), name)
  }
  // The frozen engine hears neither the choice nor the message, and SIGKILL then ends it in that
  // state. Whatever is known of the choice afterwards comes from the server.
  signal('SIGSTOP')
  await choose(second, 'scripted-model')
  await say(second, 'Unheard', 'model-message-9')
  signal('SIGKILL')
  // An error, or the next engine's answer to what was still on its way.
  await vi.waitFor(async () =>
    expect((await read(second)).slice(-2)).toEqual(['user: Unheard', expect.any(String)]),
  )
  await restart()
  expect(await client.invoke('sessions:getMessages', second)).toMatchObject({ model: 'scripted-model' })
})

test('after a restart, an agent has the instructions that the app gave it, and the tools that it used', async () => {
  // The prompt has characters outside ASCII, so the check at the end also fails if they are
  // garbled on the way through the restart.
  const options = { name: 'Job', extraSystemPrompt: 'Only the tables of 商店' }
  const { id } = (await client.invoke('sessions:create', workspaceId, options)) as Session
  const tool = 'mcp__session__get_session_info'
  // The first turn calls the tool; the request after the restart is then expected to offer it
  // again.
  running.model.answers = [{ toolCalls: [{ name: tool, arguments: {} }] }]
  await say(id, 'Describe them', 'instructed-1')
  await vi.waitFor(async () => expect((await read(id)).at(-1)).toBe('assistant: An answer'))
  client.destroy()
  await running.server.end('SIGKILL')
  running.server = await running.restart()
  connect()
  await say(id, 'And the rest', 'instructed-2')
  await vi.waitFor(async () =>
    expect((await read(id)).slice(-2)).toEqual(['user: And the rest', 'assistant: An answer']),
  )
  const { messages, tools } = running.model.requests.at(-1)!
  expect(JSON.stringify(messages)).toContain(options.extraSystemPrompt)
  expect(tools!.map((each) => each.function.name)).toContain(tool)
})

test('an engine that hangs at its start keeps no list back, and ends with a killed server', async () => {
  const pidFile = join(homedir(), 'hanging.pid')
  const engine = join(homedir(), 'hanging-engine.js')
  writeFileSync(
    engine,
    `require('fs').writeFileSync('${pidFile}', String(process.pid)); setInterval(() => {}, 1000)`,
  )
  client.destroy()
  await running.server.end('SIGTERM')
  running.server = await running.restart({ ORVAN_CODE_CLI: engine })
  await vi.waitFor(() => expect(existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toMatch(/\d/), 10_000)
  connect()
  // The list has to come although the engine has not answered anything since the start.
  expect(await client.invoke('sessions:getForWorkspace', workspaceId)).not.toEqual([])
  client.destroy()
  await running.server.end('SIGKILL')
  const pid = Number(readFileSync(pidFile, 'utf8'))
  // Signal 0 reaches nobody but throws `ESRCH` when no process has the pid, so this passes as soon
  // as the hanging engine is gone.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))
})
