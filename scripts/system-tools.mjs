// The programs that the system has to have, and how they are installed; on Node's built-ins alone.
import { execFileSync, spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
]

/** With these, tests show windows on a screen in memory, and press keys there. */
const LINUX_TEST_TOOLS = {
  screen: { commands: ['Xvfb'], apt: 'xvfb' },
  windowManager: { commands: ['openbox'], apt: 'openbox' },
  keyboard: { commands: ['xdotool'], apt: 'xdotool' },
}

/**
 * Each tool by the names it goes by, and the package that brings it. Without an optional one the app runs, and says what
 * is missing when it is needed.
 */
const SYSTEM_TOOLS = {
  ripgrep: { commands: ['rg'], apt: 'ripgrep', brew: 'ripgrep', winget: 'BurntSushi.ripgrep.MSVC' },
  browser: { commands: BROWSERS, apt: 'chromium', brew: 'chromium', winget: 'Google.Chrome' },
  postgres: {
    commands: ['pg_ctlcluster', 'pg_ctl'],
    apt: 'postgresql',
    brew: 'postgresql',
    winget: 'PostgreSQL.PostgreSQL',
  },
  /** Shows the file dialog of the desktop; the other systems bring one. */
  fileDialog: { commands: ['zenity'], apt: 'zenity', isOptional: true },
  /** Holds in the scripts that the agent writes; macOS has its own means. */
  sandbox: { commands: ['bwrap'], apt: 'bubblewrap', isOptional: true },
  ...LINUX_TEST_TOOLS,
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

/** The command prefix that installs without asking for a password, or null. */
function quietApt() {
  if (process.platform !== 'linux' || !findCommand(['apt-get'])) return null
  if (process.getuid?.() === 0) return []
  return findCommand(['sudo']) && spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0
    ? ['sudo', '-n']
    : null
}

/** Installs Debian packages where that works without asking; false where it doesn't. */
export function installWithApt(packages) {
  const prefix = quietApt()
  if (!prefix) return false
  const list = packages.join(', ')
  console.error(`Installing Debian packages for all users of this machine, and what they need: ${list} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...args) => {
    const [command, ...rest] = [...prefix, 'apt-get', ...args]
    execFileSync(command, rest, { env, stdio: ['ignore', 'ignore', 'inherit'] })
  }
  try {
    apt('update', '-qq')
    apt('install', '-y', '-qq', '--no-install-recommends', ...packages)
  } catch {
    throw new SetupError(`apt-get could not install ${list}; its messages stand above.`)
  }
  return true
}

/** Debian keeps the browser's menus in other languages than English in a package of their own. */
function needsBrowserTexts() {
  const { LC_ALL, LC_MESSAGES, LANG } = process.env
  const isEnglish = /^(en|C|POSIX|$)/.test(LC_ALL || LC_MESSAGES || LANG || '')
  const system = '/etc/os-release'
  return !isEnglish && existsSync(system) && /^ID=debian$/m.test(readFileSync(system, 'utf8'))
}

export function installSystemTools(names) {
  const missing = names.map((name) => SYSTEM_TOOLS[name]).filter((tool) => !findCommand(tool.commands))
  const packages = missing.map((tool) => tool.apt)
  if (packages.includes('chromium') && needsBrowserTexts()) packages.push('chromium-l10n')
  if (missing.length === 0 || installWithApt(packages)) return
  const command =
    process.platform === 'darwin'
      ? `brew install ${missing.map((tool) => tool.brew).join(' ')}`
      : process.platform === 'win32'
        ? `winget install ${missing.map((tool) => tool.winget).join(' ')}`
        : `sudo apt-get install -y ${packages.join(' ')}`
  const advice = `Some programs are missing. Please run:\n\n  ${command}\n`
  // Whoever may not install anything can still work.
  if (missing.every((tool) => tool.isOptional)) console.error(advice)
  else throw new SetupError(advice)
}
