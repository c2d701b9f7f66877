import { useCallback, useRef, type SyntheticEvent } from 'react'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'

/**
 * Who opens a menu in an answer with the mouse writes on afterwards. With the focus on its button, a space in the next
 * message would open it again, and Enter choose from it, for instance that a plan be carried out.
 */
export function useWriteOn() {
  const isByKey = useRef(false)
  // Keys in the menu, which stands elsewhere in the page, say nothing of how it was opened.
  const note = (isKey: boolean) => (event: SyntheticEvent) => {
    if (event.currentTarget.contains(event.target as Node)) isByKey.current = isKey
  }
  const writeOn = useCallback(() => {
    if (!isByKey.current && !isTouchDevice()) dispatchFocusInputEvent()
  }, [])
  return { writeOn, handlers: { onKeyDownCapture: note(true), onPointerDownCapture: note(false) } }
}
