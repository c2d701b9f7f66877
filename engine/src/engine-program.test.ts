/*
 * Drives the built engine as a child process, the way a desktop client would: JSON-RPC over its
 * stdin and stdout, with a scripted endpoint in place of a model. One engine serves the tests that
 * leave it alive; those that kill it, end it or need another environment start their own. Before
 * each test come a new endpoint, new settings and a new work folder. A test queues what the model
 * and the user will answer, sends prompts, and then looks at the requests the model got, the
 * updates and questions the client got, and the files on disk. Queued answers are used up in
 * order, so a queue has to follow the order of requests.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { getTranscriptPath, type TranscriptRecord } from '@lumet/shared/dadud/engine-transcript'
import { openJsonRpcPeer, type JsonRpcPeer } from '@lumet/shared/utils/json-rpc-peer'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../tests/model-endpoint/model-endpoint'

type Update = Record<string, unknown> & {
  sessionUpdate: string
  content?: { text?: string }
  _meta?: { messageId: string }
}

/**
 * One running engine as its client sees it. The peer's handlers fill `updates` and `questions`;
 * tests fill `answers` and `waiting`, which the handlers empty. `exit` gives the exit code, or
 * null after a signal.
 */
interface Engine {
  child: ChildProcess
  peer: JsonRpcPeer
  updates: Update[]
  questions: { toolCall: { title: string; rawInput?: unknown; _meta: { toolName: string } } }[]
  /** What the client answers to questions and to the engine's asking for waiting messages. */
  answers: unknown[]
  waiting: string[]
  exit: Promise<number | null>
}

let program: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint
let cwd: string
/** Serves all tests that leave it alive. */
let engine: Engine

beforeAll(async () => {
  program = await buildEngineProgram()
  // Starts before any settings are written, since beforeEach runs later. The tests thus rely on
  // the engine reading its settings when it needs them, not once at its start.
  engine = startEngine()
})
afterAll(async () => {
  await endEngine(engine)
  program.remove()
})

beforeEach(async () => {
  model = await startModelEndpoint()
  writeEngineSettings(model.url)
  // Inside the home folder, so that files can be renamed between it and `.orvan` without crossing
  // file systems.
  cwd = mkdtempSync(join(homedir(), 'work-'))
  // The shared engine outlives the test. An answer left over from the last one would be taken for
  // the first question of the next.
  for (const list of [engine.updates, engine.questions, engine.answers, engine.waiting]) list.length = 0
})
afterEach(async () => {
  await model.close()
  // Deletes `.orvan` in whatever home folder the process has, settings included, so a run needs a
  // home that holds nothing worth keeping.
  rmSync(join(homedir(), '.orvan'), { recursive: true, force: true })
})

/**
 * `shellSetup` runs in bash before the engine and can change its environment or its limits. `exec`
 * then replaces the shell, so `child` is the engine itself and a signal reaches it directly. The
 * word `engine` fills `$0`, which leaves the whole command in `$@`.
 */
function startEngine(shellSetup = 'true'): Engine {
  const command = [process.execPath, program.cliPath, '--acp', '--channel=desktop']
  const child = spawn('bash', ['-c', `${shellSetup}; exec "$@"`, 'engine', ...command], {
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  // The handlers name this constant inside its own initializer. That works because they run only
  // when a message comes in, long after the assignment.
  const engine: Engine = {
    child,
    updates: [],
    questions: [],
    answers: [],
    waiting: [],
    exit: new Promise((resolve) => child.on('exit', resolve)),
    peer: openJsonRpcPeer({
      input: child.stdout,
      output: child.stdin,
      handlers: {
        'session/update': ({ update }) => void engine.updates.push(update as Update),
        'session/request_permission': (question) => {
          engine.questions.push(question as unknown as Engine['questions'][number])
          // A queued answer may be a promise, which keeps the question open until the test settles
          // it. With an empty queue the question stays open for good, so a question that no test
          // expected shows as a timeout and is never allowed by accident.
          return engine.answers.shift() ?? new Promise(() => {})
        },
        'lumet/drainMidTurnQueue': () => ({ messages: engine.waiting.splice(0) }),
      },
      onProblem: (text) => expect.fail(text),
    }),
  }
  return engine
}

/**
 * The end of stdin is what tells the engine that its client is gone. `exit` was set up at the
 * start, so waiting for it also works for an engine that has ended already.
 */
function endEngine({ child, exit }: Engine) {
  child.stdin!.end()
  return exit
}

// Any server makes a session a full one; this one can't be reached, which must not hinder the rest.
const mcpServers = [{ type: 'http', name: 'away', url: 'http://127.0.0.1:9/mcp', headers: [] }]

async function openSession(engine: Engine): Promise<string> {
  const { sessionId } = await engine.peer.request<{ sessionId: string }>('session/new', { cwd, mcpServers })
  return sessionId
}

/**
 * Settles when the whole turn is over, tool calls and all, and rejects when the turn fails. Tests
 * that act during a turn keep the promise and await it later.
 */
const say = (engine: Engine, sessionId: string, text: string) =>
  engine.peer.request<{ stopReason: string }>('session/prompt', {
    sessionId,
    prompt: [{ type: 'text', text }],
  })

/**
 * Only the answer's own chunks count. Other updates add an empty text, so what was streamed in
 * pieces reads as one string.
 */
const textOf = (updates: Update[]) =>
  updates
    .map((update) => (update.sessionUpdate === 'dadud_message_chunk' ? update.content?.text : ''))
    .join('')

/** What the model was sent last, but for the system's prompt. */
const lastTexts = () =>
  model.requests.at(-1)!.messages.flatMap(({ role, content }) => (role === 'system' ? [] : [content]))

/**
 * With an id other than the two that allow, this makes a reply that is well-formed but grants
 * nothing.
 */
const allow = (optionId = 'proceed_once') => ({ outcome: { outcome: 'selected', optionId } })
/**
 * Part of a model's answer, to be used alone or spread beside a text.
 */
const runs = (command: string) => ({ toolCalls: [{ name: 'run_shell_command', arguments: { command } }] })

function isAlive(pid: number): boolean {
  try {
    // Signal 0 sends nothing and throws if there is no such process. If the process goes between
    // this check and the reading of its status, the read throws too, and the result is false just
    // the same. The status file exists on Linux only.
    process.kill(pid, 0)
    // A zombie has ended; only its parent has not looked yet.
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'))
  } catch {
    return false
  }
}

/** A command that leaves a child in its group and tells its process id. */
const LONG_COMMAND = 'echo a.pdf is now b.pdf; sleep 300 & echo $! > child.pid; wait'

async function childPid(): Promise<number> {
  const file = join(cwd, 'child.pid')
  // The shell creates the file before `echo` writes to it, so its existence is not enough. Waiting
  // for digits and a line end also rules out half a number.
  await vi.waitFor(() => expect(existsSync(file) && readFileSync(file, 'utf8')).toMatch(/\d+\n/))
  return Number(readFileSync(file, 'utf8'))
}

test('a turn streams its answer, asks before it changes anything, and takes in what is said meanwhile', async () => {
  const sessionId = await openSession(engine)
  expect(engine.updates).toMatchObject([
    { sessionUpdate: 'available_commands_update', availableCommands: [{ name: 'compact' }] },
  ])
  engine.updates.length = 0

  // Four answers make four requests. The first runs a command; the second tries to write b.txt
  // twice, once with an append that the tool doesn't know, once with a needless explanation; the
  // third repeats the command; the fourth ends the turn.
  model.answers = [
    { reasoning: 'Hm.', text: 'I write it.', ...runs('printf hello > a.txt') },
    {
      toolCalls: [{ append: true }, { explanation: 'Hm' }].map((more) => ({
        name: 'write_file',
        arguments: { path: 'b.txt', content: 'no', ...more },
      })),
    },
    runs('printf hello > a.txt'),
    { text: 'Done.' },
  ]
  // Two answers for four calls: the append is refused before anybody is asked, and the repeated
  // command needs no question. The second answer turns down the write of b.txt.
  engine.answers = [allow('proceed_always'), { outcome: { outcome: 'cancelled' } }]
  engine.waiting = ['And be quick']
  expect(await say(engine, sessionId, 'Write a file')).toEqual({ stopReason: 'end_turn' })

  expect(readFileSync(join(cwd, 'a.txt'), 'utf8')).toBe('hello')
  expect(existsSync(join(cwd, 'b.txt'))).toBe(false)
  // The second run of the same command was covered by "always".
  expect(engine.questions.map(({ toolCall }) => toolCall._meta.toolName)).toEqual([
    'run_shell_command',
    'write_file',
  ])
  // By this, the app sees when the user forbids something else than when they answered.
  expect(engine.questions[1]!.toolCall._meta).toMatchObject({ limits: expect.any(String) })
  // The app judges a call by what the tool will take of it.
  expect(engine.questions[1]!.toolCall.rawInput).toEqual({ path: 'b.txt', content: 'no' })
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('there is no append, only')
  expect(textOf(engine.updates)).toBe('I write it.Done.')
  // One final status for each call, in order: the command, the append, the write that the user
  // refused, and the command again.
  expect(engine.updates.filter((update) => 'status' in update).map((update) => update.status)).toEqual([
    'completed',
    'failed',
    'failed',
    'completed',
  ])
  const lastRequest = model.requests.at(-1)!
  expect(lastRequest.authorization).toBe('Bearer secret-key')
  // The waiting message was fetched after the first call's result, so it stands as the user's at
  // index 4, behind that result and before the model's next answer.
  expect(lastRequest.messages.map(({ role }) => role)).toEqual([
    'system',
    'user',
    'assistant',
    'tool',
    'user',
    'assistant',
    'tool',
    'tool',
    'assistant',
    'tool',
  ])
  expect(lastRequest.messages[4]!.content).toBe('And be quick')
})

// The first question is held open while a new rule arrives that demands a question for `touch`.
// The user's "always" was given under the old rules, so the second, identical command has to be
// asked about again.
test('"always" does not cover what was forbidden while the question lay open', async () => {
  const sessionId = await openSession(engine)
  model.answers = [runs('touch a'), runs('touch a'), {}]
  // The empty function only satisfies the type checker. The promise below runs its executor at
  // once and puts its own `resolve` here.
  let answer: (answer: unknown) => void = () => {}
  engine.answers = [new Promise((resolve) => (answer = resolve)), { outcome: { outcome: 'cancelled' } }]
  const turn = say(engine, sessionId, 'Twice')
  await vi.waitFor(() => expect(engine.questions).toHaveLength(1))
  writeEngineSettings(model.url, { permissions: { ask: ['Bash(touch *)'] } })
  answer(allow('proceed_always'))
  await turn
  expect(engine.questions).toHaveLength(2)
})

test('an answer that was not offered allows nothing, and files that an editor names reach the model', async () => {
  const sessionId = await openSession(engine)
  model.answers = [runs('touch refused.txt'), {}]
  // The reply says "selected", but with an id that is not among the options. A check of the
  // outcome alone would let the command run.
  engine.answers = [allow('no')]
  await engine.peer.request('session/prompt', {
    sessionId,
    prompt: [
      { type: 'text', text: 'Look at' },
      { type: 'resource_link', name: 'a.ts', uri: 'file:///work/a.ts' },
    ],
  })
  expect(existsSync(join(cwd, 'refused.txt'))).toBe(false)
  expect(model.requests.at(-1)!.messages[1]!.content).toContain('file:///work/a.ts')
})

test('a stop ends the command with all it started, and only then the next message runs', async () => {
  // In this mode calls run without a question. Otherwise the command would wait for an answer, as
  // none is queued.
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const sessionId = await openSession(engine)
  model.answers = [{ text: 'Wait.', ...runs(LONG_COMMAND) }]
  const stopped = say(engine, sessionId, 'Wait long')
  const pid = await childPid()
  await vi.waitFor(() => expect(textOf(engine.updates)).toContain('Wait.'))
  let wasAlive: boolean | undefined
  // Looks at the child at the very moment the next turn's request arrives. Had that turn begun
  // before the stopped command was gone, `wasAlive` would be true.
  model.fallback = () => {
    wasAlive = isAlive(pid)
    return { text: 'Next.' }
  }
  // Marks where the cancelled turn's updates should end. The text after it must be "Next." alone,
  // so nothing of the stopped turn may trickle in.
  const countBefore = engine.updates.length
  void engine.peer.notify('session/cancel', { sessionId })
  // Sent without waiting for the cancelled turn to settle, since the order of the two turns is
  // what is tested.
  const next = say(engine, sessionId, 'Go on')

  expect(await stopped).toEqual({ stopReason: 'cancelled' })
  expect(await next).toEqual({ stopReason: 'end_turn' })
  expect(wasAlive).toBe(false)
  expect(textOf(engine.updates.slice(countBefore))).toBe('Next.')
  expect(lastTexts()).toEqual([
    'Wait long',
    'Wait.',
    // Without what it printed, nobody could undo its work.
    expect.stringMatching(/^\[Request interrupted by user\] .*may be done.*\na.pdf is now b.pdf$/),
    '[Request interrupted by user]',
    'Go on',
  ])
})

test('what a search had found when it was stopped is not told, since the agent may not read all of it', async () => {
  // Stands in for the search program. It prints a hit, and only then creates `found` and sleeps,
  // so the file's appearance proves that the hit was printed before the stop.
  const search = '#!/bin/sh\necho "./keys.txt:1:4711"; touch found; exec sleep 300'
  writeFileSync(join(cwd, 'rg'), search, { mode: 0o755 })
  // An engine of its own, because its PATH must lead to the script above first and can only be set
  // at its start.
  const other = startEngine(`PATH="${cwd}:$PATH"`)
  const sessionId = await openSession(other)
  model.answers = [{ toolCalls: [{ name: 'grep', arguments: { pattern: 'key' } }] }]
  const stopped = say(other, sessionId, 'Search')
  await vi.waitFor(() => expect(existsSync(join(cwd, 'found'))).toBe(true))
  void other.peer.notify('session/cancel', { sessionId })
  await stopped
  await say(other, sessionId, 'Go on')
  expect(lastTexts()).toContainEqual(expect.stringMatching(/^\[Request interrupted by user\] .*may be done/))
  // The result still says that the call may have run, as for a shell command, but the hit itself
  // must not reach the model.
  expect(JSON.stringify(lastTexts())).not.toContain('4711')
  await endEngine(other)
})

// Unlike a command stopped halfway, this call never began. The model must hear that nothing was
// done, not that something may have been.
test('a call that was stopped while the user was asked about it is known as not done', async () => {
  const sessionId = await openSession(engine)
  model.answers = [runs('touch asked.txt'), {}]
  // Never settles, so the stop is sure to come while the question is open.
  engine.answers = [new Promise(() => {})]
  const stopped = say(engine, sessionId, 'Touch it')
  await vi.waitFor(() => expect(engine.questions).toHaveLength(1))
  void engine.peer.notify('session/cancel', { sessionId })
  await stopped
  await say(engine, sessionId, 'Is it there?')
  expect(lastTexts()).toContainEqual(
    expect.stringMatching(/^\[Request interrupted by user\] .*nothing .* done/),
  )
})

test('an answer that finds no room on the disk is no complete turn, and leaves the transcript whole', async () => {
  // A file that can't grow takes a part of a write, as a full disk does.
  const other = startEngine('ulimit -f 40')
  const sessionId = await openSession(other)
  // Bash counts the limit in units of 1024 bytes, so a file ends at 40,960. The second answer,
  // with 60,000 letters, can't fit, while the short third one can, provided that the part already
  // written has been taken back.
  model.answers = [{ text: 'Short.' }, { text: 'x'.repeat(60_000) }, { text: 'Fits.' }]
  await say(other, sessionId, 'One')
  await expect(say(other, sessionId, 'Two')).rejects.toThrow('EFBIG')
  await say(other, sessionId, 'Three')
  await endEngine(other)
  const lines = readFileSync(getTranscriptPath(sessionId), 'utf8').trim().split('\n')
  // A half-written line would make JSON.parse throw here. The user's "Two" is kept although its
  // answer could not be stored.
  const texts = lines.map((line) => (JSON.parse(line) as TranscriptRecord).message?.parts[0]?.text)
  expect(texts.filter(Boolean)).toEqual(['One', 'Short.', 'Two', 'Three', 'Fits.'])
})

test.each([
  ['when the client goes away, the engine and all that it started end', false],
  ['what a killed engine was running ends soon', true],
])('%s', async (_name, isKilled) => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const other = startEngine()
  const sessionId = await openSession(other)
  // What watches over the commands starts with the first of them.
  model.answers = [runs('true'), runs(LONG_COMMAND)]
  // The turn can't finish once its engine is gone. Without the catch, its rejection would count as
  // an unhandled one.
  say(other, sessionId, 'Wait long').catch(() => {})
  const pid = await childPid()
  // A command may write before the engine has named it to what watches over it. An engine that answers has done so.
  await openSession(other)
  if (isKilled) other.child.kill('SIGKILL')
  // A process ended by a signal has no exit code, hence null; one that saw its input close must
  // end with 0.
  expect(await endEngine(other)).toBe(isKilled ? null : 0)
  // What watches over them would need more than a second.
  await vi.waitFor(() => expect(isAlive(pid)).toBe(false), isKilled ? 20_000 : 800)
})

test('a tool server ends with the engine, also behind a program that has started it', async () => {
  const other = startEngine()
  // The timer keeps the process alive even when its input closes, so the server doesn't go by
  // itself and has to be ended. `script` is declared further down, which is fine since tests run
  // after the whole module has been evaluated.
  const code = `setInterval(() => {}, 1000); import(${JSON.stringify(script)})`
  // The shell gets the node program as `$0` and the code as `$1`. The `; true` keeps the shell
  // from replacing itself with node, so the server is a child of the program that the engine
  // started, as behind a launcher.
  const { result } = await other.peer.request<{ result: { content: { text: string }[] } }>(
    'orvan/mcp/callTool',
    {
      server: { command: 'sh', args: ['-c', '"$0" -e "$1"; true', process.execPath, code] },
      toolName: 'execute_select_sql',
    },
  )
  const { process: pid } = JSON.parse(result.content[0]!.text) as { process: number }
  await endEngine(other)
  await vi.waitFor(() => expect(isAlive(pid)).toBe(false), 20_000)
})

test('after a kill in the middle of a line, the session goes on where it was', async () => {
  const first = startEngine()
  const sessionId = await openSession(first)
  // The second answer comes in two pieces, five seconds apart, which leaves time to kill the
  // engine after "Half" has been streamed.
  model.answers = [{ text: 'I am Ada.' }, { text: ['Half ', 'an answer'], pieceDelay: 5000 }]
  await say(first, sessionId, 'Who are you?')
  say(first, sessionId, 'And where?').catch(() => {})
  await vi.waitFor(() => expect(textOf(first.updates)).toContain('Half'))
  first.child.kill('SIGKILL')
  await first.exit
  // The start of a record without its end, as a write cut short by the kill would leave it. It is
  // added after the process has exited, so nothing else writes to the file.
  appendFileSync(getTranscriptPath(sessionId), '{"sessionId":"x","type":"assi')

  const { updates } = await engine.peer.request<{ updates: Update[] }>('orvan/session/loadUpdates', {
    sessionId,
    cwd,
  })
  await engine.peer.request('session/load', { sessionId, cwd, mcpServers })
  // The half answer is missing: it had been streamed but not yet recorded when the engine was
  // killed. The question before it is kept.
  const texts = ['Who are you?', 'I am Ada.', 'And where?']
  expect(updates.map(({ content }) => content?.text)).toEqual(texts)
  // Loading the session sends the same history as updates, followed by one more that is not part
  // of it.
  expect(engine.updates.slice(0, -1)).toEqual(updates)
  await say(engine, sessionId, 'Go on')
  expect(lastTexts()).toEqual([...texts, 'Go on'])
  // An unknown session must be an error, not an empty chat.
  await expect(
    engine.peer.request('session/load', { sessionId: 'unknown', cwd, mcpServers }),
  ).rejects.toThrow('not found')
})

test('two engines that work on one session know what the other has done there', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const sessionId = await openSession(engine)
  const other = startEngine()
  await other.peer.request('session/load', { sessionId, cwd, mcpServers })
  const isDone = join(cwd, 'done')
  // Runs until the test creates the file, which keeps the first engine's turn open while the
  // second engine completes one of its own in the same session.
  model.answers = [runs(`until [ -e ${isDone} ]; do sleep 0.1; done; echo counted`)]
  const counting = say(engine, sessionId, 'Count')
  await vi.waitFor(() => expect(model.requests).toHaveLength(1))
  await say(other, sessionId, 'Beside')
  writeFileSync(isDone, '')
  await counting
  // The delay leaves a second in which the other engine can add a message while the summary is
  // still being written.
  model.answers = [{ text: 'All was counted.', delay: 1000 }]
  const summary = say(engine, sessionId, '/compact')
  // The requests so far: "Count", "Beside", the first engine's request with the command's result,
  // and the one for the summary. The last must know of "Beside", which the summing engine has not
  // sent itself.
  await vi.waitFor(() => expect(model.requests).toHaveLength(4))
  expect(JSON.stringify(lastTexts())).toMatch(/Result: counted.*Beside/)
  await say(other, sessionId, 'Later')
  await summary
  await say(engine, sessionId, 'Go on')
  // "Later" was recorded after the conversation had been handed over for summing up, so it can't
  // be in the summary. It follows word for word, with its answer; a summary that replaced all
  // records would lose it.
  expect(lastTexts()).toEqual([expect.stringContaining('All was counted.'), 'Later', 'Done.', 'Go on'])

  model.answers = [{ text: 'Late.', delay: 1000 }]
  // The expectation is attached at once, though awaited later. The turn fails while the test is
  // waiting for the deletion, and the rejection needs a handler by then.
  const last = expect(say(engine, sessionId, 'And then?')).rejects.toThrow('deleted')
  await vi.waitFor(() => expect(lastTexts().at(-1)).toBe('And then?'))
  await other.peer.request('deleteSession', { sessionId })
  await last
  // The late answer must not bring the deleted transcript back.
  expect(existsSync(getTranscriptPath(sessionId))).toBe(false)
  await endEngine(other)
})

// The first engine records an answer that names a file under `shop`. The folder is then renamed to
// `moved`, and an engine whose own workspace is `cwd` is told the present place with the request.
test('a chat of a workspace that has moved leads there, also when the engine of another workspace reads it', async () => {
  const [home, present] = [join(cwd, 'shop'), join(cwd, 'moved')]
  mkdirSync(home)
  const first = startEngine(`export LUMET_WORKSPACE_PATH=${home}`)
  const sessionId = await openSession(first)
  model.answers = [{ text: `It is in ${home}/table.json` }]
  await say(first, sessionId, 'Where?')
  // Ended before the folder is renamed, so no running engine still works in the old place.
  await endEngine(first)
  renameSync(home, present)
  const other = startEngine(`export LUMET_WORKSPACE_PATH=${cwd}`)
  const place = { sessionId, cwd, workspacePath: present }
  const { updates } = await other.peer.request<{ updates: Update[] }>('orvan/session/loadUpdates', place)
  // The path in the old answer is given with the new folder in place of the old one.
  expect(textOf(updates)).toBe(`It is in ${present}/table.json`)
  await endEngine(other)
})

test('a failing model is told in words that help, and what it had said is kept', async () => {
  const sessionId = await openSession(engine)
  // Three ways to fail: a refusal that repeats the key, a status 200 whose body is an error in
  // plain words, and a stream that breaks off. The key has to be masked in the message shown, and
  // the piece "So far" must be in later requests.
  model.answers = [
    { status: 401, text: 'Wrong key secret-key' },
    { status: 200, text: 'The quota is used up' },
    { text: 'So far', breakOff: true },
  ]
  await expect(say(engine, sessionId, 'One')).rejects.toThrow(
    'The model endpoint answered 401: Wrong key ***',
  )
  await expect(say(engine, sessionId, 'One')).rejects.toThrow('The quota is used up')
  await expect(say(engine, sessionId, 'Two')).rejects.toThrow("The model's answer broke off")
  // Half a character, as old transcripts hold them, would make strict endpoints refuse the whole chat.
  expect(await say(engine, sessionId, 'Three \uD83D')).toEqual({ stopReason: 'end_turn' })
  const contents = model.requests.at(-1)!.messages.map(({ content }) => content)
  expect(contents).toContain('So far')
  // The lone half of a character goes out as the replacement character U+FFFD.
  expect(contents.at(-1)).toBe('Three \uFFFD')

  writeFileSync(join(homedir(), '.orvan', 'settings.json'), '{}')
  // The same engine is still running, so it must have read the emptied settings anew for this
  // turn.
  await expect(say(engine, sessionId, 'Four')).rejects.toThrow('No model is set up')
})

test('what a chat has read is told to no model that is chosen elsewhere, nor when its own is disconnected', async () => {
  writeEngineSettings(model.url, {}, ['own-model', 'other-model'])
  const sessionId = await openSession(engine)
  const elsewhere = { sessionId: await openSession(engine), modelId: 'other-model' }
  // Changes things in the middle of a turn. During the first request another session picks
  // other-model, which must not move this one; during the second, own-model vanishes from the
  // settings. The tool call makes the turn need one more request each time, and the third must
  // fail rather than go to another model.
  model.fallback = async () => {
    if (model.requests.length === 1) await engine.peer.request('session/set_model', elsewhere)
    else writeEngineSettings(model.url, {}, ['other-model'])
    return { toolCalls: [{ name: 'list_directory', arguments: { path: cwd } }] }
  }
  await expect(say(engine, sessionId, 'Look around')).rejects.toThrow('own-model is no longer connected')
  expect(model.requests.map((request) => request.model)).toEqual(['own-model', 'own-model'])

  // The one that answers in its place is kept just so.
  writeEngineSettings(model.url, {}, ['other-model', 'third-model'])
  model.requests.length = 0
  // With its own model gone, the chat goes on with other-model. Another session picks third-model
  // while the first request is being answered, and the second request must still go to
  // other-model.
  model.fallback = async () => {
    await engine.peer.request('session/set_model', { ...elsewhere, modelId: 'third-model' })
    return model.requests.length === 1
      ? { toolCalls: [{ name: 'todo_write', arguments: { todos: [] } }] }
      : {}
  }
  await say(engine, sessionId, 'Go on')
  expect(model.requests.map((request) => request.model)).toEqual(['other-model', 'other-model'])
})

test('sessions are listed from their first message on, renamed, rewound and deleted', async () => {
  const request = (method: string, params: object) => engine.peer.request(method, { cwd, ...params })
  const list = async () => {
    const found = (await request('session/list', {})) as { sessions: { sessionId: string; title: string }[] }
    return found.sessions.map(({ sessionId, title }) => [sessionId, title])
  }
  const sessionId = await openSession(engine)
  // A session without servers gets no tools and doesn't show up in the list, even after a message.
  const scratch = await engine.peer.request<{ sessionId: string }>('session/new', { cwd, mcpServers: [] })
  await say(engine, scratch.sessionId, 'Find a title')
  expect(model.requests[0]!.tools).toBeUndefined()
  expect(await list()).toEqual([])

  // The client keeps the name until the list has it.
  expect(await request('renameSession', { sessionId, title: 'Early' })).toEqual({ success: false })
  await say(engine, sessionId, 'First\nmessage')
  await say(engine, sessionId, '/compact')
  await say(engine, sessionId, 'Second message')
  // The title comes from the first message, its line break turned into a space. Neither the
  // summary nor a later message replaces it.
  expect(await list()).toEqual([[sessionId, 'First message']])
  expect(model.requests.at(-1)!.messages[1]!.content).toMatch(/^Summary .*Done\.$/s)

  await request('renameSession', { sessionId, title: 'Mine' })
  const { updates } = (await request('orvan/session/loadUpdates', { sessionId })) as { updates: Update[] }
  // The last message of the user, "Second message", which came after the summary. The client knows
  // the id to rewind to from this update.
  const second = updates.findLast(({ sessionUpdate }) => sessionUpdate === 'user_message_chunk')
  // An id that doesn't occur must leave the session as it is; the next line still finds its
  // message.
  await request('rewindSession', { sessionId, messageId: 'never sent' })
  await request('rewindSession', { sessionId, messageId: second?._meta?.messageId })
  expect(await list()).toEqual([[sessionId, 'Mine']])
  await say(engine, sessionId, 'Other message')
  // The rewind removed the second message and its answer, but not the summary that stood before
  // them.
  expect(lastTexts()).toEqual([expect.stringMatching(/^Summary/), 'Other message'])
  await request('deleteSession', { sessionId })
  expect(await list()).toEqual([])
})

// The same words are sent twice under two ids; the command runs for the second. Both are then
// taken back, the later one first, and a changed message is sent. The command's effect on disk
// remains, so the model must be told of it.
test('the model hears what it has done for a message that the user then changed', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const sessionId = await openSession(engine)
  writeFileSync(join(cwd, 'table.csv'), 'old row')
  // `cat` prints the old content before the command overwrites it, so the transcript of the
  // withdrawn messages holds the only copy of "old row".
  model.answers = [{ text: 'Which?' }, runs('cat table.csv; echo row > table.csv')]
  const prompt = [{ type: 'text', text: 'Add a row' }]
  for (const messageId of ['first', 'second'])
    await engine.peer.request('session/prompt', { sessionId, prompt, _meta: { messageId } })
  for (const messageId of ['second', 'first'])
    await engine.peer.request('rewindSession', { sessionId, messageId })
  await say(engine, sessionId, 'Add one row')
  expect(lastTexts()).toEqual([expect.stringMatching(/look before.*echo row > table/s), 'Add one row'])
  // Nothing else of the chat holds what was replaced.
  const [, transcript] = /stands in (.+?\.jsonl)/.exec(JSON.stringify(lastTexts())) ?? []
  expect(readFileSync(transcript!, 'utf8')).toContain('"response":{"output":"old row"}')
})

// The message arrives during the turn, after two calls in one answer. Rewinding to it must cut
// behind both results, since endpoints refuse a call without its result.
test('a message that came between two calls can be changed, and all calls keep their results', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const sessionId = await openSession(engine)
  const { toolCalls } = runs('true')
  model.answers = [{ toolCalls: [...toolCalls, ...toolCalls] }, runs('echo row >> table.csv')]
  engine.waiting.push('Add a row')
  await say(engine, sessionId, 'Begin')
  // The test gave this message no id itself, so it takes the one that the engine put on the
  // update.
  const between = engine.updates.find(({ sessionUpdate }) => sessionUpdate === 'user_message_chunk')
  await engine.peer.request('rewindSession', { sessionId, messageId: between?._meta?.messageId })
  await say(engine, sessionId, 'Add one row')
  const roles = model.requests.at(-1)!.messages.map(({ role }) => role)
  // Both results of the first answer stay. The later `echo` no longer appears as a call with a
  // result.
  expect(roles).toEqual(['system', 'user', 'assistant', 'tool', 'tool', 'user', 'user'])
})

const script = fileURLToPath(new URL('../../tests/mcp-server.mjs', import.meta.url))
const warehouse = { name: 'tavrel', command: process.execPath, args: [script], env: [] }

test("a server's tools get the session's data source, and the model learns why the app refused one", async () => {
  const { sessionId } = await engine.peer.request<{ sessionId: string }>('session/new', {
    cwd,
    mcpServers: [warehouse],
    _meta: { data_source_id: 'ds-1' },
  })
  // Plan mode and the new data source are set after the session began with ds-1, so the calls
  // below must follow what was chosen last.
  await engine.peer.request('session/set_mode', { sessionId, modeId: 'plan' })
  await engine.peer.request('session/set_config_option', {
    sessionId,
    configId: 'data_source_id',
    value: 'ds-2',
  })
  const call = (name: string, args: object) => ({ name, arguments: { ...args } })
  // The first answer asks for a query, a table's removal and the end of planning; the second tries
  // the removal again. Of the four user answers only the second refuses, and its reason must reach
  // the model in place of a general one.
  model.answers = [
    {
      toolCalls: [
        call('mcp__tavrel__execute_select_sql', { query: 'select 1' }),
        call('mcp__tavrel__drop_table', { query: 'x' }),
        call('exit_plan_mode', { plan: 'Drop it' }),
      ],
    },
    { toolCalls: [call('mcp__tavrel__drop_table', { query: 'wrong' })] },
  ]
  const refusal = { outcome: { outcome: 'cancelled' }, _meta: { reason: 'Tables stay in Plan mode.' } }
  engine.answers = [allow(), refusal, allow(), allow()]
  await say(engine, sessionId, 'Look and drop')
  expect(model.requests[0]!.tools!.map((tool) => tool.function.name)).toContain('mcp__tavrel__drop_table')
  const results = model.requests.at(-1)!.messages.filter(({ role }) => role === 'tool')
  // The query got ds-2, which the model had not named. The last call was allowed, but the server
  // itself turned it down, which gives the same form of failure as the app's refusal.
  expect(results.map(({ content }) => content)).toEqual([
    expect.stringContaining('{"query":"select 1","data_source_id":"ds-2"'),
    'This call failed: Tables stay in Plan mode.',
    expect.stringContaining('The user agrees'),
    expect.stringMatching(/^This call failed: .*"query":"wrong"/),
  ])
  // Agreeing to the plan takes the session out of Plan mode, and the client is told so.
  expect(engine.updates).toContainEqual({ sessionUpdate: 'current_mode_update', currentModeId: 'default' })

  const direct = await engine.peer.request<{ result: { content: { text: string }[] } }>(
    'orvan/mcp/callTool',
    {
      cwd,
      serverName: 'tavrel',
      server: { transport: 'stdio', command: process.execPath, args: [script], env: {} },
      toolName: 'execute_select_sql',
      toolArguments: { query: 'select 2' },
      timeoutMs: 5000,
    },
  )
  // The test server puts its process id into its results. Equal ids mean that the direct call was
  // served by the process already running and started none of its own.
  const processOf = (content: unknown) => (JSON.parse(String(content)) as { process: number }).process
  // The server that the session started serves this call too.
  expect(processOf(direct.result.content[0]!.text)).toBe(processOf(results[0]!.content))
})

test("a session's database is asked on its own data source only", async () => {
  const _meta = { data_source_id: 'ds-1', database: 'shop' }
  const place = { cwd, mcpServers: [warehouse], _meta }
  const { sessionId } = await engine.peer.request<{ sessionId: string }>('session/new', place)
  const calls = [{ database: '' }, { data_source_id: 'ds-1' }, { data_source_id: 'ds-2' }].map((given) => ({
    name: 'mcp__tavrel__execute_select_sql',
    arguments: { query: 'x', ...given },
  }))
  model.answers = [{ toolCalls: calls }]
  engine.answers = calls.map(() => allow())
  await say(engine, sessionId, 'Compare')
  const results = model.requests.at(-1)!.messages.filter(({ role }) => role === 'tool')
  // The third call goes to ds-2 and gets no database, since "shop" belongs to ds-1. The order of
  // the keys shows what was added: in the second result `database` follows the source that the
  // model had named itself.
  const asked = [
    '"database":"shop","data_source_id":"ds-1","process"',
    '"data_source_id":"ds-1","database":"shop","process"',
    '"data_source_id":"ds-2","process"',
  ]
  const expected = asked.map((place) => expect.stringContaining(`{"query":"x",${place}`) as unknown)
  expect(results.map(({ content }) => content)).toEqual(expected)
})

// The data source changes while the first call's question is open. That call must still go to
// ds-1, and only the next turn's call to ds-2.
test.each([
  ['a turn keeps to the data source that it began with, also for what is allowed later', 'set_config_option'],
  ['so it does when its session is loaded elsewhere meanwhile', 'load'],
])('%s', async (_name, method) => {
  const place = { cwd, mcpServers: [warehouse], _meta: { data_source_id: 'ds-1' } }
  const { sessionId } = await engine.peer.request<{ sessionId: string }>('session/new', place)
  const write = { name: 'mcp__tavrel__drop_table', arguments: { query: 'x' } }
  model.answers = [{ toolCalls: [write] }, {}, { toolCalls: [write] }]
  const _meta = { data_source_id: 'ds-2' }
  // Holds the parameters of both methods, so one object serves either. `_meta` comes last because
  // it has to replace the one from `place`, which names ds-1.
  const choose = { sessionId, configId: 'data_source_id', value: 'ds-2', ...place, _meta }
  // Starts polling before the prompt is sent. The answer to the question hangs on this chain:
  // question seen, source changed, then allowed.
  const isAsked = vi.waitFor(() => expect(engine.questions).toHaveLength(1))
  const isChosen = isAsked.then(() => engine.peer.request(`session/${method}`, choose))
  engine.answers = [isChosen.then(() => allow()), allow()]
  await say(engine, sessionId, 'Drop')
  await say(engine, sessionId, 'Drop again')
  const results = model.requests.at(-1)!.messages.filter(({ role }) => role === 'tool')
  const sources = ['ds-1', 'ds-2'].map((id) => expect.stringContaining(id) as unknown)
  expect(results.map(({ content }) => content)).toEqual(sources)
})

test('a turn whose context is full goes on from a summary, with the words of the user as they were', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const sessionId = await openSession(engine)
  // `seq 9999` prints 48,888 bytes. Eight such calls in one answer take the next request over the
  // 100,000 letters that the endpoint below accepts.
  const count = { toolCalls: Array(8).fill(runs('seq 9999').toolCalls[0]) as never }
  model.answers = [{ text: 'Hello.' }, count]
  // Plays an endpoint with a limit. The request for a summary carries no tools, by which it is
  // told apart from an ordinary one. Queued answers come first, so this is asked only when they
  // are used up.
  model.fallback = ({ messages, tools }) =>
    JSON.stringify(messages).length > 100_000
      ? { status: 400, text: 'The maximum context length is 100000' }
      : { text: tools ? 'Counted.' : 'All numbers are there.' }
  const readLast = () => model.requests.at(-1)!.messages.slice(1)
  // The agent may have to put back what it replaced before.
  const told = new RegExp(`^Summary .*${getTranscriptPath(sessionId)}.*All numbers are there\\.$`, 's')
  const summary = { role: 'user', content: expect.stringMatching(told) }
  await say(engine, sessionId, 'Hi')
  await say(engine, sessionId, 'Count')
  // The user's own message stands in full before the summary, since it is still being worked on
  // and must not survive only in the model's words.
  expect(readLast()).toEqual([{ role: 'user', content: expect.stringMatching(/^Count/) }, summary])
  // The two are the start and the completion of a single summary.
  expect(engine.updates.filter(({ sessionUpdate }) => sessionUpdate === 'compaction_update')).toHaveLength(2)

  // A message that is too long by itself keeps no later one from its answer.
  await expect(say(engine, sessionId, 'x'.repeat(200_000))).rejects.toThrow('does not fit')
  // The refused message of 200,000 letters must be left out of this request, or the chat could
  // never go on.
  await say(engine, sessionId, 'In short, then')
  expect(readLast()).toEqual([summary, { role: 'user', content: expect.stringMatching(/^In short/) }])

  // An endpoint that counts what it was sent needs no refusal.
  const small = { id: 'small', baseUrl: model.url, generationConfig: { contextWindowSize: 1000 } }
  writeEngineSettings(model.url, { modelProviders: { openai: [small] } })
  // With a context of 1000, the limit is 85 percent, or 850. A count of 920 lies above it, so room
  // is made before the next message is sent and not after a refusal.
  const usage = { prompt_tokens: 900, completion_tokens: 20, total_tokens: 920 }
  model.answers = [{ text: 'Well.' }, { text: 'Long.', usage }]
  await say(engine, sessionId, 'And now?')
  await say(engine, sessionId, 'And then?')
  await say(engine, sessionId, 'At last?')
  expect(readLast()).toEqual([summary, { role: 'user', content: expect.stringMatching(/^At last\?/) }])

  // A model that sums up nothing still answers.
  model.answers = [{ text: 'Well.' }, { text: 'Long.', usage }, { text: '' }]
  // The third answer queued is the summary and it is empty, which counts as a failure. The turn
  // then goes on with the whole conversation, so "Long." must still be in the request.
  for (const text of ['One', 'Two', 'Three']) await say(engine, sessionId, text)
  expect(readLast().map(({ content }) => content)).toEqual(expect.arrayContaining(['Long.']))
})

test('a chat goes on also where the model takes far less than the settings say', async () => {
  const large = { id: 'large', baseUrl: model.url, generationConfig: { contextWindowSize: 1_000_000 } }
  writeEngineSettings(model.url, { modelProviders: { openai: [large] } })
  const sessionId = await openSession(engine)
  model.fallback = ({ messages }) =>
    JSON.stringify(messages).length > 60_000
      ? { status: 400, text: 'Prompt exceeds max length' }
      : { text: 'Fine.' }
  // Each is 40,000 letters long, 10 times 4000. While any is queued the endpoint's limit isn't
  // checked, so the chat grows far beyond 60,000 letters before it is first refused.
  model.answers = Array(20).fill({ text: 'and so on '.repeat(4000) }) as never
  while (model.answers.length > 0) await say(engine, sessionId, 'Tell me more')
  // The first guess at the room for a summary is 700,000 tokens, 70 percent of what the settings
  // claim. The summary's own request is refused as well, and the room is halved until the endpoint
  // accepts it.
  await say(engine, sessionId, 'Enough')
  expect(textOf(engine.updates)).toMatch(/Fine\.$/)

  // The former count would still call the context full.
  await say(engine, sessionId, '/compact')
  expect(engine.updates.at(-1)).toMatchObject({ _meta: { usage: { totalTokens: 0 } } })
})

test('a summary that its endpoint cuts is asked for to its end, and hides nothing that the model has not read', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const sessionId = await openSession(engine)
  // In order: two calls, a refusal for length, a summary cut after two words, and its
  // continuation, which begins with the broken sentence anew. The pieces are joined by a line
  // break, so the cut one stays in front of the whole.
  model.answers = [
    { toolCalls: [...runs('echo one').toolCalls, ...runs('echo two').toolCalls] },
    { status: 400, text: 'The maximum context length is 100000' },
    { text: 'Two were', finishReason: 'length' },
    { text: 'Two were printed.' },
  ]
  // Fetched after the two calls, and the request that held it was refused. The model has not read
  // it, so it must follow the summary as a message of its own.
  engine.waiting.push('And a third')
  await say(engine, sessionId, 'Print')
  expect(lastTexts()).toEqual([
    expect.stringMatching(/^Print/),
    expect.stringMatching(/:\n\nTwo were\nTwo were printed\.$/),
    'And a third',
  ])
  // The last but one request asked for the rest of the summary. It must still carry the
  // conversation, with the second command in it; the summary's own "Two" has a capital letter and
  // doesn't match.
  expect(JSON.stringify(model.requests.at(-2)!.messages)).toContain('two')

  const tooLong = { status: 400, text: 'The maximum context length is 100000' }
  const todos = [{ content: 'Stop', status: 'pending' }]
  // "done" is no status that the tool takes. The refused list must not replace the valid one
  // before it, so the summary still shows "pending".
  const refused = { name: 'todo_write', arguments: { todos: [{ content: 'Stop', status: 'done' }] } }
  const plan = { toolCalls: [{ name: 'todo_write', arguments: { todos } }, refused] }
  model.answers = [runs('echo three'), plan, tooLong, { text: 'Two more.' }]
  engine.waiting.push('No, stop at four')
  await say(engine, sessionId, 'Print more')
  // This time the model answered after reading the correction, so the correction stands before the
  // summary with the task, both in the user's words. Nothing follows the summary.
  const [, task, correction, summary, ...others] = model.requests.at(-1)!.messages
  expect(task!.content).toMatch(/^Print more/)
  expect(correction!.content).toBe('No, stop at four')
  expect(summary!.content).toMatch(/Two more\..*"Stop","status":"pending"/s)
  expect(others).toEqual([])
})

// Both answers have status 429, so only their words differ. "Slow down" leads to a second request
// within the same turn; a used-up quota fails the turn, since waiting would not help.
test('an endpoint that is busy is asked again, unless the money is used up', async () => {
  const sessionId = await openSession(engine)
  model.answers = [{ status: 429, text: 'Slow down' }, { text: 'Here.' }]
  await say(engine, sessionId, 'Hello')
  expect(textOf(engine.updates)).toBe('Here.')
  model.answers = [{ status: 429, text: 'You exceeded your quota' }]
  await expect(say(engine, sessionId, 'Hello')).rejects.toThrow('quota')
})

test('calls to which the endpoint gives the same id are told apart', async () => {
  // The id "0" comes in two separate answers, as from an endpoint that counts anew in each. The
  // client tracks calls by their id, so the second would overwrite the first.
  const call = { toolCalls: [{ id: '0', name: 'list_directory', arguments: { path: '.' } }] }
  model.answers = [call, call]
  await say(engine, await openSession(engine), 'Look twice')
  const ids = engine.updates.flatMap((update) =>
    update.sessionUpdate === 'tool_call' ? update.toolCallId : [],
  )
  expect(new Set(ids).size).toBe(2)
})

test('a call of a tool that no endpoint would take by its name spoils no later request', async () => {
  const sessionId = await openSession(engine)
  model.answers = [{ toolCalls: [{ name: 'functions.read file', arguments: {} }] }]
  await say(engine, sessionId, 'Read')
  // Skips the system's and the user's message. The name in the history has lost its dot and its
  // space, since it is sent again with later requests, while the result still tells the model the
  // name it had used.
  const [, , { tool_calls: calls } = {}, result] = model.requests.at(-1)!.messages
  expect(calls![0]!.function.name).toMatch(/^[\w-]{1,64}$/)
  expect(result!.content).toContain('There is no tool functions.read file')
})

// A lasting text goes into the system's prompt and one for the moment goes behind its message. The
// older messages thus stay word for word the same, and a provider that caches the start of a
// prompt can use it again.
test('a second message leaves the start of the request as it was', async () => {
  const sessionId = await openSession(engine)
  const ask = async (text: string, time: string) => {
    const hidden = (text: string, isLasting: boolean) => ({
      type: 'resource',
      resource: { text },
      _meta: { isLasting },
    })
    const prompt = [{ type: 'text', text }, hidden('You help a shop.', true), hidden(time, false)]
    await engine.peer.request('session/prompt', { sessionId, prompt })
    return model.requests.at(-1)!.messages
  }
  const first = await ask('Hello', 'It is one.')
  const second = await ask('Go on', 'It is two.')
  expect(second.slice(0, first.length)).toEqual(first)
  expect(first[0]!.content).toContain('You help a shop.')
  expect(second.at(-1)!.content).toBe('Go on\n\nIt is two.')
})

// Two messages come with a hidden text each, on either side of a restart. Each must keep its own
// data source, or the answer 42 would seem to be about the wrong one.
test('what was told beside a message stays with it over restarts, and a summary knows it', async () => {
  const first = startEngine()
  const sessionId = await openSession(first)
  const ask = async ({ peer }: Engine, text: string, source: string) => {
    const told = { type: 'resource', resource: { text: `A warehouse.\nData source: ${source}` } }
    await peer.request('session/prompt', { sessionId, prompt: [{ type: 'text', text }, told] })
  }
  model.answers = [{ text: '42' }]
  await ask(first, 'Revenue?', 'Shop')
  await endEngine(first)
  await engine.peer.request('session/load', { sessionId, cwd, mcpServers: [] })
  await ask(engine, 'And here?', 'Stock')
  const read = () => JSON.stringify(model.requests.at(-1)!.messages)
  expect(read()).toMatch(/Revenue\?.*Data source: Shop.*42.*And here\?.*Data source: Stock/s)
  // What follows the command is the user's wish for the summary and is put behind the request for
  // it.
  await say(engine, sessionId, '/compact and keep in mind: never ask Stock')
  expect(read()).toMatch(/A warehouse.*Data source: Shop.*42.*Data source: Stock.*never ask Stock/s)
  // The line that both texts share is written once for the summary; only the differing data
  // sources are written for each message.
  expect(read().match(/A warehouse/g)).toHaveLength(1)
})

test('a file that the user changed while the engine was away is not written from memory', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const first = startEngine()
  const sessionId = await openSession(first)
  const write = (path: string) => ({ name: 'write_file', arguments: { path, content: 'Mine' } })
  const toolCalls = ['left.txt', 'changed.txt', 'replaced.txt'].map(write)
  // Created before the engine writes its files, so its time of change is older than theirs.
  // Renamed over replaced.txt later, it would slip past a check that only looks for newer files.
  writeFileSync(join(cwd, 'older.txt'), 'The user’s')
  model.answers = [{ toolCalls }]
  await say(first, sessionId, 'Write')
  await endEngine(first)
  writeFileSync(join(cwd, 'changed.txt'), 'The user’s')
  renameSync(join(cwd, 'older.txt'), join(cwd, 'replaced.txt'))
  await engine.peer.request('session/load', { sessionId, cwd, mcpServers })
  model.answers = [{ toolCalls }]
  await say(engine, sessionId, 'Write again')
  const isKept = expect.stringContaining('changed since you last saw it') as unknown
  // In order: left.txt is as the engine wrote it and may be replaced; changed.txt was edited and
  // replaced.txt was swapped for another file, so both writes are refused.
  expect(lastTexts().slice(-3)).toEqual([expect.stringContaining('Replaced'), isKept, isKept])
})

test('messages tell which files have changed, also when sent again after a failure or in the middle of a turn', async () => {
  writeFileSync(join(cwd, 'list.txt'), '15 pcs')
  writeFileSync(join(cwd, 'ORVAN.md'), 'Count in pieces.')
  const sessionId = await openSession(engine)
  model.answers = [{ toolCalls: [{ name: 'read_file', arguments: { path: 'list.txt' } }] }]
  await say(engine, sessionId, 'Read')
  writeFileSync(join(cwd, 'list.txt'), 'now 19 pcs')
  writeFileSync(join(cwd, 'ORVAN.md'), 'Count in dozens.')
  const time = { type: 'resource', resource: { text: 'It is two.' } }
  const prompt = [{ type: 'text', text: 'How many?' }, time]
  // Sends the same message under the same id each time, as a client does after a failure. The note
  // about changed files went out with the failed request, so it has to come again.
  const ask = () =>
    engine.peer.request('session/prompt', { sessionId, prompt, _meta: { messageId: 'question' } })
  model.answers = [{ status: 401, text: 'Wrong key' }]
  await expect(ask()).rejects.toThrow('Wrong key')
  await ask()
  expect(lastTexts().at(-1)).toMatch(/^How many\?[^]*changed since[^]*list\.txt/)
  // The system prompt has the notes as they are now.
  expect(lastTexts().at(-1)).not.toContain('ORVAN.md')
  // The shell command changes a file that the model had read. The message waiting behind it must
  // carry the note, although no new turn begins.
  model.answers = [runs('printf 21 > list.txt')]
  engine.answers = [allow()]
  engine.waiting = ['And now?']
  await say(engine, sessionId, 'Count again')
  expect(lastTexts().at(-1)).toMatch(/^And now\?[^]*changed since[^]*list\.txt/)
  // The next morning, another engine goes on.
  const next = startEngine()
  await next.peer.request('session/load', { sessionId, cwd, mcpServers: [] })
  await say(next, sessionId, 'Good morning')
  expect(lastTexts().at(-1)).toMatch(/^Good morning/)
  // The change was told in the last turn already. The new engine has to learn that from the
  // session, or it would tell it again.
  expect(lastTexts().at(-1)).not.toContain('list.txt')
})

test('a file is not replaced unread, also after a summary or when only a rule of the app agrees', async () => {
  writeFileSync(join(cwd, 'a.txt'), 'The user’s')
  const sessionId = await openSession(engine)
  const write = { toolCalls: [{ name: 'write_file', arguments: { path: 'a.txt', content: 'Mine' } }] }
  const byRule = { ...allow(), _meta: { isByRule: true } }
  // In order: a rule agrees, but the file is unread, so the write is refused; the user agrees and
  // it is done; a rule agrees again, and now the content is known; after the summary that
  // knowledge is gone, and a rule is not enough. `/compact` uses up no answer.
  engine.answers = [byRule, allow(), byRule, byRule]
  const results: unknown[] = []
  for (const wish of ['Write', 'Write', 'Write', '/compact', 'Write']) {
    model.answers = wish === 'Write' ? [write] : []
    await say(engine, sessionId, wish)
    if (wish === 'Write') results.push(lastTexts().at(-1))
  }
  const isRefused = expect.stringContaining('Read the file to its end first') as unknown
  const isDone = expect.stringContaining('Replaced') as unknown
  expect(results).toEqual([isRefused, isDone, isDone, isRefused])
})

test('hooks hear of a session from its start to its end, and can refuse a call', async () => {
  const log = join(cwd, 'events.jsonl')
  // The hook gets its event as JSON on stdin. The added `echo` ends the line, so the log has one
  // event on each.
  const note = [{ hooks: [{ type: 'command', command: `(cat; echo) >> '${log}'` }] }]
  const refuse = { matcher: 'Write', hooks: [{ type: 'command', command: 'echo Not here; exit 1' }] }
  const events = ['SessionStart', 'UserPromptSubmit', 'PostToolUse', 'Stop', 'SessionEnd']
  const hooks = { ...Object.fromEntries(events.map((event) => [event, note])), PreToolUse: [refuse] }
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' }, hooks })
  const other = startEngine()
  const sessionId = await openSession(other)
  // The hook of the start runs beside the opening of the session. Waiting for its log keeps it
  // ahead of the events of the prompt.
  await vi.waitFor(() => expect(existsSync(log)).toBe(true))
  const write = { name: 'write_file', arguments: { path: 'a.txt', content: '' } }
  // The write is refused by the hook and so has no PostToolUse. The single one in the log comes
  // from the listing.
  model.answers = [{ toolCalls: [write, { name: 'list_directory', arguments: {} }] }]
  await say(other, sessionId, 'Write')
  await endEngine(other)

  expect(existsSync(join(cwd, 'a.txt'))).toBe(false)
  expect(model.requests.at(-1)!.messages.map(({ content }) => content)).toContain('Not here')
  // Read only after the engine has exited, as SessionEnd is written on its way out.
  const lines = readFileSync(log, 'utf8').trim().split('\n')
  expect(lines.map((line) => (JSON.parse(line) as { hook_event_name: string }).hook_event_name)).toEqual(
    events,
  )
})

// The hook runs after the write, so its failure can't prevent it. The file stays, and the hook's
// words are put behind the tool's result.
test('the model hears what a hook finds in a file that it has written', async () => {
  const lint = { matcher: 'Write', hooks: [{ type: 'command', command: 'echo No var; exit 2' }] }
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' }, hooks: { PostToolUse: [lint] } })
  const write = { name: 'write_file', arguments: { path: 'a.js', content: 'var a' } }
  model.answers = [{ toolCalls: [write] }]
  await say(engine, await openSession(engine), 'Write')
  expect(lastTexts().at(-1)).toBe(`Created ${join(cwd, 'a.js')}\n\nNo var`)
})

test('what is forbidden while a hook runs or the user is asked is not done', async () => {
  const file = join(homedir(), '.orvan', 'settings.json')
  const forbid = () => writeEngineSettings(model.url, { permissions: { deny: ['Write'] } })
  const write = { toolCalls: [{ name: 'write_file', arguments: { path: 'a.txt', content: '' } }] }
  forbid()
  // Saves the forbidding settings under another name. The hook can then put them in place with a
  // plain copy, while the settings written below still allow the write when the call begins.
  renameSync(file, join(cwd, 'strict.json'))
  const hook = { type: 'command', command: `cp '${cwd}/strict.json' '${file}'` }
  const hooks = { PreToolUse: [{ hooks: [hook] }] }
  writeEngineSettings(model.url, { permissions: { allow: ['Write'] }, hooks })
  const sessionId = await openSession(engine)
  model.answers = [write]
  await say(engine, sessionId, 'Write')
  expect(lastTexts().at(-1)).toContain('forbid')

  writeEngineSettings(model.url)
  model.answers = [write]
  // The answer waits until the question is there, changes the rules and only then allows. A check
  // made before the question alone would let the write through.
  engine.answers = [
    vi
      .waitFor(() => expect(engine.questions).toHaveLength(1))
      .then(forbid)
      .then(() => allow()),
  ]
  await say(engine, sessionId, 'Write')
  expect(lastTexts().at(-1)).toContain('forbid')
  expect(existsSync(join(cwd, 'a.txt'))).toBe(false)
})

test('a call that the greatest length of an answer cut says so', async () => {
  const sessionId = await openSession(engine)
  // Given as text, since it must be broken JSON: the content ends in the middle of its string.
  const toolCalls = [{ name: 'write_file', arguments: '{"path": "long.txt", "content": "It was' }]
  model.answers = [{ toolCalls }, { text: 'In pieces, then.' }]
  await say(engine, sessionId, 'Write a novel')
  expect(model.requests.at(-1)!.messages.at(-1)!.content).toContain('write less at once')
  // One that learns nothing from it would go on for ever.
  model.requests.length = 0
  model.fallback = () => ({ toolCalls, finishReason: 'length' })
  expect(await say(engine, sessionId, 'Write another')).toEqual({ stopReason: 'max_tokens' })
  // A model that keeps sending cut calls is given five requests, after which the turn ends as one
  // that met its length limit.
  expect(model.requests).toHaveLength(5)
  // Some endpoints cut without a word about it.
  model.fallback = () => ({ toolCalls })
  expect(await say(engine, sessionId, 'Write another')).toEqual({ stopReason: 'max_tokens' })
  // Five more, so the limit also holds when the endpoint doesn't report the cut, and the count
  // began anew with the new message.
  expect(model.requests).toHaveLength(10)
  model.answers = [{ toolCalls: [{ name: 'list_directory', arguments: '' }], finishReason: 'length' }]
  model.fallback = () => ({ text: 'Once more, then.' })
  await say(engine, sessionId, 'List it')
  expect(model.requests.at(-1)!.messages.at(-1)!.content).toContain('not a whole JSON object')
})

test('a number that would change on its way to a tool is refused', async () => {
  const sessionId = await openSession(engine)
  // Written as raw text, because a number of JavaScript could not hold it. It lies beyond 2^53,
  // where doubles of this size are 256 apart, so parsing would silently turn it into a neighbour.
  const toolCalls = [{ name: 'list_directory', arguments: '{"path": ".", "id": 1827364518273645183}' }]
  model.answers = [{ toolCalls }, { text: 'As a text, then.' }]
  await say(engine, sessionId, 'List')
  expect(model.requests.at(-1)!.messages.at(-1)!.content).toContain('1827364518273645183 is too long')
})

// The endpoint refuses the request with the picture, whichever of the three statuses it uses. It
// is asked once more with the words alone and a remark that the picture was not taken, so the user
// still gets an answer.
test.each([400, 413, 500])('pictures refused with %d leave an answer to the words', async (status) => {
  const sessionId = await openSession(engine)
  model.answers = [{ status, text: 'unknown type image_url' }, { text: 'A question.' }]
  const picture = { type: 'image', data: 'AAAA', mimeType: 'image/png' }
  await engine.peer.request('session/prompt', {
    sessionId,
    prompt: [picture, { type: 'text', text: 'What is this?' }],
  })
  expect(model.requests.map(({ messages }) => messages.at(-1)!.content)).toEqual([
    expect.arrayContaining([expect.objectContaining({ type: 'image_url' })]),
    expect.stringMatching(/^What is this\?.*did not take/s),
  ])
  expect(textOf(engine.updates)).toBe('A question.')
})

test('a picture that no model takes hides no other', async () => {
  const sessionId = await openSession(engine)
  const prompt = ['svg+xml', 'png'].map((type) => ({
    type: 'image',
    data: 'AAAA',
    mimeType: `image/${type}`,
  }))
  // Its data is not what its type claims. It must go out as image/jpeg, so the type is taken from
  // the data and not from the sender's word.
  const misnamed = { type: 'image', data: '/9j/4AAQ', mimeType: 'image/png' }
  await engine.peer.request('session/prompt', { sessionId, prompt: [...prompt, misnamed] })
  expect(model.requests.at(-1)!.messages.at(-1)!.content).toEqual([
    { type: 'text', text: expect.stringContaining('image/svg+xml') as string },
    { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } },
    { type: 'image_url', image_url: { url: 'data:image/jpeg;base64,/9j/4AAQ' } },
  ])
})

test('the model sees the last pictures that tools gave, now and in later turns', async () => {
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const { sessionId } = await engine.peer.request<{ sessionId: string }>('session/new', {
    cwd,
    mcpServers: [warehouse],
  })
  const look = { name: 'mcp__tavrel__execute_select_sql', arguments: { query: 'picture' } }
  // Both answers belong to the first turn, so that turn brings four pictures in two rounds. "And?"
  // is a turn of its own and must still show them.
  model.answers = [{ toolCalls: [look, look] }, { toolCalls: [look, look] }]
  await say(engine, sessionId, 'Look')
  await say(engine, sessionId, 'And?')
  const picture = { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } }
  const { messages } = model.requests.at(-1)!
  // Three of the four pictures are left, each in a message of the user with a text beside it. The
  // order of roles below shows that the first round has lost one and the second has kept both.
  expect(messages.filter(({ content }) => Array.isArray(content) && content.length === 2)).toEqual(
    Array(3).fill({ role: 'user', content: [{ type: 'text', text: expect.any(String) as string }, picture] }),
  )
  expect(messages.map(({ role }) => role).join(' ')).toBe(
    'system user assistant tool tool user assistant tool tool user user assistant user',
  )
})

test('the model reads the text of a PDF, and a large file from where it wants, and changes that', async () => {
  // Draws "4711" before "8", though it stands to the right of it, and a small raised "2" last. The
  // reader has to go by position: the second line must read 8^2 on the left and 4711 under
  // "Credit".
  const text =
    'BT /F 9 Tf 9 80 Td (Debit) Tj 60 0 Td (Credit) Tj 0 -12 Td (4711) Tj -60 0 Td (8) Tj /F 5 Tf 5 4 Td (2) Tj ET'
  // The place in this list, counted from one, is the object's number, so references such as `7 0
  // R` depend on the order. Object 7 is the radio group of 8 and 9; its value 1 matches the
  // appearance state of "Gross". For "Land" the stored 02 has to be read as "Malta".
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>/Annots[6 0 R 8 0 R 9 0 R 10 0 R]>>',
    `<</Length ${text.length}>>stream\n${text}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    '<</Type/Annot/Subtype/Widget/FT/Tx/T(Approved by)/V(Ada)/Rect[9 9 90 20]>>',
    '<</FT/Btn/Ff 32768/T(Kind)/V/1/Kids[8 0 R 9 0 R]>>',
    ...['Net', 'Gross'].map(
      (label, i) =>
        `<</Type/Annot/Subtype/Widget/Parent 7 0 R/TU(${label})/AP<</N<</${i} 4 0 R>>>>/Rect[9 9 9 9]>>`,
    ),
    '<</Type/Annot/Subtype/Widget/FT/Ch/T(Land)/Opt[[(01)(Wales)][(02)(Malta)]]/V(02)/Rect[9 9 9 9]>>',
  ]
  const body = objects.map((object, i) => `${i + 1} 0 obj\n${object}\nendobj\n`).join('')
  // Without a table of the objects' positions, so the reader must find them by itself.
  writeFileSync(join(cwd, 'report.pdf'), `%PDF-1.4\n${body}trailer<</Root 1 0 R>>`)
  // Two million lines of nine bytes, about 18 MB, and a last line without a line end, which makes
  // 2,000,001. Lines are counted from one, so offset 1,999,999 is still a line of Shanghai.
  writeFileSync(join(cwd, 'sales.csv'), `上海,1\n`.repeat(2_000_000) + '北京,2')
  const paths = [{ path: 'report.pdf' }, { path: 'sales.csv', offset: 1_999_999, limit: 1 }]
  model.answers = [{ toolCalls: paths.map((args) => ({ name: 'read_file', arguments: args })) }]
  await say(engine, await openSession(engine), 'What was the revenue?')
  const results = model.requests.at(-1)!.messages.slice(-2)
  expect(results.map(({ content }) => content)).toEqual([
    expect.stringMatching(
      /^\[The text alone.*\]\n\n\[Page 1\]\nDebit {10}Credit\n8\^2 {12}4711\n\nApproved by: Ada\nLand: Malta\nKind: \[ \] Net\nKind: \[x\] Gross$/,
    ),
    '上海,1\n\n[Lines 1999999 to 1999999 of 2000001]',
  ])

  // One answer for two edits. The first text occurs two million times and is refused before
  // anybody is asked; the second occurs once.
  engine.answers = [allow()]
  const edits = ['上海,1', '北京,2'].map((old_text) => ({ path: 'sales.csv', old_text, new_text: '北京,3' }))
  model.answers = [{ toolCalls: edits.map((args) => ({ name: 'edit', arguments: args })) }]
  await say(engine, await openSession(engine), 'Three were sold in Beijing')
  const answers = model.requests
    .at(-1)!
    .messages.slice(-2)
    .map(({ content }) => content)
  expect(answers).toEqual([expect.stringContaining('2000000 times'), 'Changed sales.csv'])
  // Nine characters are the last two lines with the break between them. The line before the
  // changed one must be untouched.
  expect(readFileSync(join(cwd, 'sales.csv'), 'utf8').slice(-9)).toBe('上海,1\n北京,3')
})

test('a file is found in whichever way the disk writes the signs of its name', async () => {
  // The names on disk hold decomposed letters and a curly apostrophe, while the calls below use
  // composed letters and a straight one. The strings differ although they look alike.
  const folder = join(cwd, 'Büro'.normalize('NFD'))
  const file = join(folder, 'Jörg O’Brien.md'.normalize('NFD'))
  mkdirSync(folder)
  writeFileSync(file, 'Good')
  engine.answers = [allow()]
  const path = "Büro/Jörg O'Brien.md"
  const calls = Object.entries({
    glob: { pattern: "*Jörg O'B*" },
    read_file: { path },
    write_file: { path, content: 'Better' },
  })
  model.answers = [{ toolCalls: calls.map(([name, args]) => ({ name, arguments: args })) }]
  await say(engine, await openSession(engine), 'Jörg has become better')
  expect(lastTexts().slice(-3)).toEqual([relative(cwd, file), 'Good', `Replaced ${file}`])
  // Still one file: the write went to the existing one and didn't create a second beside it under
  // the other spelling.
  expect(readdirSync(folder)).toHaveLength(1)
})

// The engine remembers it of the model, so that it stands last.
test('a model that wants to take turns with the user answers also after a failed one', async () => {
  const sessionId = await openSession(engine)
  // The failed first turn leaves "First" without an answer. With "Second" behind it, two messages
  // of the user follow each other, which the endpoint refuses. The engine must then send both as
  // one message and get "Here.".
  model.answers = [
    { status: 500, text: 'Down' },
    { status: 400, text: 'Conversation roles must alternate user/assistant/user/...' },
    { text: 'Here.' },
  ]
  await expect(say(engine, sessionId, 'First')).rejects.toThrow('Down')
  await say(engine, sessionId, 'Second')
  const { messages } = model.requests.at(-1)!
  expect(messages.map(({ role }) => role)).toEqual(['system', 'user'])
  expect(messages.at(-1)!.content).toMatch(/^First.*Second/s)
})
