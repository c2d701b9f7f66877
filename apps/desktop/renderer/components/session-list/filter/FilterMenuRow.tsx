/*
 * Draws one status or label of the filter menu in one of three forms. A pinned one is a disabled
 * row with a check, one with a mode is a submenu in which the mode can be changed or cleared, and
 * one without is a row that sets it. The row reads and writes the filters through useListFilters,
 * so a change brings it back in another form. The smaller components below make up the submenu and
 * the mark for the mode.
 */
import {
  DropdownMenuSub,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
  StyledDropdownMenuSubContent,
  StyledDropdownMenuSubTrigger,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { Check, Trash2, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { isMac } from '@/lib/platform'
import type { FilterMode } from '@/navigation/session-filter'
import { useListFilters, type FilterKind } from './use-list-filters'

export interface FilterMenuRowProps {
  kind: FilterKind
  id: string
  icon: ReactNode
  label: ReactNode
}

/** A status or label by which the list can be narrowed. The menu stays open, as one often wants several. */
export function FilterMenuRow({ kind, id, icon, label }: FilterMenuRowProps) {
  const { t } = useTranslation()
  const { filters, set, toggle, isPinned } = useListFilters()
  // Undefined when there is no filter on this id.
  const mode = filters[kind][id]
  // Tested before the mode, so a pinned filter cannot be changed here even if the record has a
  // mode for it.
  if (isPinned(kind, id)) {
    return (
      <StyledDropdownMenuItem disabled>
        {icon} {label} <Check className="ml-auto" />
      </StyledDropdownMenuItem>
    )
  }
  if (mode) {
    return (
      <DropdownMenuSub>
        <StyledDropdownMenuSubTrigger
          aria-checked={mode === 'include'}
          role="menuitemcheckbox"
          onClick={(event) => {
            // A press takes the filter away. Its modes open while the pointer rests.
            event.preventDefault()
            // No mode is passed, which removes the filter. The submenu's items call the same
            // function with the new mode.
            set(kind, id)
          }}
        >
          {icon} {label} <FilterModeBadge mode={mode} />
        </StyledDropdownMenuSubTrigger>
        <StyledDropdownMenuSubContent>
          <FilterModeSubMenuItems mode={mode} onChange={(next) => set(kind, id, next)} />
        </StyledDropdownMenuSubContent>
      </DropdownMenuSub>
    )
  }
  // No filter is set here, so toggling adds one: include by a plain click, exclude with Alt.
  return (
    <StyledDropdownMenuItem
      role="menuitemcheckbox"
      aria-checked={false}
      title={t('filter.altClickExcludes', { key: isMac ? '⌥' : 'Alt' })}
      onClick={({ altKey }) => toggle(kind, id, altKey ? 'exclude' : 'include')}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || !event.altKey) return
        // Keeps the item's usual answer to Enter from toggling again, which would take the new
        // filter away.
        event.preventDefault()
        toggle(kind, id, 'exclude')
      }}
      onSelect={(event) => event.preventDefault()}
    >
      {icon} {label}
    </StyledDropdownMenuItem>
  )
}

interface FilterModeSubMenuItemsProps {
  mode: FilterMode
  /** Without a mode, the filter is taken away. */
  onChange: (mode?: FilterMode) => void
}

function FilterModeSubMenuItems({ mode, onChange }: FilterModeSubMenuItemsProps) {
  const { t } = useTranslation()
  // Each item prevents the default of onSelect, so the menu stays open after a choice. Clearing
  // calls onChange without a mode.
  return (
    <>
      <ModeItem mode="include" current={mode} onChoose={() => onChange('include')} />
      <ModeItem mode="exclude" current={mode} onChoose={() => onChange('exclude')} />
      <StyledDropdownMenuSeparator />
      <StyledDropdownMenuItem onClick={() => onChange()} onSelect={(event) => event.preventDefault()}>
        <Trash2 /> {t('common.clear')}
      </StyledDropdownMenuItem>
    </>
  )
}

interface ModeItemProps {
  mode: FilterMode
  /**
   * The mode in force, by which the matching item gets its background. Choosing that one again
   * sets the same mode and does not clear it.
   */
  current: FilterMode
  onChoose: () => void
}

function ModeItem({ mode, current, onChoose }: ModeItemProps) {
  const { t } = useTranslation()
  // The mode is also the last part of the translation key, so a new mode would need a text under
  // filter as well as an icon.
  return (
    <StyledDropdownMenuItem
      className={mode === current ? 'bg-foreground/5' : undefined}
      onClick={onChoose}
      onSelect={(event) => event.preventDefault()}
    >
      {mode === 'include' ? <Check /> : <X />} {t(`filter.${mode}`)}
    </StyledDropdownMenuItem>
  )
}

export function FilterModeBadge({ mode }: { mode: FilterMode }) {
  const { t } = useTranslation()
  // The icon carries the translated mode as its label, so include and exclude are told apart
  // without colour or shape.
  const Icon = mode === 'include' ? Check : X
  return (
    <span
      className={cn(
        'ml-auto grid size-4 place-items-center rounded-sm',
        mode === 'include' ? 'bg-foreground/10' : 'bg-destructive/15 text-destructive-text',
      )}
    >
      <Icon className="size-3" aria-label={t(`filter.${mode}`)} />
    </span>
  )
}
