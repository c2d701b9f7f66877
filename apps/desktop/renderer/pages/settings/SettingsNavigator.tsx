/*
 * Lists the settings pages and marks the one that is open. The rows come from `getSettingsItems`,
 * and the mark is derived from the navigation state. The list keeps no selection of its own: a
 * click navigates, and the mark follows from the new state. A second control in the row opens the
 * same page in a new window.
 */
import type { SettingsPageDefinition } from '@lumet/shared/config/menus/settings-pages'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { nameWith } from '@lumet/ui/lib/name-with'
import { AppWindow, Ellipsis } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { navigatorRowClass } from '@/components/entity-list/navigator-row'
import { SETTINGS_ICONS } from '@/components/icons/settings-icons'
import { openInNewWindow } from '@/components/ui/HeaderMenu'
import { focusByArrows } from '@/lib/focus/arrow-focus'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigationState } from '@/navigation/navigation-context'
import { getSettingsItems } from './settings-items'

/** The settings pages, beside the one that is shown. */
export function SettingsNavigator() {
  const state = useNavigationState()
  // The check also narrows the type, so that `subpage` can be read. Outside the settings `shown`
  // is undefined and no row is marked.
  const shown = state.navigator === 'settings' ? state.subpage : undefined
  // Arrow keys are handled once for the whole list. The stops are looked up at each key press by
  // `data-settings-page`, in document order; the menu buttons lack that attribute and so are not
  // among them. A row without it could not be reached by arrows.
  return (
    <ul
      className="min-h-0 flex-1 overflow-y-auto pt-1 pb-2"
      onKeyDown={(event) =>
        focusByArrows(event, [...event.currentTarget.querySelectorAll<HTMLElement>('[data-settings-page]')])
      }
    >
      {getSettingsItems().map(({ id, labelKey, descriptionKey }, i) => (
        <SettingsItemRow
          key={id}
          {...{ id, labelKey, descriptionKey }}
          isSelected={id === shown}
          isFirst={i === 0}
        />
      ))}
    </ul>
  )
}

interface SettingsItemRowProps extends SettingsPageDefinition {
  isSelected: boolean
  /**
   * The dividing line is drawn at the top of a row, so the first one goes without: five rows get
   * four lines.
   */
  isFirst: boolean
}

function SettingsItemRow({ id, labelKey, descriptionKey, isSelected, isFirst }: SettingsItemRowProps) {
  const { t } = useTranslation()
  // A page needs an entry under its id here, as React throws when asked to render an undefined
  // component. The capital letter makes JSX treat the variable as a component.
  const Icon = SETTINGS_ICONS[id]
  // The menu button is a sibling of the page button, since HTML allows no button inside another.
  // It lies over the right end of the row, where `pr-7` keeps the title clear of it, and is
  // transparent until the row is hovered, the button gets keyboard focus or the menu is open.
  // `isSelected || undefined` leaves `aria-current` off the other rows.
  return (
    <li className="group/row relative">
      {!isFirst && <div className="absolute top-0 right-4 left-11 h-px bg-border" />}
      <button
        type="button"
        data-settings-page
        aria-current={isSelected || undefined}
        onClick={() => navigate(routes.view.settings(id))}
        className={navigatorRowClass(isSelected, 'items-start gap-3')}
      >
        <Icon className={cn('mt-0.5 size-4 shrink-0', !isSelected && 'text-muted-foreground')} />
        <span className="min-w-0 flex-1">
          <span
            className={cn('block truncate pr-7 text-sm font-medium', !isSelected && 'text-muted-foreground')}
          >
            {t(labelKey)}
          </span>
          <span title={t(descriptionKey)} className="block truncate text-xs text-muted-foreground">
            {t(descriptionKey)}
          </span>
        </span>
      </button>
      <DropdownMenu>
        <DropdownMenuTrigger
          aria-label={nameWith(t('common.more'), t(labelKey))}
          className="absolute top-2.5 right-3.5 grid size-6 place-items-center rounded-md text-muted-foreground opacity-0 group-hover/row:opacity-100 hover:bg-foreground/7 hover:text-foreground focus-visible:opacity-100 data-[state=open]:opacity-100"
        >
          <Ellipsis className="size-4" />
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent align="end">
          <StyledDropdownMenuItem onClick={() => void openInNewWindow(routes.view.settings(id))}>
            <AppWindow />
            {t('sessionMenu.openInNewWindow')}
          </StyledDropdownMenuItem>
        </StyledDropdownMenuContent>
      </DropdownMenu>
    </li>
  )
}
