/* eslint-disable @typescript-eslint/no-explicit-any, @typescript-eslint/no-unsafe-call --
   each tool's answer has a form of its own */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { buildMcpServer } from '@lumet/shared/sources/source-servers'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { changeStore } from '../../../../tests/warehouse/change-store'
import { startShopDatabase } from '../../../../tests/warehouse/shop-database.mjs'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { createDataSource, deleteDataSource, updateDataSource } from './data-source-store'
import { writeEncryptedConfig } from './encrypted-config'
import { buildAcpMcpServer, buildTavrelSourceInput } from './server-launch'
import { parseJsonOrText, textOfResult } from './tool-results'
import { callKbTool } from './warehouse-calls'

let shop: Awaited<ReturnType<typeof startShopDatabase>>
let client: Client
let sourceId: string

beforeAll(async () => {
  process.env.LUMET_RESOURCES_BASE = join(import.meta.dirname, '../../../..')
  shop = await startShopDatabase()
  const connection = { host: '127.0.0.1', port: shop.port, user: 'postgres', database: 'postgres' }
  sourceId = (await createDataSource({ name: 'Shop', password: 'secret-pass', ...connection })).id
  const { command, args, env } = (await buildAcpMcpServer()) as {
    command: string
    args: string[]
    env: { name: string; value: string }[]
  }
  client = new Client({ name: 'test', version: '1' })
  const variables = Object.fromEntries(env.map(({ name, value }) => [name, value]))
  const server = { command, args, env: { HOME: homedir(), ...variables }, maxBufferSize: 2 ** 26 }
  await client.connect(new StdioClientTransport({ ...server, stderr: 'inherit' }))
})

afterAll(async () => {
  await client?.close()
  await shop?.close()
})

async function call(name: string, args: Record<string, unknown> = {}): Promise<any> {
  const result = await client.callTool({ name, arguments: { data_source_id: sourceId, ...args } })
  const { text, isError } = textOfResult(result)
  return isError ? { error: text } : parseJsonOrText(text)
}

const select = (query: string) => call('execute_select_sql', { query })

test('the server can be added to a workspace as a source, and minds no Python files around it', async () => {
  const input = await buildTavrelSourceInput({ name: 'Shop' })
  expect(input).toMatchObject({
    name: 'Tavrel Database — Shop',
    mcp: { transport: 'stdio', env: { TAVREL_CONFIG_FILE: expect.any(String) as string } },
  })
  // As it was stored by earlier versions.
  delete input.mcp!.env!.PYTHONSAFEPATH
  const source = { config: input } as unknown as LoadedSource
  expect(buildMcpServer({ source })).toMatchObject({ env: { ...input.mcp!.env, PYTHONSAFEPATH: '1' } })
})

test('values arrive exact', async () => {
  const query = `SELECT 9007199254740993::int8 AS big, 42::int8 AS small, 1.50::numeric AS money, NULL AS nothing,
    '中文 "x" lo_export(1)' AS text, true AS flag, 0.1::float8 AS part, 'NaN'::float8 AS no_number, 1 AS a, 2 AS a, 3 AS a_2`
  expect(await select(query)).toEqual([
    {
      big: '9007199254740993',
      small: 42,
      money: '1.50',
      nothing: null,
      text: '中文 "x" lo_export(1)',
      flag: true,
      part: 0.1,
      no_number: 'NaN',
      a: 1,
      a_3: 2,
      a_2: 3,
    },
  ])
  expect(await select('SELECT * FROM customers WHERE false')).toEqual([])
})

test('a database without a semantic layer has no domains, and that is no failure', async () => {
  expect(await call('list_domains')).toEqual([])
})

test('settings of the user or the database change no value', async () => {
  await shop.db.exec(
    "SET datestyle = 'SQL, DMY'; SET intervalstyle = sql_standard; SET extra_float_digits = 0",
  )
  const query = `SELECT '01/02/2026'::date AS day, interval '-1 day -2 hours' AS span, 0.1::float8 + 0.2 AS part`
  const rows = await select(query)
  await shop.db.exec('RESET datestyle; RESET intervalstyle; RESET extra_float_digits')
  // A day that the query itself names is read as before.
  expect(rows).toEqual([{ day: '2026-02-01', span: '-1 days -02:00:00', part: 0.30000000000000004 }])
})

test.each([
  ['2s', '2s'],
  ['1h', '3min'],
  ['0', '3min'],
])('a query runs as long as its user and the app let it: %s', async (own, limit) => {
  await shop.db.exec(`SET statement_timeout = '${own}'`)
  const answer: unknown = await select("SELECT current_setting('statement_timeout') AS limit")
  await shop.db.exec('RESET statement_timeout')
  // Which must not pass for the database's own.
  expect(answer).toContain(`[{"limit": "${limit}"}]\nThis connection sets limits of its own`)
})

test('what another program left in a session that a pooler shares changes no result', async () => {
  await shop.db.exec(`CREATE SCHEMA archive; CREATE TABLE archive.orders (id int); CREATE ROLE other;
    CREATE TEMP TABLE customers (id int); SET search_path = archive, public; SET ROLE other`)
  const query = `SELECT 'orders'::regclass::oid = 'public.orders'::regclass::oid AS orders,
    'customers'::regclass::oid = 'public.customers'::regclass::oid AS customers, current_user = session_user AS role`
  const rows = await select(query)
  await shop.db.exec(
    'RESET ROLE; RESET search_path; DROP TABLE pg_temp.customers; DROP SCHEMA archive CASCADE',
  )
  expect(rows).toEqual([{ orders: true, customers: true, role: true }])
})

test('a result ends at a number of rows or at a size, and says that there is more', async () => {
  const numbers = 'SELECT generate_series(1, 20000) AS n'
  expect(await select(`${numbers} LIMIT 15000`)).toHaveLength(15000)
  expect(await select(`${numbers} LIMIT 2 * 3`)).toHaveLength(6)
  expect(await select(numbers)).toMatch(
    /\{"n": 10000\}\]\nOnly the first 10000 rows are here, there are more/,
  )
  const long = await select("SELECT repeat('x', 1000000) AS text FROM generate_series(1, 40)")
  expect(long).toMatch(/\nOnly the first 16 rows are here/)
  expect((await select('EXPLAIN SELECT * FROM orders ORDER BY status LIMIT 1')).length).toBeGreaterThan(2)
})

test.each([
  ['SELECT id,\n  nme FROM customers', 'column "nme" does not exist (line 2, position 3)'],
  ['SELECT 1; SELECT 2', 'Only one statement runs at a time'],
  ['SELECT * FROM orders WHERE id = $1', 'write values in their place'],
  ["SELECT to_tsquery('simple', 'blue shirt')", 'syntax error in tsquery'],
  ["SELECT lo_export(1, '/tmp/x')", 'lo_export changes something that outlives the query'],
  ["SELECT heap_force_kill('orders', ARRAY['(0,1)']::tid[])", 'heap_force_kill changes something'],
  ['SELECT pg_try_advisory_lock(1)', 'pg_try_advisory_lock changes something'],
  ["SELECT * FROM crosstab('SELECT lo_export(1, ''/tmp/x'')') AS t(a int)", 'lo_export changes something'],
  ["SELECT * FROM crosstab('SELECT lo_' 'export(…)') AS t(a int)", 'crosstab runs a text'],
  ["SELECT pg_read_file('/home/ann/.ssh/id_rsa')", 'pg_read_file reads only below the data folder'],
  ["SELECT pg_read_file(concat('/home/ann', '/.netrc'))", 'pg_read_file reads only below the data folder'],
  ["SELECT * FROM run_command_on_workers('DROP TABLE orders')", 'run_command_on_workers runs a text'],
  ["SELECT query_to_xml('SELECT dblink' || '_exec(''…'')', true, true, '')", 'query_to_xml runs a text'],
  [String.raw`SELECT U&"lo\005fexport"(1, '/tmp/x')`, 'Names in codes'],
  [String.raw`SELECT E'\'/*', lo_export(1, '/tmp/x') -- */`, 'lo_export changes something'],
  ["SELECT 1 --\r, lo_export(1, '/tmp/x')", 'lo_export changes something'],
  ['SELECT * FROM cypher($$ RETURN pg_catalog.`lo_export`(1) $$) AS (a int)', 'lo_export changes something'],
  [
    "SELECT * FROM cypher('g', $$ RETURN 1 // it's\n, pg_catalog.pg_reload_conf() $$) AS (a int)",
    'pg_reload_conf changes',
  ],
  ["SELECT ('dbname=shop'::text).dblink_connect", "dblink_connect can't be called by a dot"],
  ['SELECT id FROM unnest(ARRAY[5]) id ORDER BY id."pg_cancel_backend"', "pg_cancel_backend can't be called"],
  // Older databases take the letter for the start of a name, which may hold dollar signs.
  ["SELECT 1a$$, lo_export(1, '/tmp/x') --$$", 'lo_export changes something'],
  [
    "SELECT set_config('standard_conforming_strings', 'off', true), crosstab('SELECT 1')",
    'set_config could change how crosstab reads its text',
  ],
])('a refused query says what is wrong and where: %s', async (query, error) => {
  expect((await select(query)).error).toContain(error)
  expect((await call('explain_query', { query })).error).toContain(error)
})

test('a table is described whatever its name holds, and a file keeps missing values apart', async () => {
  await shop.db.exec('CREATE TABLE "Order notes" ("a b" int GENERATED ALWAYS AS IDENTITY)')
  for (const table_name of ['Order notes', 'public."Order notes"']) {
    expect(await call('describe_table', { table_name })).toMatchObject({
      columns: [{ name: 'a b', always_generated: true }],
    })
  }
  const file_path = join(homedir(), 'notes.csv')
  const query = `SELECT NULL AS a, '' AS b, 'x, "y"' AS c, 1 AS d`
  expect(await call('query_to_csv', { query, file_path })).toMatchObject({ rows: 1 })
  expect(readFileSync(file_path, 'utf8')).toBe('\uFEFFa,b,c,d\r\n,"","x, ""y""",1\r\n')
})

test.each([
  ["'13800138000', 0, date '2026-02-03', timestamp '2026-02-03 10:00:00.5', 123456789012345", undefined],
  ['1, 4200731905512834567', /^Opened by a double click.*text\.$/],
  ["'0071', 1", /^Opened/],
  ["'7b', '3/4'", /^Opened/],
  ["'12E3', 1", /^Opened/],
  ['1e300::float8, 1e-7::float8', undefined],
  ['1, 0.799', /^In countries with a decimal comma/],
  ['54.50, 1', /^In countries/],
  ["'0071', 12.500", /^Opened.* In countries/],
])('an export says whether spreadsheets would change its values: %s', async (columns, note) => {
  const file_path = join(homedir(), 'ids.csv')
  const exported = await call('query_to_csv', { query: `SELECT ${columns}`, file_path, replace: true })
  expect(exported.note).toEqual(note && expect.stringMatching(note))
})

test.each([
  "INSERT INTO customers VALUES (999, 'x', 'y', now())",
  "WITH new AS (INSERT INTO customers VALUES (999, 'x', 'y', now()) RETURNING *) SELECT * FROM new",
  'SELECT 1; DELETE FROM order_items',
  'EXPLAIN ANALYZE DELETE FROM order_items',
  'EXPLAIN ANALYZE CREATE TABLE copied AS SELECT 1',
  "SELECT set_config('transaction_read_only', 'off', false)",
  'COMMIT',
  "COPY customers TO '/tmp/customers'",
])('no read changes data: %s', async (query) => {
  await select(query)
  const { rows } = await shop.db.query(
    "SELECT (SELECT count(*)::int FROM customers) AS customers, (SELECT count(*)::int > 0 FROM order_items) AS items, to_regclass('copied') AS copied",
  )
  expect(rows).toEqual([{ customers: 200, items: true, copied: null }])
})

test('only statements on the semantic layer run with the right to write', async () => {
  const run = (query: string) => call('execute_ontology_ddl', { query })
  for (const query of [
    'CREATE TABLE IF NOT EXISTS semantic.notes (id int)',
    'CREATE INDEX IF NOT EXISTS notes_id ON semantic.notes (id)',
    "COMMENT ON TABLE semantic.notes IS 'a; b'",
    'CREATE OR REPLACE VIEW semantic.list_notes AS SELECT * FROM semantic.notes',
    'CREATE OR REPLACE FUNCTION semantic.find(p TEXT) RETURNS int LANGUAGE sql STABLE AS $$ SELECT 1; $$',
    'GRANT EXECUTE ON FUNCTION semantic.find(TEXT) TO PUBLIC',
    'GRANT USAGE ON SCHEMA semantic TO PUBLIC',
    'ALTER TABLE semantic.notes ADD COLUMN owner text DEFAULT current_user',
    'INSERT INTO semantic.notes (id) SELECT count(*) FROM orders ON CONFLICT DO NOTHING',
    'UPDATE semantic.notes SET id = abs(id), owner = lower(owner)',
    'DROP TABLE IF EXISTS semantic.notes CASCADE',
    "SELECT ag_catalog.create_vlabel('ontology_graph', 'Query')",
  ]) {
    expect(await run(query), query).toMatchObject({ success: true })
  }
  for (const query of [
    'DROP TABLE semantic.notes, customers',
    'DROP /* semantic. */ TABLE customers',
    'CREATE TABLE semantic.x AS SELECT 1',
    'GRANT ALL ON customers TO PUBLIC',
    "SELECT * FROM ag_catalog.cypher('other', $$ MATCH (n) DELETE n $$) AS (r ag_catalog.agtype)",
    "SELECT ag_catalog.drop_graph('ontology_graph', true)",
    "SELECT ag_catalog.create_vlabel('ontology_graph', (SELECT 'x'))",
    'CREATE TABLE semantic.x (a int); DROP TABLE customers',
    'ALTER TABLE semantic.notes ATTACH PARTITION customers DEFAULT',
    'ALTER TABLE semantic.notes SET SCHEMA public',
    'ALTER TABLE semantic.notes ADD COLUMN a int, INHERIT customers',
    'CREATE TABLE semantic.x (a int REFERENCES customers)',
    'INSERT INTO semantic.notes WITH gone AS (DELETE FROM customers RETURNING id) SELECT id FROM gone',
    'CREATE FUNCTION semantic.wipe() RETURNS void LANGUAGE sql AS $$ DELETE FROM customers $$',
    'DROP TYPE semantic.mood CASCADE',
    // Of a database that is called like the schema.
    'DROP TABLE semantic.public.customers',
    "CREATE FUNCTION semantic.keep(oid, text) RETURNS int LANGUAGE internal STABLE AS 'be_lo_export'",
    "CREATE FUNCTION semantic.run() RETURNS void LANGUAGE plpgsql STABLE AS $$ BEGIN EXECUTE 'SELECT wi' || 'pe()'; END $$",
  ]) {
    expect((await run(query)).error, query).toMatch(/Only statements/)
  }
  await run('CREATE TABLE semantic.notes (id int)')
  expect(await run('CREATE TABLE IF NOT EXISTS semantic.notes (other int)')).toMatchObject({
    notices: [expect.stringContaining('already exists')],
  })
  await run('CREATE VIEW semantic.list_notes AS SELECT * FROM semantic.notes')
  await shop.db.exec('CREATE VIEW own_notes AS SELECT * FROM semantic.list_notes')
  expect((await run('DROP TABLE semantic.notes CASCADE')).error).toContain('also drop own_notes')
  expect(await select('SELECT * FROM own_notes')).toEqual([])
  await shop.db.exec('DROP VIEW own_notes')
  await run('CREATE VIEW semantic.buyers AS SELECT * FROM customers')
  expect((await run('DELETE FROM semantic.buyers')).error).toContain('is no table')
  const setting = "INSERT INTO semantic.notes SELECT setval('orders_seq', 1)"
  expect((await run(setting)).error).toContain('setval may change something')
  const asText = "INSERT INTO semantic.notes SELECT a FROM crosstab('SELECT wipe()') AS t(a int)"
  expect((await run(asText)).error).toContain('crosstab runs a text as SQL')
  await shop.db.exec(
    'CREATE FUNCTION wipe() RETURNS int LANGUAGE sql AS $$ DELETE FROM order_items; SELECT 1 $$',
  )
  const inGraph = "SELECT * FROM cypher('ontology_graph', $$ RETURN public.wipe() $$) AS (a agtype)"
  expect((await run(inGraph)).error).toContain('wipe may change something')
  await shop.db
    .exec(`CREATE FUNCTION log(text, text) RETURNS int LANGUAGE sql AS $$ UPDATE products SET name = $1; SELECT 1 $$;
    CREATE OPERATOR |># (FUNCTION = log, LEFTARG = text, RIGHTARG = text)`)
  expect((await run("INSERT INTO semantic.notes SELECT 'a'::text |># 'b'::text")).error).toContain(
    'also change products',
  )
  expect(await select("SELECT 1 FROM products WHERE name = 'a'")).toEqual([])
  const byDefault =
    'CREATE FUNCTION semantic.f(a int DEFAULT wipe()) RETURNS int LANGUAGE sql STABLE RETURN a'
  expect((await run(byDefault)).error).toContain('wipe may change something')
  const byDot = "INSERT INTO semantic.notes SELECT ('orders_seq'::regclass).nextval"
  expect((await run(byDot)).error).toContain('nextval may change something')
  await shop.db.exec("CREATE FUNCTION status(int) RETURNS text LANGUAGE sql AS 'SELECT 1'")
  const byColumn = 'CREATE VIEW semantic.states AS SELECT o.status FROM orders o'
  expect(await run(byColumn)).toMatchObject({ success: true })
})

test('a table of the ontology brings its domain, its columns and their edges, whatever the names hold', async () => {
  const domain = `O'销售 $$ \\ "x"`
  await call('write_table_node', { table_name: 'orders', domain, ap_layer: 'DWD' })
  await call('write_table_node', { table_name: 'customers', domain })
  const join = {
    left_table: 'orders',
    left_column: 'customer_id',
    right_table: 'customers',
    right_column: 'id',
  }
  await call('write_join_edge', join)
  await call('write_join_edge', { ...join, join_type: 'INNER' })
  const items = { left_table: 'order_items', left_column: 'order_id', right_table: 'orders' }
  await call('write_table_node', { table_name: 'order_items' })
  await call('write_join_edge', { ...items, right_column: 'id' })
  await call('write_join_edge', { ...items, left_column: 'order_id, price', right_column: 'id, status' })
  // Earlier versions took any text for a column.
  await call('execute_ontology_ddl', {
    query: `SELECT * FROM ag_catalog.cypher('ontology_graph', $$ MATCH (a:Table {name: 'orders'}), (b:Table {name: 'customers'})
      CREATE (a)-[:JOINS {left_column: 'coalesce(customer_id, 0)', right_column: 'id'}]->(b) $$) AS (done ag_catalog.agtype)`,
  })
  await call('write_metric_node', { name: 'GMV', sql_expression: 'sum(quantity * price)', domain })
  const rule = { name: 'sold', sql_fragment: "status <> 'returned'" }
  await call('write_business_logic', { ...rule, tables: ['orders', 'customers'] })
  expect(await call('recalculate_ontorank')).toMatchObject({ success: true })
  expect(await call('get_ontology_stats')).toMatchObject({ tables: 3, domains: 1, metrics: 1 })
  expect(await call('get_domain_overview', { domain })).toMatchObject({
    tables: [{ name: 'customers' }, { name: 'orders', ap_layer: 'DWD' }],
    joins: [
      { on: 'order_items.order_id = orders.id AND order_items.price = orders.status' },
      { left_table: 'orders', join_type: 'INNER', on: 'orders.customer_id = customers.id' },
      { left_table: 'orders', right_table: 'customers' },
    ],
    business_logic: [rule],
  })
  const columns = await select(
    "SELECT name FROM ag_catalog.cypher('ontology_graph', $$ MATCH (:Table {name: 'orders'})-[:HAS_COLUMN]->(c) RETURN c.name ORDER BY c.name $$) AS (name text)",
  )
  expect(columns.map(({ name }: { name: string }) => name)).toEqual([
    'customer_id',
    'id',
    'ordered_at',
    'status',
  ])
})

test('tables of one name in two schemas are two nodes, each with its own columns', async () => {
  await shop.db.exec('CREATE SCHEMA archive; CREATE TABLE archive.orders (order_no text, day date)')
  await call('write_table_node', { table_name: 'orders', schema: 'archive', domain: 'old' })
  const join = { left_table: 'archive.orders', left_column: 'order_no', right_table: 'orders' }
  await call('write_join_edge', { ...join, right_column: 'id' })
  expect(await call('get_domain_overview', { domain: 'old' })).toMatchObject({
    tables: [{ name: 'archive.orders', schema: 'archive' }],
    joins: [{ left_table: 'archive.orders', right_table: 'orders' }],
  })
  const columns = `SELECT owner, name FROM ag_catalog.cypher('ontology_graph', $$
    MATCH (t:Table)-[:HAS_COLUMN]->(c) WHERE c.name IN ['order_no', 'status'] RETURN t.name, c.name ORDER BY c.name
    $$) AS (owner text, name text)`
  expect(await select(columns)).toEqual([
    { owner: 'archive.orders', name: 'order_no' },
    { owner: 'orders', name: 'status' },
  ])
  await call('write_join_edge', { ...join, left_column: 'order_no, day', right_column: 'id, ordered_at' })
  await shop.db.exec(
    'ALTER TABLE archive.orders RENAME order_no TO number; ALTER TABLE archive.orders DROP day',
  )
  await call('write_table_node', { table_name: 'orders', schema: 'archive' })
  expect(await select(columns)).toEqual([{ owner: 'orders', name: 'status' }])
  expect(await call('get_domain_overview', { domain: 'old' })).toMatchObject({ joins: [] })
  // One that comes later takes over neither the node nor its joins, though a query finds it by the bare name.
  await shop.db.exec('CREATE TABLE archive.parcels (order_no text)')
  await call('write_table_node', { table_name: 'parcels', schema: 'archive', domain: 'old' })
  await call('write_join_edge', { ...join, left_table: 'parcels', right_column: 'id' })
  await shop.db.exec('CREATE TABLE parcels (id int)')
  await call('write_table_node', { table_name: 'parcels', schema: 'public', domain: 'new' })
  expect(await call('get_domain_overview', { domain: 'new' })).toMatchObject({
    tables: [{ name: 'public.parcels' }],
    joins: [],
  })
  await call('write_join_edge', { ...join, left_table: 'parcels', left_column: 'id', right_column: 'id' })
  expect(await call('get_domain_overview', { domain: 'new' })).toMatchObject({
    joins: [{ on: 'parcels.id = orders.id' }],
  })
  expect(await call('get_domain_overview', { domain: 'old' })).toMatchObject({
    joins: expect.arrayContaining([
      expect.objectContaining({ on: 'archive.parcels.order_no = orders.id' }),
    ]) as unknown,
  })
  // Nor does one where SQL finds neither by the bare name.
  await shop.db.exec('CREATE TABLE archive.returns (order_no text)')
  await call('write_table_node', { table_name: 'returns', schema: 'archive', domain: 'returned' })
  await shop.db.exec('CREATE SCHEMA aged; CREATE TABLE aged.returns (id int)')
  await call('write_join_edge', { ...join, left_table: 'returns', right_column: 'id' })
  expect(await call('get_domain_overview', { domain: 'returned' })).toMatchObject({
    joins: [{ on: 'archive.returns.order_no = orders.id' }],
  })
  // A join means the table that has its columns, whatever SQL finds by the bare name.
  await call('write_join_edge', { ...join, left_table: 'orders', left_column: 'number', right_column: 'id' })
  expect((await call('get_domain_overview', { domain: 'old' })).joins).toContainEqual(
    expect.objectContaining({ on: 'archive.orders.number = public.orders.id' }),
  )
  await shop.db.exec('DROP SCHEMA aged CASCADE')
  await shop.db.exec('DROP SCHEMA archive CASCADE')
  expect(await call('get_domain_overview', { domain: 'old' })).toMatchObject({ tables: [], joins: [] })
  // A model that still tells of it leaves the other one alone.
  await call('write_table_node', { table_name: 'orders', domain: 'new' })
  await call('write_table_node', { table_name: 'orders', schema: 'archive', domain: 'old' })
  await call('write_table_node', { table_name: 'parcels', domain: 'new' })
  const ofOrders = await call('get_domain_overview', { domain: 'new' })
  expect(ofOrders).toMatchObject({ tables: [{ name: 'orders' }, { name: 'public.parcels' }] })
  expect(JSON.stringify(ofOrders.joins)).not.toContain('order_no')
  await shop.db.exec('DROP TABLE parcels')
})

test('a metric that two domains calculate differently stands in that of its expression', async () => {
  await shop.db.exec(`CREATE VIEW semantic.list_metrics AS SELECT 'Rate' AS metric_name, * FROM
    (VALUES ('Costs', 'max(price)'), ('Income', 'min(price)')) AS found (business_domain, sql_expression)`)
  for (const [domain, sql_expression] of [
    ['Costs', 'max(price)'],
    ['Income', 'min(price)'],
  ]) {
    await call('write_metric_node', { name: 'Rate', sql_expression })
    expect(await call('get_domain_overview', { domain })).toMatchObject({ metrics: [{ sql_expression }] })
  }
  await shop.db.exec('DROP VIEW semantic.list_metrics')
})

test('a profile is shown with no other table of the name', async () => {
  await shop.db
    .exec(`CREATE SCHEMA archive; CREATE TABLE archive.orders (); CREATE TABLE semantic.table_profiles (
    table_name text PRIMARY KEY, profile jsonb, profiled_at timestamptz);
    INSERT INTO semantic.table_profiles VALUES ('orders', '{}'), ('customers', '{}')`)
  const keep = (table_name: string) =>
    call('batch_write_table_profiles', { items: [{ table_name, profile: { rows: 1 } }] })
  expect((await keep('orders')).error).toContain('Several schemas have a table orders')
  expect(await keep('archive.orders')).toEqual({ success: true, written: 1 })
  expect(await select('SELECT table_name AS name FROM semantic.table_profiles ORDER BY 1')).toEqual([
    { name: 'archive.orders' },
    { name: 'customers' },
    { name: 'orders' },
  ])
  await shop.db.exec('DROP SCHEMA archive CASCADE; DROP TABLE semantic.table_profiles')
})

test('what is missing is known by the app’s words too when the database speaks another language', async () => {
  await shop.db.exec(`CREATE FUNCTION complain() RETURNS int LANGUAGE plpgsql AS $$
    BEGIN RAISE EXCEPTION '关系 "x" 不存在' USING ERRCODE = 'undefined_table'; END $$`)
  const { error } = await call('execute_select_sql', { query: 'SELECT complain()' })
  expect(error).toContain('不存在 (relation does not exist)')
  await shop.db.exec('DROP FUNCTION complain')
})

test('semantic models travel between files and the database', async () => {
  await call('execute_ontology_ddl', {
    query: `CREATE TABLE semantic.views (view_name text PRIMARY KEY, description text, synonyms text[],
      definition jsonb NOT NULL, yaml_source text, yaml_hash text, updated_at timestamptz DEFAULT now())`,
  })
  const folder = join(homedir(), `.orvan/ontology/127.0.0.1+${shop.port}/default`)
  mkdirSync(folder, { recursive: true })
  const text = 'name: 销售\nsynonyms: [a"b, "c,d"]\ntables:\n  - name: 订单\n    since: 2026-01-01\n'
  writeFileSync(join(folder, 'sales.yaml'), text)
  writeFileSync(join(folder, 'broken.yaml'), 'a: [')
  // Without its dash, the second table would get what stands with the first.
  writeFileSync(join(folder, 'dash.yaml'), 'tables:\n  - name: a\n    metrics: [{name: m}]\n    name: b\n')
  writeFileSync(join(folder, 'deep.yaml'), '['.repeat(3000))
  writeFileSync(join(folder, 'spec.yaml'), 'name: not a model')
  const { synced } = await call('sync_semantic_models', { direction: 'push' })
  expect(synced).toMatchObject([
    { view: 'broken', action: 'error' },
    { view: 'dash', action: 'error', error: expect.stringContaining('Line 4: name') as unknown },
    { view: 'deep', action: 'error' },
    { view: '销售', action: 'created' },
  ])

  const codes =
    'name: 码\nvalues: [010, 12:30, 1_0, 1.10, NO, 2026-01-01, 10, 1.5, -2, true, ~]\nis_sensitive: yes\nexpr: no\n'
  writeFileSync(join(folder, 'codes.yaml'), codes)
  await call('sync_semantic_models', { direction: 'push' })
  const stored = `SELECT definition->>'values' AS list, definition->>'is_sensitive' AS sensitive,
    definition->>'expr' AS expr FROM semantic.views WHERE view_name = '码'`
  expect(await select(stored)).toEqual([
    {
      list: '["010", "12:30", "1_0", "1.10", "NO", "2026-01-01", 10, 1.5, -2, true, null]',
      sensitive: 'true',
      expr: 'no',
    },
  ])
  rmSync(join(folder, 'codes.yaml'))
  await shop.db.query("DELETE FROM semantic.views WHERE view_name = '码'")

  // What another one changed comes back to the file that holds the model, and the next push keeps it.
  await shop.db.query("UPDATE semantic.views SET yaml_source = yaml_source || 'note: 1\n'")
  for (const damage of ['', 'note: [']) {
    writeFileSync(join(folder, 'sales.yaml'), `${text}${damage}`.replaceAll('\n', '\r\n'))
    await call('sync_semantic_models', { direction: 'pull' })
    const pulled = readFileSync(join(folder, 'sales.yaml'), 'utf8')
    expect(pulled).toBe(`${text}note: 1\n`.replaceAll('\n', '\r\n'))
  }
  expect(existsSync(join(folder, '销售.yaml'))).toBe(false)

  // Of two files with one model the older brings nothing back.
  writeFileSync(join(folder, 'a-copy.yaml'), text)
  writeFileSync(join(folder, 'z-copy.yaml'), text)
  utimesSync(join(folder, 'a-copy.yaml'), 1, 1)
  utimesSync(join(folder, 'z-copy.yaml'), 1, 1)
  await call('sync_semantic_models', { direction: 'push' })
  expect(await select('SELECT yaml_source AS now FROM semantic.views')).toEqual([{ now: `${text}note: 1\n` }])
})

test('an edited semantic model is saved to the rows with its text, with all that they tell of it', async () => {
  const [{ loaded_text, hash }] = await select(
    'SELECT yaml_source AS loaded_text, yaml_hash AS hash FROM semantic.views',
  )
  const text = `name: 销售\ndescription: "O'Neil $$ $& \\\\"\ntables: []\n`
  const save = (args: Record<string, string>) => call('save_semantic_model', args)
  expect((await save({ loaded_text, text: 'just words' })).error).toContain('no semantic model')
  const growing = 'name: x\na: &a [1, 1]\nb: &b [*a, *a]\nc: [*b, *b]\n'
  expect((await save({ loaded_text, text: growing })).error).toContain("can't refer to parts of itself")
  const cut = 'metrics:\n  - { name: 点击率, synonyms: , expr: coalesce(clicks, 0) }\n'
  expect((await save({ loaded_text, text: cut })).error).toContain(
    "Line 2: a text within { } ends at its comma, before '0)'",
  )
  expect(await save({ loaded_text: 'another', text })).toMatchObject({ matched: 0, in_file: false })
  const file = { file_name: 'sales.yaml' }
  expect(await save({ loaded_text: loaded_text.replaceAll('\n', '\r\n'), text, ...file })).toMatchObject({
    matched: 1,
  })
  // The page reads the file the next time.
  const path = join(homedir(), `.orvan/ontology/127.0.0.1+${shop.port}/default/sales.yaml`)
  expect(readFileSync(path, 'utf8')).toBe(text.replaceAll('\n', '\r\n'))
  const { synced } = await call('sync_semantic_models', { direction: 'push' })
  expect(synced).toContainEqual({ view: '销售', action: 'unchanged' })
  const rows = "SELECT yaml_source AS text, yaml_hash AS hash, description, definition ->> 'tables' AS tables"
  expect(await select(`${rows} FROM semantic.views`)).toEqual([
    { text, hash, description: "O'Neil $$ $& \\", tables: '[]' },
  ])

  // One that could not be synced is mended in its file.
  const late = path.replace('sales', 'late')
  // The page shows it without the mark that its editor put in front.
  writeFileSync(late, '\ufeffa: [')
  const mended = { loaded_text: 'a: [', text: 'a: []', file_name: 'late.yaml' }
  expect(await save(mended)).toMatchObject({ matched: 0, in_file: true })
  expect((await call('sync_semantic_models', { direction: 'push' })).synced).toContainEqual({
    view: 'late',
    action: 'created',
  })
  rmSync(late)
  await shop.db.exec("DELETE FROM semantic.views WHERE view_name = 'late'")

  // Of two with the same text, only that of the file.
  await shop.db.exec(`INSERT INTO semantic.views (view_name, definition, yaml_source)
    VALUES ('one', '{}', 'note: 1'), ('two', '{}', 'note: 1')`)
  const edit = { loaded_text: 'note: 1', text: 'note: 2', file_name: 'two.yaml' }
  expect(await save(edit)).toMatchObject({ matched: 1 })
  // Again, as after a lost answer.
  expect(await save(edit)).toMatchObject({ matched: 1 })
  expect(await select("SELECT view_name AS name FROM semantic.views WHERE yaml_source = 'note: 2'")).toEqual([
    { name: 'two' },
  ])
})

test('a renamed semantic model takes its row along, and what an earlier version read of it is read anew', async () => {
  const sync = async (direction: string) =>
    ((await call('sync_semantic_models', { direction, database: 'renamed' })) as { synced: unknown }).synced
  const folder = join(homedir(), `.orvan/ontology/127.0.0.1+${shop.port}/renamed`)
  const file = (name: string) => join(folder, name)
  await shop.db.exec('DELETE FROM semantic.views')
  mkdirSync(folder)
  writeFileSync(file('sales.yaml'), 'name: sales')
  writeFileSync(file('plain.yaml'), 'code: 010')
  await sync('push')
  writeFileSync(file('sales.yaml'), 'name: 销售\nnote: edited, too')
  renameSync(file('plain.yaml'), file('moved.yaml'))
  expect(await sync('push')).toEqual([
    { view: 'moved', action: 'renamed' },
    { view: '销售', action: 'renamed' },
  ])
  const models = "SELECT view_name AS name, definition->>'code' AS code FROM semantic.views ORDER BY 1"
  const renamed = [{ name: 'moved', code: '010' }, { name: '销售' }]
  expect(await select(models)).toMatchObject(renamed)

  await shop.db.exec(`UPDATE semantic.views SET definition = '{"code": 8}' WHERE view_name = 'moved'`)
  await sync('push')
  expect(await select(models)).toMatchObject(renamed)

  // The file of its name holds another one.
  await shop.db.exec(`INSERT INTO semantic.views
    VALUES ('sales', null, null, '{}', 'name: sales'), ('../up', null, null, '{}', 'name: ../up')`)
  await sync('pull')
  expect(existsSync(file('..-up.yaml'))).toBe(true)
  rmSync(file('..-up.yaml'))
  expect(readFileSync(file('sales.yaml'), 'utf8')).toContain('销售')
  expect(readFileSync(file('sales-2.yaml'), 'utf8')).toBe('name: sales')

  // Agents seldom name the database.
  renameSync(folder, join(folder, '../postgres'))
  expect(await call('sync_semantic_models')).toMatchObject({ synced: [{}, {}, {}] })
})

test('what changed in the database and in its file is lost in neither', async () => {
  const sync = async (direction = 'push') =>
    ((await call('sync_semantic_models', { direction, database: 'shared' })) as { synced: unknown }).synced
  const folder = join(homedir(), `.orvan/ontology/127.0.0.1+${shop.port}/shared`)
  const file = join(folder, 'hr.yaml')
  const readRow = () => select("SELECT yaml_source AS text FROM semantic.views WHERE view_name = 'hr'")
  /** As a colleague's earlier version does it. */
  const editRow = (text: string) =>
    shop.db.query(
      `UPDATE semantic.views SET yaml_source = $1, yaml_hash = md5($1), definition = definition - '_past'
        WHERE view_name = 'hr'`,
      [text],
    )
  const about = (action: string) => expect.objectContaining({ view: 'hr', action }) as unknown
  mkdirSync(folder)
  writeFileSync(file, 'note: 0')
  await sync()

  // What a colleague renamed comes back by an edit only when it is meant.
  await shop.db.exec("UPDATE semantic.views SET view_name = 'team' WHERE view_name = 'hr'")
  writeFileSync(file, 'note: 1')
  expect(await sync()).toContainEqual(about('error'))
  expect(await sync()).toContainEqual(about('created'))

  // A colleague's sync brought a newer text; this file is only old.
  await editRow('note: theirs')
  await sync()
  expect(await readRow()).toEqual([{ text: 'note: theirs' }])
  writeFileSync(file, 'note: mine')
  expect(await sync()).toMatchObject([{ action: 'error' }])
  expect(await readRow()).toEqual([{ text: 'note: theirs' }])
  expect(readFileSync(`${file}.database`, 'utf8')).toBe('note: theirs')
  expect(await sync()).toMatchObject([{ action: 'updated' }])
  expect(await readRow()).toEqual([{ text: 'note: mine' }])

  // Going back to an older text is a change like any other.
  await editRow('note: 2')
  await sync('pull')
  writeFileSync(file, 'note: mine')
  await sync()
  expect(await readRow()).toEqual([{ text: 'note: mine' }])

  // Not a model any more, and still somebody's work.
  writeFileSync(file, 'note: [long work')
  expect(await sync('pull')).toContainEqual({
    view: 'hr',
    action: 'written',
    former_text: 'hr.yaml.replaced',
  })
  expect(readFileSync(`${file}.replaced`, 'utf8')).toBe('note: [long work')
  await editRow('note: 3')
  // An earlier version noted less.
  const notes = join(folder, '.synced.json')
  const noted = Object.entries(JSON.parse(readFileSync(notes, 'utf8')) as Record<string, unknown[]>)
  writeFileSync(
    notes,
    JSON.stringify(Object.fromEntries(noted.map(([name, note]) => [name, note.slice(0, 2)]))),
  )
  expect(await sync('pull')).toContainEqual({ view: 'hr', action: 'written' })

  // What a colleague renamed or deleted doesn't come back by an old file, but does in an emptied database.
  await shop.db.exec("UPDATE semantic.views SET view_name = 'staff' WHERE view_name = 'hr'")
  expect(await sync()).toContainEqual(about('skipped'))
  expect(await sync('pull')).toContainEqual(about('removed'))
  expect(existsSync(file)).toBe(false)
  expect(readFileSync(`${file}.replaced-2`, 'utf8')).toBe('note: 3')
  writeFileSync(file, 'note: 3')
  await shop.db.exec('DELETE FROM semantic.views')
  expect(await sync()).toContainEqual(about('created'))

  writeFileSync(file, 'note: 4')
  await sync()

  // A database that was restored from an old copy gets its models back from the files; it may be another one, too.
  const restore = () =>
    shop.db.exec("UPDATE semantic.views SET yaml_source = 'note: old', updated_at = '2020-01-01'")
  await restore()
  expect(await sync()).toContainEqual(about('error'))
  expect(await readRow()).toEqual([{ text: 'note: old' }])
  await sync()
  expect(await readRow()).toEqual([{ text: 'note: 4' }])
  await restore()
  expect(await sync('pull')).toContainEqual(
    expect.objectContaining({ view: 'hr', former_text: 'hr.yaml.replaced-3' }),
  )

  // Also when a colleague goes on from the old text first.
  writeFileSync(file, 'note: 5')
  await sync()
  await shop.db.exec(`CREATE TABLE dump AS TABLE semantic.views; TRUNCATE semantic.views;
    INSERT INTO semantic.views TABLE dump; DROP TABLE dump`)
  await editRow('note: old, gone on')
  expect(await sync()).toContainEqual(about('skipped'))
  expect(await sync('pull')).toContainEqual(
    expect.objectContaining({ view: 'hr', former_text: 'hr.yaml.replaced-4' }),
  )
  expect(readFileSync(`${file}.replaced-4`, 'utf8')).toBe('note: 5')

  // A snapshot of the whole server brings the table back in its own file.
  await shop.db.exec('CREATE TABLE snapshot AS TABLE semantic.views')
  writeFileSync(file, 'note: 6')
  await sync()
  await shop.db.exec(`UPDATE semantic.views v SET (yaml_source, definition) =
    (SELECT yaml_source, definition FROM snapshot s WHERE s.view_name = v.view_name); DROP TABLE snapshot`)
  // By a colleague, who has no part in these files.
  const change = (loaded_text: string, text: string) => call('save_semantic_model', { loaded_text, text })
  await change('note: old, gone on', 'note: theirs')
  expect(await sync('pull')).toContainEqual(
    expect.objectContaining({ view: 'hr', former_text: 'hr.yaml.replaced-5' }),
  )
  await change('note: theirs', 'note: theirs again')
  expect(await sync('pull')).toContainEqual({ view: 'hr', action: 'written' })

  // What a file service leaves of a conflict has the same model under another name.
  const copy = join(folder, 'hr (conflicted copy).yaml')
  writeFileSync(copy, 'name: hr\nnote: 7')
  await editRow('note: 8')
  expect(await sync('pull')).toContainEqual(about('removed'))
  expect([file, `${copy}.replaced`].map((path) => readFileSync(path, 'utf8'))).toEqual([
    'note: 8',
    'name: hr\nnote: 7',
  ])
})

test('knowledge is found by its words, within what the data source may see', async () => {
  const { base_id } = await call('kb_create_base', { name: '口径' })
  const content =
    '# 交易\n\n```SELECT 1```\n\n## 客单价\n\n客单价 = 成交金额 / 下单人数 (KPI: AOV per category)。\n\n##留存\n\n次⽇再次访问的用户占比。'
  const terms = { base_id, title: '指标口径', content }
  const added = await call('kb_add_document', terms)
  expect(added).toMatchObject({ chunks: 3 })
  expect(await call('kb_add_document', terms)).toEqual(added)
  // The same words below another heading are another text.
  const other = await call('kb_add_document', { ...terms, content: content.replace('客单价\n', '均价\n') })
  expect(other.document_id).not.toBe(added.document_id)
  // The user agrees to what an agent deletes by its name.
  const meant = { document_id: other.document_id, title: '另一篇' }
  expect((await call('kb_delete_document', meant)).error).toContain('「指标口径」')
  await call('kb_delete_document', { ...meant, title: '指标口径' })
  const refused = await call('kb_add_document', {
    base_id,
    title: 'x',
    content: 'a\npassword: hunter2secret',
  })
  expect(refused.error).toContain('a password in line 2')
  expect(refused.error).not.toContain('hunter2')
  for (const [name, text] of [
    ['letters only.pdf', '%PDF-1.4\nstream\nGasc]95OEV*J~>\nendstream'],
    ['saved page.mhtml', 'From: <Saved by Blink>\n\n<p>=E9=80=80=\n=E8=B4=A7'],
  ] as const) {
    const path = join(homedir(), name)
    writeFileSync(path, text)
    expect((await call('kb_add_document_from_file', { base_id, path })).error).toContain('只支持文本文件')
  }
  const table = join(homedir(), '字典.csv')
  writeFileSync(
    table,
    `sep=,\r\n字段,含义\n${Array.from({ length: 200 }, (_, i) => `c${i},"第 ${i} 个\n\n# 字段"`).join('\n')}`,
  )
  const { document_id } = await call('kb_add_document_from_file', { base_id, path: table })
  const passages = (await call('kb_list_chunks', { document_id })) as { content: string }[]
  expect(passages.length).toBeGreaterThan(1)
  for (const { content } of passages) expect(content).toMatch(/^字段,含义\nc\d+,"[^]*\n # 字段"$/)
  // So it is with a table in Markdown, whose figures also stay whole.
  const rows = Array.from({ length: 200 }, (_, i) => `| c${i} | ${i}.50 |`).join('\n')
  const prices = { base_id, title: '价格', content: `| 旧 | 新 |\n| --- | --- |\n${rows}` }
  const { document_id: priceId } = await call('kb_add_document', prices)
  const parts = (await call('kb_list_chunks', { document_id: priceId })) as { content: string }[]
  for (const { content } of parts)
    expect(content).toMatch(/^\| 旧 \| 新 \|\n\| --- \| --- \|(\n\| c\d+ \| \d+\.50 \|)+$/)
  // An earlier version of the app cut it in its own way.
  const head = "'| 旧 | 新 |\n| --- | --- |\n'"
  changeStore(
    'tavrel_knowledge.sqlite',
    `UPDATE chunks SET content = replace(content, ${head}, '') WHERE seq > 0`,
  )
  expect(await call('kb_add_document', prices)).toMatchObject({ document_id: priceId })
  const cutAnew = (await call('kb_list_chunks', { document_id: priceId })) as { content: string }[]
  expect(cutAnew.map(({ content }) => content)).toEqual(parts.map(({ content }) => content))
  await call('kb_delete_document', { document_id: priceId })
  // Another title and other tags make no second document of it.
  for (const about of [{ tags: '字典' }, { title: '字段字典' }, {}]) {
    writeFileSync(table, '字段,含义\nc1,新')
    expect(await call('kb_add_document_from_file', { base_id, path: table, ...about })).toEqual({
      document_id,
      chunks: 1,
    })
  }
  expect(await call('kb_list_documents', { base_id })).toContainEqual(
    expect.objectContaining({ id: document_id, title: '字段字典', tags: '["字典"]' }),
  )
  // Another text under another title: exports and agents write into one file again and again.
  writeFileSync(table, '客户,含义\nc1,别的')
  const next = await call('kb_add_document_from_file', { base_id, path: table, title: '客户字典' })
  expect(next.document_id).not.toBe(document_id)
  // Without a title it is no newer text of either.
  writeFileSync(table, '商品,含义\nc1,第三')
  const third = await call('kb_add_document_from_file', { base_id, path: table })
  expect([document_id, next.document_id]).not.toContain(third.document_id)
  expect(await call('kb_add_document_from_file', { base_id, path: table })).toEqual(third)
  await call('kb_delete_document', { document_id: third.document_id })
  await call('kb_delete_document', { document_id: next.document_id })
  await call('kb_delete_document', { document_id })
  // Japanese, traditional Chinese and Polish, as older programs write them; a Japanese mail; German that was cut off.
  const note = join(homedir(), 'note.md')
  for (const [bytes, heading_path, content] of [
    [
      '232320919797bf8d9e82dd82cc8d878c760a834c83838393835a838b82b382ea82bd928d95b682cd8f9c82ab8141834d8374836782e08adc82df82c882a20a',
      '送料込みの合計',
      'キャンセルされた注文は除き、ギフトも含めない',
    ],
    ['232320928d95b60a91e58de3966688d5', '注文', '大阪貿易'],
    [
      '232320be50b0e2c3420abb4fa55faabaad71b3e6a4a3a774a477a8faaef8aacca141b0aab6afa574ad70',
      '銷售額',
      '臺北的訂單不含已取消者，高雄另計',
    ],
    ['2323205370727a656461bf0aa3f3649f206e6965207a6170b3616369b361', 'Sprzedaż', 'Łódź nie zapłaciła'],
    ['2323201b2442404740291b28420a1b244247643e651b2842', '税制', '売上'],
    [Buffer.from('## Menü C#\nIm Menü ü').toString('hex').slice(0, -2), 'Menü C#', 'Im Menü \uFFFD'],
  ]) {
    writeFileSync(note, Buffer.from(bytes!, 'hex'))
    const { document_id } = await call('kb_add_document_from_file', { base_id, path: note })
    expect(await call('kb_list_chunks', { document_id })).toMatchObject([{ heading_path, content }])
    await call('kb_delete_document', { document_id })
  }
  // Each 台 could also be a letter of UTF-8.
  writeFileSync(note, Buffer.from(`b2fac6b72cb5a5cebb0a${'54562ccca80a'.repeat(50)}`, 'hex'))
  const { document_id: unitsId } = await call('kb_add_document_from_file', { base_id, path: note })
  expect(JSON.stringify(await call('kb_list_chunks', { document_id: unitsId }))).toContain(
    '产品,单位\\nTV,台',
  )
  await call('kb_delete_document', { document_id: unitsId })
  // Half a figure would be another one.
  const long = `${'华东销售额，'.repeat(249)}12 345元`
  const { document_id: longId } = await call('kb_add_document', { base_id, title: '长', content: long })
  expect(await call('kb_list_chunks', { document_id: longId })).toMatchObject([{}, { content: '12 345元' }])
  await call('kb_delete_document', { document_id: longId })
  // Another file of one name and one source is no new version of the first.
  const ofWiki = new Set<string>()
  for (const folder of ['orders', 'customers']) {
    const path = join(homedir(), folder, 'README.md')
    mkdirSync(join(homedir(), folder))
    writeFileSync(path, folder)
    const added = await call('kb_add_document_from_file', { base_id, path, source: 'Wiki' })
    ofWiki.add(String(added.document_id))
  }
  expect(ofWiki.size).toBe(2)
  for (const document_id of ofWiki) await call('kb_delete_document', { document_id })
  const columns =
    '# 用户表\n\n密码：长度须在8到20位之间\n\n密钥：每个用户最多可创建3个AccessKey\n\npassword: varchar(64), token: varchar(255)\n\nhttp://user:pass@proxy:8080\n\n# 待补充'
  expect(await call('kb_add_document', { base_id, title: '表', content: columns })).toMatchObject({
    chunks: 2,
  })

  const search = (args = {}) => call('kb_search', { query: '客单价怎么算', ...args })
  const [hit] = (await search()).hits
  expect(hit).toMatchObject({ base_name: '口径', title: '指标口径', heading_path: '交易 > 客单价' })
  expect((await call('kb_search', { query: 'max_connections 上限' })).hits[0]).toMatchObject({
    base_kind: 'official',
  })
  const cut = await call('kb_search', { query: '客单价 数据库', limit: 1 })
  expect(cut).toMatchObject({ hits: [{}], note: expect.stringMatching(/there are more/) as unknown })
  // One sign alone finds it too, wherever it stands in a word, letters as a Chinese input method or a PDF has them, and
  // plurals.
  for (const query of ['单', '价', 'ａｏｖ', '次日', 'categories', 'KPIs']) {
    expect((await call('kb_search', { query, base_id })).hits).toMatchObject([{ title: '指标口径' }])
  }
  await call('kb_set_base_datasource_keys', { base_id, datasource_keys: ['another'] })
  expect(JSON.stringify(await call('kb_list_bases'))).not.toContain(base_id)
  expect(await call('kb_list_documents', { base_id })).toEqual([])
  expect(await callKbTool('kb_list_documents', { base_id })).toMatchObject({ data: [{ chunks: 3 }, {}] })
  expect((await search({ base_id })).hits).toEqual([])
  expect((await search({ base_id, data_source_id: '' })).hits).toEqual([])
  expect(await callKbTool('kb_search', { query: '客单价', base_id })).toMatchObject({
    data: { hits: [{ title: '指标口径' }] },
  })
  await call('kb_set_base_datasource_keys', { base_id, datasource_keys: [sourceId] })
  await call('kb_set_chunk_status', { chunk_id: hit.chunk_id, status: 'disabled' })
  expect((await search({ base_id })).hits).not.toContainEqual(
    expect.objectContaining({ chunk_id: hit.chunk_id }),
  )
  // A definition that counts again can be found again.
  const again = await call('kb_add_document', terms)
  expect((await search({ base_id })).hits).toContainEqual(
    expect.objectContaining({ document_id: again.document_id }),
  )
})

test('what an agent keeps about one database is no rule for others, as what the user keeps on the page may be', async () => {
  await call('kb_create_base', { name: 'Rules of one client' })
  await callKbTool('kb_create_base', { name: 'Rules of all' })
  const listFor = async (id: string) =>
    JSON.stringify(await call('kb_list_bases', { data_source_id: id })).match(/Rules of \w+/g)
  expect(await listFor(sourceId)).toEqual(['Rules of one', 'Rules of all'])
  expect(await listFor('another')).toEqual(['Rules of all'])
})

test('a new text in the place of a disabled passage stays disabled, and is told', async () => {
  const { base_id } = await call('kb_create_base', { name: 'Handbook' })
  const path = join(homedir(), 'handbook.md')
  const add = (text: string) => {
    writeFileSync(path, `## GMV\n${text}\n## Returns\n14 days`)
    return call('kb_add_document_from_file', { base_id, path })
  }
  const { document_id } = await add('All orders')
  const [gmv] = await call('kb_list_chunks', { document_id })
  await call('kb_set_chunk_status', { chunk_id: gmv.id, status: 'disabled' })
  expect(await add('All orders')).toEqual({ document_id, chunks: 2 })
  expect(await add('Paid orders')).toEqual({ document_id, chunks: 2, disabled_though_new: ['Paid orders'] })
})

test('a passage that moves to the place of a disabled one stays as it was', async () => {
  const { base_id } = await call('kb_create_base', { name: 'Rules' })
  const path = join(homedir(), 'rules.md')
  // Each is too long to share a passage.
  const add = (...words: string[]) => {
    writeFileSync(path, `## Rules\n${words.map((word) => `${word} `.repeat(250)).join('\n\n')}`)
    return call('kb_add_document_from_file', { base_id, path })
  }
  const { document_id } = await add('paid', 'void')
  const chunks = await call('kb_list_chunks', { document_id })
  await call('kb_set_chunk_status', { chunk_id: chunks[1].id, status: 'disabled' })
  await add('fresh', 'paid', 'void')
  const [active, disabled] = [{ status: 'active' }, { status: 'disabled' }]
  expect(await call('kb_list_chunks', { document_id })).toMatchObject([active, active, disabled])
})

test('of two passages with the same words, only the disabled one stays disabled', async () => {
  const { base_id } = await call('kb_create_base', { name: 'Rules' })
  const path = join(homedir(), 'rules.md')
  writeFileSync(path, '## Rules\nPaid\n## Copy\nPaid')
  const { document_id } = await call('kb_add_document_from_file', { base_id, path })
  const chunks = await call('kb_list_chunks', { document_id })
  await call('kb_set_chunk_status', { chunk_id: chunks[1].id, status: 'disabled' })
  await call('kb_add_document_from_file', { base_id, path })
  expect(await call('kb_list_chunks', { document_id })).toMatchObject([
    { status: 'active' },
    { status: 'disabled' },
  ])
})

test.each(['注文のキャンセル', '주문 취소', 'Отмена заказа', 'Straßen\u00adgebühr', 'ısıtıcı'])(
  'a question in any writing finds its passage: %s',
  async (text) => {
    const { base_id } = await call('kb_create_base', { name: text })
    await call('kb_add_document', { base_id, title: 'x', content: `${text}: 24 h` })
    const query = text.replace('\u00ad', '').toUpperCase()
    expect((await call('kb_search', { query, base_id })).hits).toHaveLength(1)
  },
)

test('a part number finds its own passage before others with the same figures', async () => {
  const { base_id } = await call('kb_create_base', { name: 'Parts' })
  for (const title of ['12 of 3 for AB, 3 for 12', 'AB-12/3']) {
    await call('kb_add_document', { base_id, title, content: `${title}: in stock` })
  }
  expect((await call('kb_search', { query: 'Preis von AB-12/3?', base_id })).hits[0].title).toBe('AB-12/3')
})

test('a damaged knowledge base is back from its copy, which follows what is changed', async () => {
  const file = join(getConfigDir(), 'tavrel_knowledge.sqlite')
  await call('kb_create_base', { name: 'Kept' })
  // The next call renews it.
  utimesSync(`${file}.last-good`, 1, 1)
  await call('kb_list_bases', {})
  const bytes = readFileSync(file)
  writeFileSync(file, bytes.subarray(0, bytes.length / 2))
  expect((await call('kb_list_bases', {})).error).toContain(`The damaged file is kept as ${file}.damaged`)
  expect(await call('kb_list_bases', {})).toContainEqual(expect.objectContaining({ name: 'Kept' }))
})

test('a web page becomes a document, and only http and https are fetched, after redirects too', async () => {
  let isClosed = false
  const server = createServer((request, response) => {
    if (request.url === '/away') return response.writeHead(302, { location: 'file:///etc/passwd' }).end()
    if (isClosed && request.url === '/') return response.writeHead(302, { location: '/login' }).end()
    if (request.url === '/notes') return response.writeHead(302, { location: '/notes?en' }).end()
    response.setHeader('content-type', 'text/html')
    // 退货 in the encoding of older Chinese pages.
    if (decodeURI(request.url!) === '/旧 页面?版=1') return response.end(Buffer.from('cdcbbbf5', 'hex'))
    // The last sign is cut in two, and the page packed though nobody asked for that.
    if (request.url === '/packed') {
      const page = Buffer.concat([
        Buffer.from('<meta charset="gbk">'),
        Buffer.from('cdcbbbf5cdcbbbf5cdcbbb', 'hex'),
      ])
      return response.setHeader('content-encoding', 'gzip').end(gzipSync(page))
    }
    if (request.url === '/large')
      return response.setHeader('content-encoding', 'gzip').end(gzipSync(Buffer.alloc(6e6, 'a')))
    if (request.url === '/cut')
      return response.setHeader('content-length', 99).write('Half', () => request.socket.destroy())
    // Each of them could end anywhere.
    if (request.url === '/login') return response.end('<h1>Sign in</h1>')
    if (request.url === '/notes?en')
      return response.end(`<p>Net prices</p><p>${isClosed ? 'Closed' : 'Open'}</p>`)
    if (request.url === '/rates')
      return response.end(`<input type="password"><p>USD ${isClosed ? '1.11' : '1.08'}</p>`)
    const closed = { '/inside': 'Name <input name=p type="password">', '/repaired': 'Soon' }[request.url!]
    if (closed)
      return response.end(isClosed ? closed : `<p>All that we know of prices and discounts is written here.`)
    if (request.url === '/made') return response.end(`<p>Prices</p>${'<!--'.repeat(500_000)}`)
    response.write('<meta charset="utf-8">')
    response.end(
      `<title>退货</title><svg><title>Menu</title></svg><form><nav>menu<h3>no</h3></nav><header>by Ann<h1>退货</h1></header><h2>期限</h2>
      <p>七天内可以退货。<hr>3<table><tr><td rowspan="2"><p>会员</p><td><s>9</s>30<sup>1</sup><tr><td>60</table><button>no</button><pre>select 1 -- one<br>  # two</pre><script>no()</script></form>`,
    )
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { base_id } = await call('kb_create_base', { name: 'web' })
  const { document_id } = await call('kb_add_document_from_url', { base_id, url: address })
  const chunks = await call('kb_list_chunks', { document_id })
  expect(await call('kb_list_documents', { base_id })).toMatchObject([{ title: '退货' }])
  const content =
    '七天内可以退货。\n\n3\n\n | 会员 | ~~9~~30^1\n |  | 60\n\n```\nselect 1 -- one\n  # two\n```'
  expect(chunks).toMatchObject([{ seq: 0, heading_path: '退货 > 期限', content }])
  // What was disabled stays so when the page is fetched again.
  await call('kb_set_chunk_status', { chunk_id: chunks[0].id, status: 'disabled' })
  await call('kb_refetch_document', { document_id })
  expect(await call('kb_list_chunks', { document_id })).toMatchObject([{ content, status: 'disabled' }])
  // Added once more, it is no second one.
  expect(await call('kb_add_document_from_url', { base_id, url: address })).toEqual({
    document_id,
    chunks: 1,
  })
  const notes: Record<string, unknown> = await call('kb_add_document_from_url', {
    base_id,
    url: `${address}/notes`,
  })
  const rates: Record<string, unknown> = await call('kb_add_document_from_url', {
    base_id,
    url: `${address}/rates`,
  })
  const closing = ['/inside', '/repaired'].map((path) => ({ base_id, url: address + path }))
  for (const page of closing) await call('kb_add_document_from_url', page)
  isClosed = true
  // Also one that comes at the same address, or next to nothing, leaves the text as it was.
  expect((await call('kb_add_document_from_url', closing[0])).error).toContain('asks for a password')
  expect((await call('kb_add_document_from_url', closing[1])).error).toContain('hardly any text')
  // A page that its address always led to may change, also one that lets its readers sign in.
  expect(await call('kb_refetch_document', rates)).toEqual({ chunks: 1 })
  expect(await call('kb_refetch_document', notes)).toEqual({ chunks: 1 })
  // A sign-in that the address leads to by now doesn't take the place of what the page said.
  expect((await call('kb_refetch_document', { document_id })).error).toContain(`${address}/login`)
  expect(await call('kb_list_chunks', { document_id })).toMatchObject([{ content }])
  const made = await call('kb_add_document_from_url', { base_id, url: `${address}/made` })
  expect(await call('kb_list_chunks', { document_id: made.document_id as string })).toMatchObject([
    { content: 'Prices' },
  ])
  const old = await call('kb_add_document_from_url', { base_id, url: `${address}/旧 页面?版=1` })
  expect(await call('kb_list_chunks', { document_id: old.document_id as string })).toMatchObject([
    { content: '退货' },
  ])
  const packed = await call('kb_add_document_from_url', { base_id, url: `${address}/packed` })
  expect(await call('kb_list_chunks', { document_id: packed.document_id as string })).toMatchObject([
    { content: '退货退货退\uFFFD' },
  ])
  for (const [path, reason] of Object.entries({ large: 'larger than 5 MB', cut: 'only in part' }))
    expect((await call('kb_add_document_from_url', { base_id, url: `${address}/${path}` })).error).toContain(
      reason,
    )
  const refusal = /Only http and https|not allowed/
  expect((await call('kb_add_document_from_url', { base_id, url: `${address}/away` })).error).toMatch(refusal)
  expect((await call('kb_add_document_from_url', { base_id, url: 'file:///etc/passwd' })).error).toMatch(
    refusal,
  )
  server.close()
})

test('a table names those that it is joined with', async () => {
  expect(await call('describe_table', { table_name: 'orders' })).toMatchObject({
    columns: expect.arrayContaining([{ name: 'id', type: 'integer', primary_key: true }]) as unknown,
    foreign_keys: ['FOREIGN KEY (customer_id) REFERENCES customers(id)'],
    referenced_by: ['order_items: FOREIGN KEY (order_id) REFERENCES orders(id)'],
  })
})

test('a table tells what its semantic model says of its columns', async () => {
  await shop.db
    .exec(`CREATE VIEW semantic.list_all_columns AS SELECT 'orders' AS table_name, 'public' AS table_schema,
    'status' AS column_name, 'State' AS column_display_name, 'as the bank has it' AS description, 'max' AS agg_default,
    '["paid"]'::jsonb AS sample_values, '["Zustand", "状态"]'::jsonb AS synonyms
    UNION ALL SELECT 'orders', NULL, 'id', 'Number', NULL, NULL, NULL, NULL
    UNION ALL SELECT 'orders', 'public', expr, 'Day', 'in Vienna', NULL, NULL, NULL FROM unnest(ARRAY['"at"::date', 'gone', NULL]) expr;
    CREATE TABLE IF NOT EXISTS semantic.views (view_name text PRIMARY KEY, definition jsonb);
    INSERT INTO semantic.views (view_name, definition) VALUES ('m', '{"tables": [{"base_table": {"table": "orders"}, "filters": null,
    "metrics": [{"name": "Orders", "synonyms": "Aufträge", "expr": "count(ordered_at)", "ai_hints": "in thousands"}]}, {"base_table": {"schema": "old", "table": "orders"}, "metrics": [{}]},
    {"base_table": {"table": "customers"}, "metrics": [{"name": "Buyers", "expr": "count(orders.customer_id)"}]}]}')`)
  const meant = {
    meaning: 'State, Zustand, 状态: as the bank has it',
    agg_default: 'max',
    sample_values: '["paid"]',
  }
  expect(await call('describe_table', { table_name: 'orders' })).toMatchObject({
    columns: expect.arrayContaining([{ name: 'status', type: 'text', ...meant }]) as unknown,
    metrics: [{ name: 'Orders', synonyms: 'Aufträge', expr: 'count(ordered_at)', ai_hints: 'in thousands' }],
    calculated: [{ expr: '"at"::date', meaning: 'Day: in Vienna' }],
  })
  // A newer column took the name: what is told or calculated of it may not hold.
  await shop.db.exec(`ALTER TABLE orders RENAME status TO former; ALTER TABLE orders ADD status text;
    ALTER TABLE orders ALTER ordered_at TYPE timestamp(0), ALTER customer_id TYPE bigint`)
  const { columns } = await call('describe_table', { table_name: 'orders' })
  expect(columns.filter(({ note }: { note?: string }) => note)).toMatchObject([
    { name: 'customer_id' },
    { name: 'ordered_at' },
    { name: 'status', ...meant },
  ])
  await shop.db.exec(`ALTER TABLE orders DROP status; ALTER TABLE orders RENAME former TO status;
    ALTER TABLE orders ALTER ordered_at TYPE timestamp, ALTER customer_id TYPE integer`)
  // The model names no schema, and so means no table that needs one.
  await shop.db.exec('CREATE SCHEMA archive; CREATE TABLE archive.orders (id int)')
  const readArchive = () => call('describe_table', { table_name: 'archive.orders' })
  expect(await readArchive()).not.toHaveProperty('metrics')
  await shop.db.exec('ALTER TABLE orders RENAME TO moved')
  const note = expect.stringContaining('another table') as unknown
  expect(await readArchive()).toMatchObject({ metrics: [{ note }], note_on_meanings: note })
  await shop.db.exec('ALTER TABLE moved RENAME TO orders')
  await shop.db.exec(
    'DROP SCHEMA archive CASCADE; DROP VIEW semantic.list_all_columns; DELETE FROM semantic.views',
  )
})

test('a view tells what it reads', async () => {
  await shop.db.exec("CREATE VIEW sales AS SELECT id FROM orders WHERE status <> 'returned'")
  const { query } = await call('describe_table', { table_name: 'sales' })
  expect(query).toMatch(/FROM orders\s+WHERE .*returned/)
  const columns = Array.from({ length: 500 }, (_, n) => `id AS one_of_many_columns_${n}`)
  await shop.db.exec(`CREATE VIEW wide AS SELECT ${columns.join(', ')} FROM orders WHERE id > 1`)
  const { query: start } = await call('describe_table', { table_name: 'wide' })
  const [rest = ''] = /SELECT pg_get_viewdef\(.*?\)/.exec(String(start)) ?? []
  expect(JSON.stringify(await call('execute_select_sql', { query: rest }))).toContain('id > 1')
  await shop.db.exec(`DROP VIEW sales, wide; CREATE MATERIALIZED VIEW sales AS SELECT id FROM orders;
    CREATE VIEW newest AS SELECT max(id) FROM sales`)
  for (const table_name of ['sales', 'newest'])
    expect((await call('describe_table', { table_name })).as_of).toContain('last REFRESH')
  await shop.db.exec('DROP MATERIALIZED VIEW sales CASCADE')
})

test('a table without its schema comes with others of its name', async () => {
  await shop.db.exec('CREATE SCHEMA old; CREATE TABLE old.orders (id int)')
  const describe = (table_name: string) => call('describe_table', { table_name })
  expect(await describe('orders')).toMatchObject({ schema: 'public', same_name: ['old.orders'] })
  expect(await describe('old.orders')).not.toHaveProperty('same_name')
  await shop.db.exec('DROP SCHEMA old CASCADE')
})

test('measurements are kept between calls, and rates need two of them', async () => {
  const args = {
    instance_id: sourceId,
    key: 'tavrel_conn_count,tavrel_tps,node_cpu_used_percent',
    minutes: 30,
  }
  const first = (await call('get_instance_metrics', args)).PerformanceKeys
  expect(first.map(({ Series }: { Series: unknown[] }) => Series.length)).toEqual([1, 0, 0])
  const second = (await call('get_instance_metrics', args)).PerformanceKeys
  expect(second[0].Series[0].Values).toHaveLength(2)
  // Of a moment, a rate would tell little but the measuring.
  expect(second[1].Series).toEqual([])
  const changeSamples = (change: string) =>
    changeStore('tavrel_monitoring.sqlite', `UPDATE samples SET ${change}`)
  changeSamples('at = at - 60')
  const third = (await call('get_instance_metrics', args)).PerformanceKeys
  expect(third[0].Series[0].Values).toHaveLength(3)
  expect(third[1].Series[0].Values).toHaveLength(1)
  // After a failover, another server answers at the same address; after a crash, this one counts anew.
  for (const mark of ['started', 'reset']) {
    changeSamples(`counters = json_set(counters, '$.${mark}', 1)`)
    const next = (await call('get_instance_metrics', args)).PerformanceKeys
    expect(next[1].Series[0].Values).toHaveLength(1)
  }
  changeSamples('at = at - 36000')
  const nextDay = await call('get_instance_metrics', args)
  expect(nextDay.PerformanceKeys[1].Series[0].Values).toHaveLength(1)
  expect(nextDay.unseen).toEqual([expect.stringContaining('10.0 小时')])
  // Another address may be another server, whose counters have nothing to do with these.
  await updateDataSource(sourceId, { host: 'localhost', password: 'secret-pass' })
  await writeEncryptedConfig()
  const elsewhere = (await call('get_instance_metrics', args)).PerformanceKeys
  expect(elsewhere.map(({ Series }: { Series: unknown[] }) => Series.length)).toEqual([1, 0, 0])
  expect(elsewhere[0].Series[0].Values).toHaveLength(1)
  await updateDataSource(sourceId, { host: '127.0.0.1', password: 'secret-pass' })
  await writeEncryptedConfig()
  const { error } = await call('get_instance_metrics', { key: 'node_cpu_used_percent' })
  expect(error).toMatch(/Not measured here: node_cpu.*There are: tavrel_conn_count/)
  const own = { DBInstanceId: sourceId, DBInstanceDescription: 'Shop', DBInstanceStatus: 'Running' }
  expect(await call('list_instances')).toMatchObject({ Items: [own] })
  const namesake = { name: 'Shop', host: '127.0.0.1', port: 1, user: 'postgres', database: 'logs' }
  const { id } = await createDataSource(namesake)
  await writeEncryptedConfig()
  expect((await call('list_instances')).Items[1]).toMatchObject({
    DBInstanceDescription: 'Shop (postgres@127.0.0.1:1/logs)',
    ConnectionString: '127.0.0.1:1/logs',
  })
  // Who is asked whether an agent may write there reads it, too.
  const { _meta } = (await client.listTools()).tools[0]!
  expect(_meta).toMatchObject({ 'lumet/source': { [id]: 'Shop (postgres@127.0.0.1:1/logs)' } })
  await deleteDataSource(id)
  await writeEncryptedConfig()
})

test('a running server takes over changed connections, and says what is missing', async () => {
  expect((await call('list_tables', { data_source_id: 'unknown' })).error).toContain('数据源未配置')
  const { _meta } = (await client.listTools()).tools[0]!
  const mark = (_meta!['lumet/server'] as Record<string, string>)[sourceId]
  /** As for an agent that was told of the data source before. */
  const run = async (name: string, query: string) => {
    const args = { data_source_id: sourceId, query }
    const params = { name, arguments: args, _meta: { 'lumet/server': mark } }
    return textOfResult(await client.callTool(params))
  }
  const write = () => run('execute_ontology_ddl', 'CREATE TABLE IF NOT EXISTS semantic.notes (text text)')
  expect(await write()).toMatchObject({ isError: false })
  expect((await run('execute_select_sql', 'SELECT 1 AS one')).text).toBe('[{"one": 1}]')
  await updateDataSource(sourceId, { user: 'another' })
  await writeEncryptedConfig()
  expect((await run('execute_select_sql', 'SELECT 1 AS one')).text).toContain("don't mix them")
  await updateDataSource(sourceId, { user: 'postgres' })
  await updateDataSource(sourceId, { port: 1 })
  await writeEncryptedConfig()
  expect((await write()).text).toContain('Nothing was written there')
  const { error } = await select('SELECT 1')
  expect(error).toContain('Database connection error')
  expect(error).not.toContain('secret-pass')
  await updateDataSource(sourceId, { port: shop.port })
  await writeEncryptedConfig()
  expect(await select('SELECT 1 AS one')).toEqual([{ one: 1 }])
})
