import { useSetAtom } from 'jotai'
import { useCallback, useEffect, useState } from 'react'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { formatSessionLoadFailure } from '@/lib/session-loading'

const RETRY_DELAYS_MS = [400, 1200]

/** Fetches the session's messages, twice more if that fails. */
export function useMessageLoading(sessionId: string): { error: string | undefined; retry: () => void } {
  const load = useSetAtom(ensureSessionMessagesLoadedAtom)
  const [cycle, setCycle] = useState(0)
  const [error, setError] = useState<string>()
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
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [sessionId, cycle, load])
  return { error, retry: useCallback(() => setCycle((count) => count + 1), []) }
}
