import { asSearched } from '@lumet/core/plain-signs'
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
} from '@/lib/sessions/label-menu-items'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import type { InlineMenuState } from '../composer-keys'
import type { CaretPoint } from '../inline-menu/inline-menu-place'
import { UNSPACED_TEXT } from '../inline-menu/unspaced-text'
import { useInlineTrigger, type InlineTrigger } from '../inline-menu/use-inline-trigger'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'

export interface InlineLabelMenuState extends InlineMenuState {
  filter: string
  point: CaretPoint
  statuses: StatusConfig[]
  labels: LabelMenuItem[]
  handleInputChange: (text: string, cursor: number) => void
  /** The text without what was typed for the menu. */
  handleSelect: () => string
}

/** Names are of any script, and some of several words. */
const TRIGGER = new RegExp(`(?<=^|[\\s${UNSPACED_TEXT}])#(?!\\s)([\\p{L}\\p{M}\\p{N}_\\-/ ]{0,100})$`, 'u')

export function findLabelTrigger(text: string, cursor: number): InlineTrigger | undefined {
  const match = TRIGGER.exec(text.slice(0, cursor))
  return match ? { start: match.index, filter: match[1]! } : undefined
}

/** After a space the text may be a sentence: only a name that has just these words is meant. */
const canMean = (filter: string) => (name: string) =>
  !filter.includes(' ') || asSearched(name).includes(asSearched(filter))

/** "todo" finds "To do", too, after those that have the text as it is. */
const findStatuses = (statuses: StatusConfig[], filter: string) => [
  ...new Set([
    ...filterSessionStatuses(statuses, filter, getSessionStatusDisplayLabel),
    ...filterSessionStatuses(statuses, filter, (status) =>
      getSessionStatusDisplayLabel(status).replaceAll(' ', ''),
    ),
  ]),
]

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
  const fits = canMean(filter ?? '')
  const statuses =
    filter === undefined
      ? []
      : findStatuses(allStatuses, filter).filter((status) => fits(getSessionStatusDisplayLabel(status)))
  const labels =
    filter === undefined
      ? []
      : filterItems(offered, filter).filter(({ parentPath, label }) => fits(parentPath + label))
  // Where nothing fits, a label of one word can be made.
  const canAdd = FEATURE_FLAGS.sessionLabelsUi && !filter?.includes(' ')
  const hasItems = trigger !== undefined && (statuses.length > 0 || labels.length > 0 || canAdd)
  return {
    isOpen: hasItems,
    hasItems,
    filter: filter ?? '',
    point,
    statuses,
    labels,
    close,
    handleInputChange,
    handleSelect: () => {
      const { before, after } = cutOut()
      return (before + after).trim()
    },
  }
}
