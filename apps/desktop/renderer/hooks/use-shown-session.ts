/*
 * Gathers what a page needs to show one session from two sources: the full record, and the shorter
 * entry in the list's map. The entry fills in as a skeleton until the record is there, and its
 * message count helps to decide whether loading is shown. Mounting, or a new id, also asks for the
 * messages through showMessagesAtom.
 */
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useAtomValue, useSetAtom } from 'jotai'
import { selectAtom } from 'jotai/utils'
import { useEffect, useMemo } from 'react'
import { sessionFromMeta, type SessionMeta } from '@/atoms/session-meta'
import { loadedSessionsAtom, sessionMetaMapAtom } from '@/atoms/sessions'
import { showMessagesAtom } from '@/atoms/shown-messages'
import { useSession } from '@/contexts/app-shell-context'
import { hasSessionContentHint, shouldShowForegroundMessageLoading } from '@/lib/sessions/session-loading'
import { useIsLasting } from './use-is-lasting'

/**
 * Record and entry must both be absent this long without a break: an entry that is back after 100
 * ms starts the count anew.
 */
const MISSING_SESSION_CONFIRMATION_DELAY_MS = 250

export interface ShownSession {
  /** The whole record, or what the list knows of it until that is here. */
  session: Session | null
  /** Absent while only the list knows the session. */
  full: Session | null
  meta: SessionMeta | undefined
  isLoading: boolean
  /** For long enough to be sure: lists are replaced now and then. */
  isMissing: boolean
}

export function useShownSession(sessionId: string): ShownSession {
  const full = useSession(sessionId)
  // Picks the one entry, so that a new map in which it is the same object does not redraw the
  // page.
  const meta = useAtomValue(
    useMemo(() => selectAtom(sessionMetaMapAtom, (metas) => metas.get(sessionId)), [sessionId]),
  )
  const isLoaded = useAtomValue(
    useMemo(() => selectAtom(loadedSessionsAtom, (ids) => ids.has(sessionId)), [sessionId]),
  )
  const show = useSetAtom(showMessagesAtom)
  useEffect(() => show(sessionId), [show, sessionId])
  const skeleton = useMemo(() => (meta ? sessionFromMeta(meta) : null), [meta])
  return {
    full,
    meta,
    session: full ?? skeleton,
    isLoading: shouldShowForegroundMessageLoading(
      isLoaded,
      full?.messages.length,
      meta?.messageCount ?? full?.messageCount,
      hasSessionContentHint(meta ?? full),
    ),
    isMissing: useIsLasting(!full && !meta, MISSING_SESSION_CONFIRMATION_DELAY_MS),
  }
}
