import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { createServer as createTlsServer } from 'node:tls'
import type { ServerOptions } from './server-options'

export interface NetworkDoor {
  port: number
  close(): void
}

/**
 * Lets other machines reach the server, which itself listens on this machine alone and without encryption: the app's own
 * windows could neither use the certificate of its public name nor every address.
 */
export async function openNetworkDoor(
  { host, port, tls }: Pick<ServerOptions, 'host' | 'port' | 'tls'>,
  serverPort: number,
): Promise<NetworkDoor> {
  const letIn = (outside: Socket) => {
    const inside = connect(serverPort, '127.0.0.1')
    outside.on('error', () => inside.destroy()).on('close', () => inside.destroy())
    inside.on('error', () => outside.destroy()).on('close', () => outside.destroy())
    outside.pipe(inside).pipe(outside)
  }
  const door = tls ? createTlsServer(tls, letIn) : createServer(letIn)
  // A stranger who does not speak TLS is no reason to stop.
  door.on('tlsClientError', (_error, socket: Socket) => socket.destroy())
  door.listen(port, host)
  await once(door, 'listening')
  return { port: (door.address() as AddressInfo).port, close: () => door.close() }
}
