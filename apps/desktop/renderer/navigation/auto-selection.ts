/*
 * Decides which item a list opens with and remembers the session opened last.
 * `resolveAutoSelection` takes a navigation state and returns one with details filled in where it
 * can; it reads the store but writes nothing. For sessions it goes from the one asked for, to its
 * latest id, to the remembered one, to the most recently active. Sources and skills simply take
 * the first of their list.
 */
import { compareSessionsByActivityDesc, type SessionMeta } from '@/atoms/session-meta'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'
import { sessionsLoadedAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { getLatestId } from '@/lib/sessions/renamed-sessions'
import * as storage from '@/lib/storage/local-storage'
import type { Store } from '@/operations/root'
import { getWorkspaceIds } from '@/operations/session-list'
import type { NavigateOptions } from './navigate'
import type { NavigationState, SessionFilter } from './navigation-types'

/** Opens a list at its first item, or at the session that was open last. */
export function resolveAutoSelection(
  store: Store,
  state: NavigationState,
  { skipAutoSelect }: Pick<NavigateOptions, 'skipAutoSelect'> = {},
): NavigationState {
  switch (state.navigator) {
    case 'sessions': {
      const asked = state.details?.sessionId
      // The id as asked goes first; `getLatestId` serves for a session whose id has changed since.
      // If neither is known, the choice falls to the list, or to nothing with `skipAutoSelect`.
      const known = asked && [asked, getLatestId(asked)].find((id) => isKnown(store, id))
      const sessionId = known ?? (skipAutoSelect ? undefined : pickSession(store, state.filter))
      return { ...state, details: sessionId ? { type: 'session', sessionId } : null }
    }
    case 'sources': {
      if (state.details || skipAutoSelect) return state
      const type = state.filter?.sourceType
      const first = store.get(sourcesAtom).find(({ config }) => !type || config.type === type)
      // An empty list, or one without the filter's type, leaves the state without details.
      return first ? { ...state, details: { type: 'source', sourceSlug: first.config.slug } } : state
    }
    case 'skills': {
      if (state.details || skipAutoSelect) return state
      const first = store.get(skillsAtom)[0]
      return first ? { ...state, details: { type: 'skill', skillSlug: first.slug } } : state
    }
    default:
      return state
  }
}

/** Before the list has come, every session may exist. */
function isKnown(store: Store, sessionId: string): boolean {
  // Otherwise a session named in the address would be swapped for another one during loading.
  if (!store.get(sessionsLoadedAtom)) return true
  const meta = store.get(sessionMetaMapAtom).get(sessionId)
  return meta !== undefined && isOfWindow(store, meta)
}

export function isOfWindow(store: Store, { workspaceId }: SessionMeta): boolean {
  const windowWorkspaceId = store.get(windowWorkspaceIdAtom)
  // A window without a workspace takes the sessions of all.
  return !windowWorkspaceId || getWorkspaceIds(store, windowWorkspaceId).includes(workspaceId)
}

function pickSession(store: Store, filter: SessionFilter): string | undefined {
  const admitted = [...store.get(sessionMetaMapAtom).values()].filter(
    (meta) => !meta.hidden && isOfWindow(store, meta) && isSessionAdmitted(meta, filter),
  )
  const last = readLastSessionId(store)
  // The remembered session must still pass the filter: one that has since been archived does not
  // reopen under `allSessions`.
  if (admitted.some(({ id }) => id === last)) return last
  // Sorts the array made above, not the store's map. An empty one gives undefined.
  return admitted.sort(compareSessionsByActivityDesc)[0]?.id
}

/** A view's own conditions are not applied here. */
function isSessionAdmitted(meta: SessionMeta, filter: SessionFilter): boolean {
  if (filter.kind === 'archived') return meta.isArchived === true
  // Must come before the switch: archived sessions appear under no other filter, even when
  // flagged.
  if (meta.isArchived) return false
  switch (filter.kind) {
    case 'flagged':
      return meta.isFlagged === true
    case 'state':
      return (meta.sessionStatus ?? 'todo') === filter.stateId
    case 'label': {
      const { labelId } = filter
      const labels = meta.labels ?? []
      // A label may carry a value after '::'. 'priority::3' is cut to 'priority' and matches that
      // id. '__all__' admits any session with at least one label.
      return labels.some((label) => labelId === '__all__' || label.split('::', 1)[0] === labelId)
    }
    default:
      return true
  }
}

const LAST_SESSION = storage.KEYS.lastSelectedSessionId

function readLastSessionId(store: Store): string | undefined {
  const workspaceId = store.get(windowWorkspaceIdAtom)
  // Kept for each workspace apart, so that one does not open at the session of another.
  return workspaceId ? storage.get<string | undefined>(LAST_SESSION, undefined, workspaceId) : undefined
}

export function rememberLastSession(store: Store, state: NavigationState): void {
  const workspaceId = store.get(windowWorkspaceIdAtom)
  // A list without an open session overwrites nothing, so the last one is still remembered.
  if (workspaceId && state.navigator === 'sessions' && state.details) {
    storage.set(LAST_SESSION, state.details.sessionId, workspaceId)
  }
}
