import type { ContentBadge } from '@lumet/core/text-elements'
import {
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type InputEvent,
  type Ref,
} from 'react'
import { coerceInputText } from '@/lib/composer/input-text'
import {
  changeContent,
  getCaretRect,
  getCursorPosition,
  getTextFromElement,
  renderContent,
  setCursorPosition,
} from './editable-content'
import type { RichTextInputHandle } from './rich-text-input-handle'
import { findTextBadges, getBadgeSignature, type KnownNames } from './text-badges'

interface EditableTextOptions {
  ref?: Ref<RichTextInputHandle>
  value: unknown
  known: KnownNames
  onChange: (text: string) => void
  onInput?: (text: string, cursor: number, inputType: string) => void
}

/**
 * Keeps an editable element and its owner's text equal. What the user types, the browser has already put into the
 * element: only badges are added. What the owner changes goes through the browser's editing too, so that undoing works
 * on; in a field that the user isn't in, the element starts anew instead, for it could only take the focus.
 */
export function useEditableText({ ref, value, known, onChange, onInput }: EditableTextOptions) {
  const { skills, sources, slashCommandNames, workspaceId } = known
  const text = coerceInputText(value)
  const badges = useMemo(
    () => findTextBadges(text, { skills, sources, slashCommandNames, workspaceId }),
    [text, skills, sources, slashCommandNames, workspaceId],
  )
  const signature = getBadgeSignature(badges)

  const elementRef = useRef<HTMLDivElement>(null)
  const [generation, setGeneration] = useState(0)
  const [isComposing, setComposing] = useState(false)
  const shown = useRef({ element: null as HTMLElement | null, text, signature })
  const cursor = useRef(0)
  const typedAt = useRef(0)
  const pendingCursor = useRef<number | null>(null)
  /** Where the caret was when the field lost the focus. */
  const leftAt = useRef(0)
  const isChanging = useRef(false)
  /** By the text before and after changes of ours: undoing them, the browser selects what they had replaced. */
  const cursorsOfTexts = useRef(new Map<string, number>())

  /** False when there was nothing to change. */
  const change = (
    element: HTMLElement,
    nextText: string,
    nextBadges: ContentBadge[],
    nextCursor?: number,
  ) => {
    // The owner has placed the caret for the text to come.
    const isPlaced = pendingCursor.current !== null
    const before = isPlaced ? typedAt.current : getCursorPosition(element, cursor.current)
    const textBefore = getTextFromElement(element)
    isChanging.current = true
    const changed = changeContent(element, nextText, nextBadges)
    isChanging.current = false
    if (!changed) return false
    cursor.current = nextCursor ?? moveWithChange(before, changed)
    setCursorPosition(element, cursor.current)
    cursorsOfTexts.current.set(textBefore, before).set(nextText, cursor.current)
    return true
  }

  useLayoutEffect(() => {
    const element = elementRef.current
    if (!element || isComposing) return
    const last = shown.current
    const isNew = last.element !== element
    if (!isNew && last.text === text && last.signature === signature) return
    if (!isNew && document.activeElement !== element) {
      setGeneration((number) => number + 1)
      return
    }
    shown.current = { element, text, signature }
    if (isNew) {
      renderContent(element, text, badges)
      cursorsOfTexts.current.clear()
      leftAt.current = text.length
      if (pendingCursor.current !== null) setCursorPosition(element, pendingCursor.current)
    } else {
      change(element, text, badges, pendingCursor.current ?? undefined)
    }
    pendingCursor.current = null
  }, [text, badges, signature, generation, isComposing])

  const readEdit = (inputType: string) => {
    const element = elementRef.current
    if (!element || isChanging.current) return
    pendingCursor.current = null
    const edited = getTextFromElement(element)
    cursor.current = Math.min(getCursorPosition(element, cursor.current), edited.length)
    const editedBadges = findTextBadges(edited, known)
    if (inputType.startsWith('history')) {
      // Badges stay as they are: one that was just undone would come back at once.
      cursor.current = cursorsOfTexts.current.get(edited) ?? cursor.current
      if (cursorsOfTexts.current.has(edited)) setCursorPosition(element, cursor.current)
    } else change(element, edited, editedBadges)
    typedAt.current = cursor.current
    shown.current = { element, text: edited, signature: getBadgeSignature(editedBadges) }
    onChange(edited)
    onInput?.(edited, cursor.current, inputType)
  }

  useImperativeHandle(
    ref,
    (): RichTextInputHandle => ({
      focus() {
        const element = elementRef.current
        if (!element || document.activeElement === element) return
        element.focus()
        setCursorPosition(element, leftAt.current)
      },
      blur: () => elementRef.current?.blur(),
      get value() {
        return shown.current.text
      },
      get selectionStart() {
        return cursor.current
      },
      setSelectionRange(start) {
        pendingCursor.current = start
        cursor.current = start
        if (elementRef.current) setCursorPosition(elementRef.current, start)
      },
      getBoundingClientRect: () => elementRef.current?.getBoundingClientRect() ?? new DOMRect(),
      getCaretRect,
      get element() {
        return elementRef.current
      },
    }),
    [],
  )

  return {
    elementRef,
    /** The element's key. */
    generation,
    isComposing,
    text,
    hasBadges: badges.length > 0,
    handleInput: (event: InputEvent<HTMLDivElement>) => {
      if (!isComposing) readEdit(event.nativeEvent.inputType)
    },
    handleCompositionStart: () => setComposing(true),
    handleCompositionEnd: () => {
      setComposing(false)
      readEdit('insertCompositionText')
    },
    rememberCursor: () => {
      if (elementRef.current) leftAt.current = getCursorPosition(elementRef.current, leftAt.current)
    },
  }
}

function moveWithChange(
  cursor: number,
  { start, removed, inserted }: { start: number; removed: number; inserted: number },
): number {
  if (cursor < start) return cursor
  return cursor >= start + removed ? cursor + inserted - removed : start + inserted
}
