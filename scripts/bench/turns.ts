import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket } from 'ws'
import { writeEngineSettings } from '../../tests/engine-program'
import { startServerProgram } from '../../tests/server-program'
import { startClockModel } from '../clock-model'
import { median } from '../median'

const SESSIONS = 20
const ROUNDS = 5
/** The server gathers streamed text for so long. */
const BATCH_MS = 50

type Client = ReturnType<typeof createNodeRpcClient>

/** What the server costs a running turn, and what turns leave behind in it. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-turns-'))
  process.env.HOME = home
  const model = await startClockModel()
  writeEngineSettings(model.url)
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
    await runTurns(client, ids, SESSIONS, 'Hello')
    const [alone, together]: [number[], number[]] = [[], []]
    for (let round = 0; round < ROUNDS; round++) {
      alone.push(...(await measureDelays(client, ids.slice(0, 1))))
      together.push(...(await measureDelays(client, ids)))
    }
    await runTurns(client, ids, 100, 'Hello')
    const before = await measureMemory(server.output())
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
    for (const each of [visitor, client]) each.destroy()
    await server.end('SIGTERM')
    model.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

/** Sends the text into each session in turn, `count` times in all, and waits until all is answered. */
async function runTurns(client: Client, ids: string[], count: number, text: string): Promise<void> {
  const one = async (id: string, turns: number): Promise<void> => {
    for (let n = 0; n < turns; n++) {
      const ended = new Promise<void>((resolve, reject) => {
        const stop = client.on('session:event', (given) => {
          const event = given as SessionEvent
          if (event.sessionId !== id) return
          if (event.type === 'error') reject(new Error(event.error))
          if (event.type !== 'complete') return
          stop()
          resolve()
        })
      })
      await client.invoke('sessions:sendMessage', id, text)
      await ended
    }
  }
  await Promise.all(ids.map((id) => one(id, Math.ceil(count / ids.length))))
}

/** How long each pushed text was on its way, without the time for which the server gathers it. */
async function measureDelays(client: Client, ids: string[]): Promise<number[]> {
  const delays: number[] = []
  const stop = client.on('session:event', (event) => {
    const { type, delta } = event as { type: string; delta?: string }
    if (type === 'text_delta') delays.push(performance.now() - parseFloat(delta ?? '') - BATCH_MS)
  })
  await runTurns(client, ids, ids.length, 'Stream')
  stop()
  return delays
}

/** What the server still holds once it has thrown away what it no longer needs. */
async function measureMemory(output: string): Promise<number> {
  const socket = new WebSocket(/ws:\/\/127\.0\.0\.1:\d+\/[\da-f-]+/.exec(output)![0])
  await once(socket, 'open')
  const call = async (id: number, method: string): Promise<{ usedSize: number }> => {
    socket.send(JSON.stringify({ id, method }))
    for (;;) {
      const [data] = (await once(socket, 'message')) as [Buffer]
      const reply = JSON.parse(data.toString()) as { id?: number; result: { usedSize: number } }
      if (reply.id === id) return reply.result
    }
  }
  await call(1, 'HeapProfiler.collectGarbage')
  const { usedSize } = await call(2, 'Runtime.getHeapUsage')
  socket.terminate()
  return usedSize
}
