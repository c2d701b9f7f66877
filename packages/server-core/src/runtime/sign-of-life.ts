import { chmodSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'
import { getConfigDir } from '@lumet/shared/config/user-folder'

/** Of a longer path the system takes the beginning. */
const LONGEST_PATH_BYTES = 100

const isWindows = process.platform === 'win32'

const getSocketPath = (pid: number): string =>
  isWindows ? `\\\\.\\pipe\\lumet-server-${pid}` : join(getConfigDir(), 'server.sock')

/**
 * A socket that the system answers for as long as this process lives, however busy it is. By it a server finds one in a
 * container that shares the folder, whose processes it does not see, and one whose number another program may have by now.
 * Gives what ends it, and nothing on drives without sockets.
 */
export function giveSignOfLife(): (() => void) | undefined {
  const path = getSocketPath(process.pid)
  if (Buffer.byteLength(path) > LONGEST_PATH_BYTES) return undefined
  const server = createServer((socket) => socket.destroy())
  server.on('error', () => {}).unref()
  try {
    if (!isWindows) rmSync(path, { force: true, recursive: true })
    server.listen({ path })
    // The other one may run as another user.
    if (!isWindows) chmodSync(path, 0o777)
  } catch {
    // Some drives hold no sockets, or know no modes for them.
  }
  return server.listening ? () => void server.close() : undefined
}

export function seesSignOfLife(pid: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(getSocketPath(pid))
    socket.on('connect', () => {
      socket.destroy()
      resolve(true)
    })
    // Too many ask at once.
    socket.on('error', (error: NodeJS.ErrnoException) => resolve(error.code === 'EAGAIN'))
  })
}
