/*
 * Reads the bindings of the window's workspace into the store: at the start, when the workspace
 * changes, on an event for it and after a stale reconnection. Each answer is first compared with
 * the list it replaces, as a binding that is new there may end an open pairing dialog.
 */
import type { MessagingBinding } from '@lumet/shared/protocol/messaging-types'
import { messagingBindingsAtom, messagingDialogAtom, setMessagingBindingsAtom } from '@/atoms/messaging'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { callOverCuts } from '../../transport/call-over-cuts'
import type { Root } from './root'

type MessagingRoot = Pick<Root, 'api' | 'store'> & { drafts: Pick<Root['drafts'], 'getCurrentId'> }

/** Keeps the list of the chats that are bound to sessions. Gives back its undo. */
export function followMessagingBindings(root: MessagingRoot): () => void {
  const { api, store } = root
  let lastRequest = 0
  const load = async () => {
    const request = ++lastRequest
    // A server without messaging has none.
    const read = () => callOverCuts(api, () => api.getMessagingBindings())
    const bindings = store.get(windowWorkspaceIdAtom) ? await read().catch(() => []) : []
    // Answers can overtake each other: if request 1 ends after request 2 has begun, it is dropped.
    if (request !== lastRequest) return
    // Has to come before the store takes the new list. After it, each id would be known already
    // and no dialog would close.
    closeUsedPairing(root, bindings)
    store.set(setMessagingBindingsAtom, bindings)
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

/** A code joins one chat only. */
function closeUsedPairing({ drafts, store }: MessagingRoot, bindings: MessagingBinding[]): void {
  const dialog = store.get(messagingDialogAtom)
  if (dialog.kind !== 'pairing') return
  const known = store.get(messagingBindingsAtom).map(({ id }) => id)
  const isPaired = bindings.some(
    ({ id, platform, sessionId }) =>
      !known.includes(id) &&
      platform === dialog.platform &&
      sessionId === drafts.getCurrentId(dialog.sessionId),
  )
  if (isPaired) store.set(messagingDialogAtom, { kind: 'closed' })
}
