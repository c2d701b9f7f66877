/*
 * Draws the hits of a filter search as a listbox, or one line of text when there are none. The
 * caller owns the hits and the highlighted index: a mouse move reports the index of its row. A
 * click goes to the shared filters, plain to include and with Alt to exclude, and takes the filter
 * off when the option already has a mode.
 */
import { cn } from '@lumet/ui/lib/cn'
import { Check } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { FilterOption } from './FilterDropdownContent'
import { FilterModeBadge } from './FilterMenuRow'
import { useListFilters } from './use-list-filters'

interface FilterResultsProps {
  results: FilterOption[]
  highlighted: number
  onHighlight: (index: number) => void
}

/** What was found. The search field keeps the focus, and the arrows there move the highlight. */
export function FilterResults({ results, highlighted, onHighlight }: FilterResultsProps) {
  const { t } = useTranslation()
  const { filters, toggle, isPinned } = useListFilters()
  if (results.length === 0) {
    return <p className="px-2 py-1.5 text-sm text-muted-foreground">{t('common.noResultsFound')}</p>
  }
  return (
    <div role="listbox" aria-label={t('filter.byStatus')}>
      {results.map(({ kind, id, icon, label }, index) => {
        // Undefined while the option narrows nothing, and then no badge is drawn.
        const mode = filters[kind][id]
        // The place itself already stands for this status or label, so the row shows a check
        // instead of a mode and does not react to clicks.
        const isFixed = isPinned(kind, id)
        return (
          <div
            key={`${kind}/${id}`}
            role="option"
            aria-selected={index === highlighted}
            aria-disabled={isFixed}
            // The focus stays in the search field.
            onMouseDown={(event) => event.preventDefault()}
            onMouseMove={() => onHighlight(index)}
            onClick={({ altKey }) => !isFixed && toggle(kind, id, altKey ? 'exclude' : 'include')}
            className={cn(
              'flex cursor-default items-center gap-2 rounded-md px-2 py-1.5 text-sm select-none',
              index === highlighted && 'bg-foreground/7',
              isFixed && 'pointer-events-none opacity-50',
            )}
          >
            {icon} {label}
            {isFixed && <Check className="ml-auto size-3.5" />}
            {mode && !isFixed && <FilterModeBadge mode={mode} />}
          </div>
        )
      })}
    </div>
  )
}
