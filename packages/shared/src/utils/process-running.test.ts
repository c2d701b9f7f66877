/*
 * Checks on Linux that a process which has ended, but whose parent has not collected it, counts as
 * not running.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { isProcessRunning } from './process-running'

test.runIf(process.platform === 'linux')('a process that nobody has buried runs no more', async () => {
  // `sleep` takes the shell's place, and knows of no children.
  const parent = spawn('bash', ['-c', 'sleep 0.3 & echo $!; exec sleep 60'])
  const [output] = (await once(parent.stdout, 'data')) as [Buffer]
  const child = Number(output)
  expect(isProcessRunning(child)).toBe(true)
  await vi.waitFor(() => expect(isProcessRunning(child)).toBe(false))
  // The system still knows the number, so a signal alone could not tell that the process has
  // ended.
  expect(() => process.kill(child, 0)).not.toThrow()
  parent.kill()
})
