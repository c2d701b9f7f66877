import { readFileSync, writeFileSync } from 'node:fs'
import type { Server } from 'node:http'

/** Below the ports that systems give to outgoing connections, so that it is free at the next start too. */
const FIRST_PORT = 20_000
const PORT_COUNT = 12_000
const ATTEMPTS = 20

/**
 * Listens on the port that the file names. Another port makes another origin, and pages lose what they
 * stored: so the port is chosen once, and one that is taken for now is only stood in for.
 */
export async function listenOnKeptPort(server: Server, file: string): Promise<number> {
  const kept = readPort(file)
  if (kept && (await tryListen(server, kept))) return kept
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const port = FIRST_PORT + Math.floor(Math.random() * PORT_COUNT)
    if (!(await tryListen(server, port))) continue
    if (!kept) writeFileSync(file, String(port))
    return port
  }
  throw new Error('No free port was found for the pages.')
}

function readPort(file: string): number | undefined {
  try {
    const port = Number(readFileSync(file, 'utf8'))
    return Number.isInteger(port) && port > 0 && port < 65_536 ? port : undefined
  } catch {
    return undefined
  }
}

function tryListen(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const onError = (error: NodeJS.ErrnoException) => {
      server.off('listening', onListening)
      if (error.code === 'EADDRINUSE' || error.code === 'EACCES') resolve(false)
      else reject(error)
    }
    const onListening = () => {
      server.off('error', onError)
      resolve(true)
    }
    server.once('error', onError).once('listening', onListening)
    server.listen(port, '127.0.0.1')
  })
}
