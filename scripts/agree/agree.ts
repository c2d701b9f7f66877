import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { ActiveSessionInfo } from '@lumet/shared/protocol/session-requests'
import { appendFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { writeEngineSettings } from '../../tests/engine-program'
import { findLastingPort } from '../../tests/free-port'
import { startModelEndpoint } from '../../tests/model-endpoint/model-endpoint'
import { startServerProgram, type RunningServer } from '../../tests/server-program'
import { findEngines, killNow } from '../engines'
import { createRandom } from '../random'
import { answer } from './answers'
import { compareViews, type View } from './differences'
import { openLine } from './line'
import { openWindow } from './open-windows'

const PEOPLE = ['ann', 'bob', 'cy']
const TOKEN = 'a-token-that-is-long-enough-for-this'
const MODELS = ['scripted-model', 'other-model']
const QUIET_TIMEOUT_MS = 90_000

/** Gives the number of differences, and says each once. */
export async function agree(seconds: number, seed: number): Promise<number> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-agree-'))
  process.env.HOME = home
  const log = join(home, 'log.txt')
  const random = createRandom(seed)
  const model = await startModelEndpoint({ models: MODELS, fallback: (request) => answer(random, request) })
  writeEngineSettings(model.url, {}, MODELS)
  const port = await findLastingPort()
  const start = () =>
    startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), {
      LUMET_RPC_PORT: String(port),
      LUMET_SERVER_TOKEN: TOKEN,
      ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
    })
  let server = await start()
  const restart = async (signal: NodeJS.Signals) => {
    await server.end(signal)
    appendFileSync(log, `${server.output()}\n--- ${signal}\n`)
    await sleep(random.between(0, 2000))
    server = await start()
  }

  const workspaceIds = await createWorkspaces(server, home)
  const windows = await Promise.all(
    PEOPLE.map(async (name, index) => {
      const line = await openLine(port, (is) => page.setForgotten(is))
      const url = `ws://127.0.0.1:${line.port}`
      // The first sits at the server's own machine.
      const mode = index === 0 ? ('local' as const) : ('remote' as const)
      const page = openWindow({ url, token: TOKEN, workspaceId: workspaceIds[0]!, name, mode, random }, log)
      await page.start()
      return { name, line, page }
    }),
  )

  let isWorking = false
  const underWay = new Set<Promise<void>>()
  const work = async ({ page }: (typeof windows)[number]) => {
    while (isWorking) {
      const step = page.takeStep().finally(() => underWay.delete(step))
      underWay.add(step)
      // Not all wait for the answer.
      if (random.chance(0.6)) await Promise.race([step, sleep(2000)])
      await sleep(random.between(0, random.chance(0.3) ? 1500 : 200))
    }
  }
  const disturb = async ({ line }: (typeof windows)[number]) => {
    while (isWorking) {
      await sleep(random.between(500, 6000))
      await line.trouble(random)
    }
  }

  /** What a window shows that was opened only now, once it has read everything. */
  const readAnew = async (workspaceId: string, name: string, usesEngineIds = false): Promise<View> => {
    const page = openWindow({ url: server.url, token: TOKEN, workspaceId, name, mode: 'local', random }, log)
    await page.start()
    let view: View
    let next = await page.read(true, usesEngineIds)
    do {
      await sleep(1000)
      view = next
      next = await page.read(true, usesEngineIds)
    } while (!isDeepStrictEqual(view, next))
    page.close()
    return view
  }

  /** A window may still be reading: only what lasts is a difference. */
  const compare = async (
    readShown: () => Promise<View>,
    readTruth: () => Promise<View>,
  ): Promise<string[]> => {
    for (let attempt = 1; ; attempt++) {
      const truth = await readTruth()
      const differences = compareViews(await readShown(), truth)
      if (differences.length === 0 || attempt === 3) return differences
      await sleep(2000)
    }
  }

  const known = new Set<string>()
  const report = (who: string, differences: string[]) => {
    for (const difference of differences) {
      // The same fault shows in many chats.
      const kind = `${who} ${difference.replace(/[0-9a-f-]{8,}|\d+/g, '#').slice(0, 200)}`
      appendFileSync(log, `${new Date().toISOString()} DIFFERENCE ${who} ${difference}\n`)
      if (!known.has(kind)) console.log(`${who}: ${difference}`)
      known.add(kind)
    }
  }

  const compareWindows = async () => {
    for (const { name, page } of windows) {
      page.focus()
      const readTruth = () => readAnew(page.getWorkspaceId(), name)
      report(name, await compare(() => page.read(false), readTruth))
      report(`${name} on a click`, await compare(() => page.read(true), readTruth))
    }
  }

  const compareRestart = async () => {
    // Whoever looks at a chat reads it, also when the line is back.
    for (const { page } of windows) page.show(null)
    const before = await Promise.all(workspaceIds.map((id) => readAnew(id, 'dan', true)))
    await restart(random.pick(['SIGTERM', 'SIGKILL']))
    for (const [index, id] of workspaceIds.entries()) {
      const readNow = () => readAnew(id, 'dan', true)
      report('after a restart', await compare(readNow, async () => before[index]!))
    }
  }

  const end = Date.now() + seconds * 1000
  for (let round = 1; Date.now() < end; round++) {
    isWorking = true
    const all = windows.flatMap((window) => [work(window), disturb(window)])
    await sleep(random.between(8000, 25_000))
    if (random.chance(0.3)) findEngines(server.pid).forEach(killNow)
    if (random.chance(0.4)) {
      await restart(random.pick(['SIGTERM', 'SIGKILL']))
      await sleep(random.between(1000, 10_000))
    }
    isWorking = false
    await Promise.all(all)
    const isQuiet = () => underWay.size === 0 && windows.every(({ page }) => page.client.isConnected)
    if (!(await untilQuiet(server, isQuiet))) report('server', ['It never came to rest'])
    await compareWindows()
    if (random.chance(0.5)) await compareRestart()
    console.log(`round ${round}: ${known.size} differences`)
  }

  for (const { line, page } of windows) {
    page.close()
    line.close()
  }
  await server.end('SIGTERM')
  appendFileSync(log, server.output())
  await model.close()
  if (known.size === 0) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  else console.log(`What happened stands in ${log}`)
  return known.size
}

async function createWorkspaces({ url }: RunningServer, home: string): Promise<string[]> {
  const client = createNodeRpcClient(url, { token: TOKEN })
  await client.invoke('onboarding:deferSetup')
  const ids: string[] = []
  for (const name of ['Sales', 'Stock']) {
    ids.push(((await client.invoke('server:createWorkspace', name)) as { id: string }).id)
    const actions = [{ type: 'prompt', prompt: 'hello from an automation' }]
    const automations = { FlagChange: [{ id: 'watch', name: 'Watcher', matcher: 'true', actions }] }
    const file = join(home, '.lumet-dadud/workspaces', name.toLowerCase(), 'automations.json')
    writeFileSync(file, JSON.stringify({ version: 2, automations }))
  }
  client.destroy()
  return ids
}

/** Somebody must answer what agents ask. */
async function untilQuiet({ url }: RunningServer, isQuiet: () => boolean): Promise<boolean> {
  const client = createNodeRpcClient(url, { token: TOKEN })
  client.on('session:event', (event) => {
    const { type, sessionId, request } = event as {
      type: string
      sessionId: string
      request: { requestId: string }
    }
    if (type !== 'permission_request') return
    client.invoke('sessions:respondToPermission', sessionId, request.requestId, false, false).catch(() => {})
  })
  const end = Date.now() + QUIET_TIMEOUT_MS
  let quiet = 0
  while (quiet < 4 && Date.now() < end) {
    await sleep(250)
    const active = (await client.invoke('server:getActiveSessions')) as ActiveSessionInfo[]
    // Who reads a chat is told what its agent asks.
    for (const { sessionId } of active) await client.invoke('sessions:getMessages', sessionId)
    quiet = active.length === 0 && isQuiet() ? quiet + 1 : 0
  }
  client.destroy()
  return quiet >= 4
}
