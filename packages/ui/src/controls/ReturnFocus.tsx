import { useEffect, useState } from 'react'

/** Stands in what covers others for a while: most dialogs are opened by no trigger, and would leave the focus nowhere. */
export function ReturnFocus() {
  const [before] = useState(() => leaveMenus(document.activeElement))
  useEffect(
    () => () => {
      // A dialog's own end comes first; whoever has taken the focus by then keeps it.
      setTimeout(() => {
        const isFree = !document.activeElement || document.activeElement === document.body
        if (isFree && before instanceof HTMLElement) before.focus({ preventScroll: true })
      })
    },
    [before],
  )
  return null
}

/** A menu whose item opens the dialog is gone afterwards; the button that opened the menu is not. */
function leaveMenus(element: Element | null): Element | null {
  const trigger = element?.closest('[role=menu]')?.getAttribute('aria-labelledby')
  return trigger ? leaveMenus(document.getElementById(trigger)) : element
}
