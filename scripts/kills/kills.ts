/*
 * Puts a server through a given number of kills in a temporary home and returns the problems that
 * the simulated people found. Each round starts their work, ends the engine or the server at a
 * random moment, and lets the work run out before the next round or a check. The people write into
 * the same array of problems that is returned, and one seeded random source serves the kills, the
 * scripted model and the people.
 */
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { writeEngineSettings } from '../../tests/engine-program'
import { findFreePort } from '../../tests/free-port'
import {
  startModelEndpoint,
  type ChatRequest,
  type ScriptedAnswer,
} from '../../tests/model-endpoint/model-endpoint'
import { startServerProgram } from '../../tests/server-program'
import { startTelegramServer } from '../../tests/telegram-server'
import { findEngines, killNow } from '../engines'
import { createRandom, type Random } from '../random'
import { BOT_TOKEN, MODELS, People } from './people'

/** Gives what was lost, doubled or refused without a reason. */
export async function survive(kills: number, seed: number): Promise<string[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-kills-'))
  // Has to be set before settle runs: the homedir() call there reads HOME on Unix, so the
  // automation file ends up in the temporary folder.
  process.env.HOME = home
  const random = createRandom(seed)
  const model = await startModelEndpoint({ fallback: (request) => answer(random, request) })
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } }, MODELS)
  const telegram = await startTelegramServer(BOT_TOKEN)
  const env = {
    LUMET_RPC_PORT: String(await findFreePort()),
    LUMET_TELEGRAM_API_ROOT: telegram.url,
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
  }
  const log = join(home, 'servers.log')
  const start = () => startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), env)
  let server = await start()
  const problems: string[] = []
  const people = new People(random, problems, telegram)
  try {
    await people.settle(server)
    let killsSinceCheck = 0
    for (let kill = 1; kill <= kills; kill++) {
      killsSinceCheck += 1
      // Not awaited here, so that the kill falls into the middle of it. It is awaited after
      // stop(), because after an engine-only kill the server lives on and the loops would not end
      // by themselves.
      const work = people.work(server)
      await sleep(random.between(20, 1500))
      const engines = findEngines(server.pid)
      // While an engine runs, 40 of 100 kills hit the engines alone, 18 (0.6 × 0.3) the engines
      // and the server, and 42 the server alone. With no engine running, the server is ended.
      const isEngineOnly = engines.length > 0 && random.chance(0.4)
      if (isEngineOnly || random.chance(0.3)) for (const pid of engines) killNow(pid)
      if (isEngineOnly) {
        // What is under way has to cope with a new engine.
        await sleep(random.between(0, 500))
      } else {
        // Sometimes it has the time to end what it is at.
        await server.end(random.chance(0.2) ? 'SIGTERM' : 'SIGKILL')
        appendFileSync(log, `${server.output()}\n--- killed\n`)
        server = await start()
      }
      people.stop()
      await work
      if (random.chance(0.25) || kill === kills) {
        const count = problems.length
        // True if one kill happened since the last check: only then is an unanswered message
        // counted as a problem.
        await people.check(server, killsSinceCheck === 1)
        killsSinceCheck = 0
        console.log(`${kill} kills, ${people.count} chats`)
        if (problems.length > count) console.log(problems.slice(count).join('\n'))
      }
    }
    return problems
  } finally {
    await server.end('SIGKILL')
    await model.close()
    await telegram.close()
    appendFileSync(log, server.output())
    if (problems.length === 0) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
    else console.log(`What they left, with all that the servers wrote: ${home}`)
  }
}

function answer(random: Random, { tools, messages }: ChatRequest): ScriptedAnswer {
  if (!tools) return { text: 'A title' }
  const isAfterTool = messages.at(-1)!.role === 'tool'
  const delay = random.between(0, random.chance(0.2) ? 2000 : 100)
  // A tool result is answered with text alone, so one command doesn't lead straight to another.
  if (!isAfterTool && random.chance(0.3)) {
    const command = { command: `sleep ${random.between(0, 0.3).toFixed(2)}`, description: 'Wait' }
    return { delay, text: 'I look.', toolCalls: [{ name: 'run_shell_command', arguments: command }] }
  }
  return { delay, text: 'All is well, as far as I can see', pieceDelay: random.between(0, 20) }
}
