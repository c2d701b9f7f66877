import { extractLabelId } from '@lumet/shared/labels/label-entry'
import { collectAllIds } from '@lumet/shared/labels/label-tree'
import type { LabelConfig } from '@lumet/shared/labels/label-types'

interface Labelled {
  labels?: string[]
}

export const getLabelIds = ({ labels = [] }: Labelled): Set<string> => new Set(labels.map(extractLabelId))

/** Labels that were deleted may still stand in a session. */
export function hasKnownLabel(session: Labelled, labels: LabelConfig[]): boolean {
  const known = collectAllIds(labels)
  return [...getLabelIds(session)].some((id) => known.has(id))
}

/** What all of the sessions have. */
export function getCommonLabelIds(sessions: Labelled[]): Set<string> {
  const [first = {}, ...others] = sessions
  return new Set([...getLabelIds(first)].filter((id) => others.every((other) => getLabelIds(other).has(id))))
}

/** The labels of each session after one was put on all of them, or taken off when all had it. A label's value goes with it. */
export function toggleLabel(sessions: Labelled[], labelId: string): string[][] {
  const isTakenOff = getCommonLabelIds(sessions).has(labelId)
  return sessions.map((session) => {
    const { labels = [] } = session
    if (isTakenOff) return labels.filter((entry) => extractLabelId(entry) !== labelId)
    return getLabelIds(session).has(labelId) ? labels : [...labels, labelId]
  })
}
