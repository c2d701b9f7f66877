import { useMemo, useRef, useState, type RefObject } from 'react'
import type { InlineMenuState } from '../composer-keys'
import { findCaretPoint, type CaretPoint } from '../inline-menu-place'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'
import { filterSlashSections, findSlashTrigger, type SlashItem, type SlashSection } from './slash-items'

interface SlashInput {
  text: string
  cursor: number
  point: CaretPoint
}

export interface InlineSlashCommandState extends InlineMenuState {
  filter: string
  point: CaretPoint
  /** What is left of them by the filter. */
  sections: SlashSection[]
  handleInputChange: (text: string, cursor: number) => void
  /** The text once an item is picked, and where its caret goes. */
  pick: (item: SlashItem) => { text: string; cursor?: number }
}

const NOWHERE: CaretPoint = { x: 0, y: 0 }

/** The "/" menu of a text field. It follows the text, and also its sections: they may arrive after the slash. */
export function useInlineSlashCommand(
  fieldRef: RefObject<RichTextInputHandle | null>,
  sections: SlashSection[],
): InlineSlashCommandState {
  const [input, setInput] = useState<SlashInput | null>(null)
  const latest = useRef(input)
  const set = (next: SlashInput | null) => {
    if (next === latest.current) return
    latest.current = next
    setInput(next)
  }

  const trigger = input ? findSlashTrigger(input.text, input.cursor) : undefined
  const filter = trigger?.filter ?? ''
  const isTriggered = trigger !== undefined
  const shown = useMemo(
    () => (isTriggered ? filterSlashSections(sections, filter) : []),
    [sections, filter, isTriggered],
  )

  return {
    isOpen: shown.length > 0,
    hasItems: shown.length > 0,
    filter,
    point: input?.point ?? NOWHERE,
    sections: shown,
    close: () => set(null),
    handleInputChange: (text, cursor) => {
      const hasTrigger = findSlashTrigger(text, cursor) !== undefined
      set(hasTrigger ? { text, cursor, point: findCaretPoint(fieldRef.current, text, cursor) } : null)
    },
    pick: (item) => {
      const { text, cursor } = latest.current ?? { text: fieldRef.current?.value ?? '', cursor: 0 }
      const start = findSlashTrigger(text, cursor)?.start
      set(null)
      if (start === undefined) return { text }
      const before = text.slice(0, start)
      const after = text.slice(cursor)
      if (item.type === 'folder') return { text: (before + after).trim() }
      const upToCursor = before + item.insertText
      return { text: upToCursor + after, cursor: upToCursor.length }
    },
  }
}
