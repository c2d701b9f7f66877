/*
 * Two hooks turn the session events of desktopApi into React state, one into the pet's animation
 * state and one into a list of cards. Each subscribes by itself on mount and unsubscribes on
 * unmount. Without a desktopApi they stay at 'idle' and an empty list.
 */
import { useEffect, useState } from 'react'
import { PetActivity } from '@/lib/pet/activity'
import type { PetState } from '@/lib/pet/animation'
import { withSessionEvent, type SessionCard } from '@/lib/pet/session-cards'

/** What the agent does, over all sessions that the window hears of. */
export function usePetActivityState(): PetState {
  const [state, setState] = useState<PetState>('idle')
  useEffect(() => {
    const activity = new PetActivity(setState)
    const undo = window.desktopApi?.onSessionEvent((event) => activity.take(event))
    // Unsubscribes before the stop, so that no event reaches a stopped activity.
    return () => {
      undo?.()
      activity.stop()
    }
  }, [])
  return state
}

export interface PetNotificationList {
  items: SessionCard[]
  dismiss: (sessionId: string) => void
}

export function usePetNotifications(): PetNotificationList {
  const [cards, setCards] = useState<SessionCard[]>([])
  useEffect(
    () => window.desktopApi?.onSessionEvent((event) => setCards((cards) => withSessionEvent(cards, event))),
    [],
  )
  return {
    items: cards.filter(({ isDismissed }) => !isDismissed),
    // Marks the card instead of removing it, so withSessionEvent still gets it with later events.
    dismiss: (sessionId) =>
      setCards((cards) =>
        cards.map((card) => (card.sessionId === sessionId ? { ...card, isDismissed: true } : card)),
      ),
  }
}
