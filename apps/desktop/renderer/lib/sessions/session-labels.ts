import { extractLabelId } from '@lumet/shared/labels/label-entry'

interface Labelled {
  labels?: string[]
}

export const getLabelIds = ({ labels = [] }: Labelled): Set<string> => new Set(labels.map(extractLabelId))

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
