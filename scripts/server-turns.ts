import type { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { once } from 'node:events'
import { WebSocket } from 'ws'

/** The server gathers streamed text for so long. */
const BATCH_MS = 50

type Client = ReturnType<typeof createNodeRpcClient>

/** Sends the text into each session in turn, `count` times in all, and waits until all is answered. */
export async function runTurns(
  client: Client,
  ids: string[],
  count: number,
  text: string,
  send: (id: string, text: string) => unknown = (id) => client.invoke('sessions:sendMessage', id, text),
): Promise<void> {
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
      await send(id, text)
      await ended
    }
  }
  await Promise.all(ids.map((id) => one(id, Math.ceil(count / ids.length))))
}

/** How long each pushed text was on its way, without the time for which the server gathers it. */
export async function measureDelays(client: Client, ids: string[]): Promise<number[]> {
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
export async function measureMemory(output: string): Promise<number> {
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
