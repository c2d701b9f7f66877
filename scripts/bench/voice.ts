/*
 * Compares the round trip of one audio message through the voice server with that through a plain
 * WebSocket server that answers each message at once. The speech service behind the voice server
 * is replaced by a stream that answers in the same call, so the difference is what the voice
 * server itself adds. Both sockets are open, and the dictation started, before any timing begins.
 */
import { once } from 'node:events'
import { startVoiceServer } from '@lumet/server-core/voice/voice-server'
import { WebSocket, WebSocketServer } from 'ws'
import { compare } from '../compare-times'

const ORIGIN = 'http://127.0.0.1:1'
const TENTH_OF_A_SECOND = Buffer.alloc(3200)
const ANSWER = JSON.stringify({ type: 'interim', text: 'word' })

/** What a piece of speech costs on its way through the app, beside a socket that answers at once. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const bareServer = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  // Port 0 is replaced by a free one only once the server listens, so the address cannot be read
  // earlier.
  await once(bareServer, 'listening')
  bareServer.on('connection', (socket) => socket.on('message', () => socket.send(ANSWER)))
  const bare = new WebSocket(`ws://127.0.0.1:${(bareServer.address() as { port: number }).port}`)
  await once(bare, 'open')

  const ignore = () => {}
  const server = await startVoiceServer({
    token: 'token',
    allowedOrigins: [ORIGIN],
    isEnabled: () => true,
    logger: { debug: ignore, info: ignore, warn: ignore, error: ignore },
    resolveConfig: () => Promise.resolve({ model: 'tolmi-asr-realtime', baseUrl: '', apiKey: '' }),
    openStream: (_config, { onInterim }) =>
      Promise.resolve({
        // Each piece of audio yields one interim text without any delay, which gives `speakTo`
        // exactly the answer it waits for.
        pushAudio: () => onInterim('word'),
        finish: () => Promise.resolve(''),
        abort: ignore,
      }),
  })
  const dictation = new WebSocket(`${server.url}?token=token`, { origin: ORIGIN })
  await once(dictation, 'open')
  dictation.send(JSON.stringify({ type: 'start' }))
  // Takes the reply to the start message out of the way. Left unread, it could pass for the answer
  // to the first piece of audio.
  await once(dictation, 'message')

  const speakTo = (socket: WebSocket) => () => {
    socket.send(TENTH_OF_A_SECOND)
    // Listening after sending misses nothing: the answer arrives in a later turn of the event
    // loop.
    return once(socket, 'message')
  }
  try {
    const ratio = await compare(speakTo(dictation), speakTo(bare), 60, 100)
    return [{ name: 'A piece of speech through the voice server, beside a bare hop', ratio, limit: 2 }]
  } finally {
    bare.terminate()
    bareServer.close()
    await server.close()
  }
}
