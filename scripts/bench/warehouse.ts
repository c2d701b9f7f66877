import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { createDataSource } from '@lumet/server-core/warehouse/data-source-store'
import { buildTavrelMcpCommand, buildTavrelMcpEnv } from '@lumet/server-core/warehouse/server-launch'
import { startPostgres } from '../../tests/warehouse/postgres-server'

const QUERY = `SELECT n AS id, 'customer ' || n AS name, n * 1.25 AS amount, now() AS at, n % 2 = 0 AS even
  FROM generate_series(1, 10000) n`
const ROUNDS = 15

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

async function measureCalls(client: Client, dataSourceId: string): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now()
    const call = { name: 'execute_select_sql', arguments: { query: QUERY, data_source_id: dataSourceId } }
    const answer = await client.callTool(call)
    if (answer.isError) throw new Error(JSON.stringify(answer))
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[ROUNDS >> 1]!
}

export async function bench() {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-warehouse-'))
  Object.assign(process.env, { HOME: home, LUMET_RESOURCES_BASE: process.cwd() })
  const postgres = await startPostgres()
  const connection = { host: '127.0.0.1', port: postgres.port, user: 'postgres', database: 'postgres' }
  const { id } = await createDataSource({ name: 'Bench', ...connection })
  const { command, args } = buildTavrelMcpCommand()
  const client = new Client({ name: 'bench', version: '1' })
  await client.connect(
    new StdioClientTransport({ command, args, env: { HOME: home, ...(await buildTavrelMcpEnv()) } }),
  )
  try {
    const bare = Number(
      execFileSync(command, ['-c', BARE, String(postgres.port), QUERY], { encoding: 'utf8' }),
    )
    const ratio = (await measureCalls(client, id)) / bare
    return [{ name: 'a query of 10,000 rows, against the bare driver', ratio, limit: 3 }]
  } finally {
    await client.close()
    await postgres.close()
    rmSync(home, { recursive: true, force: true })
  }
}
