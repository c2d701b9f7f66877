import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Popover, PopoverAnchor, PopoverContent } from '../../controls/Popover'
import { offsetsOf, rangeOf, readElementText } from './element-text'
import { createAnnotation, noteOf, quoteOf, withNote, type AnnotationPatch } from './follow-ups'
import { NoteEditor } from './NoteEditor'
import { paintRanges } from './paint-ranges'
import { SelectionActions } from './SelectionActions'
import { useAnnotationRanges } from './use-annotation-ranges'
import './annotations.css'

/** Asks the card that holds the message to show one of its annotations. */
export interface OpenAnnotationRequest {
  messageId: string
  annotationId: string
  mode: 'view'
  anchorX?: number
  anchorY?: number
  /** A new number asks again. */
  nonce: number
}

export interface AnnotationCallbacks {
  /** Rejects when it was not saved; so does the next. */
  onAddAnnotation?: (messageId: string, annotation: AnnotationV1) => Promise<unknown>
  onUpdateAnnotation?: (messageId: string, annotationId: string, patch: AnnotationPatch) => Promise<unknown>
  onRemoveAnnotation?: (messageId: string, annotationId: string) => unknown
  /** The note is saved; the page sends the pending notes now. */
  onSaveAndSendFollowUp?: (messageId: string, annotation: AnnotationV1) => unknown
}

export interface AnnotationLayerProps extends AnnotationCallbacks {
  sessionId?: string
  /** Without it the text is only shown. */
  messageId?: string
  annotations?: AnnotationV1[]
  sendMessageKey?: 'enter' | 'cmd-enter'
  openAnnotationRequest?: OpenAnnotationRequest
  children: ReactNode
}

const NONE: AnnotationV1[] = []

/** What is open beside the text: the buttons for a selection, a note to be written, or one to be read. */
type Open =
  | { mode: 'selection'; draft: AnnotationV1; range: Range }
  | { mode: 'new'; draft: AnnotationV1; range: Range }
  | { mode: 'view'; id: string }

/** Lets people mark passages of an answer and write notes on them. The text itself is never drawn again for it. */
export function AnnotationLayer({
  sessionId,
  messageId,
  annotations = NONE,
  sendMessageKey = 'enter',
  openAnnotationRequest: request,
  children,
  onAddAnnotation,
  onUpdateAnnotation,
  onRemoveAnnotation,
  onSaveAndSendFollowUp,
}: AnnotationLayerProps) {
  const { t } = useTranslation()
  const root = useRef<HTMLDivElement>(null)
  const ranges = useAnnotationRanges(root, annotations)
  const [open, setOpen] = useState<Open>()
  const anchor = useRef<{ getBoundingClientRect: () => DOMRect; contextElement?: Element }>({
    getBoundingClientRect: () => new DOMRect(),
  })
  const viewed = open?.mode === 'view' ? annotations.find(({ id }) => id === open.id) : undefined
  const close = () => setOpen(undefined)
  /** After a saving, during which another one may have been opened. */
  const closeThis = () => setOpen((current) => (current === open ? undefined : current))

  const show = (next: Open, place: () => DOMRect) => {
    // The element lets the panel go along with its passage when the conversation is scrolled.
    anchor.current = { getBoundingClientRect: place, contextElement: root.current ?? undefined }
    setOpen(next)
  }

  const drafted = open?.mode === 'new' ? open.range : undefined
  // The field takes the selection; the passage stays marked while its note is written.
  useEffect(() => (drafted ? paintRanges('annotation-draft', [drafted]) : undefined), [drafted])

  const shownRequest = useRef(0)
  useEffect(() => {
    if (!request || request.messageId !== messageId || request.nonce === shownRequest.current) return
    shownRequest.current = request.nonce
    const { annotationId: id, anchorX, anchorY } = request
    const range = ranges.current.get(id)
    if (anchorX !== undefined && anchorY !== undefined) {
      show({ mode: 'view', id }, () => new DOMRect(anchorX, anchorY))
    } else if (range) show({ mode: 'view', id }, () => range.getBoundingClientRect())
  }, [request, messageId, ranges])

  const lookAtSelection = () => {
    const element = root.current
    const selection = getSelection()
    if (!element || !messageId || !onAddAnnotation || !selection || selection.isCollapsed) return
    const content = readElementText(element)
    const passage = offsetsOf(content, selection.getRangeAt(0))
    const range = passage && rangeOf(content, passage.start, passage.end)
    if (!range) return
    const draft = createAnnotation({ sessionId: sessionId ?? '', messageId }, content.text, passage)
    show({ mode: 'selection', draft, range }, () => lastLine(range))
  }

  const press = (x: number, y: number) => {
    if (getSelection()?.isCollapsed === false) return
    const hit = [...ranges.current].findLast(([, range]) => holdsPoint(range, x, y))
    if (hit) show({ mode: 'view', id: hit[0] }, () => lastLine(hit[1]))
  }

  /** What stands in the field of the open note. */
  const written = useRef('')
  const panel = useRef<HTMLDivElement>(null)
  const noteWritten = (text: string) => void (written.current = text.trim())
  /** What is left of a note that somebody has neither saved nor given up. Gives what saves it. */
  const takeWritten = () => {
    const text = written.current
    written.current = ''
    if (!text) return undefined
    return async () => {
      if (open?.mode === 'new') await onAddAnnotation?.(messageId!, withNewNote(open.draft, text))
      else if (viewed && text !== noteOf(viewed)) {
        await onUpdateAnnotation?.(messageId!, viewed.id, withNote(viewed, text))
      }
    }
  }
  // The page says why not.
  const saveQuietly = (save?: () => Promise<void>) => void save?.().catch(() => {})
  /** A press beside the panel closes it, as when somebody looks something up; what is written there stays. */
  const keepWritten = () => {
    const save = takeWritten()
    if (!save) return
    // Not before the press is over: the page may move under the pointer to make room for the note.
    const isOver = new AbortController()
    const end = () => {
      isOver.abort()
      saveQuietly(save)
    }
    const options = { capture: true, signal: isOver.signal }
    document.addEventListener('pointerup', end, options)
    document.addEventListener('pointercancel', end, options)
  }
  const leave = useEffectEvent(() => saveQuietly(takeWritten()))
  // By keys, too, people go to another chat, or close the window.
  useEffect(() => {
    const leaveNow = () => leave()
    window.addEventListener('pagehide', leaveNow)
    return () => {
      window.removeEventListener('pagehide', leaveNow)
      leaveNow()
    }
  }, [])
  // Heard before anything else: the press may lead to another chat, and this one is gone then.
  useEffect(() => {
    const press = ({ target }: PointerEvent) =>
      panel.current?.contains(target as Node) === false && keepWritten()
    document.addEventListener('pointerdown', press, true)
    return () => document.removeEventListener('pointerdown', press, true)
  })

  const send = (annotation: AnnotationV1) => onSaveAndSendFollowUp?.(messageId!, annotation)
  const add = async (annotation: AnnotationV1, sends = false) => {
    await onAddAnnotation?.(messageId!, annotation)
    getSelection()?.removeAllRanges()
    closeThis()
    if (sends) send(annotation)
  }
  const update = async (annotation: AnnotationV1, note: string, sends = false) => {
    const patch = withNote(annotation, note)
    await onUpdateAnnotation?.(messageId!, annotation.id, patch)
    closeThis()
    if (sends) send({ ...annotation, ...patch })
  }
  const withNewNote = (annotation: AnnotationV1, text: string): AnnotationV1 => ({
    ...annotation,
    ...withNote(annotation, text),
    intent: 'follow-up',
  })

  return (
    <>
      <div
        ref={root}
        data-search-root="response"
        onPointerUp={() => setTimeout(lookAtSelection)}
        onKeyUp={(event) => event.shiftKey && lookAtSelection()}
        onClick={(event) => press(event.clientX, event.clientY)}
      >
        {children}
      </div>
      <Popover open={open !== undefined} onOpenChange={(isOpen) => !isOpen && close()}>
        <PopoverAnchor virtualRef={anchor} />
        {/* One panel for all three: another one would close the first, and itself with it. */}
        <PopoverContent
          ref={panel}
          aria-label={t('chat.followUp')}
          side={open?.mode === 'selection' ? 'top' : 'bottom'}
          className={open?.mode === 'selection' ? 'p-1' : 'w-80'}
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          {open?.mode === 'selection' && (
            <SelectionActions
              onHighlight={() => void add(open.draft).catch(closeThis)}
              onFollowUp={() => setOpen({ ...open, mode: 'new' })}
            />
          )}
          {open?.mode === 'new' && (
            <NoteEditor
              quote={quoteOf(open.draft)}
              sendMessageKey={sendMessageKey}
              canSend={onSaveAndSendFollowUp !== undefined}
              onWrite={noteWritten}
              onSave={(text, sends) => add(withNewNote(open.draft, text), sends)}
              onCancel={close}
            />
          )}
          {viewed && (
            <NoteEditor
              key={viewed.id}
              annotation={viewed}
              quote={quoteOf(viewed)}
              sendMessageKey={sendMessageKey}
              canSend={onSaveAndSendFollowUp !== undefined}
              onWrite={noteWritten}
              onSave={(text, sends) => update(viewed, text, sends)}
              onCancel={close}
              onRemove={() => {
                onRemoveAnnotation?.(messageId!, viewed.id)
                close()
              }}
            />
          )}
        </PopoverContent>
      </Popover>
    </>
  )
}

function holdsPoint(range: Range, x: number, y: number): boolean {
  return [...range.getClientRects()].some(
    ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
  )
}

function lastLine(range: Range): DOMRect {
  return [...range.getClientRects()].at(-1) ?? range.getBoundingClientRect()
}
