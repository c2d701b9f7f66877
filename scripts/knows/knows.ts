/*
 * Runs simulated chats against a real server program and a scripted model for the given number of
 * seconds, killing engines or ending the server between rounds. The model endpoint answers through
 * People, which thus sees what the model is told and can compare it with what the chats show. Each
 * restart gets the same environment, so port and token stay as they were.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { writeEngineSettings } from '../../tests/engine-program'
import { findFreePort } from '../../tests/free-port'
import { startModelEndpoint } from '../../tests/model-endpoint/model-endpoint'
import { startServerProgram } from '../../tests/server-program'
import { findEngines, killNow } from '../engines'
import { createRandom } from '../random'
import { MODELS, People } from './people'

const TOKEN = 'a-token-that-is-long-enough-for-this'

/** Gives the number of chats whose model was told something else than their window shows. */
export async function compareKnowledge(seconds: number, seed: number): Promise<number> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-knows-'))
  // Must be set before People reports anything: its records go to homedir(), which follows HOME on
  // POSIX systems.
  process.env.HOME = home
  const random = createRandom(seed)
  // The callback names people before its declaration. That works because it runs only when a
  // request comes in, after the constant is set.
  const model = await startModelEndpoint({ models: MODELS, fallback: (request) => people.answer(request) })
  const log = join(home, 'log.txt')
  const people = new People(random, model, (text) =>
    appendFileSync(log, `${new Date().toISOString()} ${text}\n`),
  )
  writeEngineSettings(model.url, {}, MODELS, { contextWindowSize: 100_000 })
  const env = {
    LUMET_RPC_PORT: String(await findFreePort()),
    LUMET_SERVER_TOKEN: TOKEN,
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
  }
  const start = () => startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), env)
  let server = await start()
  // Reads server at the time of the call, so the next round of work reaches the server started
  // last.
  const connect = (workspaceId?: string) => createNodeRpcClient(server.url, { token: TOKEN, workspaceId })
  await people.settle(connect())
  const end = Date.now() + seconds * 1000
  while (Date.now() < end) {
    await people.work(connect, Math.min(end, Date.now() + random.between(8000, 30_000)))
    if (random.chance(0.3)) findEngines(server.pid).forEach(killNow)
    else {
      await server.end(random.pick(['SIGTERM', 'SIGKILL']))
      appendFileSync(log, `${server.output()}\n--- restart\n`)
      server = await start()
    }
    console.log(`${people.compared} compared, ${people.found.size} differences`)
  }
  await server.end('SIGTERM')
  appendFileSync(log, server.output())
  await model.close()
  // An engine that was just starting still writes.
  await sleep(1000)
  // The folder holds the log and the records of differences, so it is removed only when there are
  // none.
  if (people.found.size === 0) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  else console.log(`What happened stands in ${home}`)
  return people.found.size
}
