import { compareNames } from '@lumet/shared/i18n/compare-names'
import { flattenLabelsWithParentPath } from '@lumet/shared/labels/label-tree'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { getMatchScore } from '../match-score'

export interface LabelMenuItem {
  id: string
  label: string
  config: LabelConfig
  /** The names of the ancestors, each followed by " / ". */
  parentPath: string
}

export function compareLabelMenuItems(a: LabelMenuItem, b: LabelMenuItem): number {
  return (
    compareNames(a.label, b.label) || compareNames(a.parentPath, b.parentPath) || a.id.localeCompare(b.id)
  )
}

/** Every label of the tree but the excluded ones, whose children stay. */
export function createLabelMenuItems(
  labels: LabelConfig[],
  excluded: ReadonlySet<string> = new Set(),
): LabelMenuItem[] {
  return flattenLabelsWithParentPath(labels)
    .filter(({ label }) => !excluded.has(label.id))
    .map(({ label, parentPath }) => ({ id: label.id, label: label.name, config: label, parentPath }))
    .sort(compareLabelMenuItems)
}

const segmentsOf = (filter: string) =>
  filter
    .split('/')
    .map((segment) => segment.trim())
    .filter(Boolean)

/** The labels whose path has all segments of the filter in their order, the best first: "pri/high" finds Priority / High. */
export function filterItems(items: LabelMenuItem[], filter: string): LabelMenuItem[] {
  const segments = segmentsOf(filter)
  return items
    .map((item) => ({ item, score: scorePath(item, segments) }))
    .filter(({ score }) => score !== undefined)
    .sort((a, b) => b.score! - a.score! || compareLabelMenuItems(a.item, b.item))
    .map(({ item }) => item)
}

function scorePath({ parentPath, label }: LabelMenuItem, segments: string[]): number | undefined {
  const path = [...parentPath.split(' / ').filter(Boolean), label]
  let total = 0
  let next = 0
  for (const segment of segments) {
    const found = path.findIndex((part, i) => i >= next && getMatchScore(part, segment) > 0)
    if (found < 0) return undefined
    total += getMatchScore(path[found]!, segment)
    next = found + 1
  }
  return total
}

/** Statuses stand in no tree: only the first segment counts. */
export function filterSessionStatuses<Status extends { label: string }>(
  statuses: Status[],
  filter: string,
  getText: (status: Status) => string = ({ label }) => label,
): Status[] {
  const [wanted] = segmentsOf(filter)
  if (!wanted) return statuses
  return statuses
    .map((status) => ({ status, text: getText(status), score: getMatchScore(getText(status), wanted) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || compareNames(a.text, b.text))
    .map(({ status }) => status)
}
