/*
 * The send button of a dialog, which disables itself and changes its text while a send runs, and
 * can draw the progress around its edge.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'

interface TransferButtonProps {
  isSending: boolean
  /** From 0 to 1. */
  progress?: number
  disabled: boolean
  onClick: () => void
}

/** While it sends, a line grows around it, if the progress is known. */
export function TransferButton({ isSending, progress, disabled, onClick }: TransferButtonProps) {
  const { t } = useTranslation()
  // The outline is given a path length of 1 and a single dash of length 1, so the offset can be a
  // plain fraction: at progress 0.25 it is 0.75, and a quarter of the line is visible. Progress is
  // compared with undefined because 0 is a real value, with which the line starts. The drawing
  // lies over the button and so must not take pointer events.
  return (
    <span className="relative">
      <Button disabled={disabled || isSending} onClick={onClick}>
        {t(isSending ? 'sendToWorkspace.sendingNow' : 'sendToWorkspace.send')}
      </Button>
      {isSending && progress !== undefined && (
        <svg
          role="progressbar"
          aria-valuenow={Math.round(progress * 100)}
          aria-valuemin={0}
          aria-valuemax={100}
          className="pointer-events-none absolute -inset-1 size-[calc(100%+8px)] overflow-visible text-accent"
        >
          <rect
            width="100%"
            height="100%"
            rx={10}
            pathLength={1}
            fill="none"
            stroke="currentColor"
            strokeWidth={2}
            strokeDasharray={1}
            strokeDashoffset={1 - progress}
            className="transition-[stroke-dashoffset] duration-200 ease-out"
          />
        </svg>
      )}
    </span>
  )
}
