import { useIsPresent } from 'motion/react'
import { useLayoutEffect, useRef, type FocusEvent, type RefObject } from 'react'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'
import { usePageEvent } from '@/hooks/use-page-event'
import { consumePendingFocusForSession, queuePendingFocusForSession } from '@/lib/focus/focus-input-events'

/**
 * The focus of the composer goes to the card that takes its place, and back, also when the chat is opened: what is typed
 * then must not act on the list of chats. It stops at the card itself, where no key
 * answers anything: one may be in the middle of typing.
 */
export function useRequestFocus(card: RefObject<HTMLElement | null>, sessionId: string | undefined) {
  const isPresent = useIsPresent()
  const isHeld = useRef(false)
  // Cards of other panels come, too, when a narrow window is made wide.
  const isWhereOneWorks = useOptionalAppShellContext()?.isFocusedPanel !== false
  useLayoutEffect(() => {
    const { activeElement } = document
    const isLost = activeElement?.matches('body, [data-focus-zone]') || activeElement?.closest('[inert]')
    if (consumePendingFocusForSession(sessionId) || (isWhereOneWorks && isLost))
      card.current!.focus({ preventScroll: true })
  }, [card, sessionId, isWhereOneWorks])
  usePageEvent('lumet:focus-input', (detail) => {
    if (detail.sessionId ? detail.sessionId !== sessionId : !isWhereOneWorks) return
    consumePendingFocusForSession(sessionId)
    card.current?.focus({ preventScroll: true })
  })
  useLayoutEffect(() => {
    if (!isPresent && isHeld.current) queuePendingFocusForSession(sessionId)
  }, [isPresent, sessionId])
  return {
    onFocus: () => void (isHeld.current = true),
    // A pressed button is disabled, and loses the focus to nothing else.
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      if (relatedTarget) isHeld.current = currentTarget.contains(relatedTarget)
    },
  }
}
