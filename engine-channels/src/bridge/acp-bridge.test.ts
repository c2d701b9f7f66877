/*
 * Drives `AcpBridge` against the built engine program, whose model is an endpoint with scripted
 * answers, and against small scripts that stand in for an engine that misbehaves. The program, the
 * endpoint and the working folder are shared by the tests. Each test that needs the model sets
 * `model.answers` before it prompts, and reads from `model.requests` what the engine sent.
 */
import { once } from 'node:events'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../tests/model-endpoint/model-endpoint'
import { RecordingChannel } from '../testing/recording-channel'
import { anEnvelope, openConfig } from '../testing/try-channel'
import { AcpBridge } from './acp-bridge'

let program: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint
let cwd: string

beforeAll(async () => {
  program = await buildEngineProgram()
  // The endpoint must run before the settings are written, since they contain its address.
  model = await startModelEndpoint()
  // The user's own mode asks nobody; a chat must not inherit that.
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } }, ['default-model', 'model-of-chats'])
  cwd = mkdtempSync(join(homedir(), 'work-'))
})
afterAll(async () => {
  await model.close()
  program.remove()
})

/**
 * Starts a bridge that ends with its test. The clean-up is registered before `start`, so that a
 * failed start leaves no engine and no silenced console behind.
 */
async function startBridge(cliEntryPath = program.cliPath) {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const bridge = new AcpBridge({ cliEntryPath, cwd, model: 'model-of-chats' })
  onTestFinished(() => {
    bridge.stop()
    log.mockRestore()
  })
  await bridge.start()
  return bridge
}

const runs = (command: string) => ({ toolCalls: [{ name: 'run_shell_command', arguments: { command } }] })

test('a chat gets the last word of a turn, approves its tools, and goes on with it in another engine', async () => {
  const bridge = await startBridge()
  const asked: string[] = []
  bridge.on('permissionRequest', ({ requestId, request }) => {
    asked.push(String((request.toolCall?.rawInput as { command: string }).command))
    // The turn stands still until this reply. It allows one call only, so a further command would
    // be asked about and show up in `asked`.
    bridge.respondToPermission(requestId, { outcome: { outcome: 'selected', optionId: 'proceed_once' } })
  })
  const sessionId = await bridge.newSession(cwd)
  model.answers = [{ text: 'I look.', ...runs('echo hi') }, { text: 'It says hi.' }]
  expect(await bridge.prompt(sessionId, 'What does it say?')).toBe('It says hi.')
  expect(asked).toEqual(['echo hi'])
  model.answers = [{ text: 'It also', finishReason: 'length' }]
  expect(await bridge.prompt(sessionId, 'What else?')).toMatch(/^It also\n\n⚠️ .* was cut off at/)

  const other = await startBridge()
  const told: string[] = []
  other.on('textChunk', (_id, text) => told.push(text))
  expect(await other.loadSession(sessionId, cwd)).toBe(sessionId)
  // Loading must not send the old conversation to the chat again as if it were new text.
  expect(told).toEqual([])
  model.answers = [{ text: 'Again hi.' }]
  expect(await other.prompt(sessionId, 'And now?')).toBe('Again hi.')
  // The second engine was never told this itself; it can only come from the loaded session.
  expect(model.requests.at(-1)!.messages.map(({ content }) => content)).toContain('It says hi.')
  expect(new Set(model.requests.map((request) => request.model))).toEqual(new Set(['model-of-chats']))
})

test('the agent reaches the scheduling tools of the channel whose session it serves', async () => {
  const bridge = await startBridge()
  const created: unknown[] = []
  // Nobody answers permission requests in this test, so the session must not ask for any.
  const sessionId = await bridge.newSession(cwd, { approvalMode: 'yolo' })
  // The handler that owns another session is registered first. The call has to pass it by and
  // reach the second, so `created` holds one entry.
  for (const owned of ['other', sessionId])
    bridge.registerChannelLoopToolHandler({
      canHandle: (id) => id === owned,
      create: (_id, loop) => {
        created.push({ owned, ...loop })
        return 'Loop 1'
      },
      list: () => 'No loops.',
      cancel: () => ({ text: 'No loop.', isError: true }),
    })
  model.answers = [
    {
      toolCalls: [
        {
          name: 'mcp__channel_loop__channel_loop_create',
          arguments: { cron: '0 9 * * *', prompt: 'Good morning', recurring: 'false' },
        },
      ],
    },
    { text: 'Planned.' },
  ]
  // The model gave `recurring` as the text "false"; the handler must get the boolean, since any
  // text that isn't empty counts as true.
  expect(await bridge.prompt(sessionId, 'Greet me every morning')).toBe('Planned.')
  expect(created).toEqual([{ owned: sessionId, cron: '0 9 * * *', prompt: 'Good morning', recurring: false }])
})

test('a new message in the chat stops what the engine does for the one before', async () => {
  const bridge = await startBridge()
  const channel = new RecordingChannel('bot', { ...openConfig, cwd }, bridge)
  // The second piece would come after a minute, so the first turn is surely still running when the
  // next message arrives.
  model.answers = [{ text: ['I ', 'begin'], pieceDelay: 60_000 }, { text: 'Better.' }]
  const first = channel.handleInbound(anEnvelope({ text: 'first' }))
  await expect.poll(() => channel.hooks).toContain('chunk I ')
  // Taken now, because the second message brings a request of its own, which would then be the
  // last.
  const asked = model.requests.at(-1)!
  await Promise.all([first, channel.handleInbound(anEnvelope({ text: 'second' }))])
  expect([channel.sent, asked.aborted]).toEqual([['Better.'], true])
})

test('an engine that refuses to serve is not left behind', async () => {
  // This engine answers each request with an error, and its timer keeps it alive. It ends only if
  // the bridge ends it, hence the SIGTERM below.
  const refusing = join(cwd, 'refusing.cjs')
  writeFileSync(
    refusing,
    `require('readline').createInterface(process.stdin).on('line', (line) =>
       console.log(JSON.stringify({ id: JSON.parse(line).id, error: { code: 1, message: 'Not today' } })))
     setInterval(() => {}, 1000)`,
  )
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const bridge = new AcpBridge({ cliEntryPath: refusing, cwd })
  // Listens before the start, as the engine may be gone by the time the rejection has been
  // handled.
  const ended = once(bridge, 'disconnected')
  await expect(bridge.start()).rejects.toThrow('Not today')
  expect(await ended).toEqual([null, 'SIGTERM'])
  log.mockRestore()
})

test('questions are withdrawn when the engine ends, and an engine that hangs is ended', async () => {
  // This engine accepts the start, answers a prompt only with a permission request, and reports a
  // long stall once something is cancelled. The report follows another line in the same write, so
  // the bridge has to find it among several.
  const hanging = join(cwd, 'hanging.cjs')
  writeFileSync(
    hanging,
    `const say = (message) => console.log(JSON.stringify(message))
     const stall = () => console.error('a line\\n[perf] acp agent event loop stall: max=300000.5ms')
     require('readline').createInterface(process.stdin).on('line', (line) => {
       const { id, method } = JSON.parse(line)
       if (method === 'initialize') say({ id, result: {} })
       if (method === 'session/prompt') say({ id: 7, method: 'session/request_permission', params: { sessionId: 's' } })
       if (method === 'session/cancel') stall()
     })`,
  )
  const events: unknown[] = []
  const bridge = await startBridge(hanging)
  bridge.on('permissionResolved', ({ outcome }) => events.push(outcome))
  bridge.on('permissionRequest', ({ sessionId }) => {
    events.push(sessionId)
    // The cancellation names another session, so it doesn't settle the open question itself; it
    // only makes the script report its stall.
    void bridge.cancelSession('another')
  })
  bridge.on('disconnected', (_code, signal) => events.push(signal))
  await expect(bridge.prompt('s', 'hello')).rejects.toThrow('The connection was closed')
  // The order counts: the question is asked, then withdrawn because the engine is ending, and the
  // killed process is reported last.
  await expect.poll(() => events).toEqual(['s', { outcome: 'cancelled' }, 'SIGKILL'])
  await expect(bridge.prompt('s', 'hello')).rejects.toThrow('Not connected to ACP agent')
})
