import type { SessionEvent } from '@lumet/shared/protocol/session-events'

export type PetNotificationKind = 'running' | 'success' | 'error' | 'pending'

/** What a session's card tells. One that is dismissed comes back with other news. */
export interface SessionCard {
  sessionId: string
  kind: PetNotificationKind
  isDismissed?: boolean
}

const KINDS: Partial<Record<SessionEvent['type'], PetNotificationKind>> = {
  user_message: 'running',
  text_delta: 'running',
  tool_result: 'running',
  permission_request: 'pending',
  plan_submitted: 'pending',
  complete: 'success',
  error: 'error',
  typed_error: 'error',
  interrupted: 'error',
}
const MAX_CARDS = 20

/** The newest first, one a session. Gives back the same list when the event brings no news. */
export function withSessionEvent(cards: SessionCard[], event: SessionEvent): SessionCard[] {
  const { type, sessionId } = event
  if (type === 'session_id_changed') {
    return cards.map((card) => (card.sessionId === event.previousId ? { ...card, sessionId } : card))
  }
  const others = cards.filter((card) => card.sessionId !== sessionId)
  if (type === 'session_deleted') return others.length === cards.length ? cards : others
  const kind = KINDS[type]
  const present = cards.find((card) => card.sessionId === sessionId)
  if (!kind || present?.kind === kind) return cards
  // The turn that failed also completes.
  if (present?.kind === 'error' && kind === 'success') return cards
  return [{ sessionId, kind }, ...others].slice(0, MAX_CARDS)
}
