/*
 * Draws the filter part of a menu: a search field, and under it either rows to browse or the
 * results for the typed text. Statuses and labels are brought into one shape, FilterOption, so
 * both can be searched and drawn alike. The filters themselves live behind useListFilters, and
 * only the query and the highlighted result are kept here. While results are shown, the focus
 * stays in the field and its key handler moves the highlight. While browsing, arrow down passes
 * the focus to the rows.
 */
import { flattenLabelsWithParentPath, sortLabelsForDisplay } from '@lumet/shared/labels/label-tree'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { StyledDropdownMenuItem, StyledDropdownMenuSeparator } from '@lumet/ui/controls/StyledDropdown'
import { useAtomValue } from 'jotai'
import { FilterX, Search } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { createLabelMenuItems, filterItems, filterSessionStatuses } from '@/lib/sessions/label-menu-items'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import { useAreLabelsShown } from '../use-are-labels-shown'
import { FilterLabelItems } from './FilterLabelItems'
import { FilterResults } from './FilterResults'
import { FilterMenuRow, type FilterMenuRowProps } from './FilterMenuRow'
import { useListFilters } from './use-list-filters'

/**
 * Has all that a FilterMenuRow takes, so an option can be spread onto one. The name is plain text
 * for searching, as the label may be markup.
 */
export interface FilterOption extends FilterMenuRowProps {
  /** By which it is found. */
  name: string
}

/** Narrows the list to some statuses and labels, or to all but some; they are browsed or searched. */
export function FilterDropdownContent() {
  const { t } = useTranslation()
  const [query, setQuery] = useState('')
  // An index into results. It goes back to 0 with each edit of the query, so that it does not
  // point past the end of a shorter list.
  const [highlighted, setHighlighted] = useState(0)
  const { filters, toggle, isPinned, clear } = useListFilters()
  const labels = useAtomValue(labelsAtom)
  const areLabelsShown = useAreLabelsShown()
  const statusOptions = useStatusOptions()
  const labelOptions = useLabelOptions()
  // A query of blanks alone counts as none, and the rows to browse stay.
  const text = query.trim()
  const results = text ? findOptions(text, statusOptions, labelOptions, labels) : []
  const setLabels = labelOptions.filter(({ id }) => filters.labels[id])
  // Merging the records could join a status and a label of the same id, which does no harm, as it
  // only matters whether any key is left.
  const isFiltered = Object.keys({ ...filters.statuses, ...filters.labels }).length > 0

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Left to the menu, which this handler otherwise keeps out.
    if (event.key === 'Escape' || event.key === 'Tab') return
    // The menu leads on to its first row.
    if (!text && event.key === 'ArrowDown') return focusFirstRow(event)
    // From here on the keys belong to the field; the menu around it must not act on typed text.
    event.stopPropagation()
    // While an input method is composing, Enter and the arrows belong to it. Without results the
    // modulo below would give NaN.
    if (event.nativeEvent.isComposing || results.length === 0) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Adding the length keeps the number from going below zero. With 5 results, down from 4 gives
    // 10 % 5 = 0, and up from 0 gives 4 % 5 = 4.
    if (step) setHighlighted((highlighted + step + results.length) % results.length)
    else if (event.key === 'Enter') {
      const { kind, id } = results[highlighted]!
      // Enter does nothing on a pinned filter, just as its row is disabled for the pointer.
      if (!isPinned(kind, id)) toggle(kind, id, event.altKey ? 'exclude' : 'include')
    } else return
    // Reached only by the keys handled above, so that the arrows do not move the caret. Other keys
    // have returned and type as usual.
    event.preventDefault()
  }

  return (
    <>
      <StyledDropdownMenuSeparator />
      <label className="flex items-center gap-2 px-2">
        <Search className="size-3.5 shrink-0 text-muted-foreground" />
        <input
          role="searchbox"
          value={query}
          aria-label={t('filter.byStatus')}
          placeholder={t('filter.byStatus')}
          onChange={(event) => {
            setQuery(event.target.value)
            setHighlighted(0)
          }}
          onKeyDown={onKeyDown}
          className="h-7 min-w-0 flex-1 bg-transparent text-sm outline-none"
        />
      </label>
      {text ? (
        <FilterResults results={results} highlighted={highlighted} onHighlight={setHighlighted} />
      ) : (
        <>
          {/* Elsewhere they are deep in their tree. */}
          {setLabels.map((option) => (
            <FilterMenuRow key={option.id} {...option} />
          ))}
          {statusOptions.map((option) => (
            <FilterMenuRow key={option.id} {...option} />
          ))}
          {areLabelsShown && (
            <>
              <StyledDropdownMenuSeparator />
              <FilterLabelItems labels={sortLabelsForDisplay(labels)} />
            </>
          )}
        </>
      )}
      {isFiltered && (
        <StyledDropdownMenuItem onClick={clear}>
          <FilterX /> {t('filter.clearAll')}
        </StyledDropdownMenuItem>
      )}
    </>
  )
}

/** The best first, as in the composer's menu. */
function findOptions(
  text: string,
  statusOptions: FilterOption[],
  labelOptions: FilterOption[],
  labels: LabelConfig[],
): FilterOption[] {
  // The search for statuses reads a label field, so each option is wrapped with its name and
  // unwrapped again afterwards.
  const statuses = statusOptions.map((option) => ({ label: option.name, option }))
  const found = filterItems(createLabelMenuItems(labels), text)
  // Statuses come before labels, and each group keeps the order of its own search. A found label
  // without an option is dropped by the empty array, which is the case for all of them while
  // labels are not shown.
  return [
    ...filterSessionStatuses(statuses, text).map(({ option }) => option),
    ...found.flatMap(({ id }) => labelOptions.find((option) => option.id === id) ?? []),
  ]
}

function focusFirstRow(event: KeyboardEvent<HTMLInputElement>): void {
  // The selector matches the start of the role, so checkable rows count as well as plain ones.
  const rows = event.currentTarget
    .closest('[role="menu"]')
    ?.querySelectorAll<HTMLElement>('[role^="menuitem"]')
  // The menu may have rows above the field, so the first one that follows it in the document is
  // taken. The comparison gives a bit mask, of which only the bit for following matters.
  const below = [...(rows ?? [])].find(
    (row) => event.currentTarget.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING,
  )
  below?.focus()
  // The key is used up even if no row was found, so the menu does not move the focus a second
  // time.
  event.preventDefault()
  event.stopPropagation()
}

function useStatusOptions(): FilterOption[] {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  return useAtomValue(sessionStatusesAtom).map((status) => ({
    kind: 'statuses',
    id: status.id,
    name: getSessionStatusDisplayLabel(status),
    label: getSessionStatusDisplayLabel(status),
    icon: <StatusIcon status={status} workspaceId={workspaceId} />,
  }))
}

function useLabelOptions(): FilterOption[] {
  const areShown = useAreLabelsShown()
  const labels = useAtomValue(labelsAtom)
  // Must come after the hooks. An empty list also keeps labels out of the search results and out
  // of the set labels at the top.
  if (!areShown) return []
  // The path of the parents is shown dimmed before the name, as the flat list no longer tells
  // where a label belongs.
  return flattenLabelsWithParentPath(labels).map(({ label, parentPath }) => ({
    kind: 'labels',
    id: label.id,
    name: label.name,
    label: (
      <span>
        <span className="text-muted-foreground">{parentPath}</span>
        {label.name}
      </span>
    ),
    icon: <LabelIcon label={label} size="lg" />,
  }))
}
