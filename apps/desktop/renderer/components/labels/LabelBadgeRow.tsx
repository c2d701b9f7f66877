/*
 * Renders the applied label entries as badges and turns an edit into a whole new list of entries.
 * An entry is split into id and raw value, the id is looked up in the flattened label tree, and
 * the badge becomes the trigger of a popover that edits the value. The row keeps only which
 * popover is open, by position, so at most one is. The list belongs to the parent: an edit shows
 * once it comes back as sessionLabels.
 */
import { resolveEntityColor } from '@lumet/shared/colors/resolve-color'
import { formatDisplayValue, formatLabelEntry, parseLabelEntry } from '@lumet/shared/labels/label-entry'
import { flattenLabels } from '@lumet/shared/labels/label-tree'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { cn } from '@lumet/ui/lib/cn'
import { useMemo, useState, type Ref } from 'react'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { LabelValueTypeIcon } from '@/components/icons/LabelValueTypeIcon'
import { MetadataBadge } from '@/components/ui/MetadataBadge'
import { useTheme } from '@/contexts/theme/theme-context'
import { LabelValuePopover } from './LabelValuePopover'

export interface LabelBadgeRowProps {
  /** What is applied to the session: ids, some of them with a value. */
  sessionLabels: string[]
  /** The workspace's tree. */
  labels: LabelConfig[]
  /**
   * Gets the complete new list. Without it the popovers still open, but edits have no effect.
   */
  onLabelsChange?: (sessionLabels: string[]) => void
  sessionId?: string
  /** The label that begins with its editor open. */
  firstOpenIndex?: number
  /** In a row of a list: small, and without labels that the workspace doesn't have any more. */
  isInList?: boolean
  className?: string
  ref?: Ref<HTMLDivElement>
}

/** The labels of a session, each of which opens the editor of its value. */
export function LabelBadgeRow({
  sessionLabels,
  labels,
  onLabelsChange,
  sessionId,
  firstOpenIndex,
  isInList = false,
  className,
  ref,
}: LabelBadgeRowProps) {
  const { isDark } = useTheme()
  // The prop counts only on the first render. The index is that of sessionLabels, with entries
  // hidden in a list counted too.
  const [openIndex, setOpenIndex] = useState(firstOpenIndex)
  const known = useMemo(() => new Map(flattenLabels(labels).map((label) => [label.id, label])), [labels])
  if (sessionLabels.length === 0) return null
  return (
    <div ref={ref} className={cn('flex flex-wrap items-center gap-1.5', className)}>
      {sessionLabels.map((entry, index) => {
        const { id, rawValue } = parseLabelEntry(entry)
        if (isInList && !known.has(id)) return null
        // An id that is not in the tree is shown under its own name. Having no value type, its
        // popover offers only removal.
        const label: LabelConfig = known.get(id) ?? { id, name: id }
        // Puts the given entries in place of this one; none removes it. For ['bug', 'priority::3']
        // at index 1, replace('priority::4') gives ['bug', 'priority::4'] and replace() gives
        // ['bug'].
        const replace = (...entries: string[]) =>
          onLabelsChange?.(sessionLabels.toSpliced(index, 1, ...entries))
        // The index in the key keeps two entries with the same id apart.
        return (
          <LabelValuePopover
            key={`${index} ${id}`}
            label={label}
            value={rawValue}
            onValueChange={(value) => replace(formatLabelEntry(id, value))}
            onRemove={() => replace()}
            open={openIndex === index}
            onOpenChange={(isOpen) => setOpenIndex(isOpen ? index : undefined)}
            sessionId={sessionId}
          >
            <MetadataBadge
              label={label.name}
              value={rawValue && formatDisplayValue(rawValue, label.valueType)}
              icon={<LabelIcon label={label} size="lg" />}
              valueHintIcon={label.valueType && <LabelValueTypeIcon valueType={label.valueType} />}
              badgeColor={label.color && resolveEntityColor(label.color, isDark)}
              interactive
              isActive={openIndex === index}
              showChevron={!isInList}
              className={isInList ? 'h-[18px] max-w-[120px] gap-1 px-1.5 text-2xs' : undefined}
              shadow={isInList ? 'none' : undefined}
            />
          </LabelValuePopover>
        )
      })}
    </div>
  )
}
