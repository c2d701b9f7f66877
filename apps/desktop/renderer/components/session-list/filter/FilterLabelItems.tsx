/*
 * Turns a tree of labels into nested menus by calling itself for the children. A label without
 * children is a plain row; one with children becomes a submenu whose first row is the label
 * itself, so it can be filtered by as well.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import {
  DropdownMenuSub,
  StyledDropdownMenuSeparator,
  StyledDropdownMenuSubContent,
  StyledDropdownMenuSubTrigger,
} from '@lumet/ui/controls/StyledDropdown'
import { Check } from 'lucide-react'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { FilterMenuRow } from './FilterMenuRow'
import { useListFilters } from './use-list-filters'

/** One level of the labels. A label that holds others opens them. */
export function FilterLabelItems({ labels }: { labels: LabelConfig[] }) {
  const { filters, isPinned } = useListFilters()
  return labels.map((label) => {
    const { id, name, children = [] } = label
    // Built once and placed either directly in this level or at the top of the submenu.
    const row = (
      <FilterMenuRow kind="labels" id={id} icon={<LabelIcon label={label} size="lg" />} label={name} />
    )
    if (children.length === 0) return <div key={id}>{row}</div>
    // The mark on a closed submenu tells of the label itself, pinned or filtered, and of filters
    // on its direct children. Either mode counts.
    const isMarked = isPinned('labels', id) || [label, ...children].some((each) => filters.labels[each.id])
    return (
      <DropdownMenuSub key={id}>
        <StyledDropdownMenuSubTrigger>
          <LabelIcon label={label} size="lg" hasChildren /> {name}
          {isMarked && <Check className="ml-auto" />}
        </StyledDropdownMenuSubTrigger>
        <StyledDropdownMenuSubContent>
          {row}
          <StyledDropdownMenuSeparator />
          <FilterLabelItems labels={children} />
        </StyledDropdownMenuSubContent>
      </DropdownMenuSub>
    )
  })
}
