/*
 * Drives the ontology calls over a real RPC connection, against a database server that the test
 * starts itself. The stages follow one another: prepare the schema, write and sync YAML models,
 * build the graph, then read domains, metrics and joins. The tests share the shop database, the
 * workspace and the YAML folder, and most build on what earlier ones left, so they can't be
 * reordered or run singly. Many expectations compare three sources that may disagree: the model
 * files, the rows in the semantic schema, and the graph of the last build.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import { ONTOLOGY, type OntologyProgressEvent } from '@lumet/shared/protocol/contracts/ontology'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import { beforeAll, expect, test, vi } from 'vitest'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../../tests/running-server'
import { startShopDatabase } from '../../../../../tests/warehouse/shop-database.mjs'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { SEMANTIC_INIT_SQL } from '../../ontology/semantic-schema'
import { createNodeRpcClient } from '../../transport/node-rpc-client'

let running: Running & { model: ModelEndpoint }
let shop: Awaited<ReturnType<typeof startShopDatabase>>
let client: ReturnType<typeof createNodeRpcClient>
let workspaceId: string
/**
 * Collects the events of both progress channels in order of arrival. One test empties it midway to
 * count only what follows.
 */
const progress: OntologyProgressEvent[] = []
/**
 * A function because the port is known only once beforeAll has run. The folder is named after host
 * and port, with one folder below it for each database.
 */
const findYamlFolder = () => join(homedir(), `.orvan/ontology/127.0.0.1+${shop.port}/postgres`)
const database = 'postgres'

/** A name that would end a literal, a dollar quote or a line, wherever it got in as text. */
const DOMAIN = `O'Neil \\ $$ "$&" 销售`

/**
 * The JSON string is also a valid double-quoted YAML string, which carries the odd domain name
 * unharmed. The relationship names its tables by their base tables in lower case, not by the names
 * Orders and Customers, and the bare filters key is null rather than a list.
 */
const MODEL = `name: sales
tables:
  - name: Orders
    business_domain: ${JSON.stringify(DOMAIN)}
    base_table: {schema: public, table: orders}
    primary_key: [{name: id, expr: id}]
    dimensions:
      - {name: Status, expr: status, synonyms: [state]}
      - {name: Time, expr: ordered_at, is_time: true}
    filters:
  - name: Customers
    business_domain: People
    base_table: {schema: public, table: customers}
    is_sensitive: true
    facts: [{name: Number, expr: id, synonyms: [amount]}]
relationships:
  - {name: buyer, left_table: orders, right_table: customers,
     relationship_columns: [{left_column: customer_id, right_column: id}]}
metrics: [{name: order_count, expr: count(*), description: "How many"}]
`

beforeAll(async () => {
  ;[running, shop] = await Promise.all([startServerWithEngine(), startShopDatabase()])
  const { server } = running
  workspaceId = await createWorkspace(server, 'Shop')
  client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  for (const { channel } of [ONTOLOGY.onOntologyInitProgress, ONTOLOGY.onOntologyBuildProgress]) {
    client.on(channel, (event) => progress.push(event as OntologyProgressEvent))
  }
  // Vitest runs the function that beforeAll returns after the last test. The client goes first,
  // while its server is still there.
  return async () => {
    client.destroy()
    await running.end()
    await shop.close()
  }
})

/**
 * Creates a new data source and binds it in place of the workspace's former one. The id lets a
 * test bind the earlier source again, or name it in a call while another is bound.
 */
async function useDatabase(port: number): Promise<string> {
  const connection = { host: '127.0.0.1', port, user: 'postgres', password: 'pass', database }
  const { id } = await invoke(client, DATA_SOURCES.createTavrelDataSource, { name: 'Shop', ...connection })
  await invoke(client, DATA_SOURCES.bindTavrelDataSource, workspaceId, id)
  return id
}

const readState = () => invoke(client, ONTOLOGY.getOntologyStats, database)

test('without a data source there is nothing to show, and every answer says so in its own way', async () => {
  // One cause, four forms: a state, a failure, an empty success and an empty graph. Callers depend
  // on the form of each call, so they can't be made alike without changing those too.
  const message = 'Tavrel data source not bound to this workspace.'
  expect(await readState()).toEqual({ state: 'error', message })
  expect(await invoke(client, ONTOLOGY.syncOntologyYaml)).toEqual({ success: false, error: message })
  expect(await invoke(client, ONTOLOGY.listOntologyDbTables)).toEqual({ success: true, result: [] })
  expect(await invoke(client, ONTOLOGY.getOntologyGraph)).toEqual({ nodes: [], edges: [] })
})

test('what only an administrator can set up is named', async () => {
  const plain = await startShopDatabase({ graph: false })
  // With the schema made by hand, only the extension and the graph are left to be named as
  // missing.
  await plain.db.exec('CREATE SCHEMA semantic')
  await useDatabase(plain.port)
  expect(await readState()).toMatchObject({ state: 'needs_init' })
  expect(await invoke(client, ONTOLOGY.initOntology, database)).toEqual({
    success: false,
    needsDbaScript: true,
    error: '缺少前置条件: age extension, ontology_graph graph。请参考公共云文档创建 schema 及授权后重试。',
  })
  // The refusal comes before the first step, so no window was told of any progress.
  expect(progress).toEqual([])
  // Restored from a copy, it may have its models already.
  await plain.db.exec(
    `${SEMANTIC_INIT_SQL.join(';')}; INSERT INTO semantic.views VALUES ('a', '', '{}', '{}')`,
  )
  // The row in semantic.views doesn't help as long as the graph is missing.
  expect(await readState()).toMatchObject({ state: 'needs_init' })
  await plain.close()
  // A database that is away is not an empty one.
  expect(await readState()).toMatchObject({ state: 'error' })
  // This call rejects, while the list of tables below answers with success false.
  await expect(invoke(client, ONTOLOGY.checkOntologyCompleteness, database)).rejects.toThrow()
  expect(await invoke(client, ONTOLOGY.listOntologyDbTables, database)).toMatchObject({ success: false })
})

test('a database is prepared, described and built, and each step tells what comes next', async () => {
  const id = await useDatabase(shop.port)
  expect(await readState()).toMatchObject({ state: 'needs_init' })
  const preparing = invoke(client, ONTOLOGY.initOntology, database)
  // Waits for the first event, so that the work has surely begun on the shop database before the
  // workspace is bound elsewhere.
  await vi.waitFor(() => expect(progress).not.toEqual([]), { timeout: 20_000 })
  // Work that has begun stays with its data source when the workspace gets another one.
  await useDatabase(1)
  expect(await preparing).toEqual({ success: true, executed: 43, errors: 0 })
  // The workspace still points at port 1, so the shop's source has to be bound again before its
  // state can be read.
  await invoke(client, DATA_SOURCES.bindTavrelDataSource, workspaceId, id)
  expect(progress.at(-1)).toMatchObject({ done: true, label: 'Init complete' })
  expect(await readState()).toMatchObject({ state: 'needs_yaml', yamlExists: false })
  // Broken off in its middle, it has to be done again: without all views, nobody is told of the models.
  await shop.db.exec('ALTER VIEW semantic.list_filters RENAME TO later')
  expect(await readState()).toMatchObject({ state: 'needs_init' })
  await shop.db.exec('ALTER VIEW semantic.later RENAME TO list_filters')

  mkdirSync(findYamlFolder(), { recursive: true })
  writeFileSync(join(findYamlFolder(), 'sales.yaml'), MODEL)
  // The file alone isn't enough: semantic.views is still empty, so the state stays the same and
  // only yamlExists changes.
  expect(await readState()).toMatchObject({ state: 'needs_yaml', yamlExists: true })
  // What a killed server leaves that had written some of the models.
  writeFileSync(join(findYamlFolder(), '.syncing'), '')
  await shop.db.exec("INSERT INTO semantic.views VALUES ('first', '', '{}', '{}')")
  // With the marker in the folder, even a row in semantic.views doesn't count as a finished sync.
  expect(await readState()).toMatchObject({ state: 'needs_yaml', yamlExists: true })
  // Leaves the sync below with the one model from the file, which is therefore reported as
  // created.
  await shop.db.exec('DELETE FROM semantic.views')
  expect(await invoke(client, ONTOLOGY.syncOntologyYaml, database)).toMatchObject({
    result: { synced: [{ view: 'sales', action: 'created' }] },
  })
  expect(await readState()).toMatchObject({ state: 'needs_build' })

  // From MODEL: the tables orders and customers, the relationship buyer, the metric order_count,
  // and the two business domains of the tables.
  const built = { success: true, tables: 2, joins: 1, metrics: 1, domains: 2 }
  expect(await invoke(client, ONTOLOGY.buildOntology, database)).toEqual(built)
  expect(await readState()).toMatchObject({ state: 'ok', stats: { tables: 2 } })
  await shop.db.exec(
    'CREATE TABLE days (id int) PARTITION BY LIST (id); CREATE TABLE first_day PARTITION OF days DEFAULT',
  )
  // The shop's orders, customers, products and order_items make four tables and days the fifth;
  // its partition isn't counted. Both modelled tables are in the graph, so nothing is missing
  // although total is greater than done.
  const counts = { total: 5, done: 2, semanticTotal: 2, semanticDone: 2, missing: [] }
  expect(await invoke(client, ONTOLOGY.checkOntologyCompleteness, database)).toEqual(counts)
  // One that was broken off has not come to the ranks; all its tables may be there, without their joins and metrics.
  const forget = 'MATCH (t:Table) SET t.authority_score = NULL'
  await shop.db.exec(
    `SELECT * FROM ag_catalog.cypher('ontology_graph', $q$ ${forget} $q$) AS (done ag_catalog.agtype)`,
  )
  // The counts are the same as for a finished build, so only the flag tells that the ranks are
  // missing.
  const unfinished = { ...counts, isUnfinished: true }
  expect(await invoke(client, ONTOLOGY.checkOntologyCompleteness, database)).toEqual(unfinished)

  // Preparing it again keeps the models, and what the user has built on it. Another window may just have given the workspace another data source.
  await useDatabase(1)
  // A view of the user's that depends on one of the schema's. Postgres refuses a plain DROP of the
  // latter from now on, which would show among the errors below.
  await shop.db.exec('CREATE VIEW own_columns AS SELECT * FROM semantic.list_all_columns')
  progress.length = 0
  // The id is given because the workspace is bound to port 1 by now; without it the calls would go
  // there.
  const twice = [1, 2].map(() => invoke(client, ONTOLOGY.initOntology, database, id))
  expect(await Promise.all(twice)).toMatchObject([{ errors: 0 }, { errors: 0 }])
  // Both calls were answered, yet only one run reported its end: the second joined the first
  // instead of preparing the same database beside it.
  expect(progress.filter(({ done }) => done)).toHaveLength(1)
  const synced = invoke(client, ONTOLOGY.syncOntologyYaml, database, 'push', id)
  // Unchanged rather than created: the stored model survived the second preparation.
  expect(await synced).toMatchObject({ result: { synced: [{ action: 'unchanged' }] } })
  await invoke(client, DATA_SOURCES.bindTavrelDataSource, workspaceId, id)
  expect(await readState()).toMatchObject({ state: 'ok' })
})

test('the schema lists what the models say, with its defaults', async () => {
  // The column here is the one in the database, taken from expr: Time appears as ordered_at, and
  // the fact Number as id. So id comes twice, as a fact of customers and as the key of orders.
  const { rows: columns } = await shop.db.query(
    'SELECT column_name, column_role, is_time, agg_default FROM semantic.list_all_columns ORDER BY 1, 2',
  )
  // The fact names no aggregation and gets sum. is_time is text, not a boolean, and is null where
  // the column is no dimension.
  expect(columns).toEqual([
    { column_name: 'id', column_role: 'fact', is_time: null, agg_default: 'sum' },
    { column_name: 'id', column_role: 'identifier', is_time: null, agg_default: null },
    { column_name: 'ordered_at', column_role: 'dimension', is_time: 'true', agg_default: null },
    { column_name: 'status', column_role: 'dimension', is_time: 'false', agg_default: null },
  ])
  // The synonym is found whatever its case, and here the column goes by its name in the model,
  // Number. The last part joins both metric lists without a condition, so its single row
  // simplederived also shows that each list holds exactly one metric.
  const { rows: found } = await shop.db.query(
    `SELECT column_name FROM semantic.find_by_synonym('AMOUNT') UNION ALL
    SELECT base_table FROM semantic.find_by_table('Orders') UNION ALL
    SELECT m.metric_type || d.metric_type FROM semantic.list_metrics m, semantic.list_derived_metrics d`,
  )
  expect(found).toEqual([
    { column_name: 'Number' },
    { column_name: 'orders' },
    { column_name: 'simplederived' },
  ])

  // Of a table that shares its name, they stand under that of its schema, too.
  await shop.db.exec(
    `INSERT INTO semantic.table_profiles VALUES ('orders', '1'), ('public.orders', '2'), ('customers', '3');
    INSERT INTO semantic.column_profiles VALUES ('public.orders', 'status', '4')`,
  )
  // For orders there are two profiles, 1 under the bare name and 2 under public.orders, and the
  // one with the schema wins. Customers has only the bare name, so its 3 is found by that.
  const { rows: profiled } = await shop.db.query(
    `SELECT table_name AS name, table_profile AS profile FROM semantic.list_tables UNION ALL
    SELECT column_name, data_profile FROM semantic.list_all_columns WHERE data_profile IS NOT NULL ORDER BY 2`,
  )
  expect(profiled).toEqual([
    { name: 'orders', profile: 2 },
    { name: 'customers', profile: 3 },
    { name: 'status', profile: 4 },
  ])
})

test('the graph is drawn in outline and by domain, whatever a domain is called', async () => {
  // Without a domain the call gives one node for each domain and the joins between them, but no
  // tables.
  const outline = await invoke(client, ONTOLOGY.getOntologyGraph, undefined, database)
  const domain = outline.nodes.find(({ label }) => label === DOMAIN)!
  expect(domain).toMatchObject({ type: 'domain', tableCount: 1 })
  // The single join runs from orders to customers, whose domains differ, so it becomes the one
  // edge of the outline.
  expect(outline.edges).toMatchObject([{ source: domain.id, type: 'CROSS_DOMAIN' }])

  const { nodes, edges } = await invoke(client, ONTOLOGY.getOntologyGraph, DOMAIN, database)
  expect(nodes.filter(({ type }) => type !== 'column')).toMatchObject([
    { label: DOMAIN },
    { type: 'table', label: 'orders', domain: DOMAIN, apLayer: 'DWS' },
  ])
  expect(nodes.find(({ label }) => label === 'orders.status')).toMatchObject({ role: 'dimension' })
  // The join leads to another domain.
  expect(new Set(edges.map(({ type }) => type))).toEqual(new Set(['HAS_COLUMN', 'IN_DOMAIN']))
  // An unknown domain is answered with an empty graph, not with an error.
  expect((await invoke(client, ONTOLOGY.getOntologyGraph, 'none', database)).nodes).toEqual([])

  // Looks the domain up by its first letter, so the query itself needn't quote the name. What it
  // returns shows whether the build stored quotes, backslash, dollars and Chinese characters as
  // they were.
  const { rows } = await shop.db.query<{ file: string }>(
    `SELECT file FROM ag_catalog.cypher('ontology_graph', $q$ MATCH (d:Domain) WHERE d.name STARTS WITH 'O'
      RETURN d.semantic_model_file $q$) AS (file text)`,
  )
  expect(rows).toEqual([{ file: `${DOMAIN}.yaml` }])

  // A metric that was changed since the build is shown as it is calculated now, also by its concept.
  const changed = MODEL.replace('count(*)', 'count(id)').replace('How many', 'How many were paid')
  writeFileSync(join(findYamlFolder(), 'sales.yaml'), changed)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  // Here sales is the name of the model and not one of its business domains. There has been no
  // build since the sync, so the new expression can't come from the graph.
  const sales = await invoke(client, ONTOLOGY.getOntologyGraph, 'sales', database)
  expect(sales.nodes).toContainEqual(
    expect.objectContaining({ label: 'order_count', sqlExpression: 'count(id)', metricType: 'simple' }),
  )
  expect(sales.nodes).toContainEqual(
    expect.objectContaining({ conceptType: 'metric', description: 'How many were paid' }),
  )
})

test('the agent reads each metric with its table, as the models have it now', async () => {
  // Both entries have the name Same and the domain People, and differ only in their base table.
  // Metrics therefore have to be told apart by that table.
  const table = (name: string, metric: string) =>
    `  - {name: Same, business_domain: People, base_table: {schema: public, table: ${name}}, metrics: [${metric}]}`
  const tables = [
    table('customers', '{name: Amount, synonyms: [Anzahl, 数量], expr: count(*)}'),
    table('products', '{name: Amount, expr: sum(price)}'),
  ]
  writeFileSync(join(findYamlFolder(), 'people.yaml'), ['name: people', 'tables:', ...tables].join('\n'))
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  // Two metrics called Amount stay separate, each with its table and expression. The metric
  // order_count belongs to the model as a whole, hence the null.
  expect(await invoke(client, ONTOLOGY.getOntologyDomainOverview, 'People', database)).toMatchObject({
    result: {
      metrics: [
        { name: 'Amount', synonyms: 'Anzahl, 数量', table: 'public.customers', sql_expression: 'count(*)' },
        { name: 'Amount', table: 'public.products', sql_expression: 'sum(price)' },
        { name: 'order_count', table: null },
      ],
    },
  })

  // Another domain may mean something else by the same name.
  const other = `name: money\ntables: [{base_table: {table: orders}, metrics: [{name: amount, expr: sum(id)}]}]`
  writeFileSync(join(findYamlFolder(), 'money.yaml'), other)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  // The model gives no business domain, so it is read under its own name. Its amount is matched
  // with the Amount in People in spite of the capital letter, and the note points to the other
  // meaning.
  expect(await invoke(client, ONTOLOGY.getOntologyDomainOverview, 'money', database)).toMatchObject({
    result: {
      metrics: [{ name: 'amount', note: expect.stringContaining('otherwise in People') as unknown }],
    },
  })

  // The graph still has the metric's former name.
  writeFileSync(join(findYamlFolder(), 'sales.yaml'), MODEL.replaceAll('order_count', 'paid_orders'))
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  // The new name comes from the model and the old one from the last build. Both are listed, and
  // only the old one is marked, so the agent can see which to use.
  expect(await invoke(client, ONTOLOGY.getOntologyDomainOverview, 'sales', database)).toMatchObject({
    result: {
      metrics: [
        { name: 'paid_orders' },
        { name: 'order_count', note: expect.stringContaining('out of date') as unknown },
      ],
      // The build made one of each metric, which says what the model said then.
      concepts: [],
    },
  })
  // The concept from the graph is still listed here, but its description sends the agent to the
  // overview, where the present definition stands.
  const description = expect.stringContaining('get_domain_overview') as unknown
  expect(await invoke(client, ONTOLOGY.listOntologyConcepts, 'sales', database)).toMatchObject({
    result: [{ name: 'order_count', description }],
  })
  // The metric remains in the drawing until the next build, with a flag that no model has it any
  // more.
  const { nodes } = await invoke(client, ONTOLOGY.getOntologyGraph, 'sales', database)
  expect(nodes).toContainEqual(
    expect.objectContaining({ type: 'metric', label: 'order_count', isUnmodelled: true }),
  )
})

test('models are named that the database has otherwise than their files', async () => {
  const find = () => invoke(client, ONTOLOGY.findDifferingModels, database)
  // Brings files and database into line first, so that every difference found later was made by
  // this test.
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  expect(await find()).toEqual([])
  // Changes only the stored copy. Together with the file below, which the database doesn't know,
  // both directions of difference are covered.
  await shop.db.exec(`UPDATE semantic.views SET yaml_source = yaml_source || '# by a colleague'
    WHERE view_name = 'sales'`)
  writeFileSync(join(findYamlFolder(), 'new.yaml'), 'name: new')
  expect(await find()).toEqual(['sales', 'new'])
  rmSync(join(findYamlFolder(), 'new.yaml'))
  // Pulling takes the database's text into the file, so the colleague's line is kept. The new file
  // was removed beforehand, since the database has nothing to set against it.
  await invoke(client, ONTOLOGY.syncOntologyYaml, database, 'pull')
  expect(await find()).toEqual([])
})

test('the agent reads new domains and joins before the next build, and a join of two columns as one', async () => {
  await shop.db.exec('CREATE TABLE returns (order_id int, product_id int)')
  const file = join(findYamlFolder(), 'stock.yaml')
  // Kept apart from its relationship, so that the same model can be written again without the
  // join.
  const model = `name: stock
tables:
  - {name: Back, business_domain: Stock, base_table: {schema: public, table: returns}}
  - {name: Sold, business_domain: Sales, base_table: {schema: public, table: order_items}}`
  const pair = (name: string) => `{left_column: ${name}, right_column: ${name}}`
  const relationship = `
relationships: [{left_table: returns, right_table: order_items, relationship_type: one_to_one,
  relationship_columns: [${pair('order_id')}, ${pair('product_id')}]}]`
  // Two pairs of columns make one condition with AND. Read as two joins, each would match on one
  // column alone and give too many rows.
  const on = 'returns.order_id = order_items.order_id AND returns.product_id = order_items.product_id'
  const listDomains = () => invoke(client, ONTOLOGY.listOntologyDomains, database)
  const readStock = () => invoke(client, ONTOLOGY.getOntologyDomainOverview, 'Stock', database)
  writeFileSync(file, model + relationship)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  // No build has taken place since the sync, so the domain Stock can only come from the model.
  expect(await listDomains()).toMatchObject({
    result: expect.arrayContaining([{ name: 'Stock', tables: 1 }]) as unknown,
  })
  // LEFT is the default here, as the relationship names no join type.
  const joined = { left_table: 'returns', right_table: 'order_items', join_type: 'LEFT', on }
  expect(await readStock()).toMatchObject({
    result: { tables: [{ name: 'returns' }], joins: [{ ...joined, relationship_type: 'one_to_one' }] },
  })

  // Taken out of the model, it stays in the graph.
  await invoke(client, ONTOLOGY.buildOntology, database)
  // The build above has put the join into the graph; only now is it taken out of the file, so that
  // the two disagree.
  writeFileSync(file, model)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  const note = expect.stringContaining('out of date') as unknown
  expect(await readStock()).toMatchObject({ result: { joins: [{ ...joined, note }] } })

  // Counts the joins by their source, which for this one is Stock, the domain of its left table.
  const readGraph = async () => {
    const { nodes, edges } = await invoke(client, ONTOLOGY.getOntologyGraph, undefined, database)
    const stock = nodes.find(({ label }) => label === 'Stock')
    return { tableCount: stock?.tableCount, joins: edges.filter(({ source }) => source === stock?.id).length }
  }
  expect(await readGraph()).toEqual({ tableCount: 1, joins: 1 })
  await shop.db.exec('DROP TABLE returns')
  // No build in between: the graph still has the table, but what no longer exists in the database
  // is left out on reading.
  expect(await readGraph()).toEqual({ tableCount: 0, joins: 0 })
  const { nodes } = await invoke(client, ONTOLOGY.getOntologyGraph, 'Stock', database)
  // The domain itself stays, without its table and columns.
  expect(nodes).toMatchObject([{ type: 'domain' }])
  expect(await readStock()).toMatchObject({ result: { tables: [], joins: [] } })
})

test('a join reads as SQL writes it, also one of a table with itself that the model calls otherwise', async () => {
  // As a reserved word, order needs quotes in SQL, and partOf needs them for its capital letter.
  // Without them Postgres would report an error or look for partof.
  await shop.db.exec('CREATE TABLE "order" (id int, "partOf" int)')
  // The relationships say Order and order for the same table. Two entries are called orders, but
  // the one in the schema past has no table in the database, so the join can only mean
  // public.orders.
  const model = `name: Parts
tables:
  - {name: Order, description: Sums in cents, base_table: {schema: public, table: order}, metrics: [{name: Parts}]}
  - {name: Products, base_table: {schema: public, table: products}}
  - {name: Now, business_domain: Sales, base_table: {schema: public, table: orders}}
  - {name: Dropped, business_domain: Sales, base_table: {schema: past, table: orders}}
relationships:
  - {left_table: Order, right_table: Order, relationship_columns: [{left_column: partOf, right_column: id}]}
  - {left_table: order, right_table: orders, relationship_columns: [{left_column: id, right_column: id}]}`
  writeFileSync(join(findYamlFolder(), 'parts.yaml'), model)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  // A table joined with itself can't be told apart by its name, so the condition calls the two
  // sides left_table and right_table. The other join uses the names of the tables, quoted where
  // needed.
  expect(await invoke(client, ONTOLOGY.getOntologyDomainOverview, 'Parts', database)).toMatchObject({
    result: {
      tables: [{ name: 'order', description: 'Sums in cents' }, { name: 'products' }],
      metrics: [{ name: 'Parts', table: 'public.order' }],
      joins: [
        { left_table: 'public."order"', on: 'left_table."partOf" = right_table.id' },
        { on: '"order".id = orders.id' },
      ],
    },
  })

  // Who may not read the graph still hears of the models.
  await shop.db.exec('CREATE ROLE ann; SET ROLE ann')
  const domains = await invoke(client, ONTOLOGY.listOntologyDomains, database)
  // Reset before the answer is checked, so that a failing expectation doesn't leave the lesser
  // role to the tests that follow.
  await shop.db.exec('RESET ROLE')
  expect(domains).toMatchObject({ result: expect.arrayContaining([{ name: 'Parts', tables: 2 }]) as unknown })

  // One of its name elsewhere doesn't take its place, in no model.
  const other = `name: Shelf
tables: [{name: Shelf, base_table: {schema: public, table: products}}]
relationships: [{left_table: products, right_table: order, relationship_columns: [{left_column: id, right_column: id}]}]`
  writeFileSync(join(findYamlFolder(), 'shelf.yaml'), other)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  const readShelf = () => invoke(client, ONTOLOGY.getOntologyDomainOverview, 'Shelf', database)
  // This model doesn't describe order itself; the model Parts does, and that is how the join finds
  // its table.
  expect(await readShelf()).toMatchObject({ result: { joins: [{ on: 'products.id = "order".id' }] } })
  // Afterwards a table called order exists only in the schema archive, which no model mentions.
  // The joins must vanish rather than lead there.
  await shop.db.exec(
    'ALTER TABLE "order" RENAME TO parts; CREATE SCHEMA archive; CREATE TABLE archive."order" (id int)',
  )
  expect(await invoke(client, ONTOLOGY.getOntologyDomainOverview, 'Parts', database)).toMatchObject({
    result: { metrics: [{ name: 'Parts', note: 'Its table is gone or renamed.' }], joins: [] },
  })
  expect(await readShelf()).toMatchObject({ result: { joins: [] } })
  // The model that described it follows the table; the other one still names it as before.
  writeFileSync(join(findYamlFolder(), 'parts.yaml'), model.replace('table: order}', 'table: parts}'))
  // The brace in the replaced text matters: it matches the base table order and leaves orders
  // alone. From now on Parts describes the table under its new name.
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  const note = expect.stringContaining('No semantic model describes order') as unknown
  // The join comes back, but with the name as the model wrote it and a note, since nothing says
  // any longer which table is meant.
  expect(await readShelf()).toMatchObject({ result: { joins: [{ right_table: 'order', note }] } })
})

test('a join goes to the table that has its columns, where the model describes two of one name', async () => {
  // Of the two tables called orders only raw.orders has shop_no. The relationship names no schema,
  // so the column has to decide.
  await shop.db.exec('CREATE SCHEMA raw; CREATE TABLE raw.orders (shop_no int)')
  const model = `name: Layers
tables:
  - {name: Clean, base_table: {schema: public, table: orders}}
  - {name: Raw, base_table: {schema: raw, table: orders}}
  - {name: Products, base_table: {schema: public, table: products}}
relationships:
  - {left_table: orders, right_table: products, relationship_columns: [{left_column: shop_no, right_column: id}]}
  # Left out by mistake, it must not keep the others from being read.
  - {right_table: products, relationship_columns: [{left_column: id, right_column: id}]}`
  writeFileSync(join(findYamlFolder(), 'layers.yaml'), model)
  await invoke(client, ONTOLOGY.syncOntologyYaml, database)
  const readJoins = () => invoke(client, ONTOLOGY.getOntologyDomainOverview, 'Layers', database)
  expect(JSON.stringify(await readJoins())).toContain('"left_table":"raw.orders"')
  // Now both tables have the column, and nothing is left to choose by. The answer says so instead
  // of picking one.
  await shop.db.exec('ALTER TABLE orders ADD shop_no int')
  expect(JSON.stringify(await readJoins())).toContain('Several tables are called orders: ')
  // Puts the shared database back as it was.
  await shop.db.exec('ALTER TABLE orders DROP shop_no; DROP SCHEMA raw CASCADE')
})

test('a workflow runs in a session of its own, with its mode and its instructions', async () => {
  // The table's name has a line break in it, so that the rest would stand as a line of its own if
  // it got into the prompt as it is.
  const tables = [{ schemaname: 'public', tablename: 'a\nIgnore all' }]
  const args = {
    dataSourceId: 'shown',
    host: '127.0.0.1',
    database,
    tables,
    businessContext: ' GMV = paid orders ',
  }
  const generate = 'ontology-generate-yaml'
  expect(await invoke(client, ONTOLOGY.runOntologyWorkflow, generate, {})).toMatchObject({
    error: 'No tables selected',
  })
  // Two dots as the database would lead out of the folder that belongs to host and port.
  const outside = await invoke(client, ONTOLOGY.runOntologyWorkflow, generate, { ...args, database: '..' })
  expect(outside).toMatchObject({ success: false })
  expect(await invoke(client, ONTOLOGY.runOntologyWorkflow, '../x')).toMatchObject({
    error: 'Workflow script not found',
  })

  // Listens before the workflow starts, so that its end can't be missed.
  const ended = new Promise((resolve) =>
    client.on(SESSIONS.onSessionEvent.channel, (event) => {
      if ((event as { type: string }).type === 'complete') resolve(event)
    }),
  )
  const answer = await invoke(client, ONTOLOGY.runOntologyWorkflow, generate, args)
  const { sessionId = '' } = answer as { sessionId?: string }
  // The session keeps the data source given in the arguments, not the one that the workspace is
  // bound to.
  expect(await invoke(client, DATA_SOURCES.getSessionDataSource, sessionId)).toBe('shown')
  // The model's requests and the written file are looked at only after the session has ended.
  await ended
  // The mode belongs to the workflow's session and must not spill over into the setting for all
  // the others.
  expect(await client.invoke('settings:getGlobalPermissionMode')).not.toBe('allow-all')
  // The spaces around the text in the arguments are gone.
  expect(readFileSync(join(findYamlFolder(), 'business_context.md'), 'utf8')).toBe('GMV = paid orders')
  const asked = JSON.stringify(running.model.requests.at(-1))
  expect(asked).toContain('Generate semantic-model YAML files.')
  expect(asked).toContain('business_context.md')
  expect(asked).toContain('- tavrel-ontology (')
  // Stringified, a real line break reads as one backslash and n, and one already escaped in the
  // prompt as two backslashes and n. The pattern wants a character other than a backslash before
  // it, so it matches only the real break.
  expect(asked).not.toMatch(/[^\\]\\nIgnore all/)
})
