import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { existsSync } from 'node:fs'
import { withFileLockSync } from '../utils/file-lock'
import { atomicWriteFileSync, readJsonFileSync } from '../utils/json-files'
import { resolveAutomationsConfigPath } from './automations-path'
import type { AutomationMatcher, AutomationsConfig } from './automations-schema'
import { generateShortId } from './matcher-ids'
import { validateAutomationsConfig } from './check-automations-config'

const log = createLogger('automations')

/** The file as it is written: nothing of it has been checked. */
export interface RawAutomations {
  version?: number
  automations?: Record<string, Partial<AutomationMatcher>[]>
}

/** The file's content, or nothing when there is no file. */
export function readAutomationsFile(workspaceRoot: string): unknown {
  const path = resolveAutomationsConfigPath(workspaceRoot)
  return existsSync(path) ? readJsonFileSync(path) : null
}

/** Changes the file in one step, and gives every automation in it an id. Keeps what it doesn't know. */
export function changeAutomationsFile(
  workspaceRoot: string,
  change: (content: RawAutomations) => void,
): RawAutomations {
  const path = resolveAutomationsConfigPath(workspaceRoot)
  return withFileLockSync(path, () => {
    const content = readJsonFileSync(path) as RawAutomations
    change(content)
    for (const matcher of listWithoutOwnId(content)) matcher.id = generateShortId()
    atomicWriteFileSync(path, `${JSON.stringify(content, null, 2)}\n`)
    return content
  })
}

/** Whoever copies an automation by hand copies its id, too: deleting one would delete both. */
function listWithoutOwnId(content: unknown): Partial<AutomationMatcher>[] {
  const taken = new Set<unknown>([undefined, null, ''])
  if (!isRecord(content) || !isRecord(content.automations)) return []
  return Object.values(content.automations)
    .flatMap((matchers) => (Array.isArray(matchers) ? (matchers as unknown[]) : []))
    .filter((matcher) => {
      const isTaken = isRecord(matcher) && taken.has(matcher.id)
      if (isRecord(matcher)) taken.add(matcher.id)
      return isTaken
    }) as Partial<AutomationMatcher>[]
}

/** The file's content with an id for every automation, which the file then has, too. */
function backfillIds(workspaceRoot: string, content: unknown): unknown {
  if (listWithoutOwnId(content).length === 0) return content
  try {
    return changeAutomationsFile(workspaceRoot, () => {})
  } catch (error) {
    // Without an id, an automation only has no history.
    log.warn('Failed to give automations their ids:', error)
    return content
  }
}

/**
 * A workspace's automations, ready for use. One that is damaged costs only itself, and stands among the errors. Fails
 * when the file can't be read at all.
 */
export function loadAutomations(workspaceRoot: string): { config: AutomationsConfig; errors: string[] } {
  const written = readAutomationsFile(workspaceRoot)
  if (written === null) return { config: { automations: {} }, errors: [] }
  const content = backfillIds(workspaceRoot, written)
  const { config, errors } = validateAutomationsConfig(content)
  if (config) return { config, errors }
  if (!isRecord(content) || !isRecord(content.automations)) throw new Error(errors.join('; '))
  return { config: { automations: keepValid(content.automations) }, errors }
}

function keepValid(automations: Record<string, unknown>): AutomationsConfig['automations'] {
  const valid: AutomationsConfig['automations'] = {}
  for (const [event, matchers] of Object.entries(automations)) {
    for (const matcher of Array.isArray(matchers) ? (matchers as unknown[]) : []) {
      const { config } = validateAutomationsConfig({ automations: { [event]: [matcher] } })
      for (const [name, kept] of Object.entries(config?.automations ?? {})) {
        ;(valid[name] ??= []).push(...kept)
      }
    }
  }
  return valid
}
