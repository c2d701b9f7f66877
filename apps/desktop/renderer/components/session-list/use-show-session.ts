import { useMemo } from 'react'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigationOperations } from '@/navigation/navigation-context'

/** Longer than a held key needs from one row to the next. */
const REST_MS = 120

/** Shows a session. While keys run through the list, only the one where they rest: each would be a step of the history. */
export function useShowSession(): (sessionId: string, by: 'key' | 'press') => void {
  const { navigateToSession } = useNavigationOperations()
  return useMemo(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let lastMove = 0
    return (sessionId, by) => {
      clearTimeout(timer)
      const isRunning = by === 'key' && Date.now() - lastMove < REST_MS
      lastMove = Date.now()
      if (isRunning) timer = setTimeout(() => navigateToSession(sessionId), REST_MS)
      else navigateToSession(sessionId)
    }
  }, [navigateToSession])
}

/** Shows a session in a panel of its own. What is typed next is a message there, not keys of the list. */
export function showSessionBeside(sessionId: string): void {
  navigate(routes.view.allSessions(sessionId), { newPanel: true })
  if (!isTouchDevice()) dispatchFocusInputEvent({ sessionId })
}
