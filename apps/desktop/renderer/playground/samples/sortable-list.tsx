/*
 * Shows a reorderable list twice, with and without the drag overlay, next to a collapsible text.
 * Both lists draw from the same items, so a reorder in one moves the row in the other as well.
 */
import { Switch } from '@lumet/ui/controls/Switch'
import { GripVertical } from 'lucide-react'
import { useState } from 'react'
import { AnimatedCollapsibleContent } from '@/components/ui/AnimatedCollapsibleContent'
import { SortableList } from '@/components/ui/SortableList'

/**
 * The name serves as the id, so two statuses must not share one.
 */
const STATUSES = ['Backlog', 'In progress', 'In review', 'Done'].map((name) => ({ id: name, name }))

export default function SortableListSample() {
  const [items, setItems] = useState(STATUSES)
  const [isOpen, setOpen] = useState(true)
  // A plain function called during render, not a component: defined as a component in here, it
  // would have a new type on each render and React would remount the lists, losing their switches'
  // state.
  const draw = (showOverlay: boolean) => (
    <SortableList
      items={items}
      onReorder={setItems}
      showOverlay={showOverlay}
      className="flex w-64 flex-col gap-1"
      renderItem={({ name }, isDragging, isSorting) => (
        <div
          data-dragging={isDragging}
          data-sorting={isSorting}
          className="flex items-center gap-2 rounded-md px-2 py-1.5 text-sm shadow-thin"
        >
          <GripVertical className="size-3.5 text-faint-foreground" />
          <span className="flex-1">{name}</span>
          <span data-no-dnd="true">
            <Switch aria-label={name} />
          </span>
        </div>
      )}
    />
  )
  return (
    <main className="flex gap-10 p-8">
      {draw(true)}
      {draw(false)}
      <div className="w-64 text-sm">
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          Details
        </button>
        <AnimatedCollapsibleContent isOpen={isOpen}>
          <p className="rounded-md p-3 shadow-minimal">What went wrong, in all its length.</p>
        </AnimatedCollapsibleContent>
      </div>
    </main>
  )
}
