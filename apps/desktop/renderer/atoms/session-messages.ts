import { mergeSessionRefreshResult, sessionFromFetch } from '@lumet/shared/sessions/merge-message-lists'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom, type Getter, type Setter } from 'jotai'
import { hasSessionContentHint } from '@/lib/sessions/session-loading'
import { findLastFinalMessageId, type SessionMeta } from './session-meta'
import { discardSession, markLoaded, unmarkLoaded, updateSessionMetaAtom } from './session-writes'
import { loadedSessionsAtom, sessionAtomFamily, sessionIdsAtom, sessionMetaMapAtom } from './sessions'

/** As much as a chat shows when it opens. What stands before comes right after, a part at a time. */
const FIRST_PART = 100
const OLDER_PART = 500

/** Loads that are under way: whoever comes meanwhile shares them. */
const sessionLoadingPromises = new Map<string, Promise<Session | null>>()

/** The number of each session's latest load: the answer of an earlier one comes too late. */
const latestLoads = new Map<string, number>()
let loadCount = 0

/** Sessions that show their end while older messages are on their way. */
export const loadingOlderMessagesAtom = atom<ReadonlySet<string>>(new Set<string>())

/** For a window that comes to another server. The lists of all workspaces stay. */
export const forgetHeldSessionsAtom = atom(null, (get, set) => {
  // What the server that was left still answers comes too late.
  sessionLoadingPromises.clear()
  latestLoads.clear()
  for (const id of get(sessionMetaMapAtom).keys()) discardSession(set, id)
  set(sessionMetaMapAtom, new Map<string, SessionMeta>())
  set(sessionIdsAtom, [])
  set(loadedSessionsAtom, new Set<string>())
})

/** Fetches the messages of a session when it is first shown. Of a long one, the last ones are there at once. */
export const ensureSessionMessagesLoadedAtom = atom(null, (get, set, id: string) =>
  loadSessionMessages(get, set, id, false),
)

/** Reads all of them anew. */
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
  const isShort = (get(sessionAtomFamily(id))?.messages.length ?? 0) < FIRST_PART
  const load = fetchAndStore(get, set, id, !isForced && isShort).finally(() => {
    if (sessionLoadingPromises.get(id) === load) sessionLoadingPromises.delete(id)
  })
  sessionLoadingPromises.set(id, load)
  return load
}

async function fetchAndStore(
  get: Getter,
  set: Setter,
  id: string,
  endFirst: boolean,
): Promise<Session | null> {
  const load = ++loadCount
  latestLoads.set(id, load)
  const fetched = await window.desktopApi.getSessionMessages(id, endFirst ? { last: FIRST_PART } : undefined)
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
  // Where something may be missing, the next one who asks loads again.
  if (preservedExistingMessages) return session
  if (!fetched.lacksMessages) markLoaded(get, set, id)
  if (fetched.olderMessageCount) void loadOlderMessages(get, set, id, load)
  return session
}

async function loadOlderMessages(get: Getter, set: Setter, id: string, load: number): Promise<void> {
  const cell = sessionAtomFamily(id)
  const isCurrent = () => latestLoads.get(id) === load && get(sessionMetaMapAtom).has(id)
  const setLoading = (isLoading: boolean) => {
    const loading = new Set(get(loadingOlderMessagesAtom))
    if (isLoading) loading.add(id)
    else loading.delete(id)
    set(loadingOlderMessagesAtom, loading)
  }
  setLoading(true)
  try {
    for (let hasOlder = true; hasOlder;) {
      const before = get(cell)?.messages[0]?.id
      const part = await window.desktopApi.getSessionMessages(id, { last: OLDER_PART, before })
      const held = get(cell)
      if (!isCurrent() || !held) return
      const first = part?.messages[0]
      // All of them were read anew meanwhile.
      if (first && held.messages.some(({ id }) => id === first.id)) return
      // The transcript changed where the parts meet.
      if (!part || !first || held.messages[0]?.id !== before) {
        return void (await set(forceSessionMessagesReloadAtom, id))
      }
      set(cell, { ...held, messages: [...part.messages, ...held.messages] })
      hasOlder = Boolean(part.olderMessageCount)
    }
  } catch (error) {
    console.warn(`Older messages of session ${id} could not be loaded:`, error)
    if (isCurrent()) unmarkLoaded(get, set, id)
  } finally {
    setLoading(false)
  }
}

function getExpectedCount(get: Getter, id: string): number | undefined {
  return get(sessionMetaMapAtom).get(id)?.messageCount ?? get(sessionAtomFamily(id))?.messageCount
}
