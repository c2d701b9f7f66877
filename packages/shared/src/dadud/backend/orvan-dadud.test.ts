/*
 * Drives an OrvanDadud through whole turns against a real engine process and a model endpoint that
 * plays back scripted answers. A test fills `model.answers`, sends a message with `run`, and then
 * checks both the events that came back and, through `model.requests`, what the model was told.
 * Once the script is used up, the endpoint answers `Done.`, which is why that text is expected
 * where no answer was set. Program, endpoint and work folder are shared by all tests, so the
 * clean-up after each one must empty the script, the recorded requests and the pid file.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import type { DadudBackendEvent } from '../backend-events'
import type { DadudBackendConfig } from '../core/agent-types'
import type { PermissionRequest } from '../permission-request'
import { OrvanDadud } from './orvan-dadud'

let program: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint
let root: string
/**
 * Filled by `createAgent` and emptied after each test, so a test needn't destroy its agents
 * itself, even when it fails halfway.
 */
const agents: OrvanDadud[] = []

// One folder for all tests, so that they share an engine process as long as it lives.
beforeAll(async () => {
  program = await buildEngineProgram()
  model = await startModelEndpoint()
  // The settings need the endpoint's address, so the endpoint has to be listening first.
  writeEngineSettings(model.url)
  root = mkdtempSync(join(homedir(), 'work-'))
})

afterEach(() => {
  // `splice(0)` empties the list while handing out its content, so no agent is destroyed again
  // after a later test.
  for (const agent of agents.splice(0)) agent.destroy()
  model.answers = []
  // Emptied in place, because the endpoint holds this same array; `lastContents` and the request
  // count of a later test would otherwise see old requests.
  model.requests.length = 0
  // With an old pid left behind, `vi.waitFor(readPid)` would succeed at once and a test would
  // watch or kill the wrong process. Most tests write no such file, hence `force`.
  rmSync(join(root, 'pid'), { force: true })
})

afterAll(async () => {
  await model.close()
  program.remove()
})

/**
 * `config` is spread before `session`, and its session is merged into the generated one: a test
 * can add a working directory or set its own id without losing the rest. `runtime` is not merged,
 * so passing it replaces both paths.
 */
function createAgent(config: Partial<DadudBackendConfig> = {}): OrvanDadud {
  const agent = new OrvanDadud({
    workspace: { id: 'w', name: 'W', slug: 'w', rootPath: root, createdAt: 0 },
    runtime: { paths: { orvanCli: program.cliPath, node: process.execPath } },
    // Any pool makes a session a full one; this one can't be reached, which must not hinder the rest.
    poolServerUrl: 'http://127.0.0.1:9/mcp',
    ...config,
    session: { id: `session-${Math.random()}`, ...config.session },
  })
  // Grants whatever is asked, so that tools run unattended. Tests that need to act while a tool
  // waits for its permission replace this handler.
  agent.onPermissionRequest = ({ requestId }) => agent.respondToPermission(requestId, true)
  agents.push(agent)
  return agent
}

type OnEvent = (event: DadudBackendEvent) => void

/** The turn's events; deltas, usage and commands only go to `onEvent`. */
async function run(agent: OrvanDadud, message: string, onEvent: OnEvent = () => {}) {
  const events: DadudBackendEvent[] = []
  for await (const event of agent.chat(message)) {
    // These kinds vary in number with how the answer is cut into pieces, so leaving them out lets
    // tests compare the whole list of events exactly.
    if (!['text_delta', 'usage_update', 'available_commands_update'].includes(event.type)) events.push(event)
    onEvent(event)
  }
  return events
}

/**
 * The engine's name for the tool; the agent's events and permission requests call the same tool
 * `Bash`.
 */
const shell = (command: string) => ({ toolCalls: [{ name: 'run_shell_command', arguments: { command } }] })
/**
 * Matches on type and text alone, so the turn id and other fields of the event don't matter.
 */
const answer = (text: string) => expect.objectContaining({ type: 'text_complete', text }) as unknown
const complete = { type: 'complete' }

/**
 * Throws while the file is missing or its line has no newline yet, so a half-written pid is never
 * taken for a whole one. Inside `vi.waitFor` that throw means another try.
 */
const readPid = () => Number(/^\d+\n/.exec(readFileSync(join(root, 'pid'), 'utf8'))![0])

function isAlive(pid: number): boolean {
  try {
    // A zombie has ended; only its parent has not looked yet.
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'))
  } catch {
    // The process has no folder under `/proc` any more, so it is gone.
    return false
  }
}

/** What the model was last told, by the user and itself. */
const lastContents = () => model.requests.at(-1)!.messages.map((message) => JSON.stringify(message.content))

test('a turn goes from the prompt over text, tool and permission to its end', async () => {
  const onSdkSessionIdUpdate = vi.fn()
  const onMidTurnMessagesDrained = vi.fn()
  const agent = createAgent({ onSdkSessionIdUpdate, onMidTurnMessagesDrained })
  const requests: PermissionRequest[] = []
  // The turn is held here until the answer, which makes this the moment to queue messages:
  // `/compact` is refused as a command, the other is taken. Both calls come before the answer, so
  // the message is waiting when the tool has run.
  agent.onPermissionRequest = (request) => {
    requests.push(request)
    expect(agent.enqueueMidTurnMessage('/compact')).toBe(false)
    expect(agent.enqueueMidTurnMessage('Be quick, [skill:w:sql]', [], { messageId: 'm2' })).toBe(true)
    agent.respondToPermission(request.requestId, true)
  }
  // One entry for each request to the model: the first ends in a tool call, the second follows the
  // tool's result.
  model.answers = [{ reasoning: 'Hm.', text: 'I look.', ...shell('echo found') }, { text: ['All ', 'well.'] }]
  const all: DadudBackendEvent[] = []
  const turnId = expect.stringMatching(/^orvan-turn-\d+$/) as string
  const tool = { toolName: 'Bash', input: { command: 'echo found' }, turnId }
  expect(await run(agent, 'Look [skill:sql]', (event) => all.push(event))).toMatchObject([
    { type: 'text_complete', text: 'Hm.', isIntermediate: true, intermediateKind: 'thought', turnId },
    { type: 'text_complete', text: 'I look.', isIntermediate: true, intermediateKind: 'commentary', turnId },
    { type: 'tool_start', displayName: 'Run Command', ...tool },
    { type: 'tool_result', result: 'found', isError: false, ...tool },
    { type: 'text_complete', text: 'All well.', turnId },
    complete,
  ])
  expect(all).toContainEqual({ type: 'usage_update', usage: { inputTokens: 120 } })
  // Reasoning, commentary and answer all stream as deltas, and the pieces `All ` and `well.` add
  // up to the one complete text above.
  expect(
    all
      .filter((event) => event.type === 'text_delta')
      .map((event) => event.text)
      .join(''),
  ).toBe('Hm.I look.All well.')
  expect(requests).toMatchObject([{ type: 'bash', toolName: 'Bash', command: 'echo found' }])
  // The quotes belong to the JSON, so these match whole contents: mentions are rewritten, and
  // nothing is added, as an agent without an extra system prompt sends no context.
  expect(lastContents()).toEqual(expect.arrayContaining(['"Look @sql"', '"Be quick, @w:sql"']))
  expect(onMidTurnMessagesDrained.mock.calls).toEqual([[['m2'], true]])
  expect(onSdkSessionIdUpdate.mock.calls).toEqual([[agent.getSessionId(), root]])
  expect(agent.enqueueMidTurnMessage('Too late')).toBe(false)

  const { messages } = await agent.loadSessionMessages(agent.getSessionId()!)
  expect(messages.map(({ role, content }) => [role, content])).toContainEqual(['assistant', 'All well.'])
})

test('a skill that is called like a command reaches the model with its instructions and all else', async () => {
  mkdirSync(join(root, 'skills/greet'), { recursive: true })
  const skill = '---\nname: Greet\ndescription: Greets\n---\nBow deeply.\n'
  writeFileSync(join(root, 'skills/greet/SKILL.md'), skill)
  // Without an extra system prompt `buildPrompt` leaves out all context, and the test could not
  // tell a skill from a command.
  const agent = createAgent({ extraSystemPrompt: 'Be kind.' })
  await run(agent, '/greet Ann')
  const told = JSON.stringify(model.requests.at(-1)!.messages)
  for (const text of ['/greet Ann', 'Bow deeply.', 'Be kind.']) expect(told).toContain(text)
  // It was renamed, or mistyped.
  await run(agent, '/welcome Ann')
  // The engine lists no such command, so `isCommand` is false and the context goes along as with
  // any other text.
  expect(lastContents().at(-1)).toMatch(/\/welcome Ann.*DATE AND TIME/s)
})

test('an agent whose session got another id is told the mode that holds', async () => {
  const agent = createAgent({ extraSystemPrompt: 'Be kind.' })
  // The id changes after construction, so the context has to be built from the current one. The
  // mode `safe` reaches the model under the name `explore`.
  agent.setOwnSessionId('renamed')
  agent.setPermissionMode('safe')
  await run(agent, 'Hello')
  expect(lastContents().at(-1)).toContain('permissionMode: explore')
})

test('the model is told what its sources are, and again when it no longer sees that', async () => {
  const agent = createAgent({ extraSystemPrompt: 'Be kind.' })
  const config = { id: 'crm', slug: 'crm', name: 'crm', enabled: true, provider: '', type: 'local' as const }
  const place = { folderPath: '/crm', workspaceRootPath: root, workspaceId: 'w' }
  agent.setAllSources([{ ...place, config: { ...config, tagline: 'Deals' }, guide: null }])
  // Sends with a message id, since `chatImpl` tells a retry from a new message by comparing that
  // id with the last one.
  const isTold = async (message: string, messageId: string) => {
    for await (const event of agent.chat(message, [], { messageId })) expect(event).toBeDefined()
    return lastContents().at(-1)!.includes('- crm: Deals')
  }
  // The first attempt fails, so the second, with the same id, must carry the sources again.
  // `second` is a new message in a view that already has them, and gets none.
  model.answers = [{ status: 401, text: 'Wrong key' }]
  expect(await isTold('Hello', 'first')).toBe(true)
  // Tried again.
  expect(await isTold('Hello', 'first')).toBe(true)
  expect(await isTold('Go on', 'second')).toBe(false)
  // Compacting may drop the sources from the model's view, so they are told once more; the rewind
  // below has the same effect.
  await run(agent, '/compact')
  expect(await isTold('Go on', 'third')).toBe(true)
  await agent.rewindToUserTurn('third')
  expect(await isTold('Say it otherwise', 'fourth')).toBe(true)
})

test('a stopped turn keeps its text, ends its tools, and says nothing in the next one', async () => {
  const agent = createAgent()
  // `exec` lets `sleep` take over the shell's process, so the pid written by `$$` is that of the
  // sleeping tool. The long `pieceDelay` leaves time to stop between `Too ` and `late`.
  model.answers = [
    { text: 'I wait.', ...shell('echo $$ > pid; exec sleep 300') },
    { text: ['Too ', 'late'], pieceDelay: 5000 },
    { text: 'New.' },
  ]
  const stopAtTool = async () => {
    // `tool_start` can come before the command has run; waiting for the pid ensures that a living
    // process is there to be stopped.
    await vi.waitFor(readPid)
    agent.forceAbort('user_stop')
  }
  const stopped = await run(agent, 'Wait', (event) => void (event.type === 'tool_start' && stopAtTool()))
  // A stopped turn yields neither a `tool_result` nor a `complete`.
  expect(stopped.map((event) => event.type)).toEqual(['text_complete', 'tool_start'])

  const cut = await run(agent, 'Go on', (event) => {
    if (event.type === 'text_delta') agent.forceAbort('user_stop')
  })
  expect(cut).toEqual([answer('Too ')])
  expect(await run(agent, 'Something else')).toEqual([answer('New.'), complete])
  expect(isAlive(readPid())).toBe(false)
})

test('a source that a tool turned on ends the turn, for its message to be sent again', async () => {
  const agent = createAgent()
  agent.onPermissionRequest = ({ requestId }) => {
    // Set while the tool waits, and picked up by `takeSourceRestart` when its result arrives. That
    // consumes it, so the same message sent again runs to a normal end.
    agent.setPendingSourceActivationRestart({ sourceSlug: 'crm', userMessage: 'List deals' })
    agent.respondToPermission(requestId, true)
  }
  model.answers = [shell('true')]
  const events = await run(agent, 'List deals')
  expect(events.map((event) => event.type)).toEqual(['tool_start', 'tool_result', 'source_activated'])
  expect(agent.isProcessing()).toBe(false)
  expect(await run(agent, 'List deals')).toEqual([answer('Done.'), complete])
})

test('a stop during the start of the engine sends no prompt', async () => {
  const agent = createAgent()
  const turn = run(agent, 'Too early')
  // `run` has gone only as far as its first wait, so the stop arrives before any prompt was sent.
  // The single request counted at the end belongs to `Now`.
  agent.forceAbort('user_stop')
  expect(await turn).toEqual([])
  expect(await run(agent, 'Now')).toEqual([answer('Done.'), complete])
  expect(model.requests).toHaveLength(1)
})

test('a dying engine is reported once, takes its tools with it, and the conversation goes on', async () => {
  const agent = createAgent()
  await run(agent, 'Remember 42')
  // `$PPID` is the engine and `$!` the background `sleep`. `wait` keeps the shell busy, so the
  // tool is still running when its engine dies.
  model.answers = [{ text: 'I do it.', ...shell('sleep 300 & echo $! > pid; kill -9 $PPID; wait') }]
  const events = await run(agent, 'Kill yourself')
  expect(events.filter((event) => event.type !== 'tool_start')).toEqual([
    answer('I do it.'),
    {
      type: 'error',
      message:
        'Orvan ACP process exited (code=null, signal=SIGKILL). It starts again with your next message.',
    },
    complete,
  ])
  // The tool's process may outlive the engine for a moment, so its end is awaited rather than
  // checked once.
  await vi.waitFor(() => expect(isAlive(readPid())).toBe(false))

  expect(await run(agent, 'What was it?')).toEqual([answer('Done.'), complete])
  expect(lastContents()).toContain('"Remember 42"')
})

test('a message that an engine took along when it died does not count as taken', async () => {
  const onMidTurnMessagesDrained = vi.fn()
  const agent = createAgent({ onMidTurnMessagesDrained })
  agent.onPermissionRequest = ({ requestId }) => {
    agent.enqueueMidTurnMessage('And this', [], { messageId: 'm2' })
    agent.respondToPermission(requestId, true)
  }
  // The log line marks the moment when the engine has been handed the message but has not recorded
  // it. Killing it right there hits exactly that gap; the pid is the engine's, written by the tool
  // before.
  vi.spyOn(agent, 'debug').mockImplementation((text) => {
    if (text.startsWith('Drained')) process.kill(readPid(), 'SIGKILL')
  })
  model.answers = [shell('echo $PPID > pid')]
  expect(await run(agent, 'Look')).toContainEqual(expect.objectContaining({ type: 'error' }))
  // Would report whatever still waits for confirmation; the exit of the process has already
  // cleared the queue, so nothing is left.
  agent.settleMidTurnMessages()
  expect(onMidTurnMessagesDrained).not.toHaveBeenCalled()
})

test('a message that a turn takes in after midnight has its own day', async () => {
  // Only `Date` is faked, as the exchange with the engine needs real timers. The clock moves from
  // 23:50 to 0:10 between the two queued messages, so only the second gets a date.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 1, 23, 50) })
  const agent = createAgent({ extraSystemPrompt: 'Be brief' })
  agent.onPermissionRequest = ({ requestId }) => {
    agent.enqueueMidTurnMessage('Still today')
    vi.setSystemTime(new Date(2027, 0, 2, 0, 10))
    agent.enqueueMidTurnMessage('Sales of today?')
    agent.respondToPermission(requestId, true)
  }
  model.answers = [shell('echo found')]
  await run(agent, 'Look')
  vi.useRealTimers()
  const told = lastContents().slice(-2)
  expect(told).toEqual(['"Still today"', expect.stringMatching(/^"Sales of today\?\\n.*January 2, 2027/)])
})

test('an engine that hangs is killed after a stop, and the next turn gets a new one', async () => {
  const agent = createAgent()
  model.answers = [shell('echo $PPID > pid; kill -STOP $PPID')]
  const turn = run(agent, 'Hang')
  // State `T` after the name in brackets means stopped. Without this wait the stop could reach an
  // engine that still answers.
  await vi.waitFor(() => expect(readFileSync(`/proc/${readPid()}/stat`, 'utf8')).toMatch(/\) T /))

  // Faked only now, since the wait above needs real time. Timers set from here on are moved by
  // hand: one second ends the turn although the engine is silent, and twenty more outlast the wait
  // for it before a new one starts.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  agent.forceAbort('user_stop')
  await vi.advanceTimersByTimeAsync(1000)
  await turn
  const next = run(agent, 'Go on')
  await vi.advanceTimersByTimeAsync(20_000)
  vi.useRealTimers()
  expect(await next).toEqual([answer('Done.'), complete])
})

test('a session that the engine has lost begins anew, with what was said last', async () => {
  const onSdkSessionIdCleared = vi.fn()
  const agent = createAgent({
    session: { id: 'lost', sdkSessionId: 'unknown' },
    onSdkSessionIdCleared,
    // Stands in for the lost history: it is put before the new message, in the same content.
    getRecoveryMessages: () => [{ type: 'user', content: 'Remember 42' }],
  })
  const types = new Set<string>()
  expect(await run(agent, 'What was it?', ({ type }) => types.add(type))).toEqual([answer('Done.'), complete])
  expect(types).toContain('available_commands_update')
  expect(lastContents().at(-1)).toMatch(/<conversation_recovery>.*Remember 42.*What was it\?/)
  expect(onSdkSessionIdCleared).toHaveBeenCalledOnce()
  expect(agent.getSessionId()).not.toBe('unknown')
})

test('what goes wrong is told once, in words that help', async () => {
  model.answers = [{ status: 401, text: 'Incorrect API key' }]
  const message = 'The model endpoint answered 401: Incorrect API key'
  expect(await run(createAgent(), 'Hi')).toEqual([{ type: 'error', message }, complete])

  // The text so far is kept and the error follows it. On a side query a cut answer comes back with
  // a `warning` instead.
  model.answers = [{ text: 'So far', finishReason: 'length' }]
  const cut = { type: 'error', message: expect.stringContaining('cut off at its greatest length') as unknown }
  expect(await run(createAgent(), 'Write a book')).toEqual([answer('So far'), cut, complete])
  model.answers = [{ text: 'I', finishReason: 'content_filter' }]
  expect(await createAgent().queryLlm({ prompt: 'Say it' })).toMatchObject({
    text: 'I',
    warning: expect.stringContaining('content filter') as unknown,
  })

  const orvanCli = join(root, 'missing.js')
  const [error, ...rest] = await run(createAgent({ runtime: { paths: { orvanCli } } }), 'Hi')
  // The message has several lines, so the `m` flag lets `^` match at each: one names the command,
  // another holds what Node printed.
  expect(error).toMatchObject({
    message: expect.stringMatching(/^Orvan command: .*missing\.js --acp/m) as unknown,
  })
  expect(error).toMatchObject({ message: expect.stringMatching(/^Error: Cannot find module/m) as unknown })
  expect(rest).toEqual([complete])
})

test('engine sessions are listed, renamed, rewound and asked on the side', async () => {
  const agent = createAgent()
  await run(agent, 'First')
  await run(agent, 'Second')
  const sessionId = agent.getSessionId()!
  expect(await agent.renameBackendSession(sessionId, 'Mine')).toBe(true)
  // The label and the quotes are stripped from the title. Asking for it neither changes the name
  // `Mine` nor leaves a session in the list.
  model.answers = [{ text: 'Topic: "Sales by region"' }]
  expect(await agent.generateTitle('How much did we sell?')).toBe('Sales by region')

  const { sessions } = await agent.listSessions()
  expect(sessions).toContainEqual(
    expect.objectContaining({ sessionId, title: 'Mine', titleSource: 'manual' }),
  )
  expect(sessions.filter((session) => session.preview?.includes('How much'))).toEqual([])
  // The history is First, Done., Second, Done., so index 2 is the second user message. Rewinding
  // to it removes it and all that follows.
  const second = (await agent.loadSessionMessages(sessionId)).messages[2]!
  await agent.rewindToUserTurn(second.id)
  const { messages } = await agent.loadSessionMessages(sessionId)
  expect(messages.map((message) => message.content)).toEqual(['First', 'Done.'])

  expect((await agent.refreshAvailableCommands())?.availableCommands).toMatchObject([{ name: 'compact' }])
  expect(await run(agent, '/compact')).toMatchObject([
    {},
    {},
    { type: 'info', message: 'Compacted' },
    complete,
  ])
  expect(await agent.deleteBackendSession(sessionId)).toBe(true)
})

test('mode, model and folder follow the agent and the engine', async () => {
  const onAvailableModelsUpdate = vi.fn()
  // The engine doesn't offer this model, so the agent ends up with the one it does.
  const agent = createAgent({ model: 'gone', onAvailableModelsUpdate })
  agent.setPermissionMode('safe')
  await run(agent, 'Hi')
  expect(agent.getModel()).toBe('scripted-model')
  expect(onAvailableModelsUpdate.mock.lastCall).toMatchObject([[{ id: 'scripted-model' }], 'scripted-model'])
  expect(agent.getPermissionMode()).toBe('safe')

  agent.onPermissionModeChange = vi.fn()
  model.answers = [{ toolCalls: [{ name: 'exit_plan_mode', arguments: { plan: 'Do it' } }] }]
  await run(agent, 'Plan it')
  expect(agent.onPermissionModeChange).toHaveBeenCalledOnce()
  expect(agent.getPermissionMode()).not.toBe('safe')

  const before = agent.getSessionId()
  // The folder changes in the middle of an answer, which must still complete. The next turn works
  // in the new folder under the same session id and with the whole conversation.
  const moved = await run(agent, 'Move', ({ type }) => {
    if (type === 'text_delta') agent.updateWorkingDirectory(homedir())
  })
  expect(moved).toEqual([answer('Done.'), complete])
  await run(agent, 'Elsewhere')
  expect(agent.getSessionId()).toBe(before)
  expect(lastContents().join()).toMatch(/Hi.*Move.*Elsewhere/s)
  expect((await agent.listSessions({ cwd: homedir() })).sessions[0]).toMatchObject({ sessionId: before })
})

test('a folder chosen while the session opens costs no answer', async () => {
  // The callback runs while the first turn opens its session, so `agent` is already assigned and
  // no prompt has been answered yet.
  const agent = createAgent({ onSdkSessionIdUpdate: () => agent.updateWorkingDirectory(homedir()) })
  expect(await run(agent, 'Hi')).toEqual([answer('Done.'), complete])
})

test('a folder chosen during a turn frees none of the files where the agent still works', async () => {
  const agent = createAgent({
    envOverrides: { LUMET_WORKSPACE_PATH: root },
    session: { id: 's', workingDirectory: root },
  })
  agent.setPermissionMode('auto-edit')
  const asked: string[] = []
  agent.onPermissionRequest = ({ requestId, toolName }) => {
    asked.push(toolName)
    // The choice falls while the turn still works in `root`. The relative path of the second call
    // therefore still means the workspace's own `permissions.json`, which has to be asked for even
    // in `auto-edit`.
    agent.updateWorkingDirectory(mkdtempSync(join(homedir(), 'other-')))
    agent.respondToPermission(requestId, true)
  }
  const write = { name: 'write_file', arguments: { path: 'permissions.json', content: '{}' } }
  model.answers = [shell('touch a'), { toolCalls: [write] }]
  await run(agent, 'Go')
  expect(asked).toEqual(['Bash', 'Write'])
})
