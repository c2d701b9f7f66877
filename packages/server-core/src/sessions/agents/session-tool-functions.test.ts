/*
 * Checks what agents can do to sessions through the tool functions, with mocked session operations
 * and a fake agent. Before each test a new context is made with the session 'one', which plays the
 * caller, and the call counts of the shared mocks are cleared, so the counts in a test are its
 * own. Sessions that a test needs besides are added to the context by hand, and the assertions
 * look at what reached the mocks or was marked on those sessions.
 */
import type { EngineModel } from '@lumet/shared/dadud/core/agent-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestContext, fakeAgent, type TestContext } from '../fixtures/test-context'
import type { ManagedSession } from '../managed-session'
import { getSessions } from '../session-lists'
import { sendDadudMessage, spawnSession } from './session-spawning'
import { createSessionToolFunctions } from './session-tool-functions'

const sendMessage = vi.fn(async () => {})
/**
 * Gives an id but puts no session into the context, so tests that look at the marks on a spawned
 * session add 'new' themselves first.
 */
const createSession = vi.fn(async () => ({ id: 'new' }) as Session)
const setPendingSourceActivationRestart = vi.fn()
/**
 * Activation succeeds for 'crm' and fails for other slugs, which gives the activation test both
 * outcomes.
 */
const agent = fakeAgent({
  onSourceActivationRequest: async (slug: string) => slug === 'crm',
  getCurrentTurnUserMessage: () => 'Ask the CRM',
  setPendingSourceActivationRestart,
})
let context: TestContext
let managed: ManagedSession

beforeEach(() => {
  vi.clearAllMocks()
  context = createTestContext({
    createSession,
    sendMessage,
    // The real listing runs over the test's sessions. The arrow function reads the variable when
    // it is called, by which time the new context has been assigned.
    getSessions: (workspaceId) => getSessions(context, workspaceId),
  })
  managed = context.addSession('one', {
    model: 'm',
    labels: ['mine'],
    permissionMode: 'allow-all',
    dataSourceId: 'b',
    database: 'shop',
  })
})

test('a spawned session takes over what the agent leaves out, but neither a mode nor a secret', async () => {
  const folder = mkdtempSync(join(homedir(), 'files-'))
  for (const name of ['notes.txt', '.env']) writeFileSync(join(folder, name), 'text')
  // One file for each outcome: readable, present but refused by the path guard, and absent. The
  // last two have to come back as left out without stopping the spawn.
  const attachments = ['notes.txt', '.env', 'missing.txt'].map((name) => ({ path: join(folder, name) }))
  const request = { prompt: 'Look', labels: [], permissionMode: 'allow-all', attachments } as const
  const result = await spawnSession(context, managed, { ...request, labels: [], attachments })
  const attachmentsLeftOut = ['.env', 'missing.txt'].map((name) => join(folder, name))
  expect(result).toMatchObject({ sessionId: 'new', status: 'started', attachmentsLeftOut })
  // The first argument is the workspace id, the second holds the options.
  const options = createSession.mock.lastCall as unknown[]
  // The model and the database come from the parent, while the empty list of labels in the request
  // wins over the parent's ['mine'].
  expect(options[1]).toMatchObject({ model: 'm', labels: [], dataSourceId: 'b', database: 'shop' })
  expect(options[1]).not.toHaveProperty('permissionMode')
  expect(sendMessage).toHaveBeenCalledWith('new', 'Look', {
    attachments: [expect.objectContaining({ name: 'notes.txt' })],
  })
  await expect(spawnSession(context, managed, { prompt: ' ' })).rejects.toThrow('prompt is required')
  const models = [{ id: 'm', name: 'M' }] as EngineModel[]
  // Gives the model check a list to judge by; with an empty one, 'nope' would pass further down.
  Object.assign(context, { connectionModels: { getRuntimeModelState: () => ({ models }) } })
  managed.workingDirectory = dirname(folder)
  managed.dadud = fakeAgent({ getAllSources: () => [] })
  // The folder goes by its last part, which resolves because the parent now works in the directory
  // above it. The agent knows no sources, so 'tavrel' gets through as a reserved slug.
  const asNamed = { workingDirectory: basename(folder), enabledSourceSlugs: ['tavrel'] }
  await spawnSession(context, managed, { prompt: 'Look', ...asNamed })
  expect(createSession.mock.lastCall).toMatchObject(['ws', { workingDirectory: folder }])
  const wrong = [
    { labels: ['nope'] },
    { model: 'nope' },
    { llmConnection: 'nope' },
    { workingDirectory: 'nope' },
    { enabledSourceSlugs: ['nope'] },
  ]
  // The error has to name the wrong value, which is why one text fits the five cases.
  for (const unknown of wrong) {
    await expect(spawnSession(context, managed, { prompt: 'Look', ...unknown })).rejects.toThrow('nope')
  }
  // Two spawns succeeded above. The blank prompt and the five wrong requests threw before a
  // session was created or announced.
  expect(createSession).toHaveBeenCalledTimes(2)
  expect(context.events).toMatchObject(Array(2).fill({ type: 'session_created', sessionId: 'new' }))
})

test('what an automation’s chat sets off counts as the automation’s work, and may do no more', async () => {
  // Has to be in the context before the spawn, which looks the new session up there to mark it.
  const spawned = context.addSession('new')
  managed.triggeredBy = { timestamp: 1, automationIds: ['a'] }
  managed.ownPermissionMode = 'ask'
  managed.isFreedByPlan = true
  await spawnSession(context, managed, { prompt: 'Look' })
  expect(spawned).toMatchObject({ triggeredBy: { automationIds: ['a'] }, isFreedByPlan: true })
  expect(createSession.mock.lastCall).toMatchObject(['ws', { ownPermissionMode: 'ask' }])
})

test('a chat that an automation’s chat writes to does the automation’s work', async () => {
  const deliverMessage = vi.fn(async () => {})
  const setSessionStatus = vi.fn(async () => {})
  Object.assign(context.operations, { deliverMessage, setSessionStatus })
  const asked = context.addSession('asked')
  managed.triggeredBy = { timestamp: 1, automationIds: ['a'] }
  // The delivery is mocked, so the mark on 'asked' can come from sendDadudMessage alone.
  await sendDadudMessage(context, managed, 'asked', 'Mark yourself as done')
  // 'asked' has no trigger of its own; the ['a'] that reaches setSessionStatus stems from the
  // message. The undefined id stands for the calling session.
  await createSessionToolFunctions(context, asked, agent).setSessionStatusFn(undefined, 'done')
  expect(setSessionStatus).toHaveBeenCalledWith('asked', 'done', ['a'])
  const spawned = context.addSession('new')
  // A second hop: the mark passes from the chat that was written to on to the one that it spawns.
  await spawnSession(context, asked, { prompt: 'Look' })
  expect(spawned.triggeredBy?.automationIds).toEqual(['a'])
})

test('an agent finds sessions, a page at a time', async () => {
  // Sixty reports with odd numbers are done and sixty with even numbers have no status. Together
  // they exceed the largest page of 100, and createdAt makes s119 the newest.
  for (let n = 0; n < 120; n++) {
    context.addSession(`s${n}`, {
      name: `Report ${n}`,
      createdAt: n,
      sessionStatus: n % 2 ? 'done' : undefined,
    })
  }
  const refreshExternalSessions = vi.fn(async () => {})
  Object.assign(context.operations, { refreshExternalSessions })
  const { listSessionsFn } = createSessionToolFunctions(context, managed, agent)
  // The search ignores case, and the limit of 500 is cut to 100, while the total still counts the
  // matches beyond the page.
  expect(await listSessionsFn({ search: 'REPORT', limit: 500 })).toMatchObject({ total: 120, returned: 100 })
  // Without it, those that only the engine knows were missing.
  expect(refreshExternalSessions).toHaveBeenCalledWith(managed.workspace.id, { isFirst: true })
  // The newest done report is s119, so an offset of 1 starts at s117.
  const second = await listSessionsFn({ status: 'done', limit: 1, offset: 1 })
  expect(second).toMatchObject({ total: 60, sessions: [{ id: 's117', name: 'Report 117', labels: [] }] })
  // Most have no status of their own yet.
  expect((await listSessionsFn({ status: 'todo', search: 'report' })).total).toBe(60)
  // Agents know both by the names that people see.
  context.addSession('urgent', { labels: ['priority::3'], sessionStatus: 'done' })
  // 'Done' resolves to the id done, and 'Priority' to the label whose id stands before the colons
  // in priority::3. The sixty done reports carry no such label, so one session is left.
  expect((await listSessionsFn({ status: 'Done', label: 'Priority' })).total).toBe(1)
})

test('names stand for statuses, and a source that works runs the turn again, once', async () => {
  const { resolveStatusFn, activateSourceInSessionFn } = createSessionToolFunctions(context, managed, agent)
  expect(resolveStatusFn(undefined, 'DONE').resolved).toBe('done')
  expect(resolveStatusFn(undefined, 'nope')).toEqual({
    resolved: undefined,
    available: expect.arrayContaining(['todo']),
  })
  expect(await activateSourceInSessionFn('broken')).toMatchObject({ ok: false })
  expect(await activateSourceInSessionFn('crm')).toEqual({ ok: true, availability: 'next-turn' })
  // The failed attempt with 'broken' must not have left a restart behind, hence exactly one call.
  expect(setPendingSourceActivationRestart).toHaveBeenCalledExactlyOnceWith({
    sourceSlug: 'crm',
    userMessage: 'Ask the CRM',
  })

  const tool = { name: 'mcp__crm__find', inputSchema: { type: 'object' as const } }
  // The pool lists the same tool before and after the activation, so the agent can use it at once
  // and no second restart is requested.
  managed.mcpPool = { getProxyToolDefs: () => [tool] } as unknown as ManagedSession['mcpPool']
  expect(await activateSourceInSessionFn('crm')).toEqual({ ok: true, availability: 'now' })
  expect(setPendingSourceActivationRestart).toHaveBeenCalledOnce()
})
