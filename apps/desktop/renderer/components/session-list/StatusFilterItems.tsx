/*
 * Draws a checkable menu row for each status of the workspace, by which the list is narrowed. The
 * choice is kept in viewFiltersAtom as a record from status id to mode, where a missing id means
 * no filter. A plain click includes a status, and a click or Enter with Alt excludes it. In a list
 * that is already bound to one status nothing is drawn.
 */
import { StyledDropdownMenuItem, StyledDropdownMenuSeparator } from '@lumet/ui/controls/StyledDropdown'
import { useAtom, useAtomValue } from 'jotai'
import { Check, FilterX, X } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { sessionFilterAtom, viewFiltersAtom } from '@/navigation/session-list'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { isMac } from '@/lib/platform'
import type { FilterMode } from '@/navigation/session-filter'
import { getStatusLabel } from '@/lib/status-label'

/** Narrows the list to some statuses, or to all but some. The menu stays open, as one often wants several. */
export function StatusFilterItems() {
  const { t } = useTranslation()
  const sessionStatuses = useAtomValue(sessionStatusesAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Read here although it may end the render early below: that return must stay after all hooks,
  // so that their order is the same each time.
  const place = useAtomValue(sessionFilterAtom)
  const [{ statuses: filter }, change] = useAtom(viewFiltersAtom)
  // A status with either mode loses it, whatever mode is asked for. With done set to include, an
  // Alt-click gives an empty record, and only the next one gives done as exclude.
  const toggle = (id: string, mode: FilterMode) =>
    change((filters) => {
      // Takes the id out into old and leaves the rest in a new object, so the stored record is not
      // changed in place.
      const { [id]: old, ...others } = filters.statuses
      return { ...filters, statuses: old ? others : { ...others, [id]: mode } }
    })
  // Plain Enter is left to the menu item. With Alt the default is prevented, so that the usual
  // action of Enter does not follow with a second toggle and undo the first.
  const excludeByKey = (event: KeyboardEvent, id: string) => {
    if (event.key !== 'Enter' || !event.altKey) return
    event.preventDefault()
    toggle(id, 'exclude')
  }
  // All sessions of this place have the same one.
  if (place?.kind === 'state') return null
  // The clearing row looks at the stored record and not at the rows, so it also appears for a
  // filtered status that is no longer listed. It empties the statuses and keeps the other view
  // filters.
  return (
    <>
      <StyledDropdownMenuSeparator />
      <div className="px-2 py-1 text-xs text-muted-foreground">{t('filter.byStatus')}</div>
      {sessionStatuses.map((status) => {
        // Undefined without a filter. aria-checked is true for include alone; an excluded status
        // is told by the label of its cross.
        const mode = filter[status.id]
        return (
          <StyledDropdownMenuItem
            key={status.id}
            role="menuitemcheckbox"
            aria-checked={mode === 'include'}
            title={mode ? undefined : t('filter.altClickExcludes', { key: isMac ? '⌥' : 'Alt' })}
            onClick={({ altKey }) => toggle(status.id, altKey ? 'exclude' : 'include')}
            onKeyDown={(event) => excludeByKey(event, status.id)}
            onSelect={(event) => event.preventDefault()}
          >
            <StatusIcon status={status} workspaceId={workspaceId} />
            {getStatusLabel(status)}
            {mode === 'include' && <Check className="ml-auto" aria-label={t('filter.include')} />}
            {mode === 'exclude' && (
              <X className="ml-auto text-destructive-text" aria-label={t('filter.exclude')} />
            )}
          </StyledDropdownMenuItem>
        )
      })}
      {Object.keys(filter).length > 0 && (
        <StyledDropdownMenuItem onClick={() => change((filters) => ({ ...filters, statuses: {} }))}>
          <FilterX /> {t('filter.clearAll')}
        </StyledDropdownMenuItem>
      )}
    </>
  )
}
