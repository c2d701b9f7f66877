import { cn } from '@lumet/ui/lib/cn'
import {
  useEffect,
  useMemo,
  useRef,
  useState,
  type ClipboardEvent,
  type FormEvent,
  type RefObject,
} from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { formatHotkey, matchesHotkey } from '@/actions/hotkeys'
import type { PaneView } from '../../../transport/pane-view'
import { createPaneInput } from './pane-input'

export interface PanePictureProps {
  view: PaneView
  paneId: string
  /** Of the page, for those who can't see it. */
  title: string
  address: RefObject<HTMLInputElement | null>
  /** Counts the addresses that were entered: whoever does so types on in the page. */
  visits: number
  /** Beside the app's own things, the close key is not for the window. */
  ownsCloseKey?: boolean
}

/** As in any browser. */
const ADDRESS_KEY = 'mod+l'

/** The live picture of a page of another browser; what the user does over it happens there. */
export function PanePicture({ view, paneId, title, address, visits, ownsCloseKey }: PanePictureProps) {
  const [picture, setPicture] = useState('')
  const field = useRef<HTMLTextAreaElement>(null)
  const area = useRef<HTMLDivElement>(null)
  const input = useMemo(() => createPaneInput(view, paneId), [view, paneId])
  useEffect(() => {
    let isGone = false
    view.getPictureUrl(paneId).then(
      (url) => {
        if (!isGone) setPicture(`${url}?density=${devicePixelRatio}`)
      },
      (error: unknown) => console.warn('[PanePicture] The page has no picture:', error),
    )
    return () => {
      isGone = true
    }
  }, [view, paneId])
  useEffect(() => {
    if (visits > 0 && document.activeElement === document.body) field.current!.focus({ preventScroll: true })
  }, [visits])
  useEffect(
    () =>
      view.onPointer(paneId, (pointer) => {
        area.current!.style.cursor = pointer
      }),
    [view, paneId],
  )
  const { t } = useTranslation()
  useEffect(
    () => view.onSaved(paneId, (name) => toast.success(t('browser.saved', { name }))),
    [view, paneId, t],
  )
  useEffect(
    () => view.onNotSaved(paneId, (name) => toast.error(t('browser.notSaved', { name }))),
    [view, paneId, t],
  )
  useEffect(
    () =>
      view.onCopied(paneId, (text) => {
        navigator.clipboard.writeText(text).catch((error: unknown) => {
          console.warn('[PanePicture] Nothing was copied:', error)
        })
      }),
    [view, paneId],
  )
  // The page scrolls, not the window; React's own listener could not keep the window from it.
  useEffect(() => {
    const element = area.current!
    const onWheel = (event: WheelEvent) => event.preventDefault()
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [])

  const takeText = (target: HTMLTextAreaElement) => {
    input.insert(target.value)
    target.value = ''
  }
  const onCopy = (event: ClipboardEvent, cut: boolean) => {
    event.preventDefault()
    view.copy(paneId, cut).then(
      (text) => (text ? navigator.clipboard.writeText(text) : undefined),
      (error: unknown) => console.warn('[PanePicture] Nothing was copied:', error),
    )
  }
  return (
    <div
      ref={area}
      // A layer of its own: a new picture then draws nothing else anew.
      className="absolute inset-0 overflow-hidden bg-white contain-strict will-change-transform"
      // The page also hears of the end of a drag that leaves it.
      onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
      onMouseDown={(event) => {
        event.preventDefault()
        // An input method shows its choices beside the field.
        const { left, top } = event.currentTarget.getBoundingClientRect()
        field.current!.style.translate = `${event.clientX - left}px ${event.clientY - top}px`
        field.current!.focus({ preventScroll: true })
        input.press(event)
      }}
      onMouseUp={input.release}
      onMouseMove={input.move}
      onWheel={input.wheel}
      onContextMenu={(event) => event.preventDefault()}
    >
      {picture && (
        <img
          src={picture}
          alt={title}
          draggable={false}
          className={cn(
            'pointer-events-none block max-w-none',
            // Some pictures then have more pixels than the page.
            devicePixelRatio > 1 && 'size-full object-cover object-top-left',
          )}
        />
      )}
      <textarea
        ref={field}
        aria-label={title}
        // Tab goes through the page, and never out of it.
        aria-description={
          ownsCloseKey
            ? `${formatHotkey('mod+3')}: ${t('shortcuts.action.focusChat')}`
            : `${formatHotkey(ADDRESS_KEY)}: ${t('browser.urlPlaceholder')}`
        }
        data-own-keys={ownsCloseKey ? 'all' : ''}
        className="pointer-events-none absolute top-0 left-0 size-px resize-none opacity-0"
        onKeyDown={(event) => {
          event.stopPropagation()
          if (matchesHotkey(event.nativeEvent, ADDRESS_KEY)) {
            event.preventDefault()
            return address.current?.focus()
          }
          const isClipboardKey = (event.ctrlKey || event.metaKey) && /^[cvx]$/i.test(event.key)
          if (!isClipboardKey && input.key(event, 'keyDown')) event.preventDefault()
        }}
        onKeyUp={(event) => {
          event.stopPropagation()
          input.key(event, 'keyUp')
        }}
        onInput={(event: FormEvent<HTMLTextAreaElement>) => {
          if (!(event.nativeEvent as InputEvent).isComposing) takeText(event.currentTarget)
        }}
        onCompositionUpdate={(event) => input.compose(event.data)}
        onCompositionEnd={(event) => {
          if (!event.currentTarget.value) input.compose('')
          takeText(event.currentTarget)
        }}
        onPaste={(event) => {
          event.preventDefault()
          event.stopPropagation()
          input.paste(event.clipboardData.getData('text/plain'))
        }}
        onCopy={(event) => onCopy(event, false)}
        onCut={(event) => onCopy(event, true)}
      />
    </div>
  )
}
