import { useCallback, useRef, type SyntheticEvent } from 'react'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'

/**
 * Who opens a menu in a conversation with the mouse, or changes a message, writes on afterwards. With the focus on the
 * button, a space in the next message would open it again, and Enter carry out a plan or send the old message anew.
 */
export function useWriteOn() {
  const isByKey = useRef(false)
  // Keys in the menu, which stands elsewhere in the page, or in a text say nothing of how it was opened.
  const note = (isKey: boolean) => (event: SyntheticEvent) => {
    const target = event.target as HTMLElement
    const isText = target.isContentEditable || target.matches('input, textarea')
    if (event.currentTarget.contains(target) && !isText) isByKey.current = isKey
  }
  const writeOn = useCallback(() => {
    if (!isByKey.current && !isTouchDevice()) dispatchFocusInputEvent()
  }, [])
  return { writeOn, handlers: { onKeyDownCapture: note(true), onPointerDownCapture: note(false) } }
}
