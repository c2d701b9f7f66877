import { useRef } from 'react'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'

/**
 * For what a row opens over the page: the list's keys then go on from the row. Who opened or ended it with the mouse writes
 * on in the chat, where an "r" is no wish to rename the row.
 */
export function useReturnToRow(isOpenedByKey: boolean, findRow: () => HTMLElement | null | undefined) {
  const isPressed = useRef(false)
  const press = () => {
    isPressed.current = true
  }
  return {
    onPointerDownCapture: press,
    onPointerDownOutside: press,
    onCloseAutoFocus: (event: Event) => {
      event.preventDefault()
      goOnFromRow(isOpenedByKey && !isPressed.current, () => findRow()?.focus({ preventScroll: true }))
      isPressed.current = false
    },
  }
}

export function goOnFromRow(isByKey: boolean, focusRow: () => void): void {
  const hasFocus = () => Boolean(document.activeElement?.closest('[data-focus-zone]'))
  // What was opened meanwhile may have the focus by now.
  if (!hasFocus() && !isByKey && !isTouchDevice()) dispatchFocusInputEvent()
  if (!hasFocus()) focusRow()
}
