import { ALL_KEPT } from '@lumet/shared/dadud/policy/git-reading'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

/** Who waits for the answer keeps all chats waiting. */
const LIMIT_MS = 3000

/** Programs that a repository names must not run before anybody has agreed to the command. */
const STARTS_NOTHING = {
  'core.fsmonitor': 'false',
  'log.showSignature': 'false',
  'diff.autoRefreshIndex': 'false',
}

function askGit(folder: string, question: readonly string[], settings: Record<string, string>): string {
  const count = Number(process.env.GIT_CONFIG_COUNT) || 0
  const entries = Object.entries(settings).flatMap(([name, value], i) => [
    [`GIT_CONFIG_KEY_${count + i}`, name],
    [`GIT_CONFIG_VALUE_${count + i}`, value],
  ])
  const env = {
    ...process.env,
    ...Object.fromEntries(entries),
    GIT_CONFIG_COUNT: String(count + entries.length / 2),
    GIT_OPTIONAL_LOCKS: '0',
    GIT_NO_LAZY_FETCH: '1',
  }
  return execFileSync('git', question, {
    cwd: folder,
    env,
    encoding: 'utf8',
    timeout: LIMIT_MS,
    maxBuffer: 2 ** 28,
    stdio: ['ignore', 'pipe', 'ignore'],
    windowsHide: true,
  })
}

/** Where git refuses to answer, it also does nothing else. */
function attempt(
  folder: string,
  question: readonly string[],
  settings: Record<string, string> = STARTS_NOTHING,
): string {
  try {
    return askGit(folder, question, settings)
  } catch (error) {
    const isLate = (error as NodeJS.ErrnoException).code === 'ETIMEDOUT'
    return isLate && question !== ALL_KEPT ? attempt(folder, ALL_KEPT) : ''
  }
}

/** The whole paths of the files that git names there; none outside of a repository. */
export function listKeptByGit(folder: string, question: readonly string[]): string[] {
  const top = attempt(folder, ['rev-parse', '--show-toplevel']).trimEnd()
  if (!top) return []
  const filters = attempt(folder, ['config', '-z', '--name-only', '--get-regexp', '^filter\\.'])
  const withoutFilters = Object.fromEntries(
    filters.split('\0').flatMap((name) => (name ? [[name, name.endsWith('.required') ? 'false' : '']] : [])),
  )
  const names = attempt(folder, question, { ...STARTS_NOTHING, ...withoutFilters })
  return [...new Set(names.split('\0'))].map((name) => join(top, name.trimStart()))
}
