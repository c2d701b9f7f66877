/*
 * Launches the same browser twice a round, once bare with a one-line page and once through the
 * app's start script, and compares how long each takes to its first paint. Both launches go
 * through one timer, which picks a free port, spawns the program, polls the debugging port until
 * the page reports a paint, then ends the process and waits for it to exit. All launches share one
 * temporary home and, on Linux, one display, which are cleared away at the end.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../apps/desktop/shell/find-browser'
import { startDisplay } from '../../tests/display'
import { findFreePort } from '../../tests/free-port'

const ROUNDS = 5
const PAGE = 'data:text/html,<title>Bare</title><p>Hello'
const FLAGS = [
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
]

/** How long a user waits for the app's sign, beside a bare browser that shows a page of one line. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-'))
  const display = process.platform === 'linux' ? await startDisplay() : undefined
  const env = { ...process.env, HOME: home, ...(display && { DISPLAY: display.name }) }
  const program = findBrowser()
  // Chromium refuses to run as root with its sandbox on. Where `getuid` does not exist, as on
  // Windows, the comparison fails and no flags are added.
  const rootFlags = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

  const startApp = (port: number) => {
    // The app's own browser, which now can also be asked when it painted.
    const browser = join(home, 'browser')
    // Written anew for each start because the port changes. `exec` puts the browser in the shell's
    // place, and "$@" hands on whatever flags the app passes.
    writeFileSync(browser, `#!/bin/sh\nexec '${program}' --remote-debugging-port=${port} "$@"\n`)
    chmodSync(browser, 0o755)
    return spawn(process.execPath, ['scripts/start.mjs'], {
      env: { ...env, LUMET_BROWSER: browser },
      stdio: 'ignore',
    })
  }
  const startBare = (port: number) =>
    spawn(
      program,
      [
        `--user-data-dir=${join(home, 'bare')}`,
        `--remote-debugging-port=${port}`,
        ...rootFlags,
        ...FLAGS,
        `--app=${PAGE}`,
      ],
      { env, stdio: 'ignore' },
    )
  try {
    const ratios: number[] = []
    // The first round makes the profiles and counts for nothing.
    for (let round = 0; round <= ROUNDS; round++) {
      const bare = await timeToFirstPaint(startBare)
      const app = await timeToFirstPaint(startApp)
      if (process.env.BENCH_SHOWS) console.log({ bare, app })
      // A bare start of 400 ms and an app start of 600 ms give 1.5. Dividing within a round lets a
      // slow spell of the machine weigh on both sides.
      if (round > 0) ratios.push(app / bare)
    }
    ratios.sort((a, b) => a - b)
    // Five sorted ratios have their middle at index 2. An even number of rounds would give the
    // upper of the two middle ones.
    const ratio = ratios[Math.floor(ROUNDS / 2)]!
    return [{ name: 'Start to first paint, beside a bare browser', ratio, limit: 2 }]
  } finally {
    display?.stop()
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function timeToFirstPaint(start: (port: number) => ChildProcess): Promise<number> {
  const port = await findFreePort()
  const started = Date.now()
  const child = start(port)
  // Listened for before the polling, since a program that exits early would otherwise have sent
  // its event already, and the wait in `finally` would never end.
  const ended = once(child, 'exit')
  try {
    const painted = await readFirstPaint(`http://127.0.0.1:${port}`)
    // Both are milliseconds of the wall clock: started at 1000 and painted at 1500 gives 500,
    // however late the poll noticed it.
    return painted - started
  } finally {
    child.kill('SIGTERM')
    await ended
  }
}

/** When it was, by the clock; asked only afterwards, so that asking costs nothing. */
async function readFirstPaint(url: string): Promise<number> {
  for (let attempt = 0; attempt < 100; attempt++) {
    await sleep(300)
    // Until the browser listens, the connection is refused. That becomes undefined, which the
    // optional calls below carry through to the next attempt.
    const browser = await chromium.connectOverCDP(url).catch(() => undefined)
    const page = browser?.contexts()[0]?.pages()[0]
    const painted = await page
      ?.evaluate(() => {
        const [first] = performance.getEntriesByType('paint')
        return first && performance.timeOrigin + first.startTime
      })
      .catch(() => undefined)
    await browser?.close()
    if (painted) return painted
  }
  // Reached after a hundred attempts, so after at least 30 seconds of sleeping.
  throw new Error('No page was painted.')
}
