/*
 * Runs whole turns against one session server with a scripted model, and looks at what happens
 * when something crosses them: a second or late answer to a permission, a stop, a killed engine,
 * an edit, a deletion. The tests share the server and its list of events, which is emptied before
 * each of them, while open gives each its own session. They send a message, wait until the session
 * is idle, and then compare its messages with the events and with the requests that reached the
 * model.
 */
import { loadDraftsData, setSessionDraft } from '@lumet/shared/config/drafts/session-drafts'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startSessionServer, type SessionServer } from '../fixtures/session-server'

let server: SessionServer

beforeAll(async () => {
  server = await startSessionServer(({ messages, tools }) => {
    if (!tools) return { text: 'A title' }
    // Only the last message decides, so a command that was asked for earlier in the chat is not
    // run again by a later turn.
    const asked = JSON.stringify(messages.at(-1))
    // After the engine's death, the next message tells what was asked before it.
    if (asked.includes('Run it') && !asked.includes('Go on')) {
      const command = 'echo "it ran" | tee -a ran.txt'
      return { toolCalls: [{ name: 'run_shell_command', arguments: { command } }] }
    }
    // 2,000 characters in delayed pieces keep the turn going while a test looks at it and deletes
    // its session.
    if (asked.includes('Ponder')) return { reasoning: 'on and on '.repeat(200), pieceDelay: 50 }
    // The number counts the user messages in the request, so it shows how much of the chat the
    // engine still holds: after a rewind it goes down again.
    return { text: `Answer ${messages.filter(({ role }) => role === 'user').length}` }
  })
})
// Emptied in place, since the server keeps this same array. A request left from an earlier test
// would give askFor the wrong id.
beforeEach(() => void (server.events.length = 0))
afterAll(() => server.close())

async function open() {
  const { id } = await server.manager.createSession(server.workspace.id)
  // The server's own object, not a projection: the tests see its state change as the turn goes on.
  return server.manager.context.sessions.get(id)!
}
type Managed = Awaited<ReturnType<typeof open>>

const isIdle = (managed: Managed) => vi.waitFor(() => expect(managed.isProcessing).toBe(false))
const contents = ({ messages }: Managed) => messages.map(({ content }) => content)

async function askFor(managed: Managed): Promise<string> {
  // Not awaited, because the turn waits for an answer that the caller can give only with the id
  // returned from here.
  void server.manager.sendMessage(managed.id, 'Run it')
  return vi.waitFor(() => {
    const asked = server.events.find((event) => event.type === 'permission_request')
    expect(asked).toBeDefined()
    return asked!.request.requestId
  })
}

test('a permission that two windows answer is used once, and the turn goes on', async () => {
  const { manager } = server
  const managed = await open()
  const isAsking = () => manager.getSessions().find(({ id }) => id === managed.id)?.isAsking
  const requestId = await askFor(managed)
  expect(isAsking()).toBe(true)
  await expect(manager.getSession(managed.id)).resolves.toMatchObject({ isAsking: true })
  expect(manager.respondToPermission(managed.id, requestId, true, false)).toBe(true)
  // The second window refuses. If that counted, the tool would not have completed with its output
  // below.
  manager.respondToPermission(managed.id, requestId, false, false)
  await isIdle(managed)
  expect(managed.messages.find(({ role }) => role === 'tool')).toMatchObject({
    toolStatus: 'completed',
    toolResult: expect.stringContaining('it ran'),
  })
  expect(manager.context.pendingPermissions.size).toBe(0)
  expect(isAsking()).toBeUndefined()
})

test.each([
  {
    what: 'the user stops the turn',
    end: ({ id }: Managed) => server.manager.cancelProcessing(id),
    errors: 0,
  },
  { what: 'the engine dies', end: killEngine, errors: 1 },
])('when $what instead of an answer, a late one does no harm', async ({ end, errors }) => {
  const { manager, events } = server
  const managed = await open()
  const requestId = await askFor(managed)
  await end(managed)
  manager.respondToPermission(managed.id, requestId, true, false)
  await isIdle(managed)
  expect(managed.messages.filter(({ role }) => role === 'error')).toHaveLength(errors)
  expect(manager.context.pendingPermissions.size).toBe(0)
  await vi.waitFor(() => expect(events.some(({ type }) => type === 'complete')).toBe(true))
  await manager.sendMessage(managed.id, 'Go on')
  await isIdle(managed)
  expect(contents(managed).at(-1)).toMatch(/^Answer/)
})

async function killEngine(): Promise<void> {
  // Finds direct children of this process by their full command line; the bare dashes keep the
  // pattern from being read as an option. With no match pgrep fails and execFileSync throws, so
  // the test can't pass without having killed anything.
  const engines = execFileSync('pgrep', ['-P', String(process.pid), '-f', '--', '--acp'], {
    encoding: 'utf8',
  })
  for (const pid of engines.trim().split('\n')) process.kill(Number(pid), 'SIGKILL')
}

test('an edited message runs again from where it stood, before what is said meanwhile', async () => {
  const { manager, model, events } = server
  const managed = await open()
  for (const text of ['One', 'Two']) {
    await manager.sendMessage(managed.id, text)
    await isIdle(managed)
  }
  expect(contents(managed)).toEqual(['One', 'Answer 1', 'Two', 'Answer 2'])
  const [first, , second] = managed.messages
  await expect(manager.updateMessageContent(managed.id, first!.id, 'Uno')).rejects.toThrow('Only the latest')

  const agent = managed.dadud as Required<Agent>
  const rewind = agent.rewindToUserTurn.bind(agent)
  // Sends another message while the rewind is under way. It has to wait until the edited one has
  // been answered.
  vi.spyOn(agent, 'rewindToUserTurn').mockImplementationOnce(async (index) => {
    await manager.sendMessage(managed.id, 'Three')
    return rewind(index)
  })
  await manager.updateMessageContent(managed.id, second!.id, ' Deux ')
  await vi.waitFor(() => expect(contents(managed).at(-1)).toBe('Answer 3'))
  // The edited text is trimmed and stands where the old one stood. Its answer is number 2 again,
  // as the engine was sent One and Deux, without Two.
  expect(contents(managed)).toEqual(['One', 'Answer 1', 'Deux', 'Answer 2', 'Three', 'Answer 3'])
  // The message at index 4 is Three, so the range ends before it: 4 - 3 = 1 is the start, and one
  // older message is left out.
  const range = { last: 3, before: managed.messages[4]!.id }
  expect(await manager.getSession(managed.id, range)).toMatchObject({
    messages: managed.messages.slice(1, 4),
    olderMessageCount: 1,
  })
  const sent = model.requests.at(-1)!.messages.filter(({ role }) => role === 'user')
  expect(JSON.stringify(sent)).toContain('Deux')
  expect(JSON.stringify(sent)).not.toContain('Two')
  expect(events).toContainEqual(
    expect.objectContaining({ type: 'message_content_updated', truncateAfterMessageId: second!.id }),
  )
  // The last answer can be seen before its turn has ended; what the turn still sends must not land
  // in the next test's events.
  await isIdle(managed)
})

test('a message of files alone runs again with its files', async () => {
  const { manager, model, workspace } = server
  const managed = await open()
  const path = join(workspace.rootPath, 'sales.csv')
  writeFileSync(path, 'a,b')
  const file = { type: 'text' as const, name: 'sales.csv', mimeType: 'text/csv', size: 3 }
  await manager.sendMessage(managed.id, '', {
    attachments: [{ ...file, path }],
    storedAttachments: [{ ...file, id: 'f', storedPath: path }],
  })
  await isIdle(managed)
  const count = model.requests.length
  await manager.updateMessageContent(managed.id, managed.messages[0]!.id, '')
  // Without this wait, the session could still look idle from the first turn, before the edited
  // one has started.
  await vi.waitFor(() => expect(model.requests.length).toBeGreaterThan(count))
  await isIdle(managed)
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('sales.csv')
  // Number 1 again: the message was replaced, not sent a second time behind the first.
  expect(contents(managed)).toEqual(['', 'Answer 1'])
})

test('an edit that the engine refuses leaves all as it was', async () => {
  const { manager } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'One')
  await isIdle(managed)
  const agent = managed.dadud as Required<Agent>
  vi.spyOn(agent, 'rewindToUserTurn').mockRejectedValueOnce(new Error('No'))
  await expect(manager.updateMessageContent(managed.id, managed.messages[0]!.id, 'Uno')).rejects.toThrow('No')
  expect(contents(managed)).toEqual(['One', 'Answer 1'])
  // A session left marked as processing would look busy for good, with no turn to end it.
  expect(managed.isProcessing).toBe(false)
})

test('a session deleted in the middle of a turn is gone for good', async () => {
  const { manager, workspace, events } = server
  const managed = await open()
  const turn = manager.sendMessage(managed.id, 'Ponder')
  await vi.waitFor(() => expect(events.some(({ type }) => type === 'text_delta')).toBe(true))
  expect(events).toContainEqual(expect.objectContaining({ type: 'text_delta', intermediateKind: 'thought' }))
  // A page that is opened now has what was thought so far, and hears the rest once.
  const shown = (await manager.getSession(managed.id))?.messages.at(-1)
  expect(shown).toMatchObject({ isStreaming: true, isIntermediate: true, content: managed.streamingText })
  // getSession pushes the held-back text before it answers, so a piece that the answer contains
  // doesn't come again behind it.
  expect(manager.context.pendingDeltas.size).toBe(0)
  // Sent in mid-turn, so the deletion has to deal with a further message as well as with the
  // running turn.
  await manager.sendMessage(managed.id, 'And then?')
  setSessionDraft(managed.id, { text: 'And what if' })
  await manager.deleteSession(managed.id)
  expect(loadDraftsData()).toEqual({})
  await turn
  // Neither looking for the engine's sessions again nor writing out all sessions may bring the
  // deleted one back, in the list or on disk.
  await manager.refreshExternalSessions(workspace.id)
  expect(manager.getSessions(workspace.id).map(({ id }) => id)).not.toContain(managed.id)
  await manager.flushAllSessions()
  expect(existsSync(join(workspace.rootPath, 'sessions', managed.id))).toBe(false)
  expect(managed.isProcessing).toBe(false)
  expect(events).toContainEqual({ type: 'session_deleted', sessionId: managed.id, workspaceId: workspace.id })
})

test('the engine’s settings, commands and skills are there for a session, and for a chat that is none yet', async () => {
  const { manager, workspace, events } = server
  const managed = await open()
  const settings = await manager.setSessionOrvanCoreSetting(managed.id, 'workspace', 'ui.theme', 'dark')
  expect(settings.workspace.values['ui.theme']).toBe('dark')
  await expect(manager.getSessionOrvanCoreSettings('gone')).rejects.toThrow('Session gone not found')

  expect(await manager.refreshAvailableCommands(managed.id)).toMatchObject({ success: true })
  expect(managed.availableCommands).not.toHaveLength(0)
  const skill = join(workspace.rootPath, 'skills', 'fresh')
  mkdirSync(skill, { recursive: true })
  // Written after the first refresh, so the skill can be found only if the second one looks again.
  writeFileSync(join(skill, 'SKILL.md'), '---\nname: fresh\ndescription: Made meanwhile\n---\nDo it.')
  await manager.refreshAvailableCommands(managed.id)
  expect(managed.availableSkills).toContain('fresh')
  events.length = 0
  const before = manager.context.sessions.size
  const draft = await manager.refreshAvailableCommands('new-chat', { workspaceId: workspace.id })
  expect(draft).toMatchObject({ success: true, availableCommands: managed.availableCommands })
  // Asking for a chat that is no session yet must neither create one nor send events to the
  // clients.
  expect([manager.context.sessions.size, events]).toEqual([before, []])
  expect(await manager.refreshAvailableCommands('new-chat')).toEqual({
    success: false,
    error: 'Session not found',
  })
  // An unknown workspace comes back as a result with an error, whereas the settings of an unknown
  // session reject.
  expect(await manager.deleteOrvanSkill('new-chat', { slug: 'none' }, { workspaceId: 'nowhere' })).toEqual({
    success: false,
    error: 'Workspace nowhere not found',
  })
})
