import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { AutomationMatcher } from '@lumet/shared/automations/automations-schema'
import { readRetryQueue, replaceInRetryQueue } from '@lumet/shared/automations/webhooks/retry-queue'
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import type {
  ActionTestResult,
  AutomationHistoryEntry,
  WebhookResult,
} from '@lumet/shared/protocol/contracts/automations'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { changeStoredSession } from '@lumet/shared/sessions/session-store'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../../tests/running-server'
import { startWebhookReceiver, type WebhookReceiver } from '../../../../../tests/webhook-receiver'

/**
 * The server inside it is exchanged after each restart, so that the final clean-up ends the one
 * that runs then.
 */
let running: Running
let model: ModelEndpoint
let receiver: WebhookReceiver
let client: ReturnType<typeof createNodeRpcClient>
let workspaceId: string
let root: string

beforeAll(async () => {
  receiver = await startWebhookReceiver()
  // Set before the server starts, so that the server can find the variable that the webhooks below
  // refer to.
  process.env.LUMET_WH_TOKEN = 'top-secret'
  const started = await startServerWithEngine()
  running = started
  model = started.model
  workspaceId = await createWorkspace(running.server, 'Sales')
  root = getWorkspaceOrThrow(workspaceId).rootPath
  client = connect(running.server)
  // A new workspace comes to life when somebody looks at it.
  await listSessions()
})

afterAll(async () => {
  client.destroy()
  receiver.close()
  await running.end()
})

beforeEach(() => {
  // Undoes the failing answer that a test may have left behind.
  receiver.answer = (response) => void response.end('OK')
})

/**
 * Reads the workspace id when called, so it can be used only after the workspace was created.
 */
const connect = ({ url, token }: Running['server']) => createNodeRpcClient(url, { token, workspaceId })
const call = <Result>(channel: string, ...args: unknown[]) =>
  (client as RpcClient).invoke(`automations:${channel}`, workspaceId, ...args) as Promise<Result>
const listSessions = () => client.invoke('sessions:get', workspaceId) as Promise<Session[]>
const getHistory = (id: string) => call<AutomationHistoryEntry[]>('getHistory', id)

/**
 * Reads the log from disk, oldest first. Scheduler ticks come with the clock and not with what a
 * test does, so they would make the lists differ from run to run.
 */
const readEventTypes = (): string[] =>
  readFileSync(join(root, 'events.jsonl'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => (JSON.parse(line) as { type: string }).type)
    .filter((type) => type !== 'SchedulerTick')

/** Settles when the server runs these automations. */
async function use(automations: Record<string, Partial<AutomationMatcher>[]>): Promise<void> {
  // Listens before the file is written; otherwise the news could arrive before anybody waits for
  // it, and the test would hang.
  const changed = new Promise((resolve) => client.on('automations:changed', resolve))
  writeFileSync(join(root, 'automations.json'), JSON.stringify({ version: 2, automations }))
  await changed
}

test('a status sets off a chat in a mode of its own, and a webhook that is sent again after a restart', async () => {
  const actions = [
    { type: 'prompt', prompt: 'Celebrate $LUMET_SESSION_NAME' },
    {
      type: 'webhook',
      url: `${receiver.url}/done`,
      auth: { type: 'bearer', token: '$LUMET_WH_TOKEN' },
      body: { text: '$LUMET_SESSION_NAME is $LUMET_NEW_STATE' },
    },
  ]
  const conditions = [{ condition: 'state', field: 'sessionStatus', from: 'todo' } as const]
  const matcher = { id: 'd1', name: 'Party', matcher: '^done$', conditions, labels: ['party'], actions }
  await use({ SessionStatusChange: [matcher] })
  // Refuses every attempt, so the webhook uses up its tries and lands in the retry queue.
  receiver.answer = (response) => void response.writeHead(503).end()
  const finish = async (options: object) => {
    const { id } = (await client.invoke('sessions:create', workspaceId, options)) as Session
    await client.invoke('sessions:command', id, { type: 'setSessionStatus', state: 'done' })
  }
  // No list shows it, as those of small edits: it sets off nothing.
  await finish({ name: 'Edit', hidden: true })
  await finish({ name: 'Orders' })

  // One entry for the prompt and one for the webhook. The hidden session would have added two
  // more.
  await vi.waitFor(async () => expect(await getHistory('d1')).toHaveLength(2))
  const history = await getHistory('d1')
  expect(history.find((entry) => entry.webhook)).toMatchObject({ ok: false, webhook: { attempts: 3 } })
  const started = (await listSessions()).find(({ name }) => name === 'Party')
  // The chat runs in safe mode although the app's own default is ask, as the next check shows.
  expect(started).toMatchObject({ labels: ['party'], permissionMode: 'safe' })
  expect(await client.invoke('settings:getGlobalPermissionMode')).toBe('ask')
  expect(JSON.stringify(model.requests)).toContain('Celebrate Orders')

  const { id: old } = (await client.invoke('sessions:create', workspaceId, { name: 'Old' })) as Session
  client.destroy()
  await running.server.end('SIGKILL')
  // Changed on disk while no server runs, so the restarted one meets a status that it never saw
  // being set.
  await changeStoredSession(root, old, (session) => void (session.sessionStatus = 'gone'))
  const [waiting] = readRetryQueue(root)
  // Makes the waiting webhook due at once, so the test needn't sit out the real delay.
  replaceInRetryQueue(root, waiting!.id, { ...waiting!, nextRetryAt: 0 })
  // Drops the three failed attempts, so that the check below sees only what is sent after the
  // restart.
  receiver.received = []
  receiver.answer = (response) => void response.end('OK')
  client = connect((running.server = await running.restart()))
  // The newest entry comes first. A success at the top means that the queued webhook got through.
  await vi.waitFor(async () => expect((await getHistory('d1'))[0]).toMatchObject({ ok: true, webhook: {} }))
  // The body still names the session and status of the original event, and the token is filled in.
  expect(receiver.received).toMatchObject([
    { path: '/done', headers: { authorization: 'Bearer top-secret' }, body: '{"text":"Orders is done"}' },
  ])

  // The engine's id takes the place of the first one, which was written down.
  await vi.waitFor(async () => {
    // The first id ended in the automation's name. No session in the list may keep it, yet the
    // history must lead to one that is listed.
    const ids = (await listSessions()).map(({ id }) => id)
    expect(ids.filter((id) => id.endsWith('-party'))).toEqual([])
    expect((await getHistory('d1')).some((entry) => ids.includes(entry.sessionId!))).toBe(true)
  })
  expect(readRetryQueue(root)).toEqual([])

  // Nothing else was an event: the chat brought a new label, and neither a restart nor a status that is gone is news.
  await client.invoke('sessions:command', old, { type: 'flag' })
  await vi.waitFor(() =>
    expect(readEventTypes()).toEqual(['SessionStatusChange', 'LabelConfigChange', 'FlagChange']),
  )
})

test('two automations that label the same chat in turn run once each', async () => {
  const change = (from: string, to: string): Partial<AutomationMatcher> => ({
    id: from,
    matcher: `^${from}$`,
    permissionMode: 'allow-all',
    actions: [{ type: 'prompt', prompt: `put ${to} on $LUMET_SESSION_ID` }],
  })
  // Adding bug makes the first automation put code on the chat, and adding code makes the second
  // put bug on it: without a stop they would go round forever.
  await use({ LabelAdd: [change('bug', 'code'), change('code', 'bug')] })
  const { fallback } = model
  model.fallback = ({ tools, messages }) => {
    // Takes label and session from the last message. After the tool has answered, the last message
    // no longer matches, so the model returns an empty answer and the turn ends.
    const [, label, sessionId] = /put (\w+) on ([\w-]+)/.exec(JSON.stringify(messages.at(-1))) ?? []
    const name = 'mcp__session__set_session_labels'
    return tools && label ? { toolCalls: [{ name, arguments: { sessionId, labels: [label] } }] } : {}
  }
  const countLabels = () => readEventTypes().filter((type) => type === 'LabelAdd').length
  const { id } = (await client.invoke('sessions:create', workspaceId, { name: 'Mine' })) as Session
  await client.invoke('sessions:command', id, { type: 'setLabels', labels: ['bug'] })
  // The user adds bug, the first automation code, the second bug again. That third event would
  // call the first one once more, but it has had its turn.
  await expect.poll(countLabels, { timeout: 15_000 }).toBe(3)
  // One that is tried has done its work, too.
  const actions = [{ type: 'prompt', prompt: `put code on ${id}` }]
  // The trial puts code on the chat, which is the fourth event. It would match the automation
  // being tried, which therefore has to be left out.
  const trial = { workspaceId, automationId: 'code', permissionMode: 'allow-all', actions }
  await client.invoke('automations:test', trial)
  await expect.poll(countLabels).toBe(4)
  // Gives a fifth event time to show up; the count alone would pass too early.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect(countLabels()).toBe(4)
  model.fallback = fallback
}, 30_000)

test('a run that the end of the server cuts short is told, with what became of it', async () => {
  await use({ FlagChange: [{ id: 'f1', matcher: 'true', actions: [{ type: 'prompt', prompt: 'Look' }] }] })
  // SIGTERM leaves the server time to note the interruption; after SIGKILL the run is expected to
  // end well once the server is back.
  const ends = [
    { signal: 'SIGTERM', run: { ok: false, error: 'Response interrupted' } },
    { signal: 'SIGKILL', run: { ok: true } },
  ] as const
  for (const [index, { signal, run }] of ends.entries()) {
    const { id } = (await client.invoke('sessions:create', workspaceId, { name: signal })) as Session
    const count = model.requests.length
    // A minute's delay keeps the run open until the signal comes.
    model.answers = [{ delay: 60_000 }]
    await client.invoke('sessions:command', id, { type: 'flag' })
    // The model has been asked, so the run is really under way. The count is compared because
    // earlier requests stay in the list.
    await vi.waitFor(() => expect(model.requests.length).toBeGreaterThan(count))
    client.destroy()
    await running.server.end(signal)
    client = connect((running.server = await running.restart()))
    const told = new Promise((resolve) => client.on('automations:ran', resolve))
    // The history outlives the restart: one entry after the first round, two after the second.
    await vi.waitFor(async () => expect(await getHistory('f1')).toHaveLength(index + 1))
    expect((await getHistory('f1'))[0]).toMatchObject(run)
    // An open list shows when it ran last.
    await told
  }
})

test('an automation is changed where it stands now, not where the caller saw it', async () => {
  const matcher = (id: string): object => ({
    id,
    name: id,
    note: 'kept',
    actions: [{ type: 'prompt', prompt: id }],
  })
  // What is damaged before them is in nobody's way.
  const damaged = { LabelAdd: [null], LabelRemove: null }
  const lists = { ...damaged, FlagChange: [matcher('a'), matcher('b')] }
  await use(lists as unknown as Record<string, AutomationMatcher[]>)
  // The copy goes right behind its original, so the list is now a, a Copy, b.
  await call('duplicate', 'FlagChange', 0)
  // Place 1 now holds the copy, but the id finds b at place 2. The list becomes a, a Copy.
  await call('delete', 'FlagChange', 1, 'b')
  await call('setEnabled', 'FlagChange', 0, false, 'a')
  const read = () => call<{ automations: Record<string, object[]> }>('get')
  const copy = { ...matcher('a'), id: expect.stringMatching(/^[0-9a-f]{6}$/), name: 'a Copy' }
  expect((await read()).automations).toEqual({
    ...damaged,
    FlagChange: [{ ...matcher('a'), enabled: false }, copy],
  })
  // Switching it on removes the field instead of storing true, so the matcher equals its first
  // form again.
  await call('setEnabled', 'FlagChange', 0, true)
  expect((await read()).automations).toEqual({ ...damaged, FlagChange: [matcher('a'), copy] })
  // With two matchers, 2 is just past the end and -1 just before the start.
  for (const place of [2, -1]) {
    await expect(call('delete', 'FlagChange', place)).rejects.toThrow(
      `Invalid automation reference: FlagChange[${place}]`,
    )
  }
  // Place 0 exists, but an id that isn't found must not fall back to the place.
  await expect(call('delete', 'FlagChange', 0, 'b')).rejects.toThrow('Invalid automation reference')
  // The copy moves up to place 0 and goes with the second call. The empty list disappears with it,
  // and the damaged entries remain.
  await call('delete', 'FlagChange', 0)
  await call('delete', 'FlagChange', 0)
  expect((await read()).automations).toEqual(damaged)
})

test('an automation is tried and replayed, and says what failed', async () => {
  // The token is set and gets filled in; no label exists outside an event, so that name stays as
  // it is written.
  const webhook = { type: 'webhook', url: `${receiver.url}/$LUMET_WH_TOKEN/$LUMET_LABEL` }
  // Switched off, yet both the test and the replay run it.
  await use({ LabelAdd: [{ id: 'l1', enabled: false, actions: [webhook] }] })
  model.answers = [{ status: 401, text: 'No such key' }]
  const request = { workspaceId, automationId: 'l1', actions: [webhook, { type: 'prompt', prompt: 'Try' }] }
  const { actions } = (await client.invoke('automations:test', request)) as { actions: ActionTestResult[] }
  // The result shows the address with its variables unfilled, so the token doesn't reach the
  // caller.
  expect(actions).toMatchObject([
    { success: true, url: `${receiver.url}/$LUMET_WH_TOKEN/$LUMET_LABEL` },
    { type: 'prompt', success: false, stderr: expect.stringContaining('No such key') },
  ])
  const { results } = await call<{ results: WebhookResult[] }>('replay', 'l1', 'LabelAdd')
  expect(results).toMatchObject([{ success: true, duration: expect.any(Number) }])
  // One request from the test and one from the replay.
  expect(receiver.received.slice(-2).map(({ path }) => path)).toEqual(
    Array(2).fill('/top-secret/$LUMET_LABEL'),
  )
  // Newest first: the replay, the failed prompt, then the tested webhook.
  expect((await getHistory('l1')).map(({ ok }) => ok)).toEqual([true, false, true])
  expect(Object.keys(await call<object>('getLastExecuted'))).toContain('l1')
  await expect(call('replay', 'none', 'LabelAdd')).rejects.toThrow('Automation not found')
})
