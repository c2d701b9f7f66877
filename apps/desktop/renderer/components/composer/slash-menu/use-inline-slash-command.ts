import { useMemo, type RefObject } from 'react'
import type { InlineMenuState } from '../composer-keys'
import type { CaretPoint } from '../inline-menu/inline-menu-place'
import { useInlineTrigger } from '../inline-menu/use-inline-trigger'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'
import { filterSlashSections, findSlashTrigger, type SlashItem, type SlashSection } from './slash-items'

export interface InlineSlashCommandState extends InlineMenuState {
  filter: string
  point: CaretPoint
  /** What is left of them by the filter. */
  sections: SlashSection[]
  handleInputChange: (text: string, cursor: number) => void
  /** The text once an item is picked, and where its caret goes. */
  handleSelect: (item: SlashItem) => { text: string; cursor?: number }
}

/** The "/" menu of a text field. It follows the text, and also its sections: they may arrive after the slash. */
export function useInlineSlashCommand(
  fieldRef: RefObject<RichTextInputHandle | null>,
  sections: SlashSection[],
): InlineSlashCommandState {
  const { trigger, point, close, handleInputChange, cutOut } = useInlineTrigger(fieldRef, findSlashTrigger)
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
    point,
    sections: shown,
    close,
    handleInputChange,
    handleSelect: (item) => {
      const { before, after, isFound } = cutOut()
      if (!isFound) return { text: before }
      if (item.type === 'folder') return { text: (before + after).trim() }
      const upToCursor = before + item.insertText
      return { text: upToCursor + after, cursor: upToCursor.length }
    },
  }
}
