import { createContext, use, useLayoutEffect, type ReactNode } from 'react'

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

/**
 * Stands in what opens over the page. Its `onCloseAutoFocus` waits for a timer, and a busy browser takes the keys that are
 * pressed meanwhile first: they would get lost.
 */
export function ReturnAtOnce() {
  const giveBack = use(FocusReturnContext)
  useLayoutEffect(() => {
    if (giveBack) return () => queueMicrotask(() => isFocusFree() && giveBack())
  }, [giveBack])
  return null
}

/** For the `onCloseAutoFocus` of what opens over the page. */
export function useFocusReturn(own: ((event: Event) => void) | undefined): (event: Event) => void {
  const giveBack = use(FocusReturnContext)
  return (event) => {
    own?.(event)
    if (event.defaultPrevented) return
    if (isFocusFree()) giveBack?.()
    // The menu's button would take it away again from the text, what an item opened, or what the user clicked.
    if (!isFocusFree()) event.preventDefault()
  }
}

const isFocusFree = () => !document.activeElement || document.activeElement === document.body
