import { useIsPresent } from 'motion/react'
import { useLayoutEffect, type RefObject } from 'react'
import { queuePendingFocusForSession } from '@/lib/focus-input-events'

interface RequestFocusOptions {
  sessionId?: string
  isSending: boolean
}

/**
 * The focus of the composer goes to the card that takes its place, and back. It stops at the card itself, where no key
 * answers anything: one may be in the middle of typing.
 */
export function useRequestFocus(
  card: RefObject<HTMLElement | null>,
  { sessionId, isSending }: RequestFocusOptions,
): void {
  const isPresent = useIsPresent()
  useLayoutEffect(() => {
    const { activeElement } = document
    const isLost = activeElement === document.body || activeElement?.closest('[inert]')
    if (isLost) card.current!.focus({ preventScroll: true })
  }, [card])
  useLayoutEffect(() => {
    // The pressed button is disabled now, and would lose the focus to nowhere.
    if (isSending && hasFocus(card)) card.current!.focus()
  }, [card, isSending])
  useLayoutEffect(() => {
    if (!isPresent && hasFocus(card)) queuePendingFocusForSession(sessionId)
  }, [card, isPresent, sessionId])
}

const hasFocus = (card: RefObject<HTMLElement | null>) => card.current!.contains(document.activeElement)
