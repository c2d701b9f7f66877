import { errorText } from '@lumet/core/error-text'
import { ALL_KEPT } from '@lumet/shared/dadud/policy/git-questions'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

/** Who waits for the answer keeps all chats waiting. */
const LIMIT_MS = 3000

/** Programs that a repository names must not run before anybody has agreed to the command. */
const STARTS_NOTHING = {
  'core.fsmonitor': 'false',
  'safe.bareRepository': 'explicit',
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
    // For versions that don't know the former.
    GIT_ALLOW_PROTOCOL: '',
    LC_ALL: 'C',
  }
  return execFileSync('git', question, {
    cwd: folder,
    env,
    encoding: 'utf8',
    timeout: LIMIT_MS,
    maxBuffer: 2 ** 28,
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  })
}

/** Each command is judged several times: what took too long is not asked again for a while. */
const WHILE_MS = 60_000
const late = new Map<string, number>()

function attempt(
  folder: string,
  question: readonly string[],
  settings: Record<string, string> = STARTS_NOTHING,
): string | undefined {
  const key = JSON.stringify([folder, question])
  if (performance.now() < (late.get(key) ?? 0)) return undefined
  try {
    return askGit(folder, question, settings)
  } catch (error) {
    const isLate = (error as NodeJS.ErrnoException).code === 'ETIMEDOUT'
    if (isLate && /^(log|show|diff)/.test(question[0]!)) late.set(key, performance.now() + WHILE_MS)
    // Then the command itself does nothing either.
    return /^fatal: .*(unknown|bad) revision/m.test(errorText(error)) ? '' : undefined
  }
}

/** How many lines have changed stands in front of a name, if that was asked. */
const CHANGED_LINES = /^\s*(\d+|-)\t(\d+|-)\t/

/** The whole paths of the files that git names there; none outside of a repository. */
export function listKeptByGit(folder: string, question: readonly string[]): string[] {
  const top = attempt(folder, ['rev-parse', '--show-toplevel'])?.trimEnd()
  if (!top) return []
  const filters = attempt(folder, ['config', '-z', '--name-only', '--get-regexp', '^filter\\.']) ?? ''
  const withoutFilters = Object.fromEntries(
    filters.split('\0').flatMap((name) => (name ? [[name, name.endsWith('.required') ? 'false' : '']] : [])),
  )
  // What takes too long, or needs what is not here yet, may be answered to the command itself.
  const names =
    attempt(folder, question, { ...STARTS_NOTHING, ...withoutFilters }) ?? attempt(folder, ALL_KEPT) ?? ''
  return [...new Set(names.split('\0'))]
    .filter((name) => !/^\s*0\t0\t/.test(name))
    .map((name) => join(top, name.replace(CHANGED_LINES, '').trimStart()))
}
