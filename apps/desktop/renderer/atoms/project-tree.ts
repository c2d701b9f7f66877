import { atom } from 'jotai'

/** A session that shall be seen in the sidebar, wherever it stands there. Shown once; null afterwards. */
export const revealedSessionAtom = atom<{ workspaceId: string; sessionId: string } | null>(null)

/**
 * A chat was begun in the sidebar's tree, which shows the sessions itself: their list leaves it the room until the user
 * goes elsewhere.
 */
export const collapseSessionNavigatorForProjectDraftAtom = atom(false)

const createIdSetAtom = () => {
  const held = atom<ReadonlySet<string>>(new Set<string>())
  return atom(
    (get) => get(held),
    (get, set, id: string, isIn: boolean) => {
      const ids = new Set(get(held))
      if (isIn) ids.add(id)
      else ids.delete(id)
      set(held, ids)
    },
  )
}

/** Workspaces of which the sidebar shows the name only. */
export const collapsedWorkspacesAtom = createIdSetAtom()
/** Workspaces of which it shows all sessions, not just the first few. */
export const longWorkspacesAtom = createIdSetAtom()
