/*
 * Shows a Radix dialog as a sheet at the window's lower edge, over a dimmed page. It shares the
 * dialog's layer, toast and window-key handling but draws no close button, so callers add one if
 * they want it.
 */
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { CloseOnWindowKey } from './CloseOnWindowKey'
import { FloatingLayer, useLayerStyle } from './floating-layer'
import { FocusReturn, useFocusReturn } from './FocusReturn'
import { keepOpenForToasts } from './Toaster'

export const Drawer = Primitive.Root
export const DrawerTrigger = Primitive.Trigger

/** Rises from the window's lower edge; for narrow windows, where a popover has no room. */
export function DrawerContent({
  className,
  style,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const layer = useLayerStyle('modal')
  // The focus goes back through this handler alone; no `ReturnAtOnce` is mounted here.
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  // The height is the smaller of 82vh and 42rem: at 16px per rem, a 700px window gives 574px and a
  // 900px one 672px. Longer content scrolls inside the panel. `FocusReturn` with undefined clears
  // the outer target for menus opened within.
  return (
    <Primitive.Portal>
      <Primitive.Overlay
        data-slot="drawer-overlay"
        className="fade-motion fixed inset-0 z-modal bg-black/25 dark:bg-black/50"
        style={layer}
      />
      <Primitive.Content
        data-slot="drawer-content"
        onInteractOutside={keepOpenForToasts}
        className={cn(
          'popover-styled drawer-motion fixed inset-x-2 bottom-2 z-modal mx-auto flex max-h-[min(82vh,42rem)] max-w-xl flex-col overflow-y-auto rounded-xl text-sm outline-none',
          className,
        )}
        style={{ ...layer, ...style }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <CloseOnWindowKey />
        <FocusReturn to={undefined}>
          <FloatingLayer above="modal">{children}</FloatingLayer>
        </FocusReturn>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export function DrawerHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('border-b px-4 py-3', className)} {...props} />
}

/**
 * Supplies the drawer's accessible name, as Radix links the panel to it.
 */
export function DrawerTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('text-base font-semibold', className)} {...props} />
}
