/*
 * Builds modal dialogs on Radix: a portal holds the overlay and a centred panel, both on the same
 * layer. Inside the panel, helpers close it with the window key and hand the focus back, while
 * `FloatingLayer` tells what opens within that it lies above a modal. The header, footer, title
 * and description only add layout and text styles to what the caller puts inside.
 */
import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { CloseOnWindowKey } from './CloseOnWindowKey'
import { FloatingLayer, useLayerStyle } from './floating-layer'
import { FocusReturn, ReturnAtOnce, useFocusReturn } from './FocusReturn'
import { ReturnFocus } from './ReturnFocus'
import { keepOpenForToasts } from './Toaster'

export const Dialog = Primitive.Root
export interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  showCloseButton?: boolean
  overlayClassName?: string
}

/** Callers set its width with a `max-w-*` class. */
export function DialogContent({
  showCloseButton = true,
  overlayClassName,
  className,
  style,
  onCloseAutoFocus,
  children,
  ...props
}: DialogContentProps) {
  const { t } = useTranslation()
  // Read out here, outside the panel's own `FloatingLayer`, so it reflects where the dialog itself
  // was opened.
  const layer = useLayerStyle('modal')
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  // `onInteractOutside` stands before the props, so a caller's own handler replaces the one for
  // toasts. `ReturnAtOnce` must stay outside the inner `FocusReturn`: it needs the target set
  // around the dialog, whereas menus among the children get none and go back to their own buttons.
  return (
    <Primitive.Portal>
      <Primitive.Overlay
        data-slot="dialog-overlay"
        className={cn('fade-motion fixed inset-0 z-modal bg-black/25 dark:bg-black/50', overlayClassName)}
        style={layer}
      />
      <Primitive.Content
        data-slot="dialog-content"
        onInteractOutside={keepOpenForToasts}
        className={cn(
          'popover-styled dialog-motion fixed inset-0 z-modal m-auto flex h-fit max-h-[calc(100vh-4rem)] w-[calc(100vw-2rem)] max-w-md flex-col gap-4 overflow-y-auto rounded-xl p-5 text-sm outline-none',
          className,
        )}
        style={{ ...layer, ...style }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <FloatingLayer above="modal">
          <CloseOnWindowKey />
          <ReturnFocus />
          <ReturnAtOnce />
          <FocusReturn to={undefined}>{children}</FocusReturn>
          {showCloseButton && (
            <Primitive.Close
              aria-label={t('common.close')}
              className="absolute top-3.5 right-3.5 grid size-7 place-items-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/7 hover:text-foreground active:bg-foreground/12"
            >
              <X className="size-4" />
            </Primitive.Close>
          )}
        </FloatingLayer>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/**
 * `pr-8` clears the close button. At default sizes that reaches 14 + 28 = 42px in from the panel's
 * edge, and the header's text ends at 20 + 32 = 52px.
 */
export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5 pr-8', className)} {...props} />
}

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap justify-end gap-2 pt-1', className)} {...props} />
}

/**
 * Radix names the dialog for screen readers by this title, so a dialog needs one even if it is
 * visually hidden.
 */
export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('text-lg font-semibold tracking-tight', className)} {...props} />
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description className={cn('text-sm text-muted-foreground', className)} {...props} />
}
