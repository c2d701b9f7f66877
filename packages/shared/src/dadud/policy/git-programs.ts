import { execFile } from 'node:child_process'
import { existsSync, realpathSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { isGit, type CommandPlace, type Folders } from './command-folders'
import { isInSessionFolder } from './write-targets'

/** Settings that name a program for a command that reads: to compare, convert or check, or to fetch what is missing. */
const PROGRAMS =
  /^(filter\..+\.(clean|smudge|process)|diff\.(.+\.)?(external|command|textconv)|merge\..+\.driver|gpg\.(.+\.)?program|core\.alternaterefscommand)$/i
const FETCHING_PROGRAMS =
  /^(core\.(sshcommand|gitproxy|askpass)|remote\..+\.(uploadpack|vcs)|protocol\..+|credential\.(.+\.)?helper)$/i
const MAY_FETCH = /^(remote\..+\.promisor|extensions\.partialclone)$/i

async function askGit(folder: string, ...args: string[]): Promise<string> {
  const safe = ['-c', 'core.fsmonitor=false', '-c', 'safe.bareRepository=explicit']
  const limits = { timeout: 10_000, maxBuffer: 256 * 2 ** 20 }
  const { stdout } = await promisify(execFile)('git', [...safe, ...args], { cwd: folder, ...limits })
  return stdout
}

/** Whether git would start a program there that the repository itself names, or one within it, in order to read. */
async function startsPrograms(folder: string, seen = new Set<string>()): Promise<boolean> {
  const place = realpathSync(folder)
  if (seen.has(place)) return false
  seen.add(place)
  let hook
  try {
    hook = await askGit(folder, 'rev-parse', '--git-path', 'hooks/post-index-change')
  } catch (error) {
    // Outside of a repository, in one that git does not trust, and without git, no command of git does anything.
    return (error as { killed?: boolean }).killed === true
  }
  if (existsSync(resolve(folder, hook.trimEnd()))) return true
  const settings = await askGit(folder, 'config', '--show-scope', '--name-only', '--list')
  // What the user has set for all repositories is their own.
  const names = settings.split('\n').flatMap((line) => /^(?:local|worktree)\t(.+)/.exec(line)?.[1] ?? [])
  const has = (pattern: RegExp) => names.some((name) => pattern.test(name))
  if (has(PROGRAMS) || (has(MAY_FETCH) && has(FETCHING_PROGRAMS))) return true
  const files = await askGit(folder, 'ls-files', '--stage', '-z', '--', ':/')
  for (const [, path] of files.matchAll(/(?<=^|\0)160000 [^\t]*\t([^\0]+)/g)) {
    const inner = resolve(folder, path!)
    if (existsSync(join(inner, '.git')) && (await startsPrograms(inner, seen))) return true
  }
  return false
}

/**
 * Whether git only reads in the folders that a line of commands leads to. It runs programs that a repository's files
 * name: one may have come with them, and in the session's own folders the agent may write such files.
 */
export async function mayRunGit(
  commands: readonly string[][],
  folders: Folders,
  place: CommandPlace,
): Promise<boolean> {
  if (!commands.some(isGit)) return true
  for (const path of folders) {
    if (isInSessionFolder(path, place)) return false
    // What can't be looked at may hold anything.
    if (existsSync(path) && (await startsPrograms(path).catch(() => true))) return false
  }
  return true
}

/** Whether all of the folders lie in the repository of the working folder. */
export async function staysInRepository(folders: Folders, place: CommandPlace): Promise<boolean> {
  if ([...folders].some((path) => isInSessionFolder(path, place))) return false
  const { workingDirectory = '.' } = place
  const others = [...folders].filter((path) => path !== workingDirectory && existsSync(path))
  if (others.length === 0) return true
  const findTop = (folder: string) => askGit(folder, 'rev-parse', '--show-toplevel').catch(() => undefined)
  const [own, ...tops] = await Promise.all([workingDirectory, ...others].map(findTop))
  return own !== undefined && tops.every((top) => top === own)
}
