import { spawnSync } from 'node:child_process'
import { delimiter } from 'node:path'
import { mainLog } from './logs/main-log'

const LIMIT_MS = 5000
const MARK = '__ENV_START__'
const USUAL_FOLDERS = ['/opt/homebrew/bin', '/opt/homebrew/sbin', '/usr/local/bin', '/usr/local/sbin']
const HOME_FOLDERS = ['.local/bin', '.bun/bin', '.cargo/bin']

/**
 * An app started from the macOS desktop knows nothing of the user's shell profile, and so finds none of the tools that
 * the user has in a terminal. This brings it the shell's environment.
 */
export function loadShellEnv(): void {
  if (process.platform !== 'darwin') return
  // Whoever starts it in a terminal means what is set there, such as a virtual environment or a version of Node.
  if (process.env.PAGEDEV_SERVER_URL || process.env.TERM) return
  const shell = process.env.SHELL || '/bin/zsh'
  const variables = readShellEnvironment(shell)
  if (variables) {
    Object.assign(process.env, variables)
    mainLog.info(`[shell-env] Loaded ${Object.keys(variables).length} environment variables`)
    return
  }
  mainLog.warn('[shell-env] Adding common paths as fallback')
  process.env.PATH = withUsualFolders(process.env.PATH || '/usr/bin:/bin:/usr/sbin:/sbin')
}

/** A packaged app must not load its pages from a development server. */
function shouldSkipEnvVar(name: string): boolean {
  return name.startsWith('PAGEDEV_')
}

export function readShellEnvironment(shell: string): Record<string, string> | undefined {
  const { HOME, USER, TMPDIR } = process.env
  const script = `printf %s ${MARK}; env -0`
  const { stdout, status, error } = spawnSync(shell, ['-l', '-i', '-c', script], {
    timeout: LIMIT_MS,
    killSignal: 'SIGKILL',
    encoding: 'utf8',
    maxBuffer: 16 * 1024 * 1024,
    env: {
      HOME,
      USER,
      TMPDIR,
      SHELL: shell,
      TERM: 'xterm-256color',
      // Profiles that call Git must neither open an installer nor ask for a password.
      APPLE_SUPPRESS_DEVELOPER_TOOL_POPUP: '1',
      GIT_TERMINAL_PROMPT: '0',
    },
  })
  // Profiles may print a greeting first, hand over to another shell, set a trap that fails in the end, or leave something
  // running that keeps the output open: all that counts is whether the variables came.
  const printed = stdout?.split(MARK)[1]?.split('\0').slice(0, -1)
  if (!printed?.length) {
    mainLog.warn('[shell-env] Failed to load shell environment:', error ?? `exit code ${status}`)
    return undefined
  }
  const entries = printed.flatMap((entry) => {
    const end = entry.indexOf('=')
    const name = entry.slice(0, end)
    return end > 0 && !shouldSkipEnvVar(name) ? [[name, entry.slice(end + 1)]] : []
  })
  return Object.fromEntries(entries) as Record<string, string>
}

export function withUsualFolders(path: string): string {
  const home = HOME_FOLDERS.map((folder) => `${process.env.HOME}/${folder}`)
  return [...new Set([...USUAL_FOLDERS, ...home, ...path.split(delimiter)])].join(delimiter)
}
