/*
 * Keeps a session's plans as Markdown files in its plans folder. Callers name a plan without its
 * ending, and `planPath` adds `.md` for saving, loading and deleting alike. Loading takes the
 * plan's id from the file name. Reading turns failures into null, an empty list or zero, while
 * saving and deleting let errors through.
 */
import { readRegularFileSync } from '../utils/regular-files'
import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { atomicWriteFileSync } from '../utils/json-files'
import { freeSlug, slugFromTitle } from '../utils/name-slug'
import { formatPlanAsMarkdown, parsePlanFromMarkdown, type Plan } from './plan-markdown'
import { ensurePlansDir, getSessionPlansPath } from './session-folders'

const SLUG_LENGTH = 40

export interface PlanFileInfo {
  name: string
  path: string
  modifiedAt: number
}

/** A free name in the folder, without its ending. */
export function generatePlanFileName(plan: Pick<Plan, 'title' | 'context'>, plansFolder: string): string {
  // The title wins, then the first 50 characters of the context, and 'untitled' when both are
  // empty.
  const source = plan.title || plan.context.slice(0, 50) || 'untitled'
  // The first ten characters of the ISO time are the day in UTC, which near midnight can differ
  // from the local one.
  const base = `${new Date().toISOString().slice(0, 10)}-${slugFromTitle(source, SLUG_LENGTH) || 'untitled'}`
  return freeSlug(base, (name) => existsSync(join(plansFolder, `${name}.md`)))
}

export function savePlanToFile(
  workspaceRoot: string,
  sessionId: string,
  plan: Plan,
  fileName?: string,
): string {
  const folder = ensurePlansDir(workspaceRoot, sessionId)
  // A given name skips the search for a free one, so saving under the same name again writes to
  // the same path.
  const path = planPath(folder, fileName ?? generatePlanFileName(plan, folder))
  atomicWriteFileSync(path, formatPlanAsMarkdown(plan))
  return path
}

export function loadPlanFromFile(workspaceRoot: string, sessionId: string, fileName: string): Plan | null {
  return loadPlan(planPath(getSessionPlansPath(workspaceRoot, sessionId), fileName), fileName)
}

export function loadPlanFromPath(path: string): Plan | null {
  return loadPlan(path, basename(path).replace('.md', '') || 'unknown')
}

function loadPlan(path: string, planId: string): Plan | null {
  try {
    // Reading and parsing share one catch, so a caller can't tell a missing file from an
    // unreadable one.
    return parsePlanFromMarkdown(readRegularFileSync(path).toString(), planId)
  } catch {
    return null
  }
}

/** Newest first. */
export function listPlanFiles(workspaceRoot: string, sessionId: string): PlanFileInfo[] {
  const folder = getSessionPlansPath(workspaceRoot, sessionId)
  try {
    const plans = planFileNames(folder).map((file) => {
      const path = join(folder, file)
      // A file that vanishes after the folder was read counts as oldest, with time 0, instead of
      // costing the whole list.
      const modifiedAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
      return { name: file.slice(0, -'.md'.length), path, modifiedAt }
    })
    return plans.sort((a, b) => b.modifiedAt - a.modifiedAt)
  } catch {
    // Also the answer for a session without a plans folder, since `readdirSync` raises then.
    return []
  }
}

export function getMostRecentPlanFile(workspaceRoot: string, sessionId: string): PlanFileInfo | undefined {
  return listPlanFiles(workspaceRoot, sessionId)[0]
}

export function countPlanFiles(workspaceRoot: string, sessionId: string): number {
  try {
    return planFileNames(getSessionPlansPath(workspaceRoot, sessionId)).length
  } catch {
    return 0
  }
}

function planFileNames(folder: string): string[] {
  return readdirSync(folder).filter((file) => file.endsWith('.md'))
}

export function deletePlanFile(workspaceRoot: string, sessionId: string, fileName: string): boolean {
  const path = planPath(getSessionPlansPath(workspaceRoot, sessionId), fileName)
  // Without `force`, `rmSync` would raise for a missing file.
  if (!existsSync(path)) return false
  rmSync(path)
  return true
}

function planPath(folder: string, fileName: string): string {
  return join(folder, `${fileName}.md`)
}
