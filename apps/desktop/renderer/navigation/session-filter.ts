/*
 * Decides which sessions a list shows, and turns a place into a text key. createSessionFilter
 * joins three tests, for the place, the statuses and the labels, and a session must pass them all.
 * Label ids are expanded into sets when the filter is made, not for each session, so a changed
 * label tree needs a new filter.
 */
import { extractLabelId } from '@lumet/shared/labels/label-entry'
import { getDescendantIds } from '@lumet/shared/labels/label-tree'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { FALLBACK_STATUS_ID } from '@lumet/shared/statuses/default-statuses'
import type { ViewConfig } from '@lumet/shared/views/view-types'
import type { SessionMeta } from '@/atoms/session-meta'
import type { SessionFilter } from './navigation-types'

export type FilterMode = 'include' | 'exclude'
/** From the id of a status or label; the others neither admit nor remove anything. */
export type FilterEntry = Readonly<Record<string, FilterMode>>

export interface SessionFilters {
  /** Where the window is. */
  filter: SessionFilter
  /** What narrows it further. */
  statusFilter?: FilterEntry
  labelFilter?: FilterEntry
  /**
   * The tree in which the labels below a chosen one are looked up.
   */
  labels?: LabelConfig[]
  /** The saved views to which a session belongs. */
  evaluateViews?: (session: SessionMeta) => ViewConfig[]
}

type Test = (session: SessionMeta) => boolean

export function getSessionStatus({ sessionStatus }: Pick<SessionMeta, 'sessionStatus'>): string {
  // An empty status falls back as well as a missing one, which "??" would not do.
  return sessionStatus || FALLBACK_STATUS_ID
}

/** Whether a session is listed. A label stands for all labels below it too. */
export function createSessionFilter(filters: SessionFilters): Test {
  // A missing entry counts as an empty one, which lets every session pass.
  const { filter, statusFilter = {}, labelFilter = {}, labels = [], evaluateViews } = filters
  const tests = [
    createPlaceTest(filter, labels, evaluateViews),
    createEntryTest(
      statusFilter,
      (id) => [id],
      (session) => [getSessionStatus(session)],
    ),
    createEntryTest(labelFilter, (id) => withDescendants(labels, id), getLabelIds),
  ]
  return (session) => tests.every((test) => test(session))
}

function createPlaceTest(
  filter: SessionFilter,
  labels: LabelConfig[],
  evaluateViews: SessionFilters['evaluateViews'],
): Test {
  // Archived sessions appear in this place alone: a flagged one that is archived is not listed
  // under flagged.
  if (filter.kind === 'archived') return ({ isArchived }) => isArchived === true
  const test = createActiveTest(filter, labels, evaluateViews)
  return (session) => !session.isArchived && test(session)
}

function createActiveTest(
  filter: SessionFilter,
  labels: LabelConfig[],
  evaluateViews: SessionFilters['evaluateViews'],
): Test {
  switch (filter.kind) {
    case 'flagged':
      return ({ isFlagged }) => isFlagged === true
    case 'state':
      return (session) => getSessionStatus(session) === filter.stateId
    case 'label': {
      // Any label will do here, known to the tree or not.
      if (filter.labelId === '__all__') return (session) => (session.labels ?? []).length > 0
      const ids = new Set(withDescendants(labels, filter.labelId))
      return (session) => getLabelIds(session).some((id) => ids.has(id))
    }
    case 'view':
      // Without a way to evaluate views, a view lists all sessions that are not archived.
      if (!evaluateViews) return () => true
      return (session) =>
        evaluateViews(session).some(({ id }) => filter.viewId === '__all__' || id === filter.viewId)
    default:
      return () => true
  }
}

/** Exclusion wins. Without anything included, all that is not excluded passes. */
function createEntryTest(
  entry: FilterEntry,
  expand: (id: string) => string[],
  read: (session: SessionMeta) => string[],
): Test {
  // Expanding comes before comparing, so a parent label also acts through its children. With
  // priority included and low excluded, a session labelled both low and high is removed, and one
  // with just high stays.
  const idsOf = (mode: FilterMode) =>
    new Set(Object.keys(entry).flatMap((id) => (entry[id] === mode ? expand(id) : [])))
  const [included, excluded] = [idsOf('include'), idsOf('exclude')]
  return (session) => {
    const ids = read(session)
    // A session without labels has no ids: it fails as soon as something is included, but no
    // exclusion can remove it.
    return (included.size === 0 || ids.some((id) => included.has(id))) && !ids.some((id) => excluded.has(id))
  }
}

/**
 * An entry may carry a value after its id: "high::3" counts as "high".
 */
const getLabelIds = ({ labels }: SessionMeta) => (labels ?? []).map(extractLabelId)
const withDescendants = (labels: LabelConfig[], id: string) => [id, ...getDescendantIds(labels, id)]

/** A place of the window as a text: each has its own remembered filters and collapsed groups. */
export function serializeSessionFilterForScope(filter: SessionFilter): string {
  // Stored filters are found by this text, so changing its form would lose them. Encoding the ids
  // keeps ":" and "|" free as separators.
  switch (filter.kind) {
    case 'state':
      return `state:${encodeURIComponent(filter.stateId)}`
    case 'label':
      return `label:${encodeURIComponent(filter.labelId)}`
    case 'view':
      return `view:${encodeURIComponent(filter.viewId)}`
    default:
      return filter.kind
  }
}
