/*
 * Runs the server as a program of its own and talks to it through RPC clients, with scripted
 * answers in place of a real model. The long test is one story whose steps build on each other: a
 * permitted tool call, a kill in mid-answer, a start with another token, restarts on request, and
 * the end by signal. The shared server variable is replaced after the kill, so only clients
 * connected after that reach the new one. The last cases check starts that must fail.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { getServerLockPath } from '@lumet/server-core/runtime/server-lock-file'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { beforeAll, expect, test, vi } from 'vitest'
import type { ScriptedAnswer } from '../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine, type Running } from '../../../tests/running-server'
import type { RunningServer } from '../../../tests/server-program'

let server: RunningServer
let restart: Running['restart']
/** What the model says next in a chat; it also gets requests for titles, which have no tools. */
const answers: ScriptedAnswer[] = []

beforeAll(async () => {
  // Only requests with tools take a scripted answer. A title request, or a chat request when the
  // list is empty, gets 'Fine.', so a title never uses up an answer meant for the chat.
  const fallback = ({ tools }: { tools?: unknown[] }) =>
    (tools?.length ? answers.shift() : undefined) ?? { text: 'Fine.' }
  const running = await startServerWithEngine({ fallback })
  ;({ server, restart } = running)
  // Vitest runs a function returned from beforeAll as the teardown.
  return running.end
})

function connect(workspaceId: string) {
  const { url, token, output } = server
  const client = createNodeRpcClient(url, { token, workspaceId })
  const events: SessionEvent[] = []
  client.on('session:event', (event) => events.push(event as SessionEvent))
  return {
    invoke: <Result>(channel: string, ...args: unknown[]) =>
      client.invoke(channel, ...args) as Promise<Result>,
    /** The next event of that type; those before it are dropped. */
    next: <Type extends SessionEvent['type']>(type: Type) =>
      vi.waitFor(
        () => {
          // With [a, b, c] waiting, next('b') finds index 1, removes [a, b], returns b and leaves
          // [c]. So calls must follow the order in which the events arrive.
          const index = events.findIndex((event) => event.type === type)
          // Throwing makes waitFor try again; after the timeout this text shows what came instead.
          if (index < 0) throw new Error(`No ${type} in ${JSON.stringify(events)}\n${output()}`)
          return events.splice(0, index + 1).at(-1) as Extract<SessionEvent, { type: Type }>
        },
        { timeout: 45_000, interval: 10 },
      ),
    close: () => client.destroy(),
  }
}

const textsOf = ({ messages }: Session) =>
  messages.map(({ role, toolName, content }) => `${role}: ${toolName ?? content}`)

test('a turn with a tool and a permission, and the sudden death of the server in the next turn', async () => {
  const workspaceId = await createWorkspace(server, 'Sales')
  const before = connect(workspaceId)
  const folder = mkdtempSync(join(homedir(), 'work-'))
  const greeting = join(folder, 'greeting.txt')
  const { id } = await before.invoke<Session>('sessions:create', workspaceId, {
    permissionMode: 'ask',
    workingDirectory: folder,
  })
  const command = { command: 'echo hello > greeting.txt', description: 'Greet' }
  // One turn takes two answers: this one asks for the tool, the next one follows its result.
  answers.push({ text: 'Let me see.', toolCalls: [{ name: 'run_shell_command', arguments: command }] })
  answers.push({ text: 'I greeted.' })
  expect(await before.invoke('sessions:sendMessage', id, 'Greet the world')).toEqual({ started: true })

  const { request } = await before.next('permission_request')
  expect(existsSync(greeting)).toBe(false)
  expect(await before.invoke('sessions:respondToPermission', id, request.requestId, true, false)).toBe(true)
  expect(await before.next('tool_result')).toMatchObject({ isError: false })
  expect(existsSync(greeting)).toBe(true)
  // A text_complete for 'Let me see.' would have to be gone by now, dropped by the waits above, or
  // it would be returned here.
  expect((await before.next('text_complete')).text).toBe('I greeted.')
  await before.next('complete')

  // A hundred delayed pieces keep the answer running well past its first text_delta, so the kill
  // falls into the middle of the turn.
  answers.push({ text: Array.from({ length: 100 }, (_, n) => `word ${n} `), pieceDelay: 100 })
  await before.invoke('sessions:sendMessage', id, 'Talk for a while')
  await before.next('text_delta')
  // SIGKILL can't be caught, so the server gets no chance to save: what is found later was stored
  // during the turns.
  await server.end('SIGKILL')
  before.close()

  const token = randomBytes(32).toString('hex')
  server = await restart({ LUMET_SERVER_TOKEN: token })
  // A service's output ends in logs.
  expect(server.output()).not.toContain(token)
  const { pid } = JSON.parse(readFileSync(getServerLockPath(), 'utf8')) as { pid: number }
  // Only Linux shows what a program was given.
  if (process.platform === 'linux')
    expect(readFileSync(`/proc/${pid}/environ`, 'utf8')).toMatch(/LUMET_SERVER_TOKEN=\*+\0/)
  const after = connect(workspaceId)
  // The engine's list may have given the session the engine's own id by now.
  const [kept, ...others] = await after.invoke<Session[]>('sessions:getForWorkspace', workspaceId)
  expect(others).toEqual([])
  expect(kept).toMatchObject({ isProcessing: false, workingDirectory: folder })
  // Only the first five are compared, since the interrupted answer may have left a part of itself
  // after them.
  expect(textsOf(await after.invoke('sessions:getMessages', kept!.id)).slice(0, 5)).toEqual([
    'user: Greet the world',
    'assistant: Let me see.',
    'tool: Bash',
    'assistant: I greeted.',
    'user: Talk for a while',
  ])
  // The search ignores case, and 'Greet the world' is no match, hence the count of 1.
  expect(await after.invoke('sessions:searchContent', workspaceId, 'i GREETED')).toMatchObject([
    { sessionId: kept!.id, matchCount: 1, matches: [{ snippet: 'I greeted.' }] },
  ])

  answers.push({ text: 'Here I am.' })
  await after.invoke('sessions:sendMessage', kept!.id, 'Are you there?')
  expect((await after.next('text_complete')).text).toBe('Here I am.')
  await after.next('complete')
  after.close()

  // What a window of another machine asks for, whose own app has nothing to do with it.
  const again = connect(workspaceId)
  const readLock = () => existsSync(getServerLockPath()) && readFileSync(getServerLockPath(), 'utf8')
  const listSessions = () => again.invoke('sessions:getForWorkspace', workspaceId)
  for (let restarts = 0; restarts < 2; restarts++) {
    // Read before the restart is asked for, as the new server's lock could otherwise be taken for
    // the old one.
    const before = readLock()
    await again.invoke('settings:restartServer')
    // Neither false (no lock file) nor the old content: the next server has written its own lock.
    await vi.waitFor(() => expect([false, before]).not.toContain(readLock()), { timeout: 30_000 })
    await vi.waitFor(async () => expect(await listSessions()).toHaveLength(1), { timeout: 30_000 })
  }
  again.close()

  // Ctrl+C under npm arrives twice.
  void server.end('SIGINT')
  // The first signal is not awaited, so this one arrives during the cleanup, which must still
  // finish with exit code 0.
  expect(await server.end('SIGINT')).toBe(0)
  expect(server.output()).toContain('Cleanup complete')
})

test.each([
  ['an unreadable certificate', { LUMET_RPC_TLS_CERT: '/no/cert.pem', LUMET_RPC_TLS_KEY: '/no/key.pem' }],
  ['a certificate without its key', { LUMET_RPC_TLS_CERT: '/no/cert.pem' }],
])('with %s the server ends, so that whoever watches over it notices', async (_what, env) => {
  // The first case fails on reading the file and names its path; the second fails because the two
  // variables are only of use together.
  await expect(restart(env)).rejects.toThrow(/could not start: .*(no\/cert|only of use together)/)
})
