import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useEffect, useState } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useHasSession } from '@/hooks/use-session-field'

/** Tells that the session is looked at, which marks it as read: only in the focused panel of a focused window. */
export function useViewingReport(sessionId: string): void {
  const isPresent = useHasSession(sessionId)
  const { onSetActiveViewingSession, isFocusedPanel } = useAppShellContext()
  const isWindowFocused = useWindowFocus()
  const isViewed = isPresent && isWindowFocused && isFocusedPanel !== false
  useEffect(() => {
    if (!isViewed) return
    onSetActiveViewingSession(sessionId)
    // Whoever is gone looks at nothing, for the server.
    return window.desktopApi.onReconnected(() => onSetActiveViewingSession(sessionId))
  }, [isViewed, sessionId, onSetActiveViewingSession])

  const { leave } = useStableCallbacks({ leave: () => isViewed && onSetActiveViewingSession(null) })
  // An answer that comes while the user is on another page is news.
  useEffect(() => () => void leave(), [sessionId, leave])
}

function useWindowFocus(): boolean {
  const [isFocused, setIsFocused] = useState(true)
  useEffect(() => {
    let hasHeard = false
    const end = new AbortController()
    const readOwnFocus = () => setIsFocused(document.hasFocus())
    window.desktopApi.getWindowFocusState().then(
      (state) => {
        if (!hasHeard) setIsFocused(state)
      },
      // A server without windows doesn't know, but the page itself does.
      () => {
        for (const event of ['focus', 'blur']) window.addEventListener(event, readOwnFocus, end)
      },
    )
    const stopListening = window.desktopApi.onWindowFocusChange((state) => {
      hasHeard = true
      setIsFocused(state)
    })
    return () => {
      end.abort()
      stopListening()
    }
  }, [])
  return isFocused
}
