import { useLayoutEffect, useRef, useState, type FocusEvent, type MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { Toaster as Sonner, useSonner } from 'sonner'
import { findPlace } from './notice-place'

/** Below the panels' headers, whose buttons are often what one needs next. */
const TOP = 56
const RIGHT = 16
const SETTLING_MS = [150, 500, 1200]

/**
 * Where the notices of `toast` (from sonner) appear, `top` pixels below the window's edge, or more where they would cover
 * buttons. Its colours follow the page's theme by themselves.
 */
export function Toaster({ top = TOP }: { top?: number }) {
  const { t } = useTranslation()
  const hasNotices = useSonner().toasts.length > 0
  const [place, setPlace] = useState(top)
  // Later ones join the first where it stands.
  useLayoutEffect(() => {
    if (!hasNotices) return
    const choose = () => {
      // It must not move away from under the pointer.
      if (!document.querySelector('[data-sonner-toast]:hover')) setPlace(findPlace(top, RIGHT))
    }
    choose()
    // What was just made often brings buttons of its own, on a busy machine later.
    const timers = SETTLING_MS.map((delay) => setTimeout(choose, delay))
    return () => timers.forEach(clearTimeout)
  }, [hasNotices, top])
  const goBack = useRef(() => {})
  return (
    <div
      className="contents"
      onMouseDown={(event) => {
        // A button goes with its notice, and would later take the focus back from where the user is by then.
        if (isOnButton(event)) event.preventDefault()
        else goBack.current = rememberCaret()
      }}
      // Who has marked some of the text is going to copy it.
      onClick={(event) => !isOnButton(event) && getSelection()?.isCollapsed && goBack.current()}
      onFocusCapture={forgetOrigin}
    >
      <Sonner
        position="top-right"
        swipeDirections={['right']}
        closeButton
        containerAriaLabel={t('settings.notifications.title')}
        offset={{ top: place, right: RIGHT }}
        gap={10}
        icons={{ success: null, info: null, warning: null, error: null, loading: null }}
        className="pointer-events-auto z-splash-notice!"
        toastOptions={{
          closeButtonAriaLabel: t('common.close'),
          unstyled: true,
          classNames: {
            toast:
              // The text of those behind a shorter one would show below it.
              'popover-styled flex w-(--width) items-start gap-3 rounded-lg p-3 pr-10 font-sans text-sm data-[type=error]:text-destructive-text data-[front=false]:data-[expanded=false]:*:opacity-0',
            content: 'flex min-w-0 flex-1 flex-col gap-0.5 wrap-anywhere',
            title: 'font-medium',
            description: 'text-muted-foreground',
            icon: 'hidden',
            closeButton:
              'absolute top-2 right-2 grid size-6 place-items-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/7 hover:text-foreground active:bg-foreground/12',
            actionButton:
              'h-6 shrink-0 rounded-md bg-foreground/8 px-2 text-xs font-medium text-foreground transition-colors hover:bg-foreground/13 active:bg-foreground/18',
            cancelButton:
              'h-6 shrink-0 rounded-md px-2 text-xs font-medium text-muted-foreground transition-colors hover:bg-foreground/7',
          },
        }}
      />
    </div>
  )
}

const isOnButton = ({ target }: MouseEvent) => target instanceof Element && target.closest('button') !== null

/** A notice that is clicked has nothing to type into: one goes on where one was. */
function rememberCaret(): () => void {
  const focused = document.activeElement
  const selection = getSelection()
  const caret = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined
  return () => {
    if (!(focused instanceof HTMLElement) || focused === document.activeElement) return
    focused.focus({ preventScroll: true })
    if (!focused.isContentEditable || !caret) return
    selection?.removeAllRanges()
    selection?.addRange(caret)
  }
}

/**
 * After a press on its text, a notice would give the focus back to where it was before, also when one presses another
 * field next: one would type into the wrong one. Who came by a key goes back.
 */
function forgetOrigin(event: FocusEvent) {
  if (!event.target.matches(':focus-visible')) event.stopPropagation()
}

/** A press on a notice is no press outside a dialog. */
export function keepOpenForToasts(event: Event) {
  const { target } = (event as CustomEvent<{ originalEvent: Event }>).detail.originalEvent
  if (target instanceof Element && target.closest('[data-sonner-toaster]')) event.preventDefault()
}
