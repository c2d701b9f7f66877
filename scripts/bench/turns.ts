/*
 * Runs the built server against a model of its own and takes two ratios: the delay of streamed
 * turns with twenty sessions against one, and the server's memory after many turns against few.
 * One client without a workspace creates it, and a second one bound to that workspace creates the
 * sessions and drives the turns. The delays are taken first, then the memory, all on the same
 * server process.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { writeEngineSettings } from '../../tests/engine-program'
import { startServerProgram } from '../../tests/server-program'
import { startClockModel } from '../clock-model'
import { median } from '../median'
import { measureDelays, measureMemory, runTurns } from '../server-turns'

const SESSIONS = 20
const ROUNDS = 5

/** What the server costs a running turn, and what turns leave behind in it. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-turns-'))
  // Set on this process before the settings are written and the server starts, since neither call
  // is handed the folder.
  process.env.HOME = home
  const model = await startClockModel()
  writeEngineSettings(model.url)
  // Port 0 lets the system pick a free port for the inspector. Node prints the address it got, and
  // the memory measurements below are given the server's output.
  const server = await startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), {
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
    NODE_OPTIONS: '--inspect=127.0.0.1:0',
  })
  const { url, token } = server
  const visitor = createNodeRpcClient(url, { token })
  const { id: workspaceId } = (await visitor.invoke('server:createWorkspace', 'Bench')) as { id: string }
  const client = createNodeRpcClient(url, { token, workspaceId })
  try {
    const ids: string[] = []
    while (ids.length < SESSIONS) {
      ids.push(((await client.invoke('sessions:create', workspaceId)) as Session).id)
    }
    // Turns before the first measurement, so that the delays do not include what only first turns
    // cost.
    await runTurns(client, ids, SESSIONS, 'Hello')
    const [alone, together]: [number[], number[]] = [[], []]
    for (let round = 0; round < ROUNDS; round++) {
      // One session and all of them take turns within each round, so that a drift of the machine
      // over time touches both lists alike.
      alone.push(...(await measureDelays(client, ids.slice(0, 1))))
      together.push(...(await measureDelays(client, ids)))
    }
    await runTurns(client, ids, 100, 'Hello')
    const before = await measureMemory(server.output())
    // With the hundred above this makes the 1,000 of the result's name. Growth from 100 MB to 120
    // MB would give 1.2, just at the limit.
    await runTurns(client, ids, 900, 'Hello')
    const after = await measureMemory(server.output())
    return [
      {
        name: `from the model to the page with ${SESSIONS} sessions streaming, against one`,
        ratio: median(together) / median(alone),
        limit: 3,
      },
      { name: "the server's memory after 1,000 turns, against 100", ratio: after / before, limit: 1.2 },
    ]
  } finally {
    // The clients go before the server they talk to, and the folder goes last, when the server has
    // ended.
    for (const each of [visitor, client]) each.destroy()
    await server.end('SIGTERM')
    model.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}
