/*
 * Prepares the servers that windows work against, and tells when they have come to rest. The model
 * endpoint draws its answers from the given random source, and its address goes into the engine
 * settings. Server processes get their home folder through the environment, and a running one is
 * filled with workspaces, automations and data sources. Whatever talks to a server here opens a
 * client of its own with the shared token and destroys it at the end.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { ActiveSessionInfo } from '@lumet/shared/protocol/session-requests'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { writeEngineSettings } from '../../tests/engine-program'
import { startModelEndpoint } from '../../tests/model-endpoint/model-endpoint'
import { startServerProgram, type RunningServer } from '../../tests/server-program'
import type { Random } from '../random'
import { answer } from './answers'

export const TOKEN = 'a-token-that-is-long-enough-for-this'
const MODELS = ['scripted-model', 'other-model']
const QUIET_TIMEOUT_MS = 90_000

/** For all servers of this home folder. */
export async function startModel(home: string, random: Random) {
  // This changes the whole process, so one process can prepare only one home folder at a time.
  process.env.HOME = home
  const model = await startModelEndpoint({ models: MODELS, fallback: (request) => answer(random, request) })
  writeEngineSettings(model.url, {}, MODELS, { contextWindowSize: 100_000 })
  return model
}

export const startServer = (home: string, port: number): Promise<RunningServer> =>
  startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), {
    HOME: home,
    LUMET_RPC_PORT: String(port),
    LUMET_SERVER_TOKEN: TOKEN,
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
  })

export async function createWorkspaces({ url }: RunningServer, home: string): Promise<string[]> {
  const client = createNodeRpcClient(url, { token: TOKEN })
  await client.invoke('onboarding:deferSetup')
  const ids: string[] = []
  for (const name of ['Sales', 'Stock']) {
    ids.push(((await client.invoke('server:createWorkspace', name)) as { id: string }).id)
    const actions = [{ type: 'prompt', prompt: 'hello from an automation' }]
    const automations = { FlagChange: [{ id: 'watch', name: 'Watcher', matcher: 'true', actions }] }
    // Writing a file does not create its folder, so the workspace has to exist on the server
    // first. "Sales" leads to `workspaces/sales/automations.json`.
    const file = join(home, '.lumet-dadud/workspaces', name.toLowerCase(), 'automations.json')
    writeFileSync(file, JSON.stringify({ version: 2, automations }))
  }
  for (const name of ['Shop', 'Bank']) {
    const place = { host: '127.0.0.1', port: 9, user: 'ann', password: 'secret', database: 'sales' }
    await client.invoke('tavrel:dataSources:create', { name, ...place })
  }
  client.destroy()
  return ids
}

/** Somebody must answer what agents ask. */
export async function untilQuiet({ url }: RunningServer, isQuiet = () => true): Promise<boolean> {
  const client = createNodeRpcClient(url, { token: TOKEN })
  client.on('session:event', (event) => {
    const { type, sessionId, request } = event as {
      type: string
      sessionId: string
      request: { requestId: string }
    }
    if (type !== 'permission_request') return
    // Nobody awaits this call, so a rejection is dropped here; unhandled, it would end a Node
    // process.
    client.invoke('sessions:respondToPermission', sessionId, request.requestId, false, false).catch(() => {})
  })
  const end = Date.now() + QUIET_TIMEOUT_MS
  let quiet = 0
  while (quiet < 4 && Date.now() < end) {
    await sleep(250)
    const active = (await client.invoke('server:getActiveSessions')) as ActiveSessionInfo[]
    // Who reads a chat is told what its agent asks.
    for (const { sessionId } of active) await client.invoke('sessions:getMessages', sessionId)
    // Counts quiet looks in a row: quiet, quiet, busy gives 1, 2, 0. Four of them take at least a
    // second, so a short gap between two turns does not pass for the end.
    quiet = active.length === 0 && isQuiet() ? quiet + 1 : 0
  }
  client.destroy()
  // False means that the time ran out first.
  return quiet >= 4
}
