import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { bundleNode } from '../scripts/bundle-node.mjs'

const ROOT = join(import.meta.dirname, '..')

export interface RunningServer {
  url: string
  token: string
  /** All that it has written so far. */
  output: () => string
  /** Resolves when the process has ended. */
  end: (signal: NodeJS.Signals) => Promise<void>
}

/** Builds the server without windows for one test file; `remove` belongs into its `afterAll`. */
export async function buildServerProgram(): Promise<{ programPath: string; remove: () => void }> {
  // Inside the repository, where the libraries are found.
  const folder = join('build', `test-server-${randomUUID()}`)
  await bundleNode({ headless: 'apps/desktop/main/headless.ts' }, folder)
  const path = join(ROOT, folder)
  return {
    programPath: join(path, 'headless.mjs'),
    remove: () => rmSync(path, { recursive: true, force: true }),
  }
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
  let output = ''
  const listening = new Promise<void>((resolve, reject) => {
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (text: Buffer) => {
        output += text.toString()
        if (/^LUMET_SERVER_TOKEN=.*$/m.test(output)) resolve()
      })
    }
    child.on('exit', () => reject(new Error(`The server ended before it listened:\n${output}`)))
  })
  await listening
  const read = (name: string) => new RegExp(`^${name}=(.*)$`, 'm').exec(output)![1]!
  return {
    url: read('LUMET_SERVER_URL'),
    token: read('LUMET_SERVER_TOKEN'),
    output: () => output,
    end: async (signal) => {
      if (child.exitCode !== null || child.signalCode !== null) return
      const ended = once(child, 'exit')
      child.kill(signal)
      await ended
    },
  }
}
