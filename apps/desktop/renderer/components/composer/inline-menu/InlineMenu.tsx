import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { placeInlineMenu, type CaretPoint } from './inline-menu-place'

export interface InlineMenuSection<Item> {
  id: string
  title?: string
  items: Item[]
}

export interface InlineMenuProps<Item> {
  label: string
  point: CaretPoint
  minWidth?: number
  maxWidth?: number
  /** Stands above the list and doesn't scroll. */
  header?: ReactNode
  /** Stands below the list. */
  footer?: ReactNode
  /** Shown in place of the list when it is empty. */
  emptyText?: string
  sections: InlineMenuSection<Item>[]
  /** More may come: even an empty list keeps its keys. */
  isSearching?: boolean
  /** Where the marked row stands at first. */
  firstIndex?: number
  onPick: (item: Item) => void
  close: () => void
  renderItem: (item: Item) => ReactNode
}

/**
 * A list at the caret of a text field, which keeps the focus and leaves the keys of the menu alone. Give it the typed
 * filter as its key: typing on begins at the first row again.
 */
export function InlineMenu<Item extends { id: string }>({
  label,
  point,
  minWidth,
  maxWidth,
  header,
  footer,
  emptyText,
  sections,
  isSearching = false,
  firstIndex = 0,
  onPick,
  close,
  renderItem,
}: InlineMenuProps<Item>) {
  const items = sections.flatMap((section) => section.items)
  const panelRef = useRef<HTMLDivElement>(null)
  const [markedId, mark] = useState(items[firstIndex]?.id)
  const marked = Math.max(
    0,
    items.findIndex(({ id }) => id === markedId),
  )

  const shownId = items[marked]?.id
  useEffect(() => {
    const row = panelRef.current?.querySelector('[aria-selected=true]') ?? null
    row?.scrollIntoView({ block: 'nearest' })
    // The field keeps the focus, and so has to say which row is marked.
    const field = document.activeElement!
    field.ariaControlsElements = [panelRef.current!]
    field.ariaActiveDescendantElement = row
    return () => {
      field.ariaControlsElements = null
      field.ariaActiveDescendantElement = null
    }
  }, [shownId])

  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.isComposing || (items.length === 0 && !isSearching)) return
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      const isPick = event.key === 'Enter' || event.key === 'Tab'
      if (!step && !isPick) return
      event.preventDefault()
      const item = items[step ? (marked + step + items.length) % items.length : marked]
      if (!item) return
      if (step) mark(item.id)
      else onPick(item)
    }
    const pressOutside = ({ target }: PointerEvent) => {
      if (!panelRef.current?.contains(target as Node)) close()
    }
    document.addEventListener('keydown', press)
    document.addEventListener('pointerdown', pressOutside)
    return () => {
      document.removeEventListener('keydown', press)
      document.removeEventListener('pointerdown', pressOutside)
    }
  })

  return createPortal(
    <div
      ref={panelRef}
      data-inline-menu
      className="fixed z-dropdown flex max-h-[300px] animate-fade-in flex-col popover-styled text-sm"
      style={placeInlineMenu(point, minWidth, maxWidth)}
      // A click must not take the focus from the text field.
      onMouseDown={(event) => event.preventDefault()}
    >
      {header && <div className="px-3 pt-2 pb-1 text-xs text-muted-foreground">{header}</div>}
      {items.length === 0 && emptyText && !isSearching && (
        <div role="status" className="px-3 pt-1 pb-2.5 text-muted-foreground">
          {emptyText}
        </div>
      )}
      <div
        role="listbox"
        aria-label={label}
        className={cn('min-h-0 overflow-y-auto p-1', items.length === 0 && 'hidden')}
      >
        {sections.map((section) => (
          <div key={section.id} role="group" aria-label={section.title}>
            {section.title && (
              <div className="px-2 pt-1.5 pb-1 text-xs text-muted-foreground">{section.title}</div>
            )}
            {section.items.map((item) => (
              <div
                key={item.id}
                role="option"
                aria-selected={item === items[marked]}
                onPointerMove={() => mark(item.id)}
                onClick={() => onPick(item)}
                className="flex h-8 cursor-default items-center gap-2.5 rounded-md px-2 select-none aria-selected:bg-foreground/7"
              >
                {renderItem(item)}
              </div>
            ))}
          </div>
        ))}
      </div>
      {footer && <div className="border-t px-3 py-1.5 text-xs text-muted-foreground">{footer}</div>}
    </div>,
    document.body,
  )
}
