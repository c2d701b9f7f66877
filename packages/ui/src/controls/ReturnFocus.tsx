import { useEffect, useState } from 'react'

/** Stands in what covers others for a while: most dialogs are opened by no trigger, and would leave the focus nowhere. */
export function ReturnFocus() {
  const [before] = useState(() => {
    const control = leaveMenus(document.activeElement)
    // What the dialog begins may disable the control or take it along: the panel around it remains.
    return [control, control?.parentElement?.closest('[tabindex]')]
  })
  useEffect(
    () => () => {
      // A dialog's own end comes first; whoever has taken the focus by then keeps it.
      setTimeout(() => {
        const isFree = !document.activeElement || document.activeElement === document.body
        const place = before.find((each) => each?.isConnected && !each.matches(':disabled'))
        if (isFree && place instanceof HTMLElement) place.focus({ preventScroll: true })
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
