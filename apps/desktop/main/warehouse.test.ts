/*
 * Runs a real server with its engine against a Postgres database and a scripted model, and talks
 * to it as a client would. Requests go over RPC, while session events collect in an array that
 * each question empties first. The scripted answers are shared by all the tests and used up in
 * order, so each question must queue as many as its turn takes.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { TavrelDataSourceRecord, TavrelToolResult } from '@lumet/shared/warehouse/data-source-types'
import { beforeAll, expect, test, vi } from 'vitest'
import type { ModelEndpoint, ScriptedAnswer } from '../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../tests/running-server'
import type { RunningServer } from '../../../tests/server-program'
import { startShopDatabase } from '../../../tests/warehouse/shop-database.mjs'

let shop: Awaited<ReturnType<typeof startShopDatabase>>
let server: RunningServer
let model: ModelEndpoint
const answers: ScriptedAnswer[] = []

beforeAll(async () => {
  // Only requests that offer tools take a scripted answer. Others, and those that come when the
  // queue is empty, get a plain text, so that they can't use up an answer meant for the chat.
  const fallback = ({ tools }: { tools?: unknown[] }) =>
    (tools?.length ? answers.shift() : undefined) ?? { text: 'Fine.' }
  const [running, database] = await Promise.all([
    startServerWithEngine({ fallback }),
    startShopDatabase({ graph: false }),
  ])
  ;({ server, model } = running)
  shop = database
  // Vitest runs a function returned from `beforeAll` once the tests of the file are over.
  return async () => {
    await running.end()
    await shop.close()
  }
})

test('a user adds a database, binds it to a workspace, queries it, and so does the agent', async () => {
  const { url, token } = server
  const workspaceId = await createWorkspace(server, 'Shop')
  const client = createNodeRpcClient(url, { token, workspaceId })
  const events: SessionEvent[] = []
  client.on('session:event', (event) => events.push(event as SessionEvent))
  const call = <Result>(channel: string, ...args: unknown[]) =>
    client.invoke(channel, ...args) as Promise<Result>

  const input = { name: 'Shop', host: '127.0.0.1', port: shop.port, user: 'postgres', database: 'postgres' }
  expect(await call('tavrel:dataSources:test', { ...input, password: 'hidden-pass' })).toEqual({
    success: true,
    accessibleDatabases: expect.arrayContaining(['postgres']),
  })
  // The same input with port 1, where no database listens, shows that a failed connection comes
  // back as a result and not as a rejected call.
  expect(await call('tavrel:dataSources:test', { ...input, port: 1, password: 'hidden-pass' })).toEqual({
    success: false,
    error: expect.stringContaining('Database connection error'),
  })
  const unbound = { success: false, error: 'Tavrel data source not bound to this workspace.' }
  expect(await call('tavrel:dataSources:executeSql', workspaceId, 'SELECT 1')).toEqual(unbound)

  // A chat that begins before there is a data source goes on with the first one.
  const session = await call<Session>('sessions:create', workspaceId)
  // Nobody answers questions here: reading the data needs none.
  await call('sessions:command', session.id, { type: 'setPermissionMode', mode: 'ask' })
  // Sends a question and waits until its turn is over. The events are emptied first, or the
  // `complete` of the turn before would end the wait at once.
  const ask = async (question: string) => {
    events.length = 0
    await call('sessions:sendMessage', session.id, question)
    await vi.waitFor(() => expect(events.map(({ type }) => type)).toContain('complete'))
  }
  answers.push({ text: 'Hello.' })
  await ask('Hi')

  const created = { ...input, password: 'hidden-pass' }
  const record = await call<TavrelDataSourceRecord>('tavrel:dataSources:create', created)
  await call('tavrel:dataSources:bind', workspaceId, record.id)
  expect(await call('tavrel:dataSources:getBound', workspaceId)).toEqual(record)
  // The password must not come back to a client, nor stand readable in a file. Latin-1 gives every
  // byte a character, so the encrypted files can be searched as well.
  expect(JSON.stringify(await call('tavrel:dataSources:list'))).not.toContain('hidden-pass')
  for (const file of ['data-sources.json', 'tavrel_config.json.enc', 'credentials.enc']) {
    expect(readFileSync(join(homedir(), '.lumet-dadud', file), 'latin1')).not.toContain('hidden-pass')
  }
  expect(readFileSync(join(homedir(), '.lumet-dadud/workspaces/shop/AGENTS.md'), 'utf8')).toContain(
    'kb_search',
  )

  const sql = 'SELECT count(*)::int AS orders FROM orders'
  const byWorkspace = await call<TavrelToolResult>('tavrel:dataSources:executeSql', workspaceId, sql)
  const bySource = await call<TavrelToolResult>('tavrel:dataSources:executeSqlByDataSource', record.id, sql)
  // The way through the workspace and the way through the data source itself must give the same
  // answer.
  for (const answer of [byWorkspace, bySource])
    expect(answer).toEqual({ success: true, result: '[{"orders": 2000}]' })
  expect(await call('tavrel:dataSources:executeSql', workspaceId, 'DROP TABLE orders')).toMatchObject({
    success: false,
    error: expect.stringContaining('Write operations'),
  })

  // One question takes two answers here: the first calls the tool, the second follows when the
  // model is given the result.
  answers.push(
    { toolCalls: [{ name: 'mcp__tavrel__execute_select_sql', arguments: { query: sql } }] },
    { text: 'There are 2000 orders.' },
  )
  await ask('How many orders are there?')
  // All requests so far are searched together: the first question was asked with no source bound,
  // the later one with the shop. The quotes carry a backslash because the messages went through
  // `JSON.stringify`.
  const said = JSON.stringify(model.requests.map(({ messages }) => messages))
  expect(said).toContain('<data_source>None is bound')
  expect(said).toMatch(/<data_source>\\"Shop\\", .*database \\"postgres\\", read-only/)
  const result = events.find((event) => event.type === 'tool_result')
  expect(result).toMatchObject({ result: expect.stringContaining('"orders": 2000') })

  const exported = { query: sql, file_path: '订单.csv' }
  answers.push({ toolCalls: [{ name: 'mcp__tavrel__query_to_csv', arguments: exported }] }, { text: 'Done.' })
  // Files of the chat's own need no question either.
  await call('sessions:command', session.id, { type: 'setPermissionMode', mode: 'auto-edit' })
  await ask('Export it to 订单.csv')
  const folder = join(homedir(), '.lumet-dadud/workspaces/shop/sessions', session.id, 'data')
  // The file begins with a byte order mark and ends its lines with CR and LF, which a comparison
  // of the parsed values alone would not show.
  expect(readFileSync(join(folder, '订单.csv'), 'utf8')).toBe('\uFEFForders\r\n2000\r\n')

  // Its password stays as it is, and nothing keeps to the old connection.
  await call('tavrel:dataSources:update', record.id, { name: 'Closed shop', port: 1 })
  // An update changes just the fields that it gives: neither host, user nor password was sent
  // along.
  expect(await call('tavrel:dataSources:getBound', workspaceId)).toMatchObject({
    name: 'Closed shop',
    port: 1,
  })
  // The query fails because port 1 is really tried. Had the old connection been kept, it would
  // still succeed.
  expect(await call('tavrel:dataSources:executeSql', workspaceId, sql)).toMatchObject({ success: false })
  await call('tavrel:dataSources:update', record.id, { port: shop.port })
  // With the port put back the query works again without the password being sent, so the stored
  // one has survived both updates.
  expect(await call('tavrel:dataSources:executeSql', workspaceId, sql)).toEqual(byWorkspace)
  // Binding the first source after the greeting gave no cause for this warning. The update since
  // then does, and the next request to the model names the last question that was answered before
  // it.
  expect(JSON.stringify(model.requests)).not.toContain('may come from another database')
  answers.push({ text: 'Two thousand.' })
  await ask('How many were there?')
  expect(JSON.stringify(model.requests.at(-1))).toContain('after the answer to \\"Export it to 订单.csv')
  await call('tavrel:dataSources:unbind', workspaceId)
  // Once unbound, the workspace answers just as it did before anything was bound.
  expect(await call('tavrel:dataSources:executeSql', workspaceId, sql)).toEqual(unbound)

  await call('tavrel:dataSources:delete', record.id)
  expect(await call('tavrel:dataSources:getBound', workspaceId)).toBeNull()
  // Set up once more, it is another one, and the chat goes on with it.
  const again = await call<TavrelDataSourceRecord>('tavrel:dataSources:create', created)
  // The same input gives a record with a new id, and the session that used the deleted one must
  // now point to it.
  await call('tavrel:dataSources:bind', workspaceId, again.id)
  expect(await call('tavrel:dataSources:getSessionDataSource', session.id)).toBe(again.id)
  client.destroy()
})

test('who always allows exports is still asked about a file outside of the working folder', async () => {
  const { url, token } = server
  const workspaceId = await createWorkspace(server, 'Exports')
  const client = createNodeRpcClient(url, { token, workspaceId })
  const options = {
    ownPermissionMode: 'ask',
    workingDirectory: join(homedir(), '.lumet-dadud/workspaces/exports'),
  }
  const { id } = (await client.invoke('sessions:create', workspaceId, options)) as Session
  const events: SessionEvent[] = []
  // Plays a user who grants every request and wants it remembered. The reply isn't awaited, since
  // the handler runs while the turn is still waiting for it.
  client.on('session:event', (given) => {
    const event = given as SessionEvent
    events.push(event)
    if (event.type === 'permission_request')
      void client.invoke('sessions:respondToPermission', id, event.request.requestId, true, true)
  })
  // Tells whether the export led to a question. The turn must complete either way, and the events
  // are emptied so that an earlier request doesn't count.
  const isAskedAbout = async (file_path: string) => {
    events.length = 0
    const args = { query: 'SELECT 1', file_path }
    answers.push({ toolCalls: [{ name: 'mcp__tavrel__query_to_csv', arguments: args }] }, { text: 'Done.' })
    await client.invoke('sessions:sendMessage', id, 'Export it')
    await vi.waitFor(() => expect(events.map(({ type }) => type)).toContain('complete'))
    return events.some(({ type }) => type === 'permission_request')
  }
  const { workingDirectory } = options
  // The order matters: the first export is asked about and allowed for good, which lets the second
  // pass in silence. The third leaves the working folder, where that permission doesn't reach.
  expect(await isAskedAbout(join(workingDirectory, 'a.csv'))).toBe(true)
  expect(await isAskedAbout(join(workingDirectory, 'b.csv'))).toBe(false)
  expect(await isAskedAbout(join(homedir(), '.bashrc'))).toBe(true)
  // That would be refused.
  writeFileSync(join(homedir(), 'sent.csv'), 'a')
  expect(await isAskedAbout(join(homedir(), 'sent.csv'))).toBe(false)
  client.destroy()
})
