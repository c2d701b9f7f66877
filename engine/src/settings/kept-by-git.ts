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
  const entries = Object.entries(settings).flatMap(([name, value], i) => [
    [`GIT_CONFIG_KEY_${i}`, name],
    [`GIT_CONFIG_VALUE_${i}`, value],
  ])
  const env = {
    ...process.env,
    ...Object.fromEntries(entries),
    GIT_CONFIG_COUNT: String(entries.length / 2),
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

function attempt(folder: string, question: readonly string[], settings = STARTS_NOTHING): string | undefined {
  try {
    return askGit(folder, question, settings)
  } catch {
    return undefined
  }
}

/** The whole paths of the files that git names there; none outside of a repository. */
export function listKeptByGit(folder: string, question: readonly string[]): string[] {
  const top = attempt(folder, ['rev-parse', '--show-toplevel'])?.trimEnd()
  if (!top) return []
  const filters = attempt(folder, ['config', '-z', '--name-only', '--get-regexp', '^filter\\.']) ?? ''
  const withoutFilters = Object.fromEntries(
    filters.split('\0').flatMap((name) => (name ? [[name, name.endsWith('.required') ? 'false' : '']] : [])),
  )
  const settings = { ...STARTS_NOTHING, ...withoutFilters }
  const names = attempt(folder, question, settings) ?? attempt(folder, ALL_KEPT) ?? ''
  return [...new Set(names.split('\0'))].map((name) => join(top, name.trimStart()))
}
