import { createLogger } from '@lumet/core/scoped-logger'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { AutomationHistoryEntry } from '../../protocol/contracts/automations'
import { withFileLockSync } from '../../utils/file-lock'
import { atomicWriteFileSync } from '../../utils/json-files'
import {
  AUTOMATION_HISTORY_MAX_ENTRIES,
  AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER,
  compactHistory,
  parseRecord,
} from './compact-history'
import { appendJsonLine, joinLines, readLines } from './json-lines'

const log = createLogger('history-store')

export const AUTOMATIONS_HISTORY_FILE = 'automations-history.jsonl'

/** By file: how many entries were added since it was last compacted. */
const appends = new Map<string, number>()

/** By file: what could not be written yet, as on a full disk or a drive that is away. The runs have happened all the same. */
const unwritten = new Map<string, AutomationHistoryEntry[]>()

/** Writes down what an automation did, and what could not be written before. */
export function appendAutomationHistoryEntry(workspaceRoot: string, entry: AutomationHistoryEntry): void {
  const path = join(workspaceRoot, AUTOMATIONS_HISTORY_FILE)
  unwritten.set(path, [...(unwritten.get(path) ?? []), entry].slice(-AUTOMATION_HISTORY_MAX_ENTRIES))
  writeWaitingHistory(workspaceRoot)
}

/** Tries once more to write down what could not be written before. */
export function writeWaitingHistory(workspaceRoot: string): void {
  const path = join(workspaceRoot, AUTOMATIONS_HISTORY_FILE)
  const waiting = unwritten.get(path)
  if (!waiting) return
  // The lock would make the folder anew, in the place where the drive is mounted.
  if (!existsSync(workspaceRoot)) return
  try {
    withFileLockSync(path, () => {
      for (; waiting[0]; waiting.shift()) appendJsonLine(path, waiting[0])
    })
    unwritten.delete(path)
    const count = (appends.get(path) ?? 0) + 1
    appends.set(path, count % AUTOMATION_HISTORY_MAX_ENTRIES)
    if (count === AUTOMATION_HISTORY_MAX_ENTRIES) compactAutomationHistory(workspaceRoot)
  } catch (error) {
    log.warn('[HistoryStore] Failed to write history:', error)
  }
}

/** Drops old runs and repairs damaged lines. */
export function compactAutomationHistory(workspaceRoot: string): void {
  const path = join(workspaceRoot, AUTOMATIONS_HISTORY_FILE)
  // The lock would bring back the folder of a workspace that is away for now.
  if (!existsSync(path)) return
  withFileLockSync(path, () => {
    const kept = compactHistory(readLines(path))
    if (!kept) return
    atomicWriteFileSync(path, joinLines(kept))
    log.debug('[HistoryStore] Compacted history')
  })
}

function readEntries(workspaceRoot: string): AutomationHistoryEntry[] {
  const path = join(workspaceRoot, AUTOMATIONS_HISTORY_FILE)
  const waiting = unwritten.get(path) ?? []
  try {
    const written = readLines(path).flatMap(
      (line) => (parseRecord(line) as AutomationHistoryEntry | undefined) ?? [],
    )
    return [...written, ...waiting]
  } catch (error) {
    log.warn('[HistoryStore] Failed to read history:', error)
    return waiting
  }
}

/** An automation's last runs, the newest first. */
export function readAutomationHistory(
  workspaceRoot: string,
  matcherId: string,
  limit = AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER,
): AutomationHistoryEntry[] {
  const count = Math.min(Math.max(limit, 1), AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER)
  return readEntries(workspaceRoot)
    .filter(({ id }) => id === matcherId)
    .slice(-count)
    .toReversed()
}

/** By automation: when it last ran. What only says that it did not run would make a missed report look like a new one. */
export function readLastExecuted(workspaceRoot: string): Record<string, number> {
  const runs = readEntries(workspaceRoot).filter(
    ({ id, ts, ok, prompt, webhook }) => id && ts && (ok || prompt || webhook),
  )
  return Object.fromEntries(runs.map(({ id, ts }) => [id, ts]))
}
