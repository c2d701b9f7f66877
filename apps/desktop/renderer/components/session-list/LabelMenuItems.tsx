/*
 * Draws the label tree as nested menus. LabelMenuItems sorts the stored labels once, and
 * LabelLevel calls itself for each label with children until it reaches leaves, which LabelToggle
 * draws as checkable entries. The set of applied ids and the toggle callback pass unchanged
 * through all levels.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { flattenLabels, sortLabelsForDisplay } from '@lumet/shared/labels/label-tree'
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { useAtomValue } from 'jotai'
import { Check } from 'lucide-react'
import { useMemo } from 'react'
import { labelsAtom } from '@/atoms/page-cells'
import { LabelIcon } from '@/components/icons/LabelIcon'

export interface LabelMenuItemsProps {
  /** Those that the session has, or all of several sessions. */
  appliedLabelIds: ReadonlySet<string>
  /**
   * Gets the id alone; whether the label is put on or taken off is for the caller to decide.
   */
  onToggle: (labelId: string) => void
}

/** The workspace's labels, to be put on and taken off. The menu stays open, as one often wants several. */
export function LabelMenuItems(props: LabelMenuItemsProps) {
  const stored = useAtomValue(labelsAtom)
  const labels = useMemo(() => sortLabelsForDisplay(stored), [stored])
  return <LabelLevel {...props} labels={labels} />
}

function LabelLevel({ labels, ...props }: LabelMenuItemsProps & { labels: LabelConfig[] }) {
  const { Separator, Sub, SubTrigger, SubContent } = useMenuComponents()
  return labels.map((label) => {
    // A missing list of children and an empty one both make a plain entry, so no submenu opens
    // with nothing below its own label.
    if (!label.children?.length) return <LabelToggle key={label.id} {...props} label={label} />
    // Counts applied labels through the whole branch, not just the next level: two applied ones at
    // different depths show 2 on the closed trigger. The test for more than zero also keeps React
    // from printing a bare 0.
    const count = flattenLabels([label]).filter(({ id }) => props.appliedLabelIds.has(id)).length
    return (
      <Sub key={label.id}>
        <SubTrigger>
          <LabelIcon label={label} hasChildren /> {label.name}
          {count > 0 && <span className="text-muted-foreground">{count}</span>}
        </SubTrigger>
        <SubContent>
          <LabelToggle {...props} label={label} />
          <Separator />
          <LabelLevel {...props} labels={label.children} />
        </SubContent>
      </Sub>
    )
  })
}

/**
 * A label with children gets one of these too, at the top of its submenu, because its trigger only
 * opens the submenu and can't toggle it.
 */
function LabelToggle({ label, appliedLabelIds, onToggle }: LabelMenuItemsProps & { label: LabelConfig }) {
  const { MenuItem } = useMenuComponents()
  const isApplied = appliedLabelIds.has(label.id)
  return (
    <MenuItem
      role="menuitemcheckbox"
      aria-checked={isApplied}
      onClick={() => onToggle(label.id)}
      onSelect={(event) => event.preventDefault()}
    >
      <LabelIcon label={label} /> {label.name}
      {isApplied && <Check className="ml-auto" />}
    </MenuItem>
  )
}
