import { useEffect, type RefObject } from 'react'
import { addToDraft, useChat } from '@/contexts/chat-context'
import { usePageEvent } from '@/hooks/use-page-event'
import { consumePendingFocusForSession } from '@/lib/focus/focus-input-events'
import { isLeftByMouse } from '@/lib/focus/go-on'
import { spaceAfter } from '@/lib/composer/input-text'
import { isTouchDevice } from '@/lib/platform'
import type { RichTextInputHandle } from './rich-text/rich-text-input-handle'

interface ComposerRequests {
  isForThis: (detail: { sessionId?: string }) => boolean
  fieldRef: RefObject<RichTextInputHandle | null>
  /** A small composer is without its field while the agent works. */
  hasField: boolean
  submit: () => void
  attach: (files: File[]) => Promise<void>
}

/** Two panels may show the same session: only one of their composers may take what is meant for it. */
const taken = new WeakSet<object>()

/** What other parts of the window ask of a composer: to send, to take text or files, to take the focus. */
export function useComposerRequests({
  isForThis,
  fieldRef,
  hasField,
  submit,
  attach,
}: ComposerRequests): void {
  const { sessionId, draft } = useChat()
  const take = (detail: { sessionId?: string }): boolean => {
    if (!isForThis(detail) || taken.has(detail)) return false
    taken.add(detail)
    return true
  }
  usePageEvent('lumet:submit-input', (detail) => isForThis(detail) && submit())
  usePageEvent('lumet:paste-files', (detail) => {
    if (detail.files.length === 0 || !take(detail)) return
    void attach(detail.files).then(() => fieldRef.current?.focus())
  })
  usePageEvent('lumet:focus-input', (detail) => {
    if (!isForThis(detail)) return
    consumePendingFocusForSession(sessionId)
    fieldRef.current?.focus()
  })
  usePageEvent('lumet:insert-text', (detail) => {
    if (!take(detail)) return
    if (!hasField) return addToDraft(draft, detail.text)
    fieldRef.current?.focus()
    // Goes the way of typing, so that it can be undone.
    document.execCommand('insertText', false, fitInText(detail.text))
  })
  const isWhereOneWorks = isForThis({})
  useEffect(() => {
    if (!hasField) return
    // Asked for before this composer was there. Also, who opens a window types at once.
    const isAskedFor = consumePendingFocusForSession(sessionId)
    if (isAskedFor || (isWhereOneWorks && (isFocusFree() || isLeftByMouse()))) fieldRef.current?.focus()
  }, [sessionId, fieldRef, hasField, isWhereOneWorks])
}

/** No control has it, but the page or a whole panel. On touch screens it would raise the keyboard. */
const isFocusFree = () => !isTouchDevice() && document.activeElement?.matches('body, [data-panel]') === true

/** Between the words beside the caret. */
function fitInText(text: string): string {
  const selection = getSelection()
  if (!selection?.rangeCount) return text
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0)
  const before = startContainer instanceof Text ? startContainer.data.slice(0, startOffset) : ''
  const after = endContainer instanceof Text ? endContainer.data.slice(endOffset) : ''
  return spaceAfter(before) + text + (/^[\p{L}\p{N}]/u.test(after) ? spaceAfter(text) : '')
}
