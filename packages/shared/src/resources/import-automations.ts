/*
 * Merges automations into the workspace's file while holding its lock, so that reading, merging
 * and writing count as one step for others who take that lock. The merge happens on the parsed
 * object in memory, which is validated as a whole before it is written. Until then the file stays
 * untouched, so any failure can be reported for all entries at once. After a successful write, the
 * history and the retry queue are cleared of the replaced automations, each under a lock of its
 * own.
 */
import { isRecord } from '@lumet/core/is-record'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { resolveAutomationsConfigPath } from '../automations/automations-path'
import type { RawAutomations } from '../automations/automations-file'
import { AUTOMATIONS_HISTORY_FILE } from '../automations/history/history-store'
import { joinLines, readLines } from '../automations/history/json-lines'
import { findMatcherById } from '../automations/matcher-ids'
import { validateAutomationsConfig } from '../automations/check-automations-config'
import { AUTOMATIONS_RETRY_QUEUE_FILE } from '../automations/webhooks/retry-queue'
import { withFileLockSync } from '../utils/file-lock'
import { atomicWriteFileSync, moveAsideSync, readJsonFileSync } from '../utils/json-files'
import { isAbsent } from '../utils/regular-files'
import { emptyBucketResult } from './import-result'
import type { AutomationEntry, ImportBucketResult, ResourceImportMode } from './resource-types'

/**
 * Merges the entries into the workspace's file: all of them, or none when the outcome would be invalid. What else stands
 * in the file stays as it is written, known or not.
 */
export function importAutomations(
  rootPath: string,
  entries: AutomationEntry[],
  mode: ResourceImportMode,
): ImportBucketResult {
  const path = resolveAutomationsConfigPath(rootPath)
  return withFileLockSync(path, () => {
    const result = emptyBucketResult()
    // Also turns entries already noted as imported or skipped into failures, because nothing of
    // the merge reaches the disk. Warnings gathered so far are kept.
    const failAll = (error: string): ImportBucketResult => ({
      ...result,
      imported: [],
      skipped: [],
      failed: entries.map((entry) => ({ id: labelOf(entry), error })),
    })
    const present = readPresent(path)
    // In skip mode a file that can't be used ends the import, as there is no telling which
    // automations it already has. In overwrite mode the merge starts from an empty object.
    if ('error' in present && mode === 'skip') return failAll(present.error)
    if ('error' in present) result.warnings.push(`${present.error}, starting fresh in overwrite mode`)
    const merged: RawAutomations = 'error' in present ? {} : present.content
    merged.version ??= 2
    const automations = (merged.automations ??= {})

    const overwritten = new Set<string>()
    for (const entry of entries) {
      // The search covers all events, since an automation may have moved. If the id stands under
      // one event and the entry names another, the old matcher is taken from the first list and
      // the new one goes to the end of the second.
      const place = findMatcherById(automations, entry.id)
      if (place && mode === 'skip') {
        result.skipped.push(labelOf(entry))
        continue
      }
      if (place) {
        const matchers = automations[place.event]!
        matchers.splice(place.index, 1)
        // An event whose last matcher was taken out loses its key, and the push below makes a new
        // list if the entry belongs to the same event.
        if (matchers.length === 0) delete automations[place.event]
        overwritten.add(entry.id)
      }
      ;(automations[entry.event] ??= []).push({ ...entry.matcher, id: entry.id })
      result.imported.push(labelOf(entry))
    }
    // With nothing to add, the file is neither validated nor rewritten, and a broken one is not
    // moved aside.
    if (result.imported.length === 0) return result

    const { valid, errors } = validateAutomationsConfig(merged)
    if (!valid) return failAll(`Merged automations config is invalid: ${errors.join('; ')}`)
    try {
      // What a person could still rescue of it is not lost.
      if ('error' in present) moveAsideSync(path)
      atomicWriteFileSync(path, `${JSON.stringify(merged, null, 2)}\n`)
    } catch (error) {
      return failAll(`Failed to write automations.json: ${String(error)}`)
    }
    // Must come after the write: had that failed, the old automations would still be there and
    // would have lost their records.
    if (overwritten.size > 0) {
      // What the old ones did says nothing about the new ones.
      filterJsonlByMatcherIds(join(rootPath, AUTOMATIONS_HISTORY_FILE), overwritten, [
        'id',
        'matcherId',
        'automationId',
      ])
      // Here a line's own "id" is not compared, as it is for the history.
      filterJsonlByMatcherIds(join(rootPath, AUTOMATIONS_RETRY_QUEUE_FILE), overwritten, [
        'matcherId',
        'automationId',
      ])
      result.warnings.push(`Cleared history/retry entries for ${overwritten.size} overwritten automation(s)`)
    }
    return result
  })
}

function labelOf({ id, name }: AutomationEntry): string {
  return name || id
}

/** The file as it stands, which is valid. */
function readPresent(path: string): { content: RawAutomations } | { error: string } {
  // A file that does not exist counts as an empty one, not as an error, so a first import works in
  // both modes.
  if (isAbsent(path)) return { content: {} }
  try {
    const content = readJsonFileSync(path)
    const { valid, errors } = validateAutomationsConfig(content)
    // Returns what was parsed, not the config that the validation hands back, so that fields
    // unknown to this code are written out again.
    if (valid) return { content: content as RawAutomations }
    return { error: `Existing automations.json is invalid (${errors.join('; ')})` }
  } catch (error) {
    return { error: `Existing automations.json is unreadable (${String(error)})` }
  }
}

/** Takes the lines out that name one of the automations. */
function filterJsonlByMatcherIds(path: string, ids: ReadonlySet<string>, fields: string[]): void {
  try {
    if (!existsSync(path)) return
    // The automations go on running, and write down what they do.
    withFileLockSync(path, () => {
      // A line is kept unless one of the fields holds a replaced id. Lines that are no JSON
      // objects read as empty text, which matches no id because the bundle check refuses empty
      // ones, so they stay.
      const isOther = (line: string): boolean => !fields.some((field) => ids.has(readField(line, field)))
      // The lines are read inside the lock, or one added between reading and writing would be
      // lost.
      atomicWriteFileSync(path, joinLines(readLines(path).filter(isOther)))
    })
  } catch {
    // The import itself has succeeded.
  }
}

function readField(line: string, field: string): string {
  try {
    const record: unknown = JSON.parse(line)
    // Made into text so that it can be compared with the ids: a stored 42 matches "42".
    return isRecord(record) ? String(record[field]) : ''
  } catch {
    return ''
  }
}
