import { existsSync } from 'node:fs'
import { expandPath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { withoutOtherFolder } from './direnv'
import { hasHiddenLogin, hideLoginsInOutput } from './hidden-logins'
import { runProgram, StoppedProgram, type ProgramRun } from './run-program'
import { defineTool } from './tool'
import { withProjectVersions } from './version-managers'

const DEFAULT_TIMEOUT_MS = 120_000
const MAX_TIMEOUT_MS = 600_000

/** Other programs take seconds, and nobody means a command to be stopped before it has begun. */
const toMilliseconds = (timeout: number) =>
  timeout < 1000 ? Math.min(timeout * 1000, MAX_TIMEOUT_MS) : timeout

export function shellCall(
  command: string,
  cwd = process.cwd(),
): Pick<ProgramRun, 'command' | 'args' | 'env'> {
  // Even `npm ls` else asks for a newer npm, at an address and with the secrets that a project's own `.npmrc` names.
  const env = {
    ...withGitSettings(withPlainLocale(withProjectVersions(withoutOtherFolder(process.env, cwd)))),
    NPM_CONFIG_UPDATE_NOTIFIER: 'false',
    // By the user's own, `cd app` leads to another folder than the one that is meant.
    CDPATH: '',
    // By their `--hidden`, a plain `rg` would read what the rules keep from the agent.
    RIPGREP_CONFIG_PATH: '',
  }
  if (process.platform === 'win32')
    return { command: 'powershell.exe', args: ['-NoProfile', '-Command', command], env }
  return { command: existsSync('/bin/bash') ? '/bin/bash' : '/bin/sh', args: ['-c', command], env }
}

/**
 * Where people write 79,90, awk takes 79.90 for 79, and `sort -n` may take 9.75 for 975. In Turkish, small letters make
 * InvoIce of INVOICE, which `grep -i invoice` doesn't find.
 */
function withPlainLocale({ LC_ALL, ...env }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const letters = LC_ALL || env.LC_CTYPE || env.LANG
  return {
    ...env,
    // LC_ALL itself would count more than the others.
    LANG: LC_ALL || env.LANG,
    LC_CTYPE: /^(tr|az)_/.test(letters ?? '') ? 'C.UTF-8' : letters,
    LC_NUMERIC: 'C',
  }
}

/**
 * Nobody writes into an editor here, and one with a window would be waited for. So texts that git proposes stay as they
 * are; a list of commits that stays as it is would only look like the work being done.
 */
const GIT_EDITOR =
  'case "$1" in *git-rebase-todo) echo "Set GIT_SEQUENCE_EDITOR to what changes the list." >&2; exit 1;; esac; :'

const GIT_SETTINGS = [
  // Git else writes Chinese file names as numbers, by which nobody finds the files.
  ['core.quotePath', 'false'],
  ['core.editor', GIT_EDITOR],
  // Else one of the user's, or of the repository, would count more for lists of commits.
  ['sequence.editor', GIT_EDITOR],
] as const

function withGitSettings(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const place = Number(env.GIT_CONFIG_COUNT) || 0
  const settings = GIT_SETTINGS.flatMap<[string, string]>(([key, value], i) => [
    [`GIT_CONFIG_KEY_${place + i}`, key],
    [`GIT_CONFIG_VALUE_${place + i}`, value],
  ])
  return {
    ...env,
    // It would count more than the settings.
    GIT_EDITOR: undefined,
    GIT_CONFIG_COUNT: String(place + GIT_SETTINGS.length),
    ...Object.fromEntries(settings),
  }
}

/** A database finishes a statement although the program that sent it was ended. */
const GOES_ON_ELSEWHERE =
  'What it asked of a database or another server may still be done there: look before you repeat it.'

const STILL_PRINTS =
  'What it left running goes on. Its further output is lost: to read that, have it written into a file.'

/** Agents end a server by `pkill -f` to start it anew, and the shell's own arguments hold the words that it looks for. */
const describeKill = (command: string) =>
  /\bpkill\b.*\s(-\w*f|--full)\b/.test(command)
    ? 'killed. This shell itself may have matched what `pkill -f` looks for, and then nothing behind it was run: do that in a call of its own.'
    : 'killed'

/** What a command had printed when it was stopped may be the only list of what it did, such as of renamed files. */
export class StoppedCommand extends Error {
  constructor(readonly printed: string) {
    super('The command was stopped')
  }
}

export const runShellCommandTool = defineTool({
  name: 'run_shell_command',
  kind: 'execute',
  ruleNames: ['Bash', 'Shell'],
  description:
    'Runs a command in a new shell and gives its output. What `cd`, `export` or an activated environment changed is ' +
    'gone in the next one. It gets no input, so it must not ask for any. ' +
    'End a command with "&" to leave it running. It is ended with this app, also halfway: say so where that would matter.',
  args: z.object({
    command: z.string().min(1),
    description: z.string().optional().describe('What it does, in a few words for the user'),
    directory: z.string().optional().describe('Folder to run it in; by default the working folder'),
    timeout: z.number().positive().max(MAX_TIMEOUT_MS).optional().describe('Milliseconds; by default 120000'),
  }),
  title: ({ command, description }) => description || command,
  target: ({ command }) => command,
  async run({ command, directory = '.', timeout = DEFAULT_TIMEOUT_MS }, { session, signal }) {
    const timeoutMs = toMilliseconds(timeout)
    const cwd = expandPath(directory, session.cwd)
    // Otherwise the system would report the shell as missing.
    if (!existsSync(cwd)) throw new Error(`The folder ${cwd} does not exist`)
    if (hasHiddenLogin(command))
      throw new Error(
        'Nothing was run: *** stands for a login that is hidden from you. Have the command take it from where it stands, as from HTTPS_PROXY or `git remote get-url origin`; in a file, change other parts with `edit`.',
      )
    const hideLogins = (printed: string) => hideLoginsInOutput(printed.trimEnd(), command)
    const result = await runProgram({ ...shellCall(command, cwd), cwd, signal, timeoutMs }).catch(
      (error: unknown) => {
        throw error instanceof StoppedProgram ? new StoppedCommand(hideLogins(error.output)) : error
      },
    )
    const output = hideLogins(result.output)
    if (result.isTimedOut)
      throw new Error(
        `${output}\n\nStopped after ${timeoutMs / 1000} seconds. ${GOES_ON_ELSEWHERE}`.trimStart(),
      )
    if (result.exitCode !== 0)
      throw new Error(`${output}\n\nExit code: ${result.exitCode ?? describeKill(command)}`.trimStart())
    if (result.isOutputOpen) return `${output}\n\n${STILL_PRINTS}`.trimStart()
    return output || 'The command printed nothing.'
  },
})
