/*
 * Measures the warehouse server, run as a child process and called over MCP, in two ways: a large
 * query against the same query through the bare driver, and the time to write a table into an
 * ontology that already has many against one that has few. The query goes to a Postgres server and
 * the tables to a separate shop database, each registered as a data source in a temporary home.
 * Calls run one after another, so each time belongs to one call.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { createDataSource } from '@lumet/server-core/warehouse/data-source-store'
import { buildTavrelMcpCommand, buildTavrelMcpEnv } from '@lumet/server-core/warehouse/server-launch'
import { startPostgres } from '../../tests/warehouse/postgres-server'
import { startShopDatabase } from '../../tests/warehouse/shop-database.mjs'

/**
 * Mixes types so that the rows cost something to convert: row 4 is 4, 'customer 4', 5.00, a
 * timestamp and true.
 */
const QUERY = `SELECT n AS id, 'customer ' || n AS name, n * 1.25 AS amount, now() AS at, n % 2 = 0 AS even
  FROM generate_series(1, 10000) n`
const ROUNDS = 15
const TABLES = 300

/** The same query through the database driver that the warehouse server uses, with nothing around it. */
const BARE = `
import sys, time, psycopg
times = []
for _ in range(${ROUNDS}):
    start = time.perf_counter()
    with psycopg.connect(host='127.0.0.1', port=sys.argv[1], user='postgres', dbname='postgres') as connection:
        assert len(connection.execute(sys.argv[2]).fetchall()) == 10000
    times.append(time.perf_counter() - start)
print(sorted(times)[len(times) // 2] * 1000)
`

/**
 * Sorts the array it is given in place. For 15 times it takes index 7, the eighth.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!

async function measure(client: Client, name: string, args: Record<string, unknown>): Promise<number> {
  const start = performance.now()
  const answer = await client.callTool({ name, arguments: args })
  // A tool reports its failure in the answer instead of throwing. Without this check a quick
  // failure would count as a quick success.
  if (answer.isError) throw new Error(JSON.stringify(answer))
  return performance.now() - start
}

async function measureQuery(client: Client, data_source_id: string): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    times.push(await measure(client, 'execute_select_sql', { query: QUERY, data_source_id }))
  return median(times)
}

/** How much longer a table takes to write when the ontology has many. */
async function measureGrowth(client: Client, data_source_id: string): Promise<number> {
  const times: number[] = []
  for (let n = 0; n < TABLES; n++)
    times.push(
      await measure(client, 'write_table_node', { table_name: `t${n}`, domain: 'd', data_source_id }),
    )
  // Compares tables 285 to 299 with tables 50 to 64, leaving out the first fifty writes. Medians
  // of 12 ms and 10 ms give 1.2. `slice` copies, so the sorting in `median` does not disturb the
  // order of `times`.
  return median(times.slice(-ROUNDS)) / median(times.slice(50, 50 + ROUNDS))
}

export async function bench() {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-warehouse-'))
  // Has to come before the data sources are created and the command is built, as none of those
  // calls is told the folder.
  Object.assign(process.env, { HOME: home, LUMET_RESOURCES_BASE: process.cwd() })
  const [postgres, shop] = await Promise.all([startPostgres(), startShopDatabase()])
  // Creates t0 to t299, the very names that `measureGrowth` writes.
  for (let n = 0; n < TABLES; n++)
    await shop.db.exec(`CREATE TABLE t${n} (a int, b int, c int, d int, e int)`)
  const connection = { host: '127.0.0.1', user: 'postgres', database: 'postgres' }
  const { id } = await createDataSource({ name: 'Bench', ...connection, port: postgres.port })
  const graph = await createDataSource({ name: 'Graph', ...connection, port: shop.port })
  const { command, args } = buildTavrelMcpCommand()
  const client = new Client({ name: 'bench', version: '1' })
  // The built environment is spread last, so a HOME in it would win over this one.
  await client.connect(
    new StdioClientTransport({ command, args, env: { HOME: home, ...(await buildTavrelMcpEnv()) } }),
  )
  try {
    // The command is also used as a Python interpreter here: after `-c` and the script, the port
    // and the query become `sys.argv[1]` and `[2]`. The script prints milliseconds, the unit of
    // `performance.now()`, and `Number` ignores the line break.
    const bare = Number(
      execFileSync(command, ['-c', BARE, String(postgres.port), QUERY], { encoding: 'utf8' }),
    )
    const ratio = (await measureQuery(client, id)) / bare
    const growth = await measureGrowth(client, graph.id)
    return [
      { name: 'a query of 10,000 rows, against the bare driver', ratio, limit: 3 },
      { name: 'writing the 300th table of an ontology, against the 50th', ratio: growth, limit: 1.5 },
    ]
  } finally {
    // The client goes first, while the databases that its server uses are still up.
    await client.close()
    await Promise.all([postgres.close(), shop.close()])
    rmSync(home, { recursive: true, force: true })
  }
}
