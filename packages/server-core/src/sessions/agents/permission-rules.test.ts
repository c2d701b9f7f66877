/*
 * Runs real tool calls of an agent against a scripted model, and checks for each permission mode
 * what goes through, what the user is asked about and what the model gets to read. The helper call
 * sets the one tool call that the model will make, sends a message and waits for the end of the
 * turn. The server, its events and that tool call are shared, so calls must run one after the
 * other.
 */
import { ensureDefaultPermissions } from '@lumet/shared/dadud/policy/default-permissions'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ScriptedAnswer } from '../../../../../tests/model-endpoint/model-endpoint'
import { startSessionServer, type SessionServer } from '../fixtures/session-server'

let server: SessionServer
let toolCall: NonNullable<ScriptedAnswer['toolCalls']>[number]

beforeAll(async () => {
  ensureDefaultPermissions()
  server = await startSessionServer(({ messages, tools }) => {
    // A request without tools is no step of the agent's work, so it gets a title and not the tool
    // call.
    if (!tools) return { text: 'A title' }
    const last = messages.at(-1)!
    // First the model asks for the tool; once the result is there, it repeats it as its answer.
    // That is how call can return what the model read.
    return last.role === 'tool' ? { text: last.content as string } : { toolCalls: [toolCall] }
  })
})
afterAll(() => server.close())

/** The result that the model read, and whether the user was asked, who agrees to everything. */
async function call(mode: PermissionMode, name: string, args: Record<string, unknown>) {
  const { manager, workspace, events } = server
  const { id } = await manager.createSession(workspace.id, { permissionMode: mode })
  const managed = manager.context.sessions.get(id)!
  await manager.setSessionPermissionMode(id, mode)
  toolCall = { name, arguments: args }
  // A permission request left from an earlier call would be found below and make wasAsked true.
  events.length = 0
  let wasAsked = false
  // The polling starts before the message is sent, so that a request is answered even while
  // sendMessage is still running.
  const answered = vi.waitFor(() => {
    const request = events.find((event) => event.type === 'permission_request')
    if (request) {
      wasAsked = true
      manager.respondToPermission(managed.id, request.request.requestId, true, false)
    }
    // Until the turn is over these two throw, which makes waitFor run the whole function again,
    // with its look for a request.
    expect(managed.messages.at(-1)).toMatchObject({ role: 'assistant' })
    expect(managed.isProcessing).toBe(false)
  })
  await manager.sendMessage(id, 'Go on')
  await answered
  return { text: managed.messages.at(-1)!.content, wasAsked, id: managed.id }
}

test('a mode that is chosen before the first message is kept', async () => {
  const { manager, workspace } = server
  const { id } = await manager.createSession(workspace.id)
  await manager.setSessionPermissionMode(id, 'safe')
  const settings = join(homedir(), '.orvan/settings.json')
  // The app's 'safe' is the engine's "plan". No message is sent here, so the mode has to reach the
  // settings without one.
  await vi.waitFor(() => expect(readFileSync(settings, 'utf8')).toMatch(/"approvalMode": ?"plan"/))
})

test('while it plans, an agent reads and writes its plan without asking, and learns why it may not do more', async () => {
  const { rootPath } = server.workspace
  const run = (command: string) => call('safe', 'run_shell_command', { command })
  const looked = await run(`ls ${rootPath} | sort`)
  expect(looked).toMatchObject({ text: expect.stringContaining('sessions'), wasAsked: false })

  const target = join(rootPath, 'a.txt')
  // The same two programs as above, but -o has sort write a file. The refusal must name that
  // option, so that the model can tell what was wrong.
  const refused = await run(`ls | sort -o ${target}`)
  expect(refused).toMatchObject({ text: expect.stringContaining('"-o" allows'), wasAsked: false })
  expect(refused.text).toContain('Effective mode: Plan mode')
  expect((await call('safe', 'write_file', { path: target, content: 'a' })).text).toContain(
    'target not in allowed folders',
  )
  // Both ways of writing were aimed at this path, the shell command and write_file.
  expect(existsSync(target)).toBe(false)
})

test('a rule that wants the user to be asked holds for reading, too', async () => {
  const path = join(homedir(), '.orvan/settings.json')
  const before = readFileSync(path, 'utf8')
  // Replaces just the permissions and keeps the other settings, without which the engine might not
  // find its model.
  const settings = { ...JSON.parse(before), permissions: { ask: ['Bash(ls:*)', 'Bash(ls *)'] } }
  writeFileSync(path, JSON.stringify(settings))
  // In 'safe' a plain ls ran unasked in the test before, so here it is the rule that makes the
  // difference.
  for (const mode of ['safe', 'ask'] as const) {
    expect(await call(mode, 'run_shell_command', { command: 'ls /' })).toMatchObject({ wasAsked: true })
  }
  // The settings are shared by the tests of this file, and the rule would go on asking in the next
  // ones.
  writeFileSync(path, before)
})

test('who asks before edits does not ask about reading; who asks for nothing still writes no broken rules', async () => {
  const { rootPath } = server.workspace
  const rules = join(rootPath, 'permissions.json')
  expect(await call('ask', 'run_shell_command', { command: 'echo hello' })).toMatchObject({
    text: 'hello',
    wasAsked: false,
  })
  expect(await call('ask', 'run_shell_command', { command: 'touch a' })).toMatchObject({ wasAsked: true })
  // Even the mode that lets edits pass asks about these two files. The user agrees, so
  // permissions.json holds '{}' from here on, which the end of the test relies on.
  for (const path of [rules, join(rootPath, 'automations-retry-queue.jsonl')])
    expect(await call('auto-edit', 'write_file', { path, content: '{}' })).toMatchObject({ wasAsked: true })
  // The single opening parenthesis is no valid regular expression.
  const broken = await call('allow-all', 'write_file', {
    path: rules,
    content: '{"allowedBashPatterns":["("]}',
  })
  expect(broken).toMatchObject({
    text: expect.stringContaining('Cannot write invalid config'),
    wasAsked: false,
  })
  // Nor does the app's consent let the agent replace what neither it nor the user has seen.
  const unread = await call('allow-all', 'write_file', { path: rules, content: '{"allowedBashPatterns":[]}' })
  expect(unread).toMatchObject({ text: expect.stringContaining('Read the file to its end'), wasAsked: false })
  // Still what the auto-edit step wrote: neither of the two writes under 'allow-all' got through.
  expect(readFileSync(rules, 'utf8')).toBe('{}')
})
