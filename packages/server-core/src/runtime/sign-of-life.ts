import { chmodSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'
import { getConfigDir } from '@lumet/shared/config/user-folder'

/** Of a longer path the system takes the beginning. */
const LONGEST_PATH_BYTES = 100

const getSocketPath = (): string => join(getConfigDir(), 'server.sock')

/**
 * A socket that the system answers for as long as this process lives, however busy it is. By it a server finds one in a
 * container that shares the folder, whose processes it does not see. Drives without sockets have none.
 */
export function giveSignOfLife(): () => void {
  const path = getSocketPath()
  if (process.platform !== 'linux' || Buffer.byteLength(path) > LONGEST_PATH_BYTES) return () => {}
  const server = createServer((socket) => socket.destroy())
  server.on('error', () => {}).unref()
  try {
    rmSync(path, { force: true, recursive: true })
    server.listen({ path })
    // The other one may run as another user.
    chmodSync(path, 0o777)
  } catch {
    // Some drives hold no sockets, or know no modes for them.
  }
  return () => void server.close()
}

export function seesSignOfLife(): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(getSocketPath())
    socket.on('connect', () => {
      socket.destroy()
      resolve(true)
    })
    // Too many ask at once.
    socket.on('error', (error: NodeJS.ErrnoException) => resolve(error.code === 'EAGAIN'))
  })
}
