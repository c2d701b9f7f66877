import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { connect, createServer, type AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { changeStore } from '../../../../tests/warehouse/change-store'
import { startPostgres } from '../../../../tests/warehouse/postgres-server'
import { createDataSource, updateDataSource } from './data-source-store'
import { runOneShot } from './one-shot-call'
import { buildTavrelMcpCommand, buildTavrelMcpEnv } from './server-launch'
import { runStoppable, stopRuns } from './stoppable-runs'
import { textOfResult } from './tool-results'
import { executeConsoleSql } from './warehouse-calls'

let postgres: Awaited<ReturnType<typeof startPostgres>>
let sourceId: string

beforeAll(async () => {
  process.env.LUMET_RESOURCES_BASE = join(import.meta.dirname, '../../../..')
  postgres = await startPostgres()
  postgres.sql('CREATE TABLE stock (id int PRIMARY KEY, amount int); INSERT INTO stock VALUES (1, 5), (2, 6)')
  postgres.sql("CREATE ROLE reader LOGIN PASSWORD 'x'")
  const connection = { host: '127.0.0.1', port: postgres.port, user: 'postgres', database: 'postgres' }
  sourceId = (await createDataSource({ name: 'Stock', ...connection })).id
})

afterAll(async () => {
  await postgres?.close()
})

/** As pages wait. */
const MINUTE = 60_000

async function call(tool: string, args: Record<string, unknown> = {}, timeoutMs = 20_000): Promise<string> {
  const options = { clientName: 'test', env: await buildTavrelMcpEnv(), timeoutMs, timeoutText: 'too slow' }
  const given = { data_source_id: sourceId, ...args }
  return textOfResult(
    await runOneShot(options, (request) => request('tools/call', { name: tool, arguments: given })),
  ).text
}

const countQueries = () =>
  postgres.sql(
    "SELECT count(*) FROM pg_stat_activity WHERE application_name = 'tavrel-mcp-server' AND state = 'active'",
  )

/** A session that stays in the middle of what it does. */
function keepOpen(...statements: string[]) {
  const [host, port] = ['127.0.0.1', String(postgres.port)]
  const child = spawn('psql', ['-h', host, '-p', port, '-U', 'postgres', '-X'], {
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  child.stdin.write(`${statements.join(';\n')};\n`)
  return () => child.kill()
}

test('who waits too long for another that writes the ontology does not write beside it', async () => {
  const closeWriter = keepOpen('BEGIN', "SELECT pg_advisory_xact_lock(hashtext('ontology_graph'))")
  const locks = "SELECT count(*) FROM pg_locks WHERE locktype = 'advisory' AND granted"
  await vi.waitFor(() => expect(postgres.sql(locks)).toBe('1'))
  for (const limit of ['statement_timeout', 'lock_timeout']) {
    postgres.sql(`ALTER ROLE postgres SET ${limit} = '300ms'`)
    const answer = await call('write_concept', { name: 'GMV' })
    postgres.sql(`ALTER ROLE postgres RESET ${limit}`)
    expect(answer).toContain('Somebody else is writing the ontology')
  }
  closeWriter()
})

test('who waits for whom, and what has been open for long, is shown', async () => {
  const closeHolder = keepOpen('BEGIN', 'UPDATE stock SET amount = 0 WHERE id = 1')
  await vi.waitFor(() =>
    expect(postgres.sql("SELECT count(*) FROM pg_stat_activity WHERE state = 'idle in transaction'")).toBe(
      '1',
    ),
  )
  const closeWaiter = keepOpen('UPDATE stock SET amount = 1 WHERE id = 1')
  await vi.waitFor(() => expect(postgres.sql('SELECT count(*) FROM pg_locks WHERE NOT granted')).toBe('1'))
  expect(JSON.parse(await call('get_lock_waits_master'))).toMatchObject([
    { waiting_query: expect.stringContaining('amount = 1'), blocking_state: 'idle in transaction' },
  ])
  expect(JSON.parse(await call('get_long_transactions', { minutes: 0 }))).toHaveLength(2)
  expect(JSON.parse(await call('get_running_queries'))).toHaveLength(1)
  // Each also waits for those before it, which would make four of three.
  const closeOthers = [2, 3].map((amount) => keepOpen(`UPDATE stock SET amount = ${amount} WHERE id = 1`))
  await vi.waitFor(() => expect(postgres.sql('SELECT count(*) FROM pg_locks WHERE NOT granted')).toBe('3'))
  const waits = JSON.parse(await call('get_lock_waits_master')) as { blocking_state: string }[]
  expect(waits.map((wait) => wait.blocking_state)).toEqual(['idle in transaction', 'active', 'active'])
  for (const close of closeOthers) close()
  closeWaiter()
  closeHolder()

  // No process holds the locks of a prepared transaction.
  postgres.sql("BEGIN; LOCK TABLE stock; PREPARE TRANSACTION 'left'")
  const closeReader = keepOpen('SELECT * FROM stock')
  await vi.waitFor(async () =>
    expect(JSON.parse(await call('get_lock_waits_master'))).toMatchObject([
      { blocking_pid: null, blocking_state: expect.stringContaining('pg_prepared_xacts') },
    ]),
  )
  const open = JSON.parse(await call('get_long_transactions', { minutes: 0 })) as unknown
  expect(open).toMatchObject([{ pid: null, state: 'prepared transaction', query: 'left' }, {}])
  postgres.sql("ROLLBACK PREPARED 'left'")
  closeReader()
})

test('what a user may not see of others is not told as if there were nothing', async () => {
  const connection = { host: '127.0.0.1', port: postgres.port, user: 'reader', database: 'postgres' }
  const { id } = await createDataSource({ name: 'Reader', ...connection })
  postgres.sql(`GRANT SELECT (id) ON stock TO reader; ALTER TABLE stock ENABLE ROW LEVEL SECURITY;
    CREATE VIEW own_stock WITH (security_invoker) AS SELECT id FROM stock; CREATE VIEW all_stock AS SELECT id FROM stock;
    CREATE SCHEMA semantic; GRANT USAGE ON SCHEMA semantic TO reader;
    CREATE VIEW semantic.list_all_columns AS SELECT 'stock' AS table_name, 'public' AS table_schema, name AS column_name,
      'x' AS column_display_name, NULL AS synonyms, NULL AS description, NULL AS agg_default, 7 AS sample_values FROM unnest(ARRAY['id', 'amount']) name;
    GRANT SELECT ON semantic.list_all_columns TO reader`)
  const described: unknown = JSON.parse(
    await call('describe_table', { data_source_id: id, table_name: 'stock' }),
  )
  const views = ['own_stock', 'all_stock'].map((table_name) =>
    call('describe_table', { data_source_id: id, table_name }),
  )
  expect((await Promise.all(views)).map((view) => view.includes('hidden_rows'))).toEqual([true, false])
  postgres.sql(`ALTER TABLE stock DISABLE ROW LEVEL SECURITY; DROP SCHEMA semantic CASCADE;
    DROP VIEW own_stock, all_stock`)
  expect(described).toMatchObject({
    hidden_rows: expect.stringContaining('visible rows only') as unknown,
    columns: [
      { name: 'id', sample_values: '7' },
      { name: 'amount', not_readable: true },
    ],
  })
  expect(described).not.toHaveProperty('columns.1.sample_values')
  const close = keepOpen('BEGIN', 'SELECT 1')
  await vi.waitFor(async () =>
    expect(await call('get_long_transactions', { data_source_id: id, minutes: 0 })).toMatch(
      /^\[\]\n1 sessions of other users are not looked at/,
    ),
  )
  const key = 'tavrel_conn_count,tavrel_conn_idle'
  const answer = JSON.parse(await call('get_instance_metrics', { instance_id: id, key })) as {
    PerformanceKeys: { Series: { Values: { Point: string[] }[] }[] }[]
    unseen: string[]
  }
  const points = answer.PerformanceKeys.map(({ Series }) => Series[0]?.Values[0]?.Point)
  // Windows and servers may be in different time zones.
  expect(points[0]?.[0]).toMatch(/T[\d:]+[+-]\d\d:\d\d$/)
  const values = points.map((point) => point?.[1])
  expect([...values, answer.unseen[0]]).toEqual(['2', undefined, expect.stringContaining('只知道数量')])
  close()
})

test('what a function runs is no query of its own, and a slow one counts also behind a comment and WITH', async () => {
  postgres.sql('CREATE EXTENSION pg_stat_statements')
  const key = 'tavrel_qps,tavrel_query_rt'
  await call('get_instance_metrics', { key })
  changeStore('tavrel_monitoring.sqlite', 'UPDATE samples SET at = at - 10')
  postgres.sql(`SET pg_stat_statements.track = 'all';
    DO $$ BEGIN FOR i IN 1..9999 LOOP PERFORM count(*) FROM stock; END LOOP; END $$;
    /* report */ -- of today
    WITH slow AS (SELECT pg_sleep(1)) SELECT * FROM slow`)
  const answer = JSON.parse(await call('get_instance_metrics', { key })) as {
    PerformanceKeys: { Series: { Values: { Point: string[] }[] }[] }[]
  }
  const [rate = NaN, time] = answer.PerformanceKeys.map(({ Series }) =>
    Number(Series[0]?.Values[0]?.Point[1]),
  )
  expect(rate).toBeLessThan(99)
  expect(time).toBeGreaterThan(9)
  for (const [statement, told = statement] of [
    ["ALTER ROLE reader PASSWORD 'it''s me'", "ALTER ROLE reader PASSWORD '***'"],
    ['ALTER ROLE reader PASSWORD $$me$$', "ALTER ROLE reader PASSWORD '***'"],
    [
      "ALTER SYSTEM SET primary_conninfo = 'user=a password=''b c'' host=d'",
      "ALTER SYSTEM SET primary_conninfo = 'user=a password=*** host=d'",
    ],
    ["COMMENT ON ROLE reader IS 'postgres://a:b@c/d'", "COMMENT ON ROLE reader IS 'postgres://a:***@c/d'"],
    ["CREATE TEMP VIEW a AS SELECT 'reset password' AS kind, 'x' AS name"],
  ]) {
    postgres.sql(statement!)
    expect(await call('get_slow_sql_records')).toContain(`"${told}"`)
  }
  postgres.sql('DROP EXTENSION pg_stat_statements')
})

test('what was measured before a database let nobody in is still shown', async () => {
  postgres.sql('CREATE ROLE guest LOGIN')
  const connection = { host: '127.0.0.1', port: postgres.port, user: 'guest', database: 'postgres' }
  const { id } = await createDataSource({ name: 'Full', ...connection })
  const measure = () => call('get_instance_metrics', { instance_id: id, key: 'tavrel_conn_count' })
  const { PerformanceKeys } = JSON.parse(await measure()) as { PerformanceKeys: unknown }
  postgres.sql('ALTER ROLE guest NOLOGIN')
  const reason = expect.stringContaining('not permitted to log in') as unknown
  expect(JSON.parse(await measure())).toEqual({ PerformanceKeys, unseen: [reason] })
})

test('a pooler without a free connection hides neither other servers nor what was measured before', async () => {
  let isFull = false
  const pooler = createServer((client) => {
    const database = connect(postgres.port, '127.0.0.1')
    for (const socket of [client, database]) socket.on('error', () => {})
    // It lets everybody in, and their queries wait.
    client.on('data', (data) => (isFull && data.includes('BEGIN') ? undefined : database.write(data)))
    database.pipe(client)
  })
  await once(pooler.listen(0, '127.0.0.1'), 'listening')
  const { port } = pooler.address() as AddressInfo
  const connection = { host: '127.0.0.1', port, user: 'postgres', database: 'postgres' }
  const { id } = await createDataSource({ name: 'Pooled', ...connection })
  const measure = () => call('get_instance_metrics', { instance_id: id, key: 'tavrel_conn_count' }, MINUTE)
  const { PerformanceKeys } = JSON.parse(await measure()) as { PerformanceKeys: unknown }
  isFull = true
  const [measured, listed] = await Promise.all([measure(), call('list_instances', {}, MINUTE)])
  const reason = expect.stringContaining('pool may be full') as unknown
  expect(JSON.parse(measured)).toEqual({ PerformanceKeys, unseen: [reason] })
  const { Items } = JSON.parse(listed) as { Items: { DBInstanceId: string }[] }
  expect(Items.find((item) => item.DBInstanceId === sourceId)).toMatchObject({ DBInstanceStatus: 'Running' })
  expect(Items.find((item) => item.DBInstanceId === id)).toMatchObject({ Reason: reason })
  pooler.close()
})

test('a table in partitions has about as many rows as they have, and is as bloated', async () => {
  postgres.sql(`CREATE TABLE sold (id int) PARTITION BY RANGE (id);
    CREATE TABLE sold_1 PARTITION OF sold FOR VALUES FROM (0) TO (10);
    CREATE TABLE sold_2 PARTITION OF sold FOR VALUES FROM (10) TO (99);
    INSERT INTO sold SELECT generate_series(1, 30); ANALYZE sold_1, sold_2`)
  const tables: unknown = JSON.parse(await call('list_tables', { keyword: 'sold' }))
  expect(tables).toMatchObject([{ table: 'sold', estimated_rows: 30 }])
  const parts: unknown = JSON.parse(await call('check_table_bloat', { table_name: 'public."sold"' }))
  expect(parts).toMatchObject([{ table: 'sold_1' }, { table: 'sold_2' }])
})

test('a table that is being rebuilt holds up neither a diagnosis nor its description', async () => {
  const close = keepOpen('BEGIN', 'LOCK TABLE stock')
  const locks = "SELECT count(*) FROM pg_locks WHERE mode = 'AccessExclusiveLock' AND granted"
  await vi.waitFor(() => expect(postgres.sql(locks)).toBe('1'))
  for (const tool of ['check_table_bloat', 'get_index_usage']) {
    expect(JSON.parse(await call(tool, { table_name: 'stock' }))).toMatchObject([{ size: null }])
  }
  expect(JSON.parse(await call('describe_table', { table_name: 'stock' }))).toMatchObject({
    columns: [{ name: 'id' }, { name: 'amount' }],
    indexes: ['stock_pkey'],
  })
  close()
})

test('an index whose making was broken off passes for no rule of its table', async () => {
  postgres.sql('CREATE TABLE twice AS SELECT 1 AS id FROM generate_series(1, 2)')
  expect(() => postgres.sql('CREATE UNIQUE INDEX CONCURRENTLY ON twice (id)')).toThrow('is duplicated')
  expect(JSON.parse(await call('describe_table', { table_name: 'twice' }))).toMatchObject({
    indexes: [expect.stringMatching(/ INVALID$/)],
  })
})

test('the uses of an index come with the time since when they count, though nobody has reset them', async () => {
  expect(JSON.parse(await call('get_index_usage', { table_name: 'stock' }))).toMatchObject([
    { index: 'stock_pkey', counted_since: expect.any(String) as string },
  ])
})

test('a table whose rows are no longer counted is not told to be empty', async () => {
  const read = async () => JSON.parse(await call('check_table_bloat', { table_name: 'stock' })) as unknown
  await vi.waitFor(async () => expect(await read()).toMatchObject([{ live_rows: 2 }]))
  postgres.sql('ANALYZE stock; SELECT pg_stat_reset()')
  const unknown = [{ live_rows: null, dead_rows: null, dead_percent: null }]
  await vi.waitFor(async () => expect(await read()).toMatchObject(unknown))
  // The database counts this change alone.
  postgres.sql('UPDATE stock SET amount = amount WHERE id = 1')
  const changes = "SELECT n_dead_tup FROM pg_stat_user_tables WHERE relname = 'stock'"
  await vi.waitFor(() => expect(postgres.sql(changes)).toBe('1'))
  expect(await read()).toMatchObject(unknown)
  // Nor does one that was renamed pass for healthy.
  expect(await call('check_table_bloat', { table_name: 'stocks' })).toContain('does not exist')
})

// What stands behind the semicolon keeps the database from writing the lines itself.
test.each(['', '; -- all'])('a file holds all rows as they are%s', async (end) => {
  const file_path = join(homedir(), 'rows.csv')
  const select = (columns: string) =>
    call('query_to_csv', {
      query: `SELECT ${columns} FROM generate_series(1, 9999) n${end}`,
      file_path,
      replace: true,
    })
  await select('nullif(n, 2) AS n')
  expect(readFileSync(file_path, 'utf8').slice(0, 14)).toBe('\uFEFFn\r\n1\r\n""\r\n3\r\n')
  expect(JSON.parse(await select(`n, NULL AS a, '' AS b, E' x\\n"y"' AS "c,d"`))).toMatchObject({
    rows: 9999,
  })
  const text = readFileSync(file_path, 'utf8')
  const row = ',,""," x\n""y"""\r\n'
  expect(text.startsWith(`\uFEFFn,a,b,"c,d"\r\n1${row}2${row}`)).toBe(true)
  expect(text.endsWith(`\r\n9999${row}`)).toBe(true)
  expect(await select('1 / (n - 9000)')).toBe('division by zero')
  expect(await call('query_to_csv', { query: 'SELECT 1', file_path })).toContain('is there already')
  expect(readFileSync(file_path, 'utf8')).toBe(text)
})

test('what the user has set for other programs changes neither the server nor the answer', async () => {
  vi.stubEnv('PGHOSTADDR', '127.0.0.9')
  vi.stubEnv('PGSERVICE', 'elsewhere')
  vi.stubEnv('PGDATESTYLE', 'German')
  vi.stubEnv('TAVREL_DATABASE', 'template1')
  vi.stubEnv('PYTHONHOME', '/of-another-python')
  const query = "SELECT date '2026-03-01' AS day, current_database()"
  const answer = await call('execute_select_sql', { query })
  vi.unstubAllEnvs()
  expect(answer).toBe('[{"day": "2026-03-01", "current_database": "postgres"}]')
})

test('a query whose asker gave up ends in the database too', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const given = expect(call('execute_select_sql', { query: 'SELECT pg_sleep(60)' }, 600_000)).rejects.toThrow(
    'too slow',
  )
  await vi.waitFor(() => expect(countQueries()).toBe('1'))
  vi.advanceTimersByTime(600_000)
  vi.useRealTimers()
  await given
  await vi.waitFor(() => expect(countQueries()).toBe('0'))
})

test('a run that its client stops ends in the database too, or never gets there', async () => {
  const options = { clientName: 'test', env: await buildTavrelMcpEnv(), timeoutMs: 60_000, timeoutText: '' }
  const args = { data_source_id: sourceId, query: 'SELECT pg_sleep(60)' }
  const given = expect(
    runStoppable('me', 'a workspace', (signal) =>
      runOneShot({ ...options, signal }, (request) =>
        request('tools/call', { name: 'execute_select_sql', arguments: args }),
      ),
    ),
  ).rejects.toThrow('stopped')
  await vi.waitFor(() => expect(countQueries()).toBe('1'))
  stopRuns('me', 'another')
  stopRuns('someone else')
  expect(countQueries()).toBe('1')
  stopRuns('me')
  await given
  await vi.waitFor(() => expect(countQueries()).toBe('0'))
  const tooLate = runOneShot({ ...options, signal: AbortSignal.abort() }, () => Promise.resolve())
  await expect(tooLate).rejects.toThrow('stopped')
})

test('a server that was started ahead works on what is stored when its query comes', async () => {
  const run = () =>
    executeConsoleSql({ workspaceId: '', dataSourceId: sourceId }, 'SELECT current_database() AS now')
  expect(await run()).toMatchObject({ result: '[{"now": "postgres"}]' })
  await updateDataSource(sourceId, { database: 'template1' })
  expect(await run()).toMatchObject({ result: '[{"now": "template1"}]' })
  await updateDataSource(sourceId, { database: 'postgres' })
})

test('a change whose confirmation is lost is not told as one that failed', async () => {
  const line = createServer((client) => {
    const database = connect(postgres.port, '127.0.0.1')
    for (const socket of [client, database]) socket.on('error', () => {})
    client.on('data', (data) => {
      database.write(data)
      if (data.includes('COMMIT\0'))
        database
          .unpipe(client)
          .once('data', () => client.destroy())
          .resume()
    })
    database.pipe(client)
  })
  await once(line.listen(0, '127.0.0.1'), 'listening')
  const { port } = line.address() as AddressInfo
  const connection = { host: '127.0.0.1', port, user: 'postgres', database: 'postgres' }
  const { id } = await createDataSource({ name: 'Cut', ...connection })
  postgres.sql('CREATE SCHEMA IF NOT EXISTS semantic; CREATE TABLE semantic.notes (id int)')
  const query = 'INSERT INTO semantic.notes VALUES (1)'
  expect(await call('execute_ontology_ddl', { data_source_id: id, query })).toContain('It may be done')
  expect(postgres.sql('SELECT count(*) FROM semantic.notes')).toBe('1')
  line.close()
})

test('of many changes, none begins after the stop', async () => {
  postgres.sql(`CREATE SCHEMA IF NOT EXISTS semantic;
    CREATE TABLE semantic.views (view_name text PRIMARY KEY, description text, synonyms text[], definition jsonb,
      yaml_source text, yaml_hash text, updated_at timestamptz DEFAULT now());
    CREATE FUNCTION wait() RETURNS trigger LANGUAGE plpgsql AS 'BEGIN PERFORM pg_sleep(60); RETURN NEW; END';
    CREATE TRIGGER wait BEFORE INSERT ON semantic.views FOR EACH ROW WHEN (NEW.view_name = 'b') EXECUTE FUNCTION wait();
    INSERT INTO semantic.views VALUES ('a', '', '{}', '{}', 'name: a # of a colleague', '')`)
  const folder = join(homedir(), `.orvan/ontology/127.0.0.1+${postgres.port}/postgres`)
  mkdirSync(folder, { recursive: true })
  for (const name of ['a', 'b', 'c']) writeFileSync(join(folder, `${name}.yaml`), `name: ${name}`)
  const stop = new AbortController()
  const limits = { timeoutMs: 60_000, timeoutText: '', signal: stop.signal }
  const options = { clientName: 'test', env: await buildTavrelMcpEnv(), ...limits }
  const args = { data_source_id: sourceId, direction: 'push' }
  const given = runOneShot(options, (request) =>
    request('tools/call', { name: 'sync_semantic_models', arguments: args }),
  )
  given.catch(() => {})
  await vi.waitFor(() => expect(countQueries()).toBe('1'))
  stop.abort()
  await expect(given).rejects.toThrow('stopped')
  await sleep(1500)
  expect(postgres.sql('SELECT count(*) FROM semantic.views')).toBe('1')
  // Nobody was told of the colleague's text.
  postgres.sql('DROP FUNCTION wait CASCADE')
  expect(await call('sync_semantic_models')).toContain('also changed in the database')
  expect(await call('sync_semantic_models')).not.toContain('also changed in the database')
})

test('a call that is cancelled ends its query, and the server goes on; what ends the server leaves nothing either, not even a kill', async () => {
  const client = new Client({ name: 'test', version: '1' })
  const env = await buildTavrelMcpEnv()
  // It runs in a project's folder, whose files are none of its modules.
  writeFileSync(join(homedir(), 'psycopg.py'), 'raise SystemExit("from the project")')
  const start = async (client: Client) => {
    const place = { cwd: homedir(), env: { HOME: homedir(), ...env } }
    const transport = new StdioClientTransport({ ...buildTavrelMcpCommand(), ...place })
    await client.connect(transport)
    return transport
  }
  const transport = await start(client)
  const select = (query: string, options = {}) =>
    client.callTool(
      { name: 'execute_select_sql', arguments: { data_source_id: sourceId, query } },
      undefined,
      options,
    )
  const stop = new AbortController()
  const slow = select('SELECT pg_sleep(60)', { signal: stop.signal })
  await vi.waitFor(() => expect(countQueries()).toBe('1'))
  stop.abort()
  await expect(slow).rejects.toThrow()
  await vi.waitFor(() => expect(countQueries()).toBe('0'))
  expect(textOfResult(await select('SELECT 1 AS one')).text).toBe('[{"one": 1}]')
  // Also one that was only about to connect.
  const early = new AbortController()
  const begun = select('SELECT pg_sleep(60)', { signal: early.signal })
  early.abort()
  await expect(begun).rejects.toThrow()
  await select('SELECT pg_sleep(1)')
  expect(countQueries()).toBe('0')

  const args = { data_source_id: sourceId, query: 'SELECT pg_sleep(60)', file_path: join(homedir(), 'a.csv') }
  const beginExport = async (client: Client) => {
    client.callTool({ name: 'query_to_csv', arguments: args }).catch(() => {})
    await vi.waitFor(() => expect(countQueries()).not.toBe('0'))
  }
  await beginExport(client)
  const listParts = () => readdirSync(homedir()).filter((name) => name.endsWith('.part'))
  expect(listParts()).toHaveLength(1)
  process.kill(transport.pid!)
  await vi.waitFor(() => expect([...listParts(), countQueries()]).toEqual(['0']))
  await client.close()

  // What a killed one left, the next one removes; what another is still writing stays.
  const [killed, writing, next] = ['a', 'b', 'c'].map((name) => new Client({ name, version: '1' }))
  const { pid } = await start(killed!)
  await beginExport(killed!)
  process.kill(pid!, 'SIGKILL')
  expect(listParts()).toHaveLength(1)
  await start(writing!)
  expect(listParts()).toEqual([])
  await beginExport(writing!)
  await vi.waitFor(() => expect(listParts()).toHaveLength(1))
  await start(next!)
  expect(listParts()).toHaveLength(1)
  await Promise.all([killed, writing, next].map((each) => each!.close()))
})

test.each([
  'check_table_bloat',
  'get_index_usage',
  'get_last_operations',
  'get_slow_sql_patterns',
  'list_databases',
])('%s answers on a plain server', async (tool) => expect(await call(tool)).toMatch(/^[[{]|is not installed/))
