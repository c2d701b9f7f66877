import {
  compareSessionsByFlaggedThenActivityDesc,
  getSessionOrderTime,
  type SessionMeta,
} from '@/atoms/session-meta'
import type { SessionFilter } from './navigation-types'
import { getSessionStatus, serializeSessionFilterForScope } from './session-filter'

export type ChatGroupingMode = 'none' | 'date' | 'status'

export interface SessionGroup {
  key: string
  /** None while it is folded away. */
  sessions: SessionMeta[]
  /** How many it hides then. */
  collapsedCount?: number
}

/** Stays the same as long as its sessions stay together; the day of local time, or the status. */
export function getCollapseGroupKey(session: SessionMeta, groupingMode: ChatGroupingMode): string {
  if (groupingMode === 'status') return `status-${getSessionStatus(session)}`
  return groupingMode === 'date' ? new Date(startOfDay(getSessionOrderTime(session))).toISOString() : ''
}

const startOfDay = (time: number) => new Date(time).setHours(0, 0, 0, 0)

/** The order of display. */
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
    .map((session) => ({ session, place: getPlace(session) }))
    .sort((a, b) => a.place - b.place || compareSessionsByFlaggedThenActivityDesc(a.session, b.session))
    .map(({ session }) => session)
}

/** Folding the only group would hide the whole list: then nothing is folded. */
export function groupSessions(
  sessions: readonly SessionMeta[],
  groupingMode: ChatGroupingMode,
  collapsedGroups: ReadonlySet<string> = new Set(),
): SessionGroup[] {
  const groups = new Map<string, SessionGroup>()
  for (const session of sessions) {
    const key = getCollapseGroupKey(session, groupingMode)
    const group = groups.get(key)
    if (group) group.sessions.push(session)
    else groups.set(key, { key, sessions: [session] })
  }
  if (groups.size < 2) return [...groups.values()]
  return [...groups.values()].map((group) =>
    collapsedGroups.has(group.key)
      ? { key: group.key, sessions: [], collapsedCount: group.sessions.length }
      : group,
  )
}

/** Each workspace, place and grouping has groups of its own to fold. */
export function buildCollapsedGroupsScopeSuffix(
  workspaceId: string | null,
  filter: SessionFilter,
  groupingMode: ChatGroupingMode,
): string {
  const workspace = workspaceId ? encodeURIComponent(workspaceId) : 'global'
  return `ws=${workspace}|filter=${serializeSessionFilterForScope(filter)}|group=${groupingMode}`
}
