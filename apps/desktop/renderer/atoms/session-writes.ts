import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom, type Getter, type Setter } from 'jotai'
import { compareSessionsByActivityDesc, extractSessionMeta, type SessionMeta } from './session-meta'
import {
  backgroundTasksAtomFamily,
  loadedSessionsAtom,
  sessionAtomFamily,
  sessionIdsAtom,
  sessionMetaMapAtom,
  workspaceSessionsAtom,
} from './sessions'
import { isOnWindowServer, windowWorkspaceAtom, workspacesAtom } from './window-state'
import {
  areSessionMetasShallowEqual,
  placeId,
  type Position,
  upsertWorkspaceSessionMeta,
  workspaceStateFromMetas,
  type WorkspaceSessionStates,
} from './workspace-sessions'

type Metas = Map<string, SessionMeta>

/** Replaces everything that the page holds. */
export const initializeSessionsAtom = atom(null, (get, set, sessions: Session[]) => {
  const loaded = get(loadedSessionsAtom)
  const incomingIds = new Set(sessions.map(({ id }) => id))
  for (const id of get(sessionIdsAtom)) if (!incomingIds.has(id)) discardSession(set, id)
  const stillLoaded = sessions.filter((session) => {
    const merged = storeMerged(get, set, session)
    return hasMessages(session) || (loaded.has(session.id) && hasMessages(merged))
  })
  set(loadedSessionsAtom, new Set(stillLoaded.map(({ id }) => id)))
  const metas = mapById(sessions.map(extractSessionMeta))
  set(sessionMetaMapAtom, metas)
  set(workspaceSessionsAtom, groupByWorkspace(metas))
  set(sessionIdsAtom, orderIds(metas))
})

/** Replaces the sessions of one workspace, which a remote server may know under a second id. */
export const initializeWorkspaceSessionsAtom = atom(
  null,
  (get, set, workspaceIds: string[], sessions: Session[]) => {
    const scope = new Set(workspaceIds.filter(Boolean))
    const incomingIds = new Set(sessions.map(({ id }) => id))
    const metas: Metas = new Map(get(sessionMetaMapAtom))
    const loaded = new Set(get(loadedSessionsAtom))
    for (const { id, workspaceId } of [...metas.values()]) {
      if (!scope.has(workspaceId) || incomingIds.has(id)) continue
      discardSession(set, id)
      metas.delete(id)
      loaded.delete(id)
    }
    const listed = sessions.map((session) => {
      const held = get(sessionAtomFamily(session.id))
      const merged = storeMerged(get, set, session)
      if (hasMessages(session) || (loaded.has(session.id) && hasMessages(merged))) loaded.add(session.id)
      else if (held && held.workspaceId !== session.workspaceId) loaded.delete(session.id)
      return extractSessionMeta(merged)
    })
    for (const meta of listed) metas.set(meta.id, meta)
    set(loadedSessionsAtom, loaded)
    set(sessionMetaMapAtom, metas)
    removeWorkspaceScopedMetas(get, set, scope, incomingIds)
    setWorkspaceState(get, set, [...scope][0], listed)
    set(sessionIdsAtom, orderIds(metas))
  },
)

/** Takes in the list of a workspace that the window does not show, of which it hears no events. */
export const cacheWorkspaceSessionMetasAtom = atom(
  null,
  (get, set, workspaceId: string, sessions: Session[]) => {
    const metas: Metas = new Map(get(sessionMetaMapAtom))
    // What is held is of the window's server. On another one the same id is another session.
    const heldBefore = isElsewhere(get, workspaceId)
      ? []
      : sessions.filter((session) => metas.get(session.id)?.workspaceId === session.workspaceId)
    for (const session of heldBefore)
      metas.set(session.id, extractSessionMeta(storeMerged(get, set, session)))
    if (heldBefore.length > 0) set(sessionMetaMapAtom, metas)
    setWorkspaceState(get, set, workspaceId, sessions.map(extractSessionMeta))
  },
)

/** Says why the list of a workspace could not be read. What is known of it stays. */
export const failWorkspaceListAtom = atom(null, (get, set, workspaceId: string, error: string) => {
  const states = get(workspaceSessionsAtom)
  const state = states.get(workspaceId)
  if (state?.error === error) return
  const failed = { sessionMetaMap: new Map<string, SessionMeta>(), sessionOrder: [], ...state, error }
  set(workspaceSessionsAtom, new Map(states).set(workspaceId, failed))
})

/** Brings the list up to date after events were missed. Gives back the new records. */
export const refreshSessionsMetadataAtom = atom(
  null,
  (get, set, sessions: Session[], loadedBefore: ReadonlySet<string>, workspaceIds?: string[]): Metas => {
    const scope = workspaceIds && new Set(workspaceIds.filter(Boolean))
    const incomingIds = new Set(sessions.map(({ id }) => id))
    const held = get(sessionMetaMapAtom)
    const isCovered = (meta: SessionMeta | undefined) => !scope || (!!meta && scope.has(meta.workspaceId))
    for (const id of get(sessionIdsAtom)) {
      if (!incomingIds.has(id) && isCovered(held.get(id))) set(removeSessionAtom, id)
    }

    const merged = sessions.map((session) => storeMerged(get, set, session))
    const emptied = merged.filter(
      (session) => !hasMessages(session) && session.messageCount !== 0 && loadedBefore.has(session.id),
    )
    if (emptied.length > 0) unmarkLoaded(get, set, ...emptied.map(({ id }) => id))

    const metas = scope
      ? mapById([...held.values()].filter((meta) => !isCovered(meta) || incomingIds.has(meta.id)))
      : new Map<string, SessionMeta>()
    const incoming = merged.map(extractSessionMeta)
    for (const meta of incoming) metas.set(meta.id, meta)
    set(sessionMetaMapAtom, metas)
    if (scope) {
      removeWorkspaceScopedMetas(get, set, scope, incomingIds)
      setWorkspaceState(get, set, [...scope][0], incoming)
    } else {
      set(workspaceSessionsAtom, groupByWorkspace(metas))
    }
    set(sessionIdsAtom, orderIds(metas))
    return metas
  },
)

/** For a session that is complete and not held yet, or takes another id. */
export const addSessionAtom = atom(null, (get, set, session: Session, position: Position = 'front') => {
  set(sessionAtomFamily(session.id), session)
  storeMeta(get, set, extractSessionMeta(session), position)
  set(sessionIdsAtom, (ids) => placeId(ids, session.id, position))
  // One that only its list record is known of still lacks its messages under its new id.
  const isComplete = typeof position === 'string' || get(loadedSessionsAtom).has(position.formerId)
  if (isComplete) markLoaded(get, set, session.id)
})

export const removeSessionAtom = atom(null, (get, set, id: string) => {
  discardSession(set, id)
  const metas = new Map(get(sessionMetaMapAtom))
  if (metas.delete(id)) set(sessionMetaMapAtom, metas)
  changeWorkspaceStates(get, set, (meta, workspaceId) => meta.id !== id || isElsewhere(get, workspaceId))
  set(sessionIdsAtom, (ids) => ids.filter((other) => other !== id))
  unmarkLoaded(get, set, id)
})

/** Says whether the workspace is known to be on another server than the window's. */
function isElsewhere(get: Getter, workspaceId: string): boolean {
  const workspace = get(workspacesAtom).find(({ id }) => id === workspaceId)
  return workspace !== undefined && !isOnWindowServer(get(windowWorkspaceAtom), workspace)
}

/** Gives a new record for the held one. */
export type SessionUpdate = (session: Session | null) => Session | null

export const updateSessionAtom = atom(null, (get, set, id: string, update: SessionUpdate) => {
  const cell = sessionAtomFamily(id)
  const held = get(cell)
  const updated = update(held)
  if (updated === held) return
  const title = held?.name ?? get(sessionMetaMapAtom).get(id)?.name
  const session = updated && !updated.name && title ? { ...updated, name: title } : updated
  set(cell, session)
  if (session) storeMeta(get, set, extractSessionMeta(session))
})

/** Changes what lists show; the session's cell stays. A field given without a value is cleared. */
export const updateSessionMetaAtom = atom(null, (get, set, id: string, fields: Partial<SessionMeta>) => {
  const meta = get(sessionMetaMapAtom).get(id)
  if (meta) storeMeta(get, set, { ...meta, ...fields })
})

export const markSessionLoadedAtom = atom(null, (get, set, id: string) => markLoaded(get, set, id))

export function markLoaded(get: Getter, set: Setter, id: string): void {
  const loaded = get(loadedSessionsAtom)
  if (!loaded.has(id)) set(loadedSessionsAtom, new Set(loaded).add(id))
}

export function unmarkLoaded(get: Getter, set: Setter, ...ids: string[]): void {
  const loaded = get(loadedSessionsAtom)
  const rest = new Set(loaded)
  for (const id of ids) rest.delete(id)
  if (rest.size < loaded.size) set(loadedSessionsAtom, rest)
}

/**
 * Lists come without messages and, right after a start, without the title that the page knows: both stay, unless the
 * server says that the session is empty.
 */
function storeMerged(get: Getter, set: Setter, incoming: Session): Session {
  const cell = sessionAtomFamily(incoming.id)
  const held = get(cell)
  const merged = { ...keepChosenModel(held, incoming), messages: incoming.messages ?? [] }
  if (held?.name && !incoming.name) merged.name = held.name
  if (held && shouldPreserveExistingMessages(held, incoming)) merged.messages = held.messages
  // That a named chat has no messages, only its own record says: without that, it would wait for them for ever.
  if (held && !hasMessages(held)) merged.messageCount ??= held.messageCount
  set(cell, merged)
  return merged
}

/** The server tells of the model only when it changes. */
export function keepChosenModel(held: Session | null, incoming: Session): Session {
  if (!held?.model && !held?.llmConnection) return incoming
  return { model: held.model, llmConnection: held.llmConnection, ...incoming }
}

function shouldPreserveExistingMessages(held: Session, incoming: Session): boolean {
  return (
    held.workspaceId === incoming.workspaceId &&
    hasMessages(held) &&
    !hasMessages(incoming) &&
    incoming.messageCount !== 0
  )
}

function hasMessages({ messages }: Session): boolean {
  return messages?.length > 0
}

export function discardSession(set: Setter, id: string): void {
  // Whoever still reads the cell sees it empty before the family forgets it.
  set(sessionAtomFamily(id), null)
  sessionAtomFamily.remove(id)
  backgroundTasksAtomFamily.remove(id)
}

/** While text streams, a list record stays the same for most pieces: its readers are then left alone. */
function storeMeta(get: Getter, set: Setter, meta: SessionMeta, position?: Position): void {
  const metas = get(sessionMetaMapAtom)
  const old = metas.get(meta.id)
  if (!old || !areSessionMetasShallowEqual(old, meta)) {
    set(sessionMetaMapAtom, new Map(metas).set(meta.id, meta))
  }
  if (!meta.workspaceId) return
  const shown = get(windowWorkspaceAtom)
  // Another server knows the window's workspace by an id of its own.
  const listId = shown?.remoteServer?.remoteWorkspaceId === meta.workspaceId ? shown.id : meta.workspaceId
  const states = get(workspaceSessionsAtom)
  const state = states.get(listId)
  const updated = upsertWorkspaceSessionMeta(state, meta, position)
  if (updated !== state) set(workspaceSessionsAtom, new Map(states).set(listId, updated))
}

function setWorkspaceState(
  get: Getter,
  set: Setter,
  workspaceId: string | undefined,
  metas: SessionMeta[],
): void {
  if (!workspaceId) return
  const states = get(workspaceSessionsAtom)
  const state = states.get(workspaceId)
  const updated = workspaceStateFromMetas(state, metas)
  if (updated !== state) set(workspaceSessionsAtom, new Map(states).set(workspaceId, updated))
}

function removeWorkspaceScopedMetas(
  get: Getter,
  set: Setter,
  scope: ReadonlySet<string>,
  keptIds: ReadonlySet<string>,
): void {
  const [shown] = scope
  // A workspace of another server can have the id of one that is here, as when a home folder was copied there.
  const isOther = (listId: string) =>
    listId !== shown && get(workspacesAtom).some((workspace) => workspace.id === listId)
  changeWorkspaceStates(
    get,
    set,
    ({ id, workspaceId }, listId) => isOther(listId) || !scope.has(workspaceId) || keptIds.has(id),
  )
}

function changeWorkspaceStates(
  get: Getter,
  set: Setter,
  isKept: (meta: SessionMeta, workspaceId: string) => boolean,
): void {
  const states = get(workspaceSessionsAtom)
  const changed: WorkspaceSessionStates = new Map(states)
  let isChanged = false
  for (const [id, state] of states) {
    const kept = [...state.sessionMetaMap.values()].filter((meta) => isKept(meta, id))
    if (kept.length === state.sessionMetaMap.size) continue
    const sessionMetaMap = mapById(kept)
    const sessionOrder = state.sessionOrder.filter((sessionId) => sessionMetaMap.has(sessionId))
    changed.set(id, { ...state, sessionMetaMap, sessionOrder })
    isChanged = true
  }
  if (isChanged) set(workspaceSessionsAtom, changed)
}

function groupByWorkspace(metas: Metas): WorkspaceSessionStates {
  const groups = new Map<string, SessionMeta[]>()
  for (const meta of metas.values()) {
    const group = groups.get(meta.workspaceId)
    if (group) group.push(meta)
    else if (meta.workspaceId) groups.set(meta.workspaceId, [meta])
  }
  return new Map([...groups].map(([id, list]) => [id, workspaceStateFromMetas(undefined, list)]))
}

function mapById(metas: SessionMeta[]): Metas {
  return new Map(metas.map((meta) => [meta.id, meta]))
}

function orderIds(metas: Metas): string[] {
  return [...metas.values()].sort(compareSessionsByActivityDesc).map(({ id }) => id)
}
