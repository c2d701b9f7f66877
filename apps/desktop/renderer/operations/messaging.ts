import { setMessagingBindingsAtom } from '@/atoms/messaging'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { Root } from './root'

/** Keeps the list of the chats that are bound to sessions. Gives back its undo. */
export function followMessagingBindings({ api, store }: Pick<Root, 'api' | 'store'>): () => void {
  let lastRequest = 0
  const load = async () => {
    const request = ++lastRequest
    // A server without messaging has none.
    const bindings = store.get(windowWorkspaceIdAtom) ? await api.getMessagingBindings().catch(() => []) : []
    if (request === lastRequest) store.set(setMessagingBindingsAtom, bindings)
  }
  const undos = [
    store.sub(windowWorkspaceIdAtom, () => {
      store.set(setMessagingBindingsAtom, [])
      void load()
    }),
    api.onMessagingBindingChanged((workspaceId) => {
      if (workspaceId === store.get(windowWorkspaceIdAtom)) void load()
    }),
    api.onReconnected((isStale) => isStale && void load()),
  ]
  void load()
  return () => undos.forEach((undo) => undo())
}
