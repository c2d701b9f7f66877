import { checkRegularFile, readRegularFileSync } from '@lumet/shared/utils/regular-files'
import { existsSync, statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { asRecord, readMergedSettings } from '../settings/settings-file'
import { meetsEndlessIgnoreFile } from './endless-ignore-files'
import { runProgram, type ProgramResult, type ProgramRun } from './run-program'

const PROGRAM = process.platform === 'win32' ? 'rg.exe' : 'rg'

/** The app ships ripgrep beside the engine; elsewhere it is looked for like any program. */
function findRipgrep(): string {
  const shipped = join(dirname(process.argv[1] ?? ''), '..', '..', 'ripgrep', PROGRAM)
  return existsSync(shipped) ? shipped : PROGRAM
}

/**
 * The folder's `.orvanignore`, as options that come after all others: a pattern of the search itself would otherwise
 * bring ignored files back.
 */
function ignoreOptions(cwd: string): string[] {
  const path = join(cwd, '.orvanignore')
  if (!existsSync(path)) return []
  const patterns = readRegularFileSync(path)
    .toString()
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !line.startsWith('#'))
  // An exception can't be said in such options.
  return patterns.some((pattern) => pattern.startsWith('!'))
    ? [`--ignore-file=${path}`]
    : patterns.map((pattern) => `--glob=!${pattern}`)
}

/** Most searches have ended before. */
const LOOK_AFTER_MS = 200

/** Without the ignore files when one of them has no end. */
async function runWithIgnoreFiles(run: ProgramRun, folder: string): Promise<ProgramResult> {
  const [endless, done] = [new AbortController(), new AbortController()]
  const timer = setTimeout(() => {
    void meetsEndlessIgnoreFile(folder, done.signal).then((isMet) => isMet && endless.abort())
  }, LOOK_AFTER_MS)
  try {
    return await runProgram({ ...run, signal: AbortSignal.any([run.signal, endless.signal]) })
  } catch (error) {
    if (!endless.signal.aborted || run.signal.aborted) throw error
    return await runProgram({ ...run, args: ['--no-ignore', ...run.args] })
  } finally {
    clearTimeout(timer)
    done.abort()
  }
}

interface Search {
  options: string[]
  paths?: string[]
  cwd: string
  signal: AbortSignal
}

/** Gives the lines found; an empty text when there are none. */
export async function runRipgrep({ options, paths = [], cwd, signal }: Search): Promise<string> {
  const { respectGitIgnore, respectOrvanIgnore } = asRecord(
    asRecord(readMergedSettings(cwd).context).fileFiltering,
  )
  const common = [
    // The user's own settings are for reading: colours would hide from the rules which file a line is of.
    '--no-config',
    '--hidden',
    '--glob=!.git',
    // An invoice may lie in Invoice.PDF.
    '--glob-case-insensitive',
    '--no-messages',
    '--no-ignore-messages',
    ...(respectGitIgnore === false ? ['--no-ignore'] : []),
  ]
  const target = resolve(cwd, paths.at(-1) ?? '')
  const stats = statSync(target, { throwIfNoEntry: false })
  if (stats && !stats.isDirectory()) await checkRegularFile(target)
  const run = {
    command: findRipgrep(),
    args: [...common, ...options, ...(respectOrvanIgnore === false ? [] : ignoreOptions(cwd)), ...paths],
    cwd,
    signal,
    timeoutMs: 60_000,
  }
  const result = await runWithIgnoreFiles(run, target).catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'ENOENT' ? new Error(`ripgrep or the folder ${cwd} is missing`) : error
  })
  if (result.isTimedOut) throw new Error('The search took more than a minute. Narrow it down.')
  // 1 says that nothing was found, 2 that the pattern is wrong, or that some file could not be read, which is not written.
  if (result.exitCode === 2 && result.complaint) throw new Error(result.complaint.trim())
  if (result.exitCode === 2 && result.output === '')
    throw new Error(
      stats ? `Nothing found, but not all of ${target} can be read` : `${target} does not exist`,
    )
  return result.output
}
