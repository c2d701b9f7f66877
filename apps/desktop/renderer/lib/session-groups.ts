import {
  compareSessionsByFlaggedThenActivityDesc,
  getSessionOrderTime,
  type SessionMeta,
} from '@/atoms/session-meta'
import type { SessionFilter } from '@/navigation/navigation-types'
import { getSessionStatus, serializeSessionFilter } from './session-filter'

export type ChatGroupingMode = 'none' | 'date' | 'status'

/** A group of the list as far as it is loaded. */
export interface SessionGroup {
  key: string
  sessions: SessionMeta[]
  /** How many it hides while it is folded away. */
  collapsedCount?: number
}

export interface SessionPage {
  groups: SessionGroup[]
  hasMore: boolean
  /** Folding the only group would hide the whole list. */
  canCollapse: boolean
}

/** Stays the same as long as its sessions stay together; the day of local time, or the status. */
export function getCollapseGroupKey(session: SessionMeta, groupingMode: ChatGroupingMode): string {
  if (groupingMode === 'status') return `status-${getSessionStatus(session)}`
  return groupingMode === 'date' ? new Date(startOfDay(getSessionOrderTime(session))).toISOString() : ''
}

const startOfDay = (time: number) => new Date(time).setHours(0, 0, 0, 0)

/** The order of display. It is whole before anything is cut off, so that what loads later always comes below. */
export function orderSessions(
  sessions: readonly SessionMeta[],
  groupingMode: ChatGroupingMode,
  statusIds: readonly string[] = [],
): SessionMeta[] {
  const places = new Map(statusIds.map((id, i) => [id, i]))
  const getPlace = (session: SessionMeta) => {
    if (groupingMode === 'date') return -startOfDay(getSessionOrderTime(session))
    // Those of a deleted status come last.
    return groupingMode === 'status' ? (places.get(getSessionStatus(session)) ?? places.size) : 0
  }
  return sessions
    .filter(({ hidden }) => !hidden)
    .map((session) => ({
      session,
      place: getPlace(session),
      key: getCollapseGroupKey(session, groupingMode),
    }))
    .sort(
      (a, b) =>
        a.place - b.place ||
        a.key.localeCompare(b.key) ||
        compareSessionsByFlaggedThenActivityDesc(a.session, b.session),
    )
    .map(({ session }) => session)
}

/** The first groups of an ordered list, with as many sessions as the limit allows. Folded groups cost nothing. */
export function paginateSessions(
  sessions: readonly SessionMeta[],
  limit: number,
  groupingMode: ChatGroupingMode,
  collapsedGroups: ReadonlySet<string> = new Set(),
): SessionPage {
  const keys = sessions.map((session) => getCollapseGroupKey(session, groupingMode))
  const canCollapse = keys.some((key) => key !== keys[0])
  const groups: SessionGroup[] = []
  let count = 0
  for (const [i, session] of sessions.entries()) {
    const key = keys[i]!
    const isCollapsed = canCollapse && collapsedGroups.has(key)
    if (!isCollapsed && count === limit) return { groups, hasMore: true, canCollapse }
    let group = groups.at(-1)
    if (group?.key !== key) {
      group = { key, sessions: [] }
      groups.push(group)
    }
    if (isCollapsed) {
      group.collapsedCount = (group.collapsedCount ?? 0) + 1
    } else {
      group.sessions.push(session)
      count++
    }
  }
  return { groups, hasMore: false, canCollapse }
}

/** Each workspace, place and grouping has groups of its own to fold. */
export function getCollapseScope(
  workspaceId: string | null,
  filter: SessionFilter,
  groupingMode: ChatGroupingMode,
): string {
  const workspace = workspaceId ? encodeURIComponent(workspaceId) : 'global'
  return `ws=${workspace}|filter=${serializeSessionFilter(filter)}|group=${groupingMode}`
}
