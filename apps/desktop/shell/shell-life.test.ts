import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { bundleNode } from '../../../scripts/bundle-node.mjs'
import { bundlePageScript } from '../../../scripts/bundle-page-script.mjs'
import { startDisplay, type Display } from '../../../tests/display'

// Inside the repository, where the libraries are found.
const buildFolder = join('build', `test-shell-${randomUUID()}`)
const pageScript = join(homedir(), 'page-script.js')
const folder = join(homedir(), '用户')
const started: ChildProcess[] = []
let display: Display

beforeAll(async () => {
  ;[display] = await Promise.all([
    startDisplay(),
    bundlePageScript('apps/desktop/shell/fixtures/page-script.ts', pageScript),
    bundleNode({ program: 'apps/desktop/shell/fixtures/program.ts' }, buildFolder),
  ])
})

afterAll(() => {
  for (const child of started) child.kill('SIGKILL')
  display.stop()
  rmSync(buildFolder, { recursive: true, force: true })
})

interface App {
  process: ChildProcess
  ended: Promise<unknown>
  /** Waits for the next line that begins with the word, and gives the rest of it. */
  says(word: string): Promise<unknown[]>
}

function startApp(...args: string[]): App {
  const child = spawn(process.execPath, [join(buildFolder, 'program.mjs'), folder, pageScript, ...args], {
    // As on a remote desktop that lacks the locale that the user's own machine names.
    env: { ...process.env, DISPLAY: display.name, LC_ALL: 'xx_XX.UTF-8' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  started.push(child)
  const lines: unknown[][] = []
  createInterface(child.stdout).on('line', (line) => lines.push(JSON.parse(line) as unknown[]))
  return {
    process: child,
    ended: once(child, 'exit'),
    async says(word) {
      for (;;) {
        const index = lines.findIndex(([first]) => first === word)
        if (index >= 0) return lines.splice(0, index + 1)[index]!.slice(1)
        await sleep(20)
      }
    },
  }
}

/** The processes that have the app's folder in their command line, the app itself left out. */
function browserProcesses(): number[] {
  // In a locale that isn't installed, it would see question marks for the Chinese letters.
  const env = { ...process.env, LC_ALL: 'C.UTF-8' }
  const { stdout } = spawnSync('pgrep', ['-f', `chromium.*${folder}`], { encoding: 'utf8', env })
  return stdout.split('\n').filter(Boolean).map(Number)
}

/** The one that all others belong to: those name their type. */
function isWholeBrowser(pid: number): boolean {
  const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8')
  return command.includes('--user-data-dir=') && !command.includes('--type=')
}

test('one app runs at a time, keeps what pages stored, and leaves no process behind', async () => {
  // What a killed browser leaves behind, on a machine that had another name then.
  mkdirSync(join(folder, 'windows'), { recursive: true })
  symlinkSync('another-machine-1', join(folder, 'windows', 'SingletonLock'))
  const killed = startApp()
  expect(await killed.says('loaded')).toEqual([1, killed.process.pid])
  const second = startApp('trial://link')
  expect(await killed.says('started again with')).toEqual(['trial://link'])
  await second.ended

  killed.process.kill('SIGKILL')
  const app = startApp()
  expect(await app.says('loaded')).toEqual([2, app.process.pid])

  // The last window is closed, and the browser with it; then the browser crashes.
  app.process.kill('SIGUSR1')
  expect(await app.says('loaded')).toEqual([3, app.process.pid])
  // By itself, a browser writes nothing down in its first five seconds.
  await sleep(3000)
  process.kill(browserProcesses().find(isWholeBrowser)!, 'SIGKILL')
  expect(await app.says('loaded')).toEqual([4, app.process.pid])

  app.process.kill('SIGUSR2')
  const relaunchedPid = (await app.says('loaded'))[1] as number
  expect(relaunchedPid).not.toBe(app.process.pid)
  process.kill(relaunchedPid, 'SIGTERM')
  await vi.waitFor(() => {
    expect(browserProcesses()).toEqual([])
    expect(() => process.kill(relaunchedPid, 0)).toThrow()
  })
  // Addresses name what was deleted since.
  expect(readFileSync(join(folder, 'windows/Default/History'), 'latin1')).not.toContain('index.html')
})

test('who starts the app while it is still closing gets a new one, once', async () => {
  const closing = startApp()
  await closing.says('loaded')
  closing.process.kill('SIGHUP')
  const later = [startApp('link'), startApp('link')]
  const loser = await Promise.race(later.map((app) => app.ended.then(() => app)))
  expect(closing.process.exitCode).toBe(0)
  const [winner] = later.filter((app) => app !== loser)
  expect(await winner!.says('started again with')).toEqual(['link'])
  expect(await winner!.says('loaded')).toEqual([expect.any(Number), winner!.process.pid])
  winner!.process.kill('SIGTERM')
  await winner!.ended
})
