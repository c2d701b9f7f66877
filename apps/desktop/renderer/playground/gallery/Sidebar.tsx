/*
 * Lists the components by category as buttons and marks the selected one, both by style and for
 * screen readers. It holds no state: a click hands the id to the caller, and the mark moves when
 * the new `selectedId` comes back.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { CategoryGroup } from '../registry/registry'

interface SidebarProps {
  categories: CategoryGroup[]
  selectedId: string
  onSelect: (id: string) => void
}

/**
 * The category names serve as keys and so must differ from one another, as must the ids within a
 * category.
 */
export function Sidebar({ categories, selectedId, onSelect }: SidebarProps) {
  return (
    <nav className="w-60 shrink-0 overflow-y-auto border-r p-3">
      {categories.map(({ name, components }) => (
        <section key={name} className="mb-4">
          <h2 className="px-2 pb-1 text-2xs font-medium tracking-wide text-muted-foreground uppercase">
            {name}
          </h2>
          {components.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              aria-current={id === selectedId}
              onClick={() => onSelect(id)}
              className={cn(
                'block w-full truncate rounded-md px-2 py-1 text-left text-sm hover:bg-foreground/6',
                id === selectedId && 'bg-foreground/8 font-medium',
              )}
            >
              {name}
            </button>
          ))}
        </section>
      ))}
    </nav>
  )
}
