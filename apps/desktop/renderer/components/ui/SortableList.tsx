import { PointerActivationConstraints } from '@dnd-kit/dom'
import { arrayMove } from '@dnd-kit/helpers'
import { DragDropProvider, DragOverlay, KeyboardSensor, PointerSensor } from '@dnd-kit/react'
import { isSortable, useSortable } from '@dnd-kit/react/sortable'
import { cn } from '@lumet/ui/lib/cn'
import { GripVertical } from 'lucide-react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useSpokenMoves, type MovedItem } from './use-spoken-moves'

export interface SortableItemData {
  /** Unique in the list. */
  id: string
}

export interface SortableListProps<T extends SortableItemData> {
  items: T[]
  /** For its handle, which is there for the keyboard. */
  getName: (item: T) => string
  /** Gets the whole list in its new order; the list itself shows what its caller gives it next. */
  onReorder: (items: T[]) => void
  renderItem: (item: T, isDragging: boolean, isSorting: boolean) => ReactNode
  /** What follows the pointer. Without it, that is the item itself. */
  renderOverlay?: (item: T) => ReactNode
  showOverlay?: boolean
  className?: string
}

const DROP_DURATION = 250

/** The pointer drags the whole item, except for what lies in a `data-no-dnd="true"`. */
const SmartPointerSensor = PointerSensor.configure({
  activatorElements: ({ element }) => [element],
  activationConstraints: [new PointerActivationConstraints.Distance({ value: 5 })],
  preventActivation: ({ target }) => target instanceof Element && !!target.closest('[data-no-dnd="true"]'),
})
const SENSORS = [SmartPointerSensor, KeyboardSensor]

/** A list whose items can be dragged, or moved from the keyboard, to another place. */
export function SortableList<T extends SortableItemData>(props: SortableListProps<T>) {
  const { items, getName, onReorder, renderItem, renderOverlay, showOverlay = true, className } = props
  const { i18n } = useTranslation()
  const plugins = useSpokenMoves()
  const [isSorting, setSorting] = useState(false)
  const list = useRef<HTMLDivElement>(null)
  const [round, setRound] = useState(0)
  useEffect(() => {
    // A drag moves the elements itself. When the caller then keeps the old order, only a new list shows it.
    if (!isSorting && !isDrawnInOrder(list.current!, items)) setRound((count) => count + 1)
  }, [isSorting, items])
  const drawOverlay = renderOverlay ?? ((item: T) => renderItem(item, false, true))
  return (
    <DragDropProvider
      key={`${i18n.language} ${round}`}
      sensors={SENSORS}
      plugins={plugins}
      onDragStart={() => setSorting(true)}
      onDragEnd={({ operation: { source }, canceled }) => {
        setSorting(false)
        if (canceled || !isSortable(source) || source.index === source.initialIndex) return
        onReorder(arrayMove(items, source.initialIndex, source.index))
      }}
    >
      <div ref={list} className={className}>
        {items.map((item, index) => (
          <SortableItem
            key={item.id}
            id={item.id}
            name={getName(item)}
            index={index}
            total={items.length}
            isHiddenWhileDragged={showOverlay}
          >
            {(isDragging) => renderItem(item, isDragging, isSorting)}
          </SortableItem>
        ))}
      </div>
      {showOverlay && (
        <DragOverlay
          dropAnimation={{ duration: DROP_DURATION, easing: 'ease' }}
          className="absolute z-floating-menu h-fit! cursor-grabbing rounded-md bg-background shadow-middle empty:shadow-none"
        >
          {({ id }) => {
            const item = items.find((each) => each.id === id)
            return item && drawOverlay(item)
          }}
        </DragOverlay>
      )}
    </DragDropProvider>
  )
}

function isDrawnInOrder(list: HTMLElement, items: SortableItemData[]): boolean {
  return items.every(
    ({ id }, index) => (list.children[index] as HTMLElement | undefined)?.dataset.item === id,
  )
}

interface SortableItemProps {
  id: string
  name: string
  index: number
  total: number
  isHiddenWhileDragged: boolean
  children: (isDragging: boolean) => ReactNode
}

function SortableItem({ id, name, index, total, isHiddenWhileDragged, children }: SortableItemProps) {
  const { t } = useTranslation()
  const { ref, handleRef, isDragging } = useSortable<MovedItem>({ id, index, data: { name, total } })
  return (
    <div
      ref={ref}
      data-item={id}
      className={cn(
        'relative',
        isDragging ? 'cursor-grabbing' : 'cursor-grab',
        isDragging && isHiddenWhileDragged && 'opacity-0',
      )}
    >
      {/* The list makes it a button. The item itself can't be one: it holds others. */}
      <span
        ref={handleRef}
        aria-label={t('common.moveNamed', { name })}
        // Else it is called "draggable", in English.
        aria-roledescription=""
        className="pointer-events-none absolute top-1 left-0 z-local rounded-sm bg-background py-0.5 opacity-0 shadow-thin focus-visible:opacity-100"
      >
        <GripVertical className="size-4" />
      </span>
      {children(isDragging)}
    </div>
  )
}
