/*
 * Times calls through `WsRpcServer` against a plain WebSocket echo, for a short text and for 10
 * MiB of bytes. Servers and clients all live in this process, and the payload travels there and
 * back both ways, so the ratio shows what the protocol adds.
 */
import { once } from 'node:events'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { WsRpcServer } from '@lumet/server-core/transport/rpc-server'
import { WebSocket, WebSocketServer } from 'ws'
import { compare } from '../compare-times'

/** What a call costs beside a bare echo of the same payload over the same kind of socket. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  // Port 0 lets the system choose a free port, which can be read from `address()` only once the
  // server is listening.
  const echoServer = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  await once(echoServer, 'listening')
  echoServer.on('connection', (socket) =>
    socket.on('message', (data, binary) => socket.send(data, { binary })),
  )
  const bare = new WebSocket(`ws://127.0.0.1:${(echoServer.address() as { port: number }).port}`)
  await once(bare, 'open')
  // The replies carry no id, so the next message is taken for the answer. That holds as long as
  // just one echo is under way at a time.
  const echo = (payload: string | Uint8Array): Promise<unknown> => {
    bare.send(payload)
    return once(bare, 'message')
  }

  const server = new WsRpcServer()
  server.handle('echo', (_context, payload: unknown) => payload)
  await server.listen()
  const client = createNodeRpcClient(`ws://127.0.0.1:${server.port}`)

  const text = 'x'.repeat(1024)
  // Storing in a `Uint8Array` keeps the value modulo 256: index 9 gives 279, stored as 23.
  const bytes = new Uint8Array(10 * 1024 * 1024).map((_, i) => i * 31)
  try {
    return [
      {
        name: 'RPC call with 1 KiB of text, beside a bare echo',
        ratio: await compare(
          () => client.invoke('echo', text),
          () => echo(text),
          60,
          200,
        ),
        limit: 1.5,
      },
      {
        name: 'RPC call with 10 MiB of bytes, beside a bare echo',
        ratio: await compare(
          () => client.invoke('echo', bytes),
          () => echo(bytes),
          25,
          1,
        ),
        limit: 3,
      },
    ]
  } finally {
    client.destroy()
    server.close()
    bare.terminate()
    echoServer.close()
  }
}
