/*
 * Bundles a small app that starts a hanging shell program and hands it to `endWithApp`, kills that
 * app, and waits until the program and what it started are gone. The numbers of the processes
 * reach the test through the app's output, which the program inherits.
 */
import { buildSync } from 'esbuild'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { isProcessRunning } from './process-running'

/** Says its own number and those of two that it starts. The last one has no parent any more, only the mark. */
const HANGING_PROGRAM = `
trap '' HUP TERM
sleep 300 &
echo $$ $!
(sleep 300 >/dev/null & echo $!)
while :; do sleep 1; done
`

test.skipIf(process.platform !== 'linux')(
  'a program that hangs ends after a killed app, with all that it has started',
  async () => {
    const program = join(mkdtempSync(join(tmpdir(), 'end-')), 'app.mjs')
    buildSync({
      stdin: {
        contents: `
          import { spawn } from 'node:child_process'
          import { endWithApp } from './end-with-app'
          const env = { ...process.env, TEST_MARK: String(process.pid) }
          const child = spawn('/bin/sh', ['-c', ${JSON.stringify(HANGING_PROGRAM)}], { env, stdio: ['pipe', 'inherit'] })
          endWithApp(child, 'TEST_MARK=' + process.pid)
          console.log('watched')`,
        resolveDir: import.meta.dirname,
      },
      bundle: true,
      platform: 'node',
      format: 'esm',
      outfile: program,
    })
    const app = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'inherit'] })
    let output = ''
    app.stdout.on('data', (text: Buffer) => (output += text.toString()))
    // Three numbers: the shell, its child, and the orphan that only the mark can find.
    const pids = await vi.waitFor(() => {
      const found = output.match(/\d+/g) ?? []
      expect(found).toHaveLength(3)
      // On a busy machine, the program may be faster.
      expect(output).toContain('watched')
      return found.map(Number)
    }, 5000)
    // SIGKILL leaves the app no chance to clean up, so the watcher learns of it only by the end of
    // its input.
    app.kill('SIGKILL')
    await once(app, 'exit')
    expect(pids.filter(isProcessRunning)).toEqual(pids)
    // The ignored signals are inherited by the `sleep`s, so TERM ends none of the three. KILL
    // follows after five rounds of a second each, well within this time.
    await vi.waitFor(() => expect(pids.filter(isProcessRunning)).toEqual([]), {
      timeout: 15_000,
      interval: 200,
    })
  },
)
