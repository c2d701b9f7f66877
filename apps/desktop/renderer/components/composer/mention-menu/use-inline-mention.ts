import { useAtomValue } from 'jotai'
import { useMemo, useState, type RefObject } from 'react'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import type { InlineMenuState } from '../composer-keys'
import type { CaretPoint } from '../inline-menu/inline-menu-place'
import { useInlineTrigger } from '../inline-menu/use-inline-trigger'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'
import {
  filterMentions,
  findMentionTrigger,
  skillItem,
  sourceItem,
  writeMention,
  type MentionItem,
} from './mention-items'
import { useFileSearch } from './use-file-search'

export interface InlineMentionState extends InlineMenuState {
  /** What the shown items were chosen by. */
  filter: string
  point: CaretPoint
  items: MentionItem[]
  handleInputChange: (text: string, cursor: number) => void
  isSearching: boolean
  /** While files are searched, the items may still be those of an earlier filter. */
  fitsTypedText: (item: MentionItem) => boolean
  /** The text with the item's mention, and where its caret goes. */
  handleSelect: (item: MentionItem) => { text: string; cursor?: number }
}

/** The "@" menu of a text field: skills, sources, and what files of the chat's folder the typed text can mean. */
export function useInlineMention(fieldRef: RefObject<RichTextInputHandle | null>): InlineMentionState {
  const { sessionId } = useChat()
  const skills = useAtomValue(skillsAtom)
  const sources = useAtomValue(sourcesAtom)
  const workspaceSlug = useAtomValue(windowWorkspaceAtom)?.slug
  const folder = useSessionField(sessionId, 'workingDirectory')
  const { trigger, point, close, handleInputChange, cutOut } = useInlineTrigger(fieldRef, findMentionTrigger)
  const typed = trigger?.filter ?? ''
  const { files, isSearching } = useFileSearch(folder, typed)

  const named = useMemo(
    () => [
      ...skills.filter(({ enabled }) => enabled !== false).map(skillItem),
      ...sources.filter(({ config }) => config.enabled && config.slug && config.name).map(sourceItem),
    ],
    [skills, sources],
  )
  // The list changes once, when the files are there too.
  const [shown, show] = useState({ filter: '', files })
  if (!isSearching && (shown.filter !== typed || shown.files !== files)) show({ filter: typed, files })
  const items = useMemo(() => filterMentions(named, shown.files, shown.filter), [named, shown])

  const isSentence = /\s/.test(typed) && items.length === 0 && !isSearching
  const isOpen = trigger !== undefined && !isSentence
  return {
    isOpen,
    hasItems: isOpen && (items.length > 0 || isSearching),
    filter: shown.filter,
    point,
    items,
    isSearching,
    close,
    handleInputChange,
    fitsTypedText: (item) => filterMentions([item], [], typed).length > 0,
    handleSelect: (item) => {
      const { before, after, isFound } = cutOut()
      if (!isFound) return { text: before }
      const upToCursor = `${before}${writeMention(item, workspaceSlug)} `
      return { text: upToCursor + after, cursor: upToCursor.length }
    },
  }
}
