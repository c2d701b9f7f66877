// All the set-up there is, on Node's built-ins alone: a fresh clone has nothing else yet.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { lockBuild } from './build-lock.mjs'
import { watchDisk } from './disk-watch.mjs'
import { forgetNpm } from './forget-npm.mjs'
import { findNetworkProblem } from './npm-network.mjs'
import { installFonts } from './system-fonts.mjs'
import { SetupError, findCommand, installSystemTools } from './system-tools.mjs'
import { linkWarehousePython } from './warehouse-python.mjs'

export { BROWSERS, findCommand } from './system-tools.mjs'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))

function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new SetupError(`Node 20.19 or later is needed; this is ${process.versions.node}.`)
  }
}

function readText(file) {
  try {
    return readFileSync(join(ROOT, file), 'utf8')
  } catch {
    return ''
  }
}

function readPackages(file) {
  try {
    return JSON.parse(readText(file)).packages
  } catch {
    return {}
  }
}

const INSTALLED = 'node_modules/.package-lock.json'
const WANTED = 'package-lock.json'
/** Remembers the two lists that were compared last and matched: reading them takes a while. */
const MATCHED = 'node_modules/.matched-lists'

/** Compares with the list that npm leaves of what it installed; optional packages may be for other systems. */
function packagesMatch() {
  const lists = [INSTALLED, WANTED].map((file) => statSync(join(ROOT, file), { throwIfNoEntry: false }))
  const stamp = lists.map((stats) => `${stats?.ino}:${stats?.size}:${stats?.mtimeMs}`).join()
  if (readText(MATCHED) === stamp) return true
  const installed = readPackages(INSTALLED)
  const isMatch = Object.entries(readPackages(WANTED)).every(
    ([path, { version, link, optional }]) =>
      !path.includes('node_modules/') ||
      optional ||
      (installed[path] && (link || installed[path].version === version)),
  )
  if (isMatch) rememberMatch(stamp)
  return isMatch
}

function rememberMatch(stamp) {
  try {
    writeFileSync(join(ROOT, MATCHED), stamp)
  } catch {
    // Somebody else installed the app, for all users of this machine.
  }
}

const STOP_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP']

/** One after the other: two at once leave a mixture that looks complete, and that no later start mends. */
async function installPackages() {
  if (packagesMatch()) return
  const unlock = await lockBuild(join(ROOT, 'build', 'lock'))
  try {
    if (!packagesMatch()) await runNpm()
  } finally {
    unlock()
  }
}

async function runNpm() {
  console.error('Installing the packages …')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  // "ci" empties the folder first, which breaks whatever runs from it, and leaves nothing behind when it is stopped.
  const command = existsSync(join(ROOT, INSTALLED)) ? ['install', '--no-save'] : ['ci']
  // With NODE_ENV=production it would leave out what the app is built with.
  const options = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error']
  const run = spawn(npm, [...command, ...options], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  let isStopped = false
  const stop = () => (isStopped = true)
  // Ctrl+C reaches npm too, which then still clears away what it has begun: the next start is to wait for that.
  for (const signal of STOP_SIGNALS) process.on(signal, stop)
  let problem
  void findNetworkProblem().then((found) => {
    problem = found
    if (found && run.exitCode === null) console.error(`Waiting for the network: ${found}.`)
  })
  const endWatch = watchDisk(ROOT)
  const [code] = await once(run, 'exit')
  const wasFull = endWatch()
  for (const signal of STOP_SIGNALS) process.off(signal, stop)
  if (isStopped) throw new SetupError('The installation was stopped.')
  if (code !== 0 && wasFull) {
    throw new SetupError(
      'npm could not write all files: the disk ran full. The app needs about 1.5 GB on it.',
    )
  }
  if (code !== 0) {
    const network = problem ? ` The network may be why: ${problem}.` : ''
    throw new SetupError(`npm ${command[0]} failed; its messages stand above.${network}`)
  }
  // On a full disk npm cuts files short and calls that a success, but can't write its list.
  if (!existsSync(join(ROOT, INSTALLED))) {
    throw new SetupError('npm could not write all files. Is the disk full?')
  }
}

/**
 * A signal that stops npm only reaches the shell between npm and the app. When that shell is gone, the app is to end
 * too, and not to stay behind unseen.
 */
export function endWithNpm() {
  if (!process.env.npm_lifecycle_event || process.platform === 'win32') return
  // When the app starts itself again, it has another parent.
  delete process.env.npm_lifecycle_event
  const parent = process.ppid
  const timer = setInterval(() => {
    if (process.ppid === parent) return
    clearInterval(timer)
    process.kill(process.pid, 'SIGTERM')
  }, 500)
  timer.unref()
}

/** What the app needs of the system. */
function listAppTools() {
  // Elsewhere browsers are not on the path: the app knows where they lie, and says when there is none.
  const looksForBrowser = process.platform !== 'linux' || process.env.LUMET_BROWSER
  const { LUMET_HEADLESS } = process.env
  const browser = LUMET_HEADLESS || looksForBrowser ? [] : ['browser']
  const onLinux = LUMET_HEADLESS ? ['sandbox'] : ['sandbox', 'fileDialog']
  return ['ripgrep', ...browser, ...(process.platform === 'linux' ? onLinux : [])]
}

/** `--debug` shows what the app writes into its log. */
function keepTerminalQuiet() {
  if (!process.argv.includes('--debug')) process.env.LUMET_QUIET = '1'
}

/** Where no window can be shown, the server runs without any. */
function goWithoutDisplay() {
  const { DISPLAY, WAYLAND_DISPLAY, LUMET_HEADLESS } = process.env
  if (process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY || LUMET_HEADLESS) return
  process.env.LUMET_HEADLESS = '1'
  console.log(`This machine has no display, so the server runs without windows. To get to a window:
- on a computer with one, run LUMET_SERVER_URL=<address> LUMET_SERVER_TOKEN=<token> npm start with what is printed below
  (an ssh tunnel brings the address there), or
- run npm start in a desktop session, over ssh -X, or under xvfb-run.
`)
}

/**
 * The engine and npm run on the Node of the search path. Where a desktop starts the app for a link, that may be another
 * one than the user's, too old for them.
 */
function putOwnNodeFirst() {
  const found = findCommand(['node'])
  if (found && realpathSync(found) === realpathSync(process.execPath)) return
  process.env.PATH = [dirname(process.execPath), process.env.PATH].join(delimiter)
}

export async function setUp(systemTools) {
  // As npm does; a desktop that starts the app for a link does not, and the app looks for its parts from there.
  process.chdir(ROOT)
  requireNode()
  putOwnNodeFirst()
  installSystemTools(systemTools)
  if (systemTools.includes('browser')) installFonts()
  await installPackages()
  linkWarehousePython(ROOT)
}

/** The same for the app itself, which then runs as if the user had started it without npm. */
export async function setUpApp() {
  endWithNpm()
  goWithoutDisplay()
  keepTerminalQuiet()
  await setUp(listAppTools())
  forgetNpm(ROOT)
}

/** Runs a script's main function; what the user can mend is said without a stack trace. */
export async function runScript(main) {
  try {
    await main()
  } catch (error) {
    console.error(error instanceof SetupError ? error.message : error)
    process.exit(1)
  }
}
