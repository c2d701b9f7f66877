/*
 * Holds the window's selection in one atom, shared by components and, through the given store, by
 * callers outside React; null means none.
 */
import { atom } from 'jotai'
import type { Store, WindowView } from './root'

export const selectedSessionIdAtom = atom<string | null>(null)

export function createWindowView(store: Store): WindowView {
  const select = (sessionId: string | null) => store.set(selectedSessionIdAtom, sessionId)
  return {
    getSelectedSessionId: () => store.get(selectedSessionIdAtom),
    selectSession: select,
    showSession: select,
    showNewChat: () => select(null),
  }
}
