import { useRef, useState, type RefObject } from 'react'
import { findCaretPoint, type CaretField, type CaretPoint } from './inline-menu-place'

/** What is typed for a menu: a sign, and the text after it up to the caret. */
export interface InlineTrigger {
  /** Where the sign stands. */
  start: number
  filter: string
}

interface TriggerInput {
  text: string
  cursor: number
  point: CaretPoint
}

export interface InlineTriggerState {
  trigger?: InlineTrigger
  point: CaretPoint
  close: () => void
  handleInputChange: (text: string, cursor: number) => void
  /** Ends it, and gives what stood around it; without one, the whole text stands before. */
  cutOut: () => { before: string; after: string; isFound: boolean }
}

const NOWHERE: CaretPoint = { x: 0, y: 0 }

/** Follows what is typed in a text field, and finds what opens a menu there. `find` must stay the same. */
export function useInlineTrigger(
  fieldRef: RefObject<CaretField | null>,
  find: (text: string, cursor: number) => InlineTrigger | undefined,
): InlineTriggerState {
  const [input, setInput] = useState<TriggerInput | null>(null)
  const latest = useRef(input)
  const set = (next: TriggerInput | null) => {
    if (next === latest.current) return
    latest.current = next
    setInput(next)
  }
  return {
    trigger: input ? find(input.text, input.cursor) : undefined,
    point: input?.point ?? NOWHERE,
    close: () => set(null),
    handleInputChange: (text, cursor) =>
      set(
        find(text, cursor) ? { text, cursor, point: findCaretPoint(fieldRef.current, text, cursor) } : null,
      ),
    cutOut: () => {
      const { text, cursor } = latest.current ?? { text: fieldRef.current?.value ?? '', cursor: 0 }
      const start = find(text, cursor)?.start
      set(null)
      if (start === undefined) return { before: text, after: '', isFound: false }
      return { before: text.slice(0, start), after: text.slice(cursor), isFound: true }
    },
  }
}
