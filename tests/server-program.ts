import { spawn } from 'node:child_process'
import { join } from 'node:path'

const ROOT = join(import.meta.dirname, '..')

export interface RunningServer {
  pid: number
  url: string
  token: string
  /** All that it has written so far. */
  output: () => string
  /** Gives the exit code once the process has ended; null when the signal itself ended it. */
  end: (signal: NodeJS.Signals) => Promise<number | null>
}

/** Builds the server without windows for one test file; `remove` belongs into its `afterAll`. */
export async function buildServerProgram(): Promise<{ programPath: string; remove: () => void }> {
  return { programPath: join(ROOT, 'build/main/headless.mjs'), remove: () => {} }
}

/** Starts the program and waits until it listens. */
export async function startServerProgram(
  programPath: string,
  env: NodeJS.ProcessEnv = {},
): Promise<RunningServer> {
  const child = spawn(process.execPath, [programPath], {
    cwd: ROOT,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<number | null>((resolve) => child.on('exit', resolve))
  let output = ''
  const listening = new Promise<void>((resolve, reject) => {
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (text: Buffer) => {
        output += text.toString()
        if (/^LUMET_SERVER_TOKEN=.*$/m.test(output)) resolve()
      })
    }
    void ended.then(() => reject(new Error(`The server ended before it listened:\n${output}`)))
  })
  await listening
  const read = (name: string) => new RegExp(`^${name}=(.*)$`, 'm').exec(output)![1]!
  return {
    pid: child.pid!,
    url: read('LUMET_SERVER_URL'),
    token: env.LUMET_SERVER_TOKEN ?? read('LUMET_SERVER_TOKEN'),
    output: () => output,
    end: (signal) => {
      child.kill(signal)
      return ended
    },
  }
}
