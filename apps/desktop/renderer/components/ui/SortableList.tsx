import { PointerActivationConstraints } from '@dnd-kit/dom'
import { arrayMove } from '@dnd-kit/helpers'
import { DragDropProvider, DragOverlay, KeyboardSensor, PointerSensor } from '@dnd-kit/react'
import { isSortable, useSortable } from '@dnd-kit/react/sortable'
import { cn } from '@lumet/ui/lib/cn'
import { useState, type ReactNode } from 'react'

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
  const drawOverlay = renderOverlay ?? ((item: T) => renderItem(item, false, true))
  return (
    <DragDropProvider
      sensors={SENSORS}
      onDragStart={() => setSorting(true)}
      onDragEnd={({ operation: { source }, canceled }) => {
        setSorting(false)
        if (canceled || !isSortable(source) || source.index === source.initialIndex) return
        onReorder(arrayMove(items, source.initialIndex, source.index))
      }}
    >
      <div className={className}>
        {items.map((item, index) => (
          <SortableItem key={item.id} id={item.id} index={index} isHiddenWhileDragged={showOverlay}>
            {(isDragging) => renderItem(item, isDragging, isSorting)}
          </SortableItem>
        ))}
      </div>
      {showOverlay && (
        <DragOverlay
          dropAnimation={{ duration: DROP_DURATION, easing: 'ease' }}
          className="absolute z-floating-menu cursor-grabbing rounded-md bg-background shadow-middle empty:shadow-none"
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
      className={cn(
        isDragging ? 'cursor-grabbing' : 'cursor-grab',
        isDragging && isHiddenWhileDragged && 'opacity-0',
      )}
    >
      {children(isDragging)}
    </div>
  )
}
