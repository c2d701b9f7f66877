// All the set-up there is, on Node's built-ins alone: a fresh clone has nothing else yet.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))
const INSTALLED_MARK = join(ROOT, 'node_modules', '.lumet-installed')

export const BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
]

/** Each tool by the names it goes by, and the package that brings it. */
const SYSTEM_TOOLS = {
  ripgrep: { commands: ['rg'], apt: 'ripgrep', brew: 'ripgrep', winget: 'BurntSushi.ripgrep.MSVC' },
  browser: { commands: BROWSERS, apt: 'chromium', brew: 'chromium', winget: 'Google.Chrome' },
}

export class SetupError extends Error {}

export function findCommand(names) {
  const endings = process.platform === 'win32' ? ['.exe', '.cmd', ''] : ['']
  for (const name of names) {
    for (const folder of (process.env.PATH ?? '').split(delimiter)) {
      for (const ending of endings) {
        const file = join(folder, name + ending)
        try {
          accessSync(file, constants.X_OK)
          return file
        } catch {
          // not here
        }
      }
    }
  }
  return null
}

function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new SetupError(`Node 20.19 or later is needed; this is ${process.versions.node}.`)
  }
}

function installPackages() {
  const lock = readFileSync(join(ROOT, 'package-lock.json'))
  const wanted = createHash('sha256').update(lock).update(process.versions.modules).digest('hex')
  if (existsSync(INSTALLED_MARK) && readFileSync(INSTALLED_MARK, 'utf8') === wanted) return
  console.error('Installing the packages …')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  const run = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (run.status !== 0) throw new SetupError('npm ci failed; its messages stand above.')
  writeFileSync(INSTALLED_MARK, wanted)
}

/** The command prefix that installs without asking for a password, or null. */
function quietApt() {
  if (process.platform !== 'linux' || !findCommand(['apt-get'])) return null
  if (process.getuid?.() === 0) return []
  return findCommand(['sudo']) && spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0
    ? ['sudo', '-n']
    : null
}

function installSystemTools(names) {
  const missing = names.map((name) => SYSTEM_TOOLS[name]).filter((tool) => !findCommand(tool.commands))
  if (missing.length === 0) return
  const prefix = quietApt()
  const packages = missing.map((tool) => tool.apt)
  if (prefix) {
    console.error(`Installing ${packages.join(' and ')} …`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const apt = (...args) => {
      const [command, ...rest] = [...prefix, 'apt-get', ...args]
      execFileSync(command, rest, { env, stdio: ['ignore', 'ignore', 'inherit'] })
    }
    try {
      apt('update', '-qq')
      apt('install', '-y', '-qq', '--no-install-recommends', ...packages)
    } catch {
      throw new SetupError(`apt-get could not install ${packages.join(' and ')}; its messages stand above.`)
    }
    return
  }
  const command =
    process.platform === 'darwin'
      ? `brew install ${missing.map((tool) => tool.brew).join(' ')}`
      : process.platform === 'win32'
        ? `winget install ${missing.map((tool) => tool.winget).join(' ')}`
        : `sudo apt-get install -y ${packages.join(' ')}`
  throw new SetupError(`Some programs are missing. Please run:\n\n  ${command}\n`)
}

export function setUp(systemTools) {
  requireNode()
  installSystemTools(systemTools)
  installPackages()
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
