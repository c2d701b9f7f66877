import { isRecord } from '@lumet/core/is-record'
import * as storage from '@/lib/storage/local-storage'
import type { FilterEntry, FilterMode } from './session-filter'

/** What narrows one place of the sessions, beside the place itself. */
export interface ViewFilters {
  statuses: FilterEntry
  labels: FilterEntry
}
export type ViewFiltersMap = Readonly<Record<string, ViewFilters>>

export const NO_FILTERS: ViewFilters = { statuses: {}, labels: {} }

/** As the workspace's places were left. */
export function readViewFiltersMap(workspaceId: string): ViewFiltersMap {
  return mapFilters(storage.get<unknown>(storage.KEYS.viewFilters, {}, workspaceId), readEntry)
}

/**
 * Those of no workspace, which earlier versions had: lists of what is included, for each place or, earlier still, for
 * all of them.
 */
export function loadViewFiltersMap(): ViewFiltersMap {
  const map = mapFilters(storage.get<unknown>(storage.KEYS.viewFilters, {}), (entry) =>
    Array.isArray(entry) ? includeAll(entry) : readEntry(entry),
  )
  if (map.allSessions) return map
  const statuses = includeAll(storage.get<unknown>(storage.KEYS.listFilter, []))
  const labels = includeAll(storage.get<unknown>(storage.KEYS.labelFilter, []))
  const hasAny = Object.keys({ ...statuses, ...labels }).length > 0
  return hasAny ? { ...map, allSessions: { statuses, labels } } : map
}

/** What has another shape counts as none. */
function mapFilters(stored: unknown, read: (entry: unknown) => FilterEntry): ViewFiltersMap {
  if (!isRecord(stored)) return {}
  return Object.fromEntries(
    Object.entries(stored).map(([place, filters]) => [
      place,
      isRecord(filters) ? { statuses: read(filters.statuses), labels: read(filters.labels) } : NO_FILTERS,
    ]),
  )
}

function readEntry(entry: unknown): FilterEntry {
  if (!isRecord(entry)) return {}
  return Object.fromEntries(
    Object.entries(entry).flatMap(([id, mode]) => (isFilterMode(mode) ? [[id, mode]] : [])),
  )
}

const includeAll = (ids: unknown): FilterEntry =>
  Object.fromEntries(
    (Array.isArray(ids) ? ids : []).flatMap((id) => (typeof id === 'string' ? [[id, 'include']] : [])),
  )

const isFilterMode = (mode: unknown): mode is FilterMode => mode === 'include' || mode === 'exclude'
