import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { isProcessRunning } from '../packages/shared/src/utils/process-running'

/**
 * A run's tests, and the programs that they start, have a temporary folder of their own, which goes with the run. Its
 * name is short: the path of a socket has room for about a hundred characters.
 */
export function setup({ config }: TestProject): () => void {
  const folder = config.env.TMPDIR!
  const remove = (path: string) => rmSync(path, { recursive: true, force: true, maxRetries: 10 })
  mkdirSync(folder, { recursive: true })
  for (const name of readdirSync(dirname(folder))) {
    const pid = /^lumet-tests-(\d+)$/.exec(name)?.[1]
    // That run was killed.
    if (pid && !isProcessRunning(Number(pid))) remove(join(dirname(folder), name))
  }
  return () => remove(folder)
}
