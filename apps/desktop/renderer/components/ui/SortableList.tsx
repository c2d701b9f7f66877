import { PointerActivationConstraints } from '@dnd-kit/dom'
import { arrayMove } from '@dnd-kit/helpers'
import { DragDropProvider, DragOverlay, KeyboardSensor, PointerSensor } from '@dnd-kit/react'
import { isSortable, useSortable } from '@dnd-kit/react/sortable'
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useRef, useState, type ReactNode } from 'react'

export interface SortableItemData {
  /** Unique in the list. */
  id: string
}

export interface SortableListProps<T extends SortableItemData> {
  items: T[]
  /** Gets the whole list in its new order; the list itself shows what its caller gives it next. */
  onReorder: (items: T[]) => void
  renderItem: (item: T, isDragging: boolean, isSorting: boolean) => ReactNode
  /** What follows the pointer. Without it, that is the item itself. */
  renderOverlay?: (item: T) => ReactNode
  showOverlay?: boolean
  className?: string
}

const DROP_DURATION = 250

/** The whole item is its handle, except for what lies in a `data-no-dnd="true"`. */
const SmartPointerSensor = PointerSensor.configure({
  activationConstraints: [new PointerActivationConstraints.Distance({ value: 5 })],
  preventActivation: ({ target }) => target instanceof Element && !!target.closest('[data-no-dnd="true"]'),
})
const SENSORS = [SmartPointerSensor, KeyboardSensor]

/** A list whose items can be dragged, or moved from the keyboard, to another place. */
export function SortableList<T extends SortableItemData>(props: SortableListProps<T>) {
  const { items, onReorder, renderItem, renderOverlay, showOverlay = true, className } = props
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
      key={round}
      sensors={SENSORS}
      onDragStart={() => setSorting(true)}
      onDragEnd={({ operation: { source }, canceled }) => {
        setSorting(false)
        if (canceled || !isSortable(source) || source.index === source.initialIndex) return
        onReorder(arrayMove(items, source.initialIndex, source.index))
      }}
    >
      <div ref={list} className={className}>
        {items.map((item, index) => (
          <SortableItem key={item.id} id={item.id} index={index} isHiddenWhileDragged={showOverlay}>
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
  index: number
  isHiddenWhileDragged: boolean
  children: (isDragging: boolean) => ReactNode
}

function SortableItem({ id, index, isHiddenWhileDragged, children }: SortableItemProps) {
  const { ref, isDragging } = useSortable({ id, index })
  return (
    <div
      ref={ref}
      data-item={id}
      className={cn(
        isDragging ? 'cursor-grabbing' : 'cursor-grab',
        isDragging && isHiddenWhileDragged && 'opacity-0',
      )}
    >
      {children(isDragging)}
    </div>
  )
}
