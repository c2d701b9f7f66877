import { Dialog } from 'radix-ui'
import { useEffect, type ReactNode } from 'react'
import { CloseOnWindowKey } from '../controls/CloseOnWindowKey'
import { FloatingLayer } from '../controls/floating-layer'
import { FocusReturn } from '../controls/FocusReturn'
import { ReturnFocus } from '../controls/ReturnFocus'
import { keepOpenForToasts } from '../controls/Toaster'
import { cn } from '../lib/cn'
import { usePlatform } from '../lib/platform-actions'

export interface FullscreenOverlayBaseProps {
  isOpen: boolean
  /** Also called when Escape is pressed. */
  onClose: () => void
  /** Its name for those who cannot see it. */
  title: string
  layer?: 'overlay' | 'fullscreen' | 'splash'
  className?: string
  children: ReactNode
}

const LAYERS = { overlay: 'z-overlay', fullscreen: 'z-fullscreen', splash: 'z-splash' }

/** Covers the whole window. What it holds is gone as soon as it is closed. */
export function FullscreenOverlayBase({
  isOpen,
  onClose,
  title,
  layer = 'fullscreen',
  className,
  children,
}: FullscreenOverlayBaseProps) {
  useHiddenWindowButtons(isOpen)
  return (
    <Dialog.Root open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Content
          data-slot="fullscreen-overlay"
          aria-describedby={undefined}
          onInteractOutside={keepOpenForToasts}
          onOpenAutoFocus={(event) => {
            // A ring around the first button would draw the eye from what was opened to be read.
            event.preventDefault()
            if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
          }}
          className={cn(
            'fixed inset-0 flex flex-col bg-background text-foreground outline-none data-[state=open]:animate-fade-in',
            LAYERS[layer],
            className,
          )}
        >
          <Dialog.Title className="sr-only">{title}</Dialog.Title>
          <CloseOnWindowKey />
          <ReturnFocus />
          <FocusReturn to={undefined}>
            <FloatingLayer above={layer}>{children}</FloatingLayer>
          </FocusReturn>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

let coveringOverlays = 0

/** They would lie over the overlay's header. With several overlays the last one brings them back. */
function useHiddenWindowButtons(covered: boolean) {
  const { onSetTrafficLightsVisible } = usePlatform()
  useEffect(() => {
    if (!covered || !onSetTrafficLightsVisible) return
    if (++coveringOverlays === 1) onSetTrafficLightsVisible(false)
    return () => {
      if (--coveringOverlays === 0) onSetTrafficLightsVisible(true)
    }
  }, [covered, onSetTrafficLightsVisible])
}
