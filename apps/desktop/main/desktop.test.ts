/*
 * Runs the bundled app as real processes on a display of its own and judges it from outside: by
 * window titles, exit codes, printed output and the processes left in /proc. The bundle is made
 * once, in a folder with a random name, and serves all tests. Each start is noted in a shared
 * list, from which afterEach kills whatever still runs. It needs Linux with xdotool.
 */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { bundleNode } from '../../../scripts/bundle-node.mjs'
import { bundlePageScript } from '../../../scripts/bundle-page-script.mjs'
import { startDisplay, type Display } from '../../../tests/display'

const ROOT = join(import.meta.dirname, '../../..')
// Inside the repository, where the libraries are found.
const FOLDER = join('build', `test-app-${randomUUID()}`)

/** Says in the window's title, which the screen shows, that the page reaches the server, and where it is sent. */
const PAGE = `<!doctype html><title>...</title><script type="module">
  const { workspaceId } = await desktopApi.getSessions().then(() => Object.fromEntries(new URLSearchParams(location.search)))
  document.title = 'at home in ' + workspaceId
  // Long after the page has connected, as the app's own pages do.
  setTimeout(() => desktopApi.onDeepLinkNavigate(({ view }) => (document.title = 'at ' + view)), 500)
</script>`

let display: Display
const running: ChildProcess[] = []

/**
 * The given variables come last and so win over the display of the test: this is how the case
 * without a screen blanks DISPLAY.
 */
function start(env: NodeJS.ProcessEnv = {}, ...args: string[]) {
  const child = spawn(process.execPath, [join(FOLDER, 'main/desktop.mjs'), ...args], {
    cwd: ROOT,
    env: { ...process.env, DISPLAY: display.name, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  running.push(child)
  let output = ''
  for (const stream of [child.stdout, child.stderr])
    stream.on('data', (text: Buffer) => (output += text.toString()))
  // The listener is attached right after the spawn, so an exit that comes before the test awaits
  // it is not missed. A process that a signal ends gives null, not a number.
  const ended = new Promise<number | null>((resolve) => child.on('exit', resolve))
  return { child, ended, output: () => output }
}

const titles = () => {
  const env = { ...process.env, DISPLAY: display.name }
  try {
    return execFileSync('xdotool', ['search', '--name', '^at ', 'getwindowname', '%@'], {
      env,
      stdio: ['ignore', 'pipe', 'ignore'],
    })
      .toString()
      .trim()
  } catch {
    // The command failing makes execFileSync throw. The empty text matches none of the expected
    // titles, so showsTitle just tries again until its 45 seconds are over.
    return ''
  }
}
const showsTitle = (title: RegExp) => vi.waitFor(() => expect(titles()).toMatch(title), { timeout: 45_000 })

/** The processes that work on this test's home folder. */
const processesLeft = () =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      try {
        return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(homedir())
      } catch {
        // A process can end between the listing of /proc and the reading of its command line; it
        // then counts as gone.
        return false
      }
    })

beforeAll(async () => {
  mkdirSync(join(ROOT, FOLDER, 'pages'), { recursive: true })
  writeFileSync(join(ROOT, FOLDER, 'pages/index.html'), PAGE)
  symlinkSync(join(ROOT, 'resources'), join(ROOT, FOLDER, 'resources'))
  ;[display] = await Promise.all([
    startDisplay(),
    bundleNode({ desktop: 'apps/desktop/main/desktop.ts' }, join(FOLDER, 'main')),
    bundlePageScript('apps/desktop/bridge/bootstrap.ts', join(FOLDER, 'bridge/bootstrap.js')),
  ])
})

afterEach(() => {
  // The splice empties the list while handing over its children, so the next test starts with none
  // of them.
  for (const child of running.splice(0)) child.kill('SIGKILL')
})

afterAll(() => {
  display.stop()
  rmSync(join(ROOT, FOLDER), { recursive: true, force: true })
})

test('killed, started again, started twice, and ended', { timeout: 300_000 }, async () => {
  const killed = start({}, 'rozavuvorar://skills')
  await showsTitle(/^at skills$/)
  // SIGKILL leaves the app no moment to clean up, so its helper processes have to end without its
  // help; hence the wait of up to 20 seconds. The start after it must cope with whatever the
  // killed app left behind.
  killed.child.kill('SIGKILL')
  await vi.waitFor(() => expect(processesLeft()).toEqual([]), { timeout: 20_000 })

  const app = start()
  await showsTitle(/^at home in workspace_/)
  // The second process only hands over its link and ends with 0. That the title then changes shows
  // that the first app received it.
  const second = start({}, 'rozavuvorar://settings/shortcuts')
  expect(await second.ended).toBe(0)
  await showsTitle(/^at settings\/shortcuts$/)

  app.child.kill('SIGTERM')
  // An exit code of 0, where an unhandled signal would give null, shows that the app ended itself.
  // Its processes and its lock must be gone by then, so nothing here waits.
  expect(await app.ended).toBe(0)
  expect(processesLeft()).toEqual([])
  expect(existsSync(join(homedir(), '.lumet-dadud/server.lock'))).toBe(false)
})

test.each([
  ['without a screen', { DISPLAY: '', WAYLAND_DISPLAY: '' }, 'xvfb-run -a npm start'],
  ['without a browser', { LUMET_BROWSER: 'no-such-browser' }, 'no-such-browser'],
  ['on a port that is no port', { LUMET_RPC_PORT: 'abc' }, 'Invalid LUMET_RPC_PORT'],
])('%s it says why it can not start, and fails', async (_name, env, reason) => {
  const { ended, output } = start(env)
  expect(await ended).toBe(1)
  expect(output()).toContain(reason)
  await vi.waitFor(() => expect(processesLeft()).toEqual([]), { timeout: 20_000 })
})
