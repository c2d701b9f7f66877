/*
 * Shows a list in a popover that can be narrowed by typing and worked with the mouse or the
 * keyboard. The outer component handles placing and closing and passes the rest to `FilteredList`,
 * which holds the filter text and the highlighted index. From these and the caller's items it
 * derives the rows on each render. A click or Enter hands the item to `onToggle`, and the new
 * selection comes back through `isSelected`.
 */
import { useEffect, useId, useRef, useState, type KeyboardEvent, type ReactNode, type RefObject } from 'react'
import { cn } from '@lumet/ui/lib/cn'
import { Popover, PopoverAnchor, PopoverContent } from '@lumet/ui/controls/Popover'

export interface FilterableSelectPopoverProps<T> {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The control that the list hangs from; its own click handler opens and closes the list. */
  anchorRef: RefObject<HTMLElement | null>
  items: readonly T[]
  /**
   * Must be unique among the items, as it serves as the React key of the row.
   */
  getKey: (item: T) => string
  getLabel: (item: T) => string
  isSelected: (item: T) => boolean
  onToggle: (item: T) => void
  filterPlaceholder?: string
  emptyState?: ReactNode
  noResultsState?: ReactNode
  minWidth?: number
  maxWidth?: number
  align?: 'start' | 'center' | 'end'
  side?: 'top' | 'bottom'
  /**
   * `index` counts within the filtered rows, so the same item can get another one as the filter
   * changes.
   */
  renderItem: (item: T, state: { highlighted: boolean; selected: boolean }, index: number) => ReactNode
}

/** Stays open while items are toggled; the selection lives with the caller. */
export function FilterableSelectPopover<T>({
  open,
  onOpenChange,
  anchorRef,
  align = 'start',
  side = 'bottom',
  minWidth = 200,
  maxWidth = 320,
  ...list
}: FilterableSelectPopoverProps<T>) {
  return (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverAnchor virtualRef={anchorRef} />
      <PopoverContent
        align={align}
        side={side}
        className="flex flex-col overflow-hidden p-0"
        style={{ minWidth, maxWidth }}
        onInteractOutside={(event) => {
          // A press on the anchor counts as outside the content. Without this the popover would
          // close first, and the anchor's own click handler would then open it again.
          if (anchorRef.current?.contains(event.target as Node)) event.preventDefault()
        }}
      >
        <FilteredList {...list} />
      </PopoverContent>
    </Popover>
  )
}

type ListProps<T> = Omit<FilterableSelectPopoverProps<T>, 'open' | 'onOpenChange' | 'anchorRef'>

function FilteredList<T>({
  items,
  getKey,
  getLabel,
  isSelected,
  onToggle,
  filterPlaceholder,
  emptyState,
  noResultsState,
  renderItem,
}: ListProps<T>) {
  const [filter, setFilter] = useState('')
  const [highlighted, setHighlighted] = useState(0)
  const id = useId()
  const listRef = useRef<HTMLDivElement>(null)

  // Spaces around the filter don't count, and a blank one matches every label.
  const wanted = filter.trim().toLowerCase()
  const shown = items.filter((item) => getLabel(item).toLowerCase().includes(wanted))
  // The stored index can lie beyond the rows when the caller passes fewer items: index 5 with 3
  // rows becomes 2. Without rows this is -1, so its users test for an empty list first.
  const current = Math.min(highlighted, shown.length - 1)

  useEffect(() => {
    listRef.current?.children[current]?.scrollIntoView({ block: 'nearest' })
  }, [current])

  const onKeyDown = (event: KeyboardEvent) => {
    // During composition the arrows and Enter belong to the input method. The length check also
    // keeps the remainders below from dividing by zero.
    if (event.nativeEvent.isComposing || shown.length === 0) return
    const item = shown[current]
    // Wraps at both ends: with 4 rows, down from 3 gives 4 % 4 = 0, and up from 0 gives 3 % 4 = 3.
    if (event.key === 'ArrowDown') setHighlighted((current + 1) % shown.length)
    else if (event.key === 'ArrowUp') setHighlighted((current + shown.length - 1) % shown.length)
    else if (event.key === 'Enter' && item !== undefined) onToggle(item)
    else return
    // Reached by handled keys only. It keeps the arrows from moving the text cursor and Enter from
    // sending a surrounding form.
    event.preventDefault()
  }

  // No items at all, unlike none that match: there is nothing to filter, so the field is left out
  // too.
  if (items.length === 0) return <Note>{emptyState}</Note>
  return (
    <>
      <input
        role="combobox"
        aria-expanded
        aria-controls={id}
        aria-activedescendant={shown.length > 0 ? `${id}-${current}` : undefined}
        aria-label={filterPlaceholder}
        placeholder={filterPlaceholder}
        value={filter}
        onChange={(event) => {
          setFilter(event.target.value)
          // The old index would point at an unrelated row of the new result.
          setHighlighted(0)
        }}
        onKeyDown={onKeyDown}
        className="h-9 w-full shrink-0 border-b bg-transparent px-3 text-sm outline-none"
      />
      {shown.length === 0 && <Note>{noResultsState}</Note>}
      <div
        ref={listRef}
        id={id}
        role="listbox"
        aria-multiselectable
        aria-label={filterPlaceholder}
        className={cn('max-h-72 overflow-y-auto p-1', shown.length === 0 && 'hidden')}
      >
        {shown.map((item, index) => {
          const state = { highlighted: index === current, selected: isSelected(item) }
          return (
            <div
              key={getKey(item)}
              id={`${id}-${index}`}
              role="option"
              aria-selected={state.selected}
              // The focus stays in the filter field.
              onMouseDown={(event) => event.preventDefault()}
              onMouseMove={() => setHighlighted(index)}
              onClick={() => onToggle(item)}
              className={cn(
                'cursor-default rounded-md px-2 py-1.5 select-none active:bg-foreground/11',
                state.selected && 'bg-foreground/4',
                state.highlighted && 'bg-foreground/7',
              )}
            >
              {renderItem(item, state, index)}
            </div>
          )
        })}
      </div>
    </>
  )
}

function Note({ children }: { children: ReactNode }) {
  return <div className="px-3 py-4 text-center text-sm text-balance text-muted-foreground">{children}</div>
}
