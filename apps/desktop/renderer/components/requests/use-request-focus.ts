import { useIsPresent } from 'motion/react'
import { useLayoutEffect, useRef, type FocusEvent, type RefObject } from 'react'
import { queuePendingFocusForSession } from '@/lib/focus-input-events'

/**
 * The focus of the composer goes to the card that takes its place, and back. It stops at the card itself, where no key
 * answers anything: one may be in the middle of typing.
 */
export function useRequestFocus(card: RefObject<HTMLElement | null>, sessionId: string | undefined) {
  const isPresent = useIsPresent()
  const isHeld = useRef(false)
  useLayoutEffect(() => {
    const { activeElement } = document
    const isLost = activeElement?.matches('body, [data-focus-zone]') || activeElement?.closest('[inert]')
    if (isLost) card.current!.focus({ preventScroll: true })
  }, [card])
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
