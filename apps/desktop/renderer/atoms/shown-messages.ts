import { atom } from 'jotai'
import { unmarkLoaded } from './session-writes'
import { sessionAtomFamily, sessionMetaMapAtom } from './sessions'

/** So many chats open again at once, beside those that views show. */
const KEPT_CHATS = 20

/** How many views show each chat now. */
const views = new Map<string, number>()
export const isChatShown = (id: string): boolean => views.has(id)

/** Every chat that was shown and has its messages here, the latest last. */
const shownChats = new Set<string>()

/**
 * A view shows the chat until it calls what it gets back. The messages of those that were shown longest ago go: the
 * server has them, and the next view reads them again.
 */
export const showMessagesAtom = atom(null, (get, set, id: string) => {
  views.set(id, (views.get(id) ?? 0) + 1)
  shownChats.delete(id)
  shownChats.add(id)
  const isAtRest = (other: string): boolean => {
    const held = get(sessionAtomFamily(other))
    // What the server hasn't taken yet is nowhere else.
    return !views.has(other) && !held?.isProcessing && !held?.messages.some(({ isPending }) => isPending)
  }
  const released = [...shownChats].filter(isAtRest).slice(0, -KEPT_CHATS)
  for (const other of released) {
    shownChats.delete(other)
    const held = get(sessionAtomFamily(other))
    const meta = get(sessionMetaMapAtom).get(other)
    if (!held || !meta) continue
    const { lastFinalMessageId, messageCount } = meta
    set(sessionAtomFamily(other), { ...held, lastFinalMessageId, messageCount, messages: [] })
  }
  if (released.length > 0) unmarkLoaded(get, set, ...released)
  return () => {
    const left = (views.get(id) ?? 1) - 1
    if (left > 0) views.set(id, left)
    else views.delete(id)
  }
})
