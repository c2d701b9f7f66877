/*
 * Shows the chosen option's label on a trigger button and offers the options in a popover list.
 * The caller owns the value: a click on an option reports it through onValueChange and closes the
 * menu, and the trigger's text changes once the new value comes back as a prop. Whether the menu
 * is open is kept in useOpening, whose count also keys the list. Hover reports run beside this,
 * and closing the menu ends them with undefined. The row component lays the same menu out next to
 * a label and names it after that label.
 */
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { cn } from '@lumet/ui/lib/cn'
import { nameWith } from '@lumet/ui/lib/name-with'
import { Check, ChevronDown } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SearchedList } from './SearchedList'
import { useOpening } from './use-opening'
import { SettingsRowLabel, settingsRowClass } from './SettingsRow'
import { settingsUI } from './SettingsUIConstants'

export interface SettingsMenuSelectOption {
  /**
   * Has to be unique in the list: it is the React key, and the lookup for the trigger's text stops
   * at the first match. It is also among the texts handed to the search.
   */
  value: string
  label: string
  description?: string
}

export interface SettingsMenuSelectProps {
  /**
   * A value that no option has leaves the trigger on the placeholder and no option pressed.
   */
  value: string
  onValueChange: (value: string) => void
  options: readonly SettingsMenuSelectOption[]
  placeholder?: string
  disabled?: boolean
  /** In pixels. */
  menuWidth?: number
  /** Told the value under the pointer, and nothing once there is none, so that a page can preview it. */
  onHover?: (value: string | undefined) => void
  /** Long lists are, unless this says otherwise. */
  searchable?: boolean
  /**
   * Read only when the list is searchable; without it the translated common.search is used.
   */
  searchPlaceholder?: string
  'aria-label'?: string
  className?: string
}

/** From this number of options on nobody wants to read them all. */
const SEARCHED_FROM = 9

/** A small trigger with a menu of options that explain themselves. */
export function SettingsMenuSelect({
  value,
  onValueChange,
  options,
  placeholder,
  disabled,
  menuWidth = 280,
  onHover,
  searchable = options.length >= SEARCHED_FROM,
  searchPlaceholder,
  'aria-label': name,
  className,
}: SettingsMenuSelectProps) {
  const { t } = useTranslation()
  // As the key of SearchedList, opening makes React mount a new list each time the menu opens, so
  // nothing the last one held carries over. It is 0 before the first opening, 1 during it, still 1
  // after closing, and 2 at the next.
  const { isOpen, opening, setOpen } = useOpening()
  // An option with an empty label counts like a missing one, because || passes over an empty
  // string. The ?? keeps an empty placeholder as given and turns to the translation only when none
  // was passed.
  const shown = options.find((option) => option.value === value)?.label || (placeholder ?? t('common.select'))
  // Both the popover and a click on an option close the menu through here. React sends no mouse
  // leave for an element that is removed under the pointer, so without the undefined sent here a
  // preview would outlast the menu.
  const onOpenChange = (open: boolean) => {
    setOpen(open)
    if (!open) onHover?.(undefined)
  }
  return (
    <Popover open={isOpen} onOpenChange={onOpenChange}>
      <PopoverTrigger
        disabled={disabled}
        aria-label={name && nameWith(name, shown)}
        className={cn(
          'inline-flex h-8 max-w-60 items-center gap-1.5 rounded-md px-2.5 text-sm transition-colors hover:bg-foreground/6 active:bg-foreground/11 disabled:cursor-not-allowed disabled:opacity-50 data-[state=open]:bg-foreground/6',
          className,
        )}
      >
        <span className="truncate">{shown}</span>
        <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
      </PopoverTrigger>
      <PopoverContent
        align="end"
        className="p-0"
        style={{ width: menuWidth }}
        onMouseLeave={() => onHover?.(undefined)}
      >
        <SearchedList
          key={opening}
          items={options}
          textsOf={(option) => [option.label, option.value, option.description]}
          searchPlaceholder={searchable ? (searchPlaceholder ?? t('common.search')) : undefined}
          emptyText={t('common.noResultsFound')}
        >
          {(option) => (
            <button
              key={option.value}
              type="button"
              aria-pressed={option.value === value}
              onMouseEnter={() => onHover?.(option.value)}
              onClick={() => {
                // Reported before the menu closes, so a page that previews hears the new value
                // first and the end of the preview after it. Picking the option that already holds
                // reports it again.
                onValueChange(option.value)
                onOpenChange(false)
              }}
              className="flex w-full items-center gap-2 rounded-md px-2 py-1.5 text-left hover:bg-foreground/7 active:bg-foreground/11 aria-pressed:bg-foreground/4"
            >
              <span className="min-w-0 flex-1">
                <span className={cn('block', settingsUI.label)}>{option.label}</span>
                {option.description && (
                  <span className={cn('block', settingsUI.descriptionSmall)}>{option.description}</span>
                )}
              </span>
              {option.value === value && <Check className="size-3.5 shrink-0" />}
            </button>
          )}
        </SearchedList>
      </PopoverContent>
    </Popover>
  )
}

/** For a menu in the control area of a row: its text ends, or in a narrow panel begins, where the row's does. */
export const MENU_IN_ROW = '-mr-2.5 @max-[448px]/panel:mr-0 @max-[448px]/panel:-ml-2.5'

/**
 * Leaves out aria-label because the row hands its own label to the menu as its name.
 */
export interface SettingsMenuSelectRowProps extends Omit<SettingsMenuSelectProps, 'aria-label'> {
  label: string
  description?: string
  inCard?: boolean
}

export function SettingsMenuSelectRow({
  label,
  description,
  inCard = true,
  className,
  ...menu
}: SettingsMenuSelectRowProps) {
  // The className goes to the row, while the menu gets MENU_IN_ROW. The label is given no htmlFor,
  // so it is plain text and a click on it does not open the menu.
  return (
    <div data-layout="settings-row" className={cn(settingsRowClass(inCard), className)}>
      <SettingsRowLabel label={label} description={description} className="flex-1" />
      <div data-layout="settings-control" className="flex shrink-0 items-center">
        <SettingsMenuSelect {...menu} aria-label={label} className={MENU_IN_ROW} />
      </div>
    </div>
  )
}
