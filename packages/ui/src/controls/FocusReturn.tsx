import { createContext, use, type ReactNode } from 'react'

const FocusReturnContext = createContext<(() => void) | undefined>(undefined)

interface FocusReturnProps {
  /** Gives the focus to where one goes on; without it, each menu gives it back to its button. */
  to: (() => void) | undefined
  children: ReactNode
}

/** Says where the focus goes when a menu, popover or dialog closes that was opened within. */
export function FocusReturn({ to, children }: FocusReturnProps) {
  return <FocusReturnContext value={to}>{children}</FocusReturnContext>
}

/** For the `onCloseAutoFocus` of what opens over the page. */
export function useFocusReturn(own: ((event: Event) => void) | undefined): (event: Event) => void {
  const giveBack = use(FocusReturnContext)
  return (event) => {
    own?.(event)
    // What an item opened as the menu closed, or what the user clicked, keeps the focus.
    if (event.defaultPrevented || !giveBack || !isFocusFree()) return
    giveBack()
    if (!isFocusFree()) event.preventDefault()
  }
}

const isFocusFree = () => !document.activeElement || document.activeElement === document.body
