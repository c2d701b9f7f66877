import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { useEffect, useInsertionEffect, useMemo, useRef } from 'react'

export interface RunEnd {
  /** Why it failed. */
  error?: string
  /** Somebody stopped it, so that nothing goes on by itself. */
  wasInterrupted?: boolean
}

export interface SessionRunListener {
  /** Everything that the session tells while its run lasts. */
  onEvent?(event: SessionEvent): void
  /** Once for each run. */
  onEnd(end: RunEnd): void
}

export interface SessionRun {
  /** Waits for the end of the run that the session has begun, or is about to. */
  follow(sessionId: string): void
  leave(): void
  /** The id that the followed session has now. */
  getSessionId(): string | undefined
}

function readEnd(event: SessionEvent): RunEnd | undefined {
  switch (event.type) {
    case 'complete':
      return event.wasCutShort ? { wasInterrupted: true } : {}
    case 'interrupted':
      return { wasInterrupted: true }
    case 'error':
      return { error: event.error }
    case 'typed_error':
      return { error: event.error.message || event.error.title }
    case 'session_deleted':
      return { wasInterrupted: true }
  }
}

/** Follows the work that a page has given to an agent, also when its session takes a new id. */
export function useSessionRun(listener: SessionRunListener): SessionRun {
  const latest = useRef(listener)
  useInsertionEffect(() => {
    latest.current = listener
  })
  const followed = useRef<{ sessionId: string; hasEnded: boolean } | undefined>(undefined)
  useEffect(() => {
    const undo = window.desktopApi.onSessionEvent((event) => {
      const run = followed.current
      if (!run) return
      if (event.type === 'session_id_changed' && event.previousId === run.sessionId) {
        run.sessionId = event.sessionId
      }
      if (event.sessionId !== run.sessionId || run.hasEnded) return
      latest.current.onEvent?.(event)
      const end = readEnd(event)
      if (!end) return
      run.hasEnded = true
      latest.current.onEnd(end)
    })
    // Its end may have been told while the server was out of reach.
    const stopWaiting = window.desktopApi.onReconnected((isStale) => {
      const run = followed.current
      if (!isStale || !run || run.hasEnded) return
      window.desktopApi.getSessionMessages(run.sessionId).then(
        (session) => {
          if (run !== followed.current || run.hasEnded || session?.isProcessing) return
          run.hasEnded = true
          latest.current.onEnd({ wasInterrupted: true })
        },
        () => {},
      )
    })
    return () => {
      undo()
      stopWaiting()
      followed.current = undefined
    }
  }, [])
  return useMemo(
    () => ({
      follow: (sessionId) => {
        followed.current = { sessionId, hasEnded: false }
      },
      leave: () => {
        followed.current = undefined
      },
      getSessionId: () => followed.current?.sessionId,
    }),
    [],
  )
}
