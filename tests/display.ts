import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'

export interface Display {
  name: string
  stop(): void
}

/** A screen in memory with a window manager, so that no test touches the user's own screen. */
export async function startDisplay(): Promise<Display> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [number] = (await once(server.stdout, 'data')) as [Buffer]
  const name = `:${number.toString().trim()}`
  const manager: ChildProcess = spawn('openbox', [], {
    env: { ...process.env, DISPLAY: name },
    stdio: 'ignore',
  })
  return {
    name,
    stop() {
      manager.kill()
      server.kill()
    },
  }
}
