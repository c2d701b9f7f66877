import { useRef } from 'react'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'

/**
 * For what a row opens over the page: the list's keys then go on from the row. Who ends it with the mouse writes on in the
 * chat, where an "r" is no wish to rename the row.
 */
export function useReturnToRow(findRow: () => HTMLElement | null | undefined) {
  const isPressed = useRef(false)
  const setPressed = (isByPress: boolean) => () => {
    isPressed.current = isByPress
  }
  return {
    onPointerDownCapture: setPressed(true),
    onPointerDownOutside: setPressed(true),
    onKeyDownCapture: setPressed(false),
    onCloseAutoFocus: (event: Event) => {
      event.preventDefault()
      const hasFocus = () => Boolean(document.activeElement?.closest('[data-focus-zone]'))
      // What was opened by a menu may have the focus by now.
      if (!hasFocus() && isPressed.current && !isTouchDevice()) dispatchFocusInputEvent()
      if (!hasFocus()) findRow()?.focus({ preventScroll: true })
      isPressed.current = false
    },
  }
}
