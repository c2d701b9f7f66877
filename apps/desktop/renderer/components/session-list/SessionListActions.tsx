/*
 * Offers search, grouping and filters in the header of the list. Search goes through the action
 * registry under the same id as its tooltip. The second button opens one menu for both grouping
 * and filters; the choice of grouping is written to a shared atom, and the button takes the accent
 * colour while a view filter is set.
 */
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { useAtom, useAtomValue } from 'jotai'
import { Check, Search } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useActionRegistry } from '@/actions/use-action'
import { chatGroupingModeAtom, viewFiltersAtom } from '@/navigation/session-list'
import { FilterLines } from '@/components/icons/todo-state-icons'
import { ActionTooltip } from '@/components/ui/ActionTooltip'
import { PanelHeaderCenterButton } from '@/components/ui/PanelHeaderCenterButton'
import { FilterDropdownContent } from './filter/FilterDropdownContent'

/**
 * Pairs of mode and translation key, in the order of the menu. The const assertion keeps the modes
 * as literal types, so that they can be passed to the setter without a cast.
 */
const GROUPINGS = [
  ['date', 'session.groupByDate'],
  ['status', 'session.groupByStatus'],
  ['none', 'session.groupByNone'],
] as const

/** The buttons in the header of the session list. */
export function SessionListActions() {
  const { t } = useTranslation()
  const { execute } = useActionRegistry()
  const [groupingMode, setGroupingMode] = useAtom(chatGroupingModeAtom)
  const { statuses, labels } = useAtomValue(viewFiltersAtom)
  // Only the presence of keys matters, not their values. Merging would count an id found in both
  // records once, which is fine for a test against zero: one status and no labels gives 1, and the
  // button is coloured.
  const isFiltered = Object.keys({ ...statuses, ...labels }).length > 0
  return (
    <>
      <ActionTooltip action="app.search">
        <PanelHeaderCenterButton
          icon={<Search />}
          aria-label={t('common.search')}
          onClick={() => execute('app.search')}
        />
      </ActionTooltip>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <PanelHeaderCenterButton
            icon={<FilterLines />}
            aria-label={t('session.groupBy')}
            className={isFiltered ? 'text-accent-text hover:text-accent-text' : undefined}
          />
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent align="end">
          <div className="px-2 py-1 text-xs text-muted-foreground">{t('session.groupBy')}</div>
          {GROUPINGS.map(([mode, text]) => (
            <StyledDropdownMenuItem key={mode} onClick={() => setGroupingMode(mode)}>
              {t(text)}
              {mode === groupingMode && <Check className="ml-auto" />}
            </StyledDropdownMenuItem>
          ))}
          <FilterDropdownContent />
        </StyledDropdownMenuContent>
      </DropdownMenu>
    </>
  )
}
