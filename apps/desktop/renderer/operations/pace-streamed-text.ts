import type { SessionEvent } from '@lumet/shared/protocol/session-events'

/** Often enough to look fluent; each piece redraws its chat, which keeps the page from its keys. */
const INTERVAL_MS = 150
/** Whoever types looks at their own words. */
const INTERVAL_WHILE_TYPING_MS = 600

type TextDelta = Extract<SessionEvent, { type: 'text_delta' }>

/** Hands events on, the pieces of a streaming text gathered. All events of a session stay in order. */
export function paceStreamedText(handOn: (event: SessionEvent) => void) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const gathered = new Map<string, TextDelta>()
  let lastKeyAt = -Infinity
  const noteKey = () => (lastKeyAt = performance.now())
  window.addEventListener('keydown', noteKey, true)

  const handOnGathered = (sessionId: string): boolean => {
    const delta = gathered.get(sessionId)
    gathered.delete(sessionId)
    if (delta) handOn(delta)
    return delta !== undefined
  }
  const wait = (sessionId: string) => {
    const isTyping = performance.now() - lastKeyAt < INTERVAL_WHILE_TYPING_MS
    const next = () => {
      timers.delete(sessionId)
      if (handOnGathered(sessionId)) wait(sessionId)
    }
    timers.set(sessionId, setTimeout(next, isTyping ? INTERVAL_WHILE_TYPING_MS : INTERVAL_MS))
  }

  return {
    take: (event: SessionEvent): void => {
      const { sessionId } = event
      if (event.type !== 'text_delta') {
        handOnGathered(event.type === 'session_id_changed' ? event.previousId : sessionId)
        handOn(event)
      } else if (timers.has(sessionId)) {
        // A text is completed before the next begins, so the pieces are of one.
        const delta = (gathered.get(sessionId)?.delta ?? '') + event.delta
        gathered.set(sessionId, { ...event, delta })
      } else {
        handOn(event)
        wait(sessionId)
      }
    },
    stop: (): void => {
      window.removeEventListener('keydown', noteKey, true)
      for (const timer of timers.values()) clearTimeout(timer)
    },
  }
}
