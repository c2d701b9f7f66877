import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

const CHUNKS = 60
const CHUNK_INTERVAL_MS = 25

/** A model that says what time it is: sixty times when asked to "Stream", else once. */
export async function startClockModel(): Promise<{ url: string; close: () => void }> {
  const answer = async (request: string, response: ServerResponse): Promise<void> => {
    const say = (delta: object, finish_reason: string | null = null) =>
      response.write(`data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`)
    const isStream = request.includes('Stream')
    for (let n = 0; n < (isStream ? CHUNKS : 1); n++) {
      // No pause comes before the first chunk, so sixty chunks take 59 pauses of 25 ms, about 1.5
      // seconds.
      if (n > 0) await sleep(CHUNK_INTERVAL_MS)
      say({ content: `${performance.now()} ` })
    }
    say({}, 'stop')
    response.end('data: [DONE]\n\n')
  }
  const server = createServer((request, response) => {
    let text = ''
    request.on('data', (piece: Buffer) => (text += piece.toString()))
    request.on('end', () => {
      const { messages = [] } = JSON.parse(text || '{}') as { messages?: unknown[] }
      void answer(JSON.stringify(messages.at(-1) ?? ''), response)
    })
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const close = (): void => {
    // This only refuses new connections; the next call also cuts streams that are still being
    // written.
    server.close()
    server.closeAllConnections()
  }
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`, close }
}
