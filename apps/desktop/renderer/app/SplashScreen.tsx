/*
 * Draws the splash symbol and turns pointer events on it into window-drag calls on
 * `window.desktopApi`. A press of the main button captures the pointer and begins a drag. That
 * capture is the only record that a drag is running, so moves and the end check it first. While
 * exiting, the element is hidden from screen readers and reports the end of its own transition.
 */
import type { PointerEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'

interface SplashScreenProps {
  isExiting: boolean
  onExitComplete?: () => void
}

/** Goes on with what the page shows while its code loads (`main/splash.css`). It moves the window when it is dragged. */
export function SplashScreen({ isExiting, onExitComplete }: SplashScreenProps) {
  const { t } = useTranslation()
  return (
    <div
      className="splash"
      data-exiting={isExiting}
      role={isExiting ? undefined : 'status'}
      aria-label={isExiting ? undefined : t('common.loading')}
      aria-hidden={isExiting}
      onTransitionEnd={({ target, currentTarget }) => {
        // Transition ends bubble, so one from inside the symbol would otherwise count as the end
        // of the exit.
        if (isExiting && target === currentTarget) onExitComplete?.()
      }}
      onPointerDown={beginDrag}
      onPointerMove={moveDrag}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
    >
      <RozavUvorarSymbol />
    </div>
  )
}

const PRIMARY_BUTTON = 1

function beginDrag({ button, pointerId, screenX, screenY, currentTarget }: PointerEvent): void {
  if (button !== 0) return
  currentTarget.setPointerCapture(pointerId)
  window.desktopApi.beginWindowDrag(screenX, screenY).catch(ignore)
}

function moveDrag({ buttons, pointerId, screenX, screenY, currentTarget }: PointerEvent): void {
  // `buttons` is a bit mask: 3, two buttons held together, still passes, while 2 does not.
  if (!(buttons & PRIMARY_BUTTON) || !currentTarget.hasPointerCapture(pointerId)) return
  window.desktopApi.moveWindowDrag(screenX, screenY).catch(ignore)
}

function endDrag({ pointerId, currentTarget }: PointerEvent): void {
  if (!currentTarget.hasPointerCapture(pointerId)) return
  currentTarget.releasePointerCapture(pointerId)
  window.desktopApi.endWindowDrag().catch(ignore)
}

/** The window then stays where it is. */
function ignore(): void {}
