import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { extractLabelId } from '@lumet/shared/labels/label-entry'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { useAtomValue } from 'jotai'
import { useMemo, type RefObject } from 'react'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import {
  createLabelMenuItems,
  filterItems,
  filterSessionStatuses,
  type LabelMenuItem,
} from '@/lib/label-menu-items'
import { getStatusLabel } from '@/lib/status-label'
import type { InlineMenuState } from '../composer-keys'
import type { CaretPoint } from '../inline-menu/inline-menu-place'
import { useInlineTrigger, type InlineTrigger } from '../inline-menu/use-inline-trigger'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'

export interface InlineLabelMenuState extends InlineMenuState {
  filter: string
  point: CaretPoint
  statuses: StatusConfig[]
  labels: LabelMenuItem[]
  handleInputChange: (text: string, cursor: number) => void
  /** The text without what was typed for the menu. */
  pick: () => string
}

export function findLabelTrigger(text: string, cursor: number): InlineTrigger | undefined {
  const match = /(?<=^|\s)#([\w\-/]*)$/.exec(text.slice(0, cursor))
  return match ? { start: match.index, filter: match[1]! } : undefined
}

/** The "#" menu of a text field, which gives the chat a status, and a label where labels are offered. */
export function useInlineLabelMenu(fieldRef: RefObject<RichTextInputHandle | null>): InlineLabelMenuState {
  const { sessionId } = useChat()
  const allStatuses = useAtomValue(sessionStatusesAtom)
  const tree = useAtomValue(labelsAtom)
  const applied = useSessionField(sessionId, 'labels')
  const { trigger, point, close, handleInputChange, cutOut } = useInlineTrigger(fieldRef, findLabelTrigger)
  const filter = trigger?.filter
  const offered = useMemo(
    () =>
      FEATURE_FLAGS.sessionLabelsUi ? createLabelMenuItems(tree, new Set(applied?.map(extractLabelId))) : [],
    [tree, applied],
  )
  const statuses = filter === undefined ? [] : filterSessionStatuses(allStatuses, filter, getStatusLabel)
  const labels = filter === undefined ? [] : filterItems(offered, filter)
  // Where nothing fits, a label can be made.
  const hasItems =
    trigger !== undefined && (statuses.length > 0 || labels.length > 0 || FEATURE_FLAGS.sessionLabelsUi)
  return {
    isOpen: hasItems,
    hasItems,
    filter: filter ?? '',
    point,
    statuses,
    labels,
    close,
    handleInputChange,
    pick: () => {
      const { before, after } = cutOut()
      return (before + after).trim()
    },
  }
}
