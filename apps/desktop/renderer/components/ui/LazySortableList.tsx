import { lazy, Suspense, type ReactElement } from 'react'
import type { SortableItemData, SortableListProps } from './SortableList'

const Loaded = lazy(async () => ({ default: (await import('./SortableList')).SortableList }))

/** A `SortableList` for the window's first picture: it is there at once, and can be sorted a moment later. */
export function LazySortableList<T extends SortableItemData>(props: SortableListProps<T>) {
  const { items, renderItem, className } = props
  const plain = (
    <div className={className}>
      {items.map((item) => (
        <div key={item.id}>{renderItem(item, false, false)}</div>
      ))}
    </div>
  )
  const Sortable = Loaded as unknown as (props: SortableListProps<T>) => ReactElement
  return (
    <Suspense fallback={plain}>
      <Sortable {...props} />
    </Suspense>
  )
}
