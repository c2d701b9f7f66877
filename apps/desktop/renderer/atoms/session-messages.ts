import { mergeSessionRefreshResult, sessionFromFetch } from '@lumet/shared/sessions/merge-message-lists'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom, type Getter, type Setter } from 'jotai'
import { hasSessionContentHint } from '@/lib/session-loading'
import { findLastFinalMessageId } from './session-meta'
import { markLoaded, unmarkLoaded, updateSessionMetaAtom } from './session-writes'
import { loadedSessionsAtom, sessionAtomFamily, sessionMetaMapAtom } from './sessions'

/** Loads that are under way: whoever comes meanwhile shares them. */
const sessionLoadingPromises = new Map<string, Promise<Session | null>>()

/** The number of each session's latest load: the answer of an earlier one comes too late. */
const latestLoads = new Map<string, number>()
let loadCount = 0

/** Fetches the messages of a session when it is first shown. */
export const ensureSessionMessagesLoadedAtom = atom(null, (get, set, id: string) =>
  loadSessionMessages(get, set, id, false),
)

export const forceSessionMessagesReloadAtom = atom(null, (get, set, id: string) =>
  loadSessionMessages(get, set, id, true),
)

async function loadSessionMessages(
  get: Getter,
  set: Setter,
  id: string,
  isForced: boolean,
): Promise<Session | null> {
  if (!isForced && get(loadedSessionsAtom).has(id)) {
    const held = get(sessionAtomFamily(id))
    const hasHint = hasSessionContentHint(get(sessionMetaMapAtom).get(id) ?? held)
    if (held?.messages.length || getExpectedCount(get, id) === 0 || !hasHint) return held
  }
  // Loading anew, or shown as empty although it is not.
  unmarkLoaded(get, set, id)
  const pending = isForced ? undefined : sessionLoadingPromises.get(id)
  if (pending) return pending
  const load = fetchAndStore(get, set, id).finally(() => {
    if (sessionLoadingPromises.get(id) === load) sessionLoadingPromises.delete(id)
  })
  sessionLoadingPromises.set(id, load)
  return load
}

async function fetchAndStore(get: Getter, set: Setter, id: string): Promise<Session | null> {
  const load = ++loadCount
  latestLoads.set(id, load)
  const fetched = await window.desktopApi.getSessionMessages(id)
  // Read only now: events went on changing the page's copy while the server answered.
  const held = get(sessionAtomFamily(id))
  if (latestLoads.get(id) !== load) return held
  const meta = get(sessionMetaMapAtom).get(id)
  if (!fetched) {
    if (getExpectedCount(get, id) !== 0) throw new Error(`Messages for session ${id} are unavailable`)
    markLoaded(get, set, id)
    return held
  }
  if (!fetched.messages?.length && hasSessionContentHint(meta) && fetched.messageCount !== 0) {
    throw new Error(`Messages for session ${id} are still loading`)
  }

  const candidate = sessionFromFetch(held ?? undefined, fetched, meta?.name)
  const { session, preservedExistingMessages } = mergeSessionRefreshResult(held ?? undefined, candidate)
  set(sessionAtomFamily(id), session)
  const lastFinalMessageId = findLastFinalMessageId(fetched.messages ?? [])
  if (lastFinalMessageId) set(updateSessionMetaAtom, id, { lastFinalMessageId })
  // What was kept may lack something, so the next one who asks loads again.
  if (!preservedExistingMessages) markLoaded(get, set, id)
  return session
}

function getExpectedCount(get: Getter, id: string): number | undefined {
  return get(sessionMetaMapAtom).get(id)?.messageCount ?? get(sessionAtomFamily(id))?.messageCount
}
