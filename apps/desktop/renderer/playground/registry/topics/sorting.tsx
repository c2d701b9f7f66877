/*
 * Demonstrates a reorderable list whose order is held by the demo, not by the list. The list
 * receives the items and reports a new array after a move, which is stored and passed back in.
 * Each row also contains a switch, marked so that it can be told apart from the draggable area.
 */
import { Switch } from '@lumet/ui/controls/Switch'
import { GripVertical } from 'lucide-react'
import { useState } from 'react'
import { SortableList } from '@/components/ui/SortableList'
import { entry } from '../entry'

/**
 * The name doubles as the id, so names must stay unique.
 */
const STATUSES = ['Backlog', 'In progress', 'In review', 'Done'].map((name) => ({ id: name, name }))

function SortableListDemo({ showOverlay }: { showOverlay: boolean }) {
  // Starts from the shared constant; reordering replaces the state and must not alter that array
  // in place.
  const [items, setItems] = useState(STATUSES)
  return (
    <SortableList
      items={items}
      getName={({ name }) => name}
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
}

export const sortingComponents = [
  entry({
    id: 'sortable-list',
    name: 'SortableList',
    category: 'Controls',
    description: 'Items to drag, or to move with Space and the arrow keys',
    component: SortableListDemo,
    props: [
      {
        name: 'showOverlay',
        description: 'A copy follows the pointer',
        control: { type: 'boolean' },
        defaultValue: true,
      },
    ],
    variants: [{ name: 'Without a copy', props: { showOverlay: false } }],
  }),
]
