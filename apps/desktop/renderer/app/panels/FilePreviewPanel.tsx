import { useLayoutEffect, useRef, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStored } from '@/app/use-stored'
import { KEYS } from '@/lib/storage/local-storage'
import { trackDrag } from './track-drag'

const MIN_WIDTH = 320
const MAX_WIDTH = 900
const DEFAULT_WIDTH = 460

const normalize = (width: number) => Math.min(Math.max(Math.round(width), MIN_WIDTH), MAX_WIDTH)

interface FilePreviewPanelProps {
  /** Each file that is opened by the keyboard gets the focus. */
  filePath: string
  onClose: () => void
  children: ReactNode
}

/** Beside the window's panels, so that a file can be read along with the chat. */
export function FilePreviewPanel({ filePath, onClose, children }: FilePreviewPanelProps) {
  const { t } = useTranslation()
  const [storedWidth, setWidth] = useStored<number>(KEYS.filePreviewWidth, DEFAULT_WIDTH)
  const width = normalize(storedWidth)
  const panel = useFocusWhileOpen(filePath)

  const startDrag = (event: MouseEvent) => {
    event.preventDefault()
    trackDrag((x) => setWidth(normalize(width + event.clientX - x)))
  }
  const onKeyDown = ({ key }: KeyboardEvent) => {
    const step = { ArrowLeft: 16, ArrowRight: -16 }[key]
    if (step) setWidth(normalize(width + step))
  }
  return (
    <aside
      ref={panel}
      className="relative h-full max-w-[60vw] shrink-0"
      style={{ width }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented) return
        // In the chat beside it, the same key stops the agent.
        event.stopPropagation()
        onClose()
      }}
    >
      <div
        role="separator"
        tabIndex={0}
        aria-orientation="vertical"
        aria-label={t('preview.resize')}
        aria-valuenow={width}
        aria-valuemin={MIN_WIDTH}
        aria-valuemax={MAX_WIDTH}
        className="group absolute inset-y-0 -left-1 z-panel flex w-2 cursor-col-resize justify-center"
        onMouseDown={startDrag}
        onKeyDown={onKeyDown}
      >
        <div className="w-px bg-border transition-colors group-hover:bg-accent/60 group-active:bg-accent" />
      </div>
      <div className="h-full overflow-auto pl-px">{children}</div>
    </aside>
  )
}

/** Whoever opens a file without a mouse would have to look for it behind all chats. */
function useFocusWhileOpen(filePath: string) {
  const panel = useRef<HTMLElement>(null)
  const opener = useRef<Element | null>(null)
  useLayoutEffect(() => {
    const { activeElement } = document
    if (!panel.current!.contains(activeElement)) opener.current = activeElement
    // With the mouse one opens several from a list, which would close, or writes on in the chat.
    if (!activeElement?.matches(':focus-visible:not([contenteditable])')) return
    // What scrolls: the arrow keys then read on.
    panel.current!.querySelector<HTMLElement>('[data-slot=preview-content]')?.focus({ preventScroll: true })
  }, [filePath])
  useLayoutEffect(() => {
    const element = panel.current!
    return () => {
      if (!element.contains(document.activeElement)) return
      if (opener.current instanceof HTMLElement) opener.current.focus({ preventScroll: true })
    }
  }, [])
  return panel
}
