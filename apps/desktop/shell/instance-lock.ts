import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Systems refuse longer paths for sockets. */
const SOCKET_PATH_LIMIT = 100

export interface InstanceLock {
  release(): void
}

/**
 * Makes this process the only one on the folder; it hears the arguments of later starts. Undefined when
 * another one is: that one now has ours.
 */
export async function lockInstance(
  folder: string,
  argv: string[],
  onArgv: (argv: string[]) => void,
): Promise<InstanceLock | undefined> {
  const path = socketPath(folder)
  if (await handOver(path, argv)) return undefined
  const server = createServer((socket) => receive(socket, onArgv))
  if (!(await listen(server, path))) {
    // Either a killed instance has left it behind, or another start was faster just now.
    if (await handOver(path, argv)) return undefined
    rmSync(path, { force: true })
    if (!(await listen(server, path))) throw new Error(`${path} cannot be opened.`)
  }
  server.unref()
  return { release: () => server.close() }
}

function socketPath(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\lumet-${name}`
  const path = join(folder, 'instance.sock')
  return path.length < SOCKET_PATH_LIMIT ? path : join(tmpdir(), `lumet-${name}.sock`)
}

function handOver(path: string, argv: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path)
    socket.once('error', () => resolve(false))
    socket.once('connect', () => socket.end(JSON.stringify(argv)))
    socket.once('close', (hadError) => resolve(!hadError))
    socket.resume()
  })
}

function receive(socket: Socket, onArgv: (argv: string[]) => void): void {
  const chunks: Buffer[] = []
  socket.on('error', () => {})
  socket.on('data', (chunk: Buffer) => chunks.push(chunk))
  socket.on('end', () => {
    try {
      onArgv(JSON.parse(Buffer.concat(chunks).toString()) as string[])
    } catch {
      // Not one of ours.
    }
  })
}

function listen(server: Server, path: string): Promise<boolean> {
  return new Promise((resolve) => {
    server.once('error', () => resolve(false))
    server.listen({ path }, () => resolve(true))
  })
}
