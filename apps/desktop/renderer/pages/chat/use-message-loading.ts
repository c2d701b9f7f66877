/*
 * Loads a session's messages through a shared atom and keeps only the failure here. An effect
 * makes the attempts and sets a timer between them; a new session, a change in whether it is
 * loaded, or a call of retry ends that round and starts another.
 */
import { useAtomValue, useSetAtom } from 'jotai'
import { selectAtom } from 'jotai/utils'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { loadedSessionsAtom } from '@/atoms/sessions'
import { formatSessionLoadFailure } from '@/lib/sessions/session-loading'

/**
 * The wait after the first and after the second failure. The third failure finds no entry here and
 * is reported.
 */
const RETRY_DELAYS_MS = [400, 1200]

/** Fetches the session's messages, twice more if that fails. */
export function useMessageLoading(sessionId: string): { error: string | undefined; retry: () => void } {
  const load = useSetAtom(ensureSessionMessagesLoadedAtom)
  // No longer so after a long cut of the line.
  const isLoaded = useAtomValue(
    useMemo(() => selectAtom(loadedSessionsAtom, (ids) => ids.has(sessionId)), [sessionId]),
  )
  const [cycle, setCycle] = useState(0)
  const [error, setError] = useState<string>()
  // isLoaded is not read inside: it is a dependency so that a session dropped from the loaded ones
  // is fetched again.
  useEffect(() => {
    let isCurrent = true
    let timer: ReturnType<typeof setTimeout> | undefined
    const attempt = async (failures: number) => {
      try {
        await load(sessionId)
      } catch (error) {
        if (!isCurrent) return
        if (failures < RETRY_DELAYS_MS.length) {
          timer = setTimeout(() => void attempt(failures + 1), RETRY_DELAYS_MS[failures])
          return
        }
        console.error('[ChatPage] Failed to load messages for session', sessionId, error)
        setError(formatSessionLoadFailure(error))
      }
    }
    setError(undefined)
    void attempt(0)
    // Clearing the timer stops a waiting attempt, but not a load under way. For that one isCurrent
    // keeps a late failure from setting an error or a new timer.
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [sessionId, cycle, isLoaded, load])
  return { error, retry: useCallback(() => setCycle((count) => count + 1), []) }
}
