import { mergeSessionRefreshResult } from '@lumet/shared/sessions/merge-message-lists'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import {
  addSessionAtom,
  keepChosenModel,
  markSessionLoadedAtom,
  updateSessionAtom,
} from '@/atoms/session-writes'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { syncSessionOptionsFromSession } from './permission-modes'
import type { Root } from './root'
import { getWorkspaceIds } from './session-list'

/** Takes in what the server says of a session as a whole, with its messages. */
export function holdSession(root: Root, fetched: Session): void {
  const { store } = root
  if (isHeld(root, fetched)) {
    store.set(updateSessionAtom, fetched.id, (held) => (held ? mergeFetched(root, held, fetched) : fetched))
    if (!fetched.lacksMessages && (fetched.messages.length > 0 || fetched.messageCount === 0))
      store.set(markSessionLoadedAtom, fetched.id)
  } else {
    store.set(addSessionAtom, fetched)
  }
  syncSessionOptionsFromSession(root, fetched)
}

/** What the window still holds of a server that it has left may be another session of that id. */
function isHeld({ store }: Root, { id, workspaceId }: Session): boolean {
  const held = store.get(sessionMetaMapAtom).get(id)
  if (!held) return false
  const shown = getWorkspaceIds(store, store.get(windowWorkspaceIdAtom) ?? '')
  return [workspaceId, ...shown].includes(held.workspaceId)
}

/**
 * The page may be sending a message of which the server's record knows nothing yet. One that the server has taken and
 * doesn't list was given back while the page heard nothing.
 */
function mergeFetched({ sending }: Root, held: Session, fetched: Session): Session {
  const known = new Set(fetched.messages.map(({ id }) => id))
  const isUnknown = ({ id, role, isPending }: Message) => role === 'user' && isPending && !known.has(id)
  const isSending = sending.has(held.id) && held.messages.some(isUnknown)
  const messages = isSending ? held.messages : held.messages.filter((message) => !isUnknown(message))
  const isProcessing = fetched.isProcessing || isSending
  const { session } = mergeSessionRefreshResult({ ...held, messages, isProcessing }, fetched)
  return { ...keepChosenModel(held, session), isProcessing }
}
