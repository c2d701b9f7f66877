import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom, type SetStateAction, type WritableAtom } from 'jotai'
import { atomFamily } from 'jotai-family'
import { createDraftSessionAtom } from './draft-session'
import { isUnsentChat } from './page-cells'
import type { SessionMeta } from './session-meta'
import {
  getWorkspaceSessionMetas,
  workspaceStateFromMetas,
  type WorkspaceSessionStates,
} from './workspace-sessions'

export interface BackgroundTask {
  /** The task's id, or the shell's. */
  id: string
  type: 'dadud' | 'shell'
  toolUseId: string
  startTime: number
  elapsedSeconds: number
  intent?: string
}

type SessionAtom = WritableAtom<Session | null, [SetStateAction<Session | null>], void>

/** One cell a session: what streams into one redraws no view of another. That of an unsent chat follows its draft. */
export const sessionAtomFamily = atomFamily((id: string): SessionAtom => {
  if (!isUnsentChat(id)) return atom<Session | null>(null)
  const draft = createDraftSessionAtom(id)
  return atom(
    (get) => get(draft),
    () => {},
  )
})

/** The list record of every held session, of all workspaces. */
export const sessionMetaMapAtom = atom(new Map<string, SessionMeta>())

export const workspaceSessionsAtom = atom<WorkspaceSessionStates>(new Map())

/** The held sessions by activity. */
export const sessionIdsAtom = atom<string[]>([])

/** Sessions whose cell has all their messages, as far as the page knows. */
export const loadedSessionsAtom = atom<ReadonlySet<string>>(new Set<string>())

export const backgroundTasksAtomFamily = atomFamily((_id: string) => atom<BackgroundTask[]>([]))

type WorkspaceMetas = Map<string, SessionMeta[]>
export type WorkspaceSessionMetaCacheUpdate = WorkspaceMetas | ((current: WorkspaceMetas) => WorkspaceMetas)

const workspaceMetasAtom = atom<WorkspaceMetas>((get) => {
  const states = get(workspaceSessionsAtom)
  return new Map([...states.keys()].map((id) => [id, getWorkspaceSessionMetas(states, id)]))
})

/** The lists of all workspaces; each is written as a whole. */
export const workspaceSessionMetaCacheAtom = atom(
  (get) => get(workspaceMetasAtom),
  (get, set, update: WorkspaceSessionMetaCacheUpdate) => {
    const current = get(workspaceMetasAtom)
    const metas = typeof update === 'function' ? update(current) : update
    if (metas === current) return
    const states = get(workspaceSessionsAtom)
    const next = new Map(
      [...metas].map(([id, list]) => [id, workspaceStateFromMetas(states.get(id), list)] as const),
    )
    const isSame = next.size === states.size && [...next].every(([id, state]) => states.get(id) === state)
    if (!isSame) set(workspaceSessionsAtom, next)
  },
)
