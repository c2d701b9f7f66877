/*
 * Opens the details of a session from a given button, in a popover or a drawer. Both frames share
 * the open state, the change handler and the content. The focus is led by hand: it is not moved on
 * opening, Tab takes it from the button into the popover, and closing sends it to the chat by an
 * event.
 */
import { Drawer, DrawerContent, DrawerHeader, DrawerTitle, DrawerTrigger } from '@lumet/ui/controls/Drawer'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { lazy, Suspense, useRef, useState, type ComponentProps, type ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'

/**
 * Fetched when first rendered, that is, on first opening; until then Suspense, having no fallback,
 * leaves the frame empty.
 */
const SessionInfoContent = lazy(() => import('./SessionInfoContent'))

export interface SessionInfoPopoverProps extends Pick<
  ComponentProps<typeof PopoverContent>,
  'side' | 'align' | 'sideOffset'
> {
  sessionId: string
  /** A button. */
  trigger: ReactElement
  /** A drawer fits a narrow window. */
  presentation?: 'popover' | 'drawer'
}

/**
 * Stops the controls from moving the focus themselves. On closing, they would give it back to the
 * button, against the event that sends it to the text field.
 */
const keepFocus = (event: Event) => event.preventDefault()

/** Opens a session's name and files. Once closed, the chat's text field has the focus again. */
export function SessionInfoPopover({
  sessionId,
  trigger,
  side = 'top',
  align = 'end',
  sideOffset = 6,
  presentation = 'popover',
}: SessionInfoPopoverProps) {
  const { t } = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  const root = {
    open: isOpen,
    onOpenChange: (isNowOpen: boolean) => {
      setIsOpen(isNowOpen)
      // Waits for the next frame, because within this handler the closing has only been requested.
      if (!isNowOpen) requestAnimationFrame(() => dispatchFocusInputEvent({ sessionId }))
    },
  }
  // Set only while the popover's content is mounted, which is how the Tab handler knows that it is
  // open.
  const content = useRef<HTMLDivElement>(null)
  const info = (
    <Suspense>
      <SessionInfoContent sessionId={sessionId} />
    </Suspense>
  )
  if (presentation === 'drawer') {
    return (
      <Drawer {...root}>
        <DrawerTrigger asChild>{trigger}</DrawerTrigger>
        <DrawerContent aria-describedby={undefined} onOpenAutoFocus={keepFocus} onCloseAutoFocus={keepFocus}>
          <DrawerHeader>
            <DrawerTitle>{t('session.info')}</DrawerTitle>
          </DrawerHeader>
          <div className="flex min-h-0 flex-1 flex-col overflow-y-auto p-3">{info}</div>
        </DrawerContent>
      </Drawer>
    )
  }
  return (
    <Popover {...root}>
      <PopoverTrigger
        asChild
        onKeyDown={(event) => {
          // Shift+Tab, and Tab while the popover is closed, keep their usual way through the page.
          if (event.key !== 'Tab' || event.shiftKey || !content.current) return
          // It stands at the page's end, and closes once the focus goes elsewhere.
          event.preventDefault()
          // The first input is the name field. While the content is still loading there is none,
          // and the focus stays on the button.
          content.current.querySelector('input')?.focus()
        }}
      >
        {trigger}
      </PopoverTrigger>
      <PopoverContent
        ref={content}
        aria-label={t('session.info')}
        side={side}
        align={align}
        sideOffset={sideOffset}
        onOpenAutoFocus={keepFocus}
        onCloseAutoFocus={keepFocus}
        className="flex h-[460px] w-[360px] flex-col px-1 pt-3 pb-1"
      >
        {info}
      </PopoverContent>
    </Popover>
  )
}
