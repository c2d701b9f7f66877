/*
 * Listens to the page's selection while the component is mounted and sets or clears an attribute
 * on each badge in the field.
 */
import { useEffect, type RefObject } from 'react'

/** Marks the badges that the page's selection touches. */
export function useSelectedBadges(fieldRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const mark = () => {
      const badges = fieldRef.current?.querySelectorAll('.mention-badge')
      const selection = badges?.length ? getSelection() : null
      if (!selection?.rangeCount) return
      const range = selection.getRangeAt(0)
      // A mere caret touches nothing: a collapsed range takes the mark off all the badges, even
      // the one it stands beside.
      badges!.forEach((badge) =>
        badge.toggleAttribute('data-selected', !range.collapsed && range.intersectsNode(badge)),
      )
    }
    document.addEventListener('selectionchange', mark)
    return () => document.removeEventListener('selectionchange', mark)
  }, [fieldRef])
}
