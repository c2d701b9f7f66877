import { compareSessionsByActivityDesc, prioritizeFlaggedSessions, type SessionMeta } from './session-meta'

/** What the session list of one workspace shows. */
export interface WorkspaceSessionState {
  sessionMetaMap: Map<string, SessionMeta>
  /** By activity as of the last full list; new sessions in front, changed ones in place. */
  sessionOrder: string[]
  loadedAt?: number
  isRefreshing?: boolean
  error?: string
}

export type WorkspaceSessionStates = Map<string, WorkspaceSessionState>

/** In the order of display: flagged sessions first. */
export function getWorkspaceSessionMetas(
  states: WorkspaceSessionStates,
  workspaceId: string | null | undefined,
): SessionMeta[] {
  const state = workspaceId ? states.get(workspaceId) : undefined
  return state ? readMetas(state) : []
}

function readMetas({ sessionMetaMap, sessionOrder }: WorkspaceSessionState): SessionMeta[] {
  const ordered = sessionOrder.flatMap((id) => sessionMetaMap.get(id) ?? [])
  if (ordered.length === sessionMetaMap.size) return prioritizeFlaggedSessions(ordered)
  const named = new Set(sessionOrder)
  const others = [...sessionMetaMap.values()].filter(({ id }) => !named.has(id))
  return prioritizeFlaggedSessions([...ordered, ...others.sort(compareSessionsByActivityDesc)])
}

/** The incoming records win, and a session that they lack is gone. */
function mergeStableSessionMetaList(
  earlier: SessionMeta[] | undefined,
  incoming: SessionMeta[],
): SessionMeta[] {
  const byId = new Map(incoming.map((meta) => [meta.id, meta]))
  const known = new Set(earlier?.map(({ id }) => id))
  const kept = (earlier ?? []).flatMap(({ id }) => byId.get(id) ?? [])
  return [...kept, ...incoming.filter(({ id }) => !known.has(id))].sort(compareSessionsByActivityDesc)
}

function areSessionMetaListsEquivalent(earlier: SessionMeta[] | undefined, list: SessionMeta[]): boolean {
  return (
    earlier?.length === list.length && earlier.every((meta, i) => areSessionMetasShallowEqual(meta, list[i]!))
  )
}

export function areSessionMetasShallowEqual(a: SessionMeta, b: SessionMeta): boolean {
  if (a === b) return true
  const fields = Object.keys(a) as (keyof SessionMeta)[]
  return (
    fields.length === Object.keys(b).length &&
    fields.every((field) => Object.hasOwn(b, field) && Object.is(a[field], b[field]))
  )
}

/** Gives back the earlier state itself when nothing changed, so that its readers need not look again. */
export function workspaceStateFromMetas(
  earlier: WorkspaceSessionState | undefined,
  incoming: SessionMeta[],
): WorkspaceSessionState {
  const shown = earlier && readMetas(earlier)
  const metas = mergeStableSessionMetaList(shown, incoming)
  if (earlier && !earlier.error && areSessionMetaListsEquivalent(shown, metas)) return earlier
  return {
    ...earlier,
    sessionMetaMap: new Map(metas.map((meta) => [meta.id, meta])),
    sessionOrder: metas.map(({ id }) => id),
    loadedAt: Date.now(),
    error: undefined,
  }
}

/**
 * A change never moves a listed session: it would jump away under the pointer. One that is not listed yet is new: its
 * first events may come before its record.
 */
export function upsertWorkspaceSessionMeta(
  earlier: WorkspaceSessionState | undefined,
  meta: SessionMeta,
  position: Position = 'preserve',
): WorkspaceSessionState {
  const order = earlier?.sessionOrder ?? []
  const sessionOrder = placeId(order, meta.id, position)
  const old = earlier?.sessionMetaMap.get(meta.id)
  const isSameOrder = sessionOrder === order || sessionOrder.every((id, i) => id === order[i])
  if (earlier && old && isSameOrder && areSessionMetasShallowEqual(old, meta)) return earlier
  return {
    ...earlier,
    sessionMetaMap: new Map(earlier?.sessionMetaMap).set(meta.id, meta),
    sessionOrder: isSameOrder && order.length === sessionOrder.length ? order : sessionOrder,
  }
}

/** Where a session comes to stand: for one that takes another id, before its former one. */
export type Position = 'preserve' | 'front' | { formerId: string }

export function placeId(order: string[], id: string, position: Position): string[] {
  if (position === 'preserve' && order.includes(id)) return order
  const others = order.filter((other) => other !== id)
  const place = typeof position === 'object' ? order.indexOf(position.formerId) : 0
  return others.toSpliced(Math.max(place, 0), 0, id)
}
