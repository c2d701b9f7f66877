import { spawnSync } from 'node:child_process'
import { readFileSync, statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

/** One line of what git notes whenever it checks out another commit. */
interface Move {
  from: string
  to: string
  isOwn: boolean
}

/** A lock that git left behind when it was killed must not count for ever. */
const LONGEST_CHECKOUT_MS = 60_000

/** What can't be looked at belongs to somebody else, and no git of the user's changes it. */
function orNothing<T>(look: () => T): T | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}

function findGitFolder(folder: string): string | undefined {
  const path = join(folder, '.git')
  const stats = statSync(path, { throwIfNoEntry: false })
  if (stats?.isDirectory()) return path
  // A worktree has its own elsewhere.
  if (stats?.isFile()) return resolve(folder, /^gitdir: (.+)/.exec(readFileSync(path, 'utf8'))?.[1] ?? '.git')
  return dirname(folder) === folder ? undefined : findGitFolder(dirname(folder))
}

const readLog = (folder: string) =>
  orNothing(() => readFileSync(join(findGitFolder(folder)!, 'logs', 'HEAD'), 'utf8').trimEnd()) ?? ''

function readMoves(log: string): Move[] {
  const lines = log.matchAll(/^([0-9a-f]+) ([0-9a-f]+) [^\t\n]*\t?(.*)$/gm)
  return Array.from(lines, ([, from = '', to = '', action = '']) => ({
    from,
    to,
    isOwn: /^commit( \((initial|amend)\))?:/.test(action),
  }))
}

/** Whether git is writing the folder's files: what it has noted then is still of the commit before. */
export function isGitAtWork(folder: string): boolean {
  const lock = orNothing(() => statSync(join(findGitFolder(folder)!, 'index.lock')))
  return !!lock && Date.now() - lock.mtimeMs < LONGEST_CHECKOUT_MS
}

/**
 * The commit that the folder stands on, and whether git has changed one of the paths since it stood on the `seen` one,
 * other than by commits that were made here. Undefined outside of a repository.
 */
export function findPulledChange(
  folder: string,
  paths: readonly string[],
  seen: string | undefined,
): { commit: string; isChanged: boolean } | undefined {
  const log = readLog(folder)
  // Asked for each turn, so that the whole is gone through only after a change.
  const commit = log.slice(log.lastIndexOf('\n') + 1).split(' ')[1]
  if (!commit) return undefined
  if (!seen || seen === commit) return { commit, isChanged: false }
  const moves = readMoves(log)
  const at = moves.findLastIndex(({ to }) => to === seen)
  const later = at < 0 ? [{ from: seen, to: commit, isOwn: false }] : moves.slice(at + 1)
  // A rebase goes back and forth, so that only its two ends say what it brought.
  const pulls: Move[] = []
  for (const [i, move] of later.entries()) {
    if (move.isOwn) continue
    if (i > 0 && !later[i - 1]!.isOwn) pulls.at(-1)!.to = move.to
    else pulls.push({ ...move })
  }
  return { commit, isChanged: pulls.some(({ from, to }) => differ(folder, from, to, paths)) }
}

/** Where git can't say it, too. Behind a link, files change though the link doesn't: then each change counts. */
function differ(folder: string, from: string, to: string, paths: readonly string[]): boolean {
  const env = { ...process.env, GIT_NO_LAZY_FETCH: '1' }
  const runGit = (...args: string[]) =>
    spawnSync('git', ['-c', 'core.fsmonitor=false', ...args], {
      cwd: folder,
      env,
      encoding: 'utf8',
      maxBuffer: 2 ** 28,
      timeout: 10_000,
    })
  const files = runGit('ls-files', '--stage', '--', ...paths)
  const hasLinks = files.status !== 0 || /^120000 /m.test(files.stdout)
  return runGit('diff-tree', '-r', '--quiet', from, to, '--', ...(hasLinks ? [':/'] : paths)).status !== 0
}
