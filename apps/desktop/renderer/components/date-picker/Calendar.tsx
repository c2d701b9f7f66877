/*
 * Gives DayPicker the app's look, language and parts, and leaves months and selection to it.
 * Classes, formatters, labels and components each have defaults here, which are merged key by key
 * with what the caller passes; all other props go through as they are. DayPicker calls the
 * formatters and labels for its texts and draws Chevron and CalendarDayButton in place of its own.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useShownLanguage } from '@lumet/ui/lib/shown-language'
import { ChevronDown, ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { DayPicker, type ClassNames, type DayButtonProps, type DayPickerProps } from 'react-day-picker'
import { useTranslation } from 'react-i18next'
import { getFirstWeekday } from './date-texts'

/**
 * DayPicker marks a month button that leads nowhere with aria-disabled, so the dimming and the
 * loss of clicks hang on that attribute.
 */
const NAV_BUTTON =
  'grid size-7 place-items-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/6 hover:text-foreground aria-disabled:pointer-events-none aria-disabled:opacity-50'

// The band of a range is one tint from its first day to its last.
const LOOKS: Partial<ClassNames> = {
  root: 'text-sm',
  months: 'relative flex flex-wrap gap-4',
  month: 'flex w-full flex-col gap-2',
  // Above the caption, which goes over the whole width and would take the clicks.
  nav: 'pointer-events-none absolute inset-x-0 top-0 z-local flex justify-between *:pointer-events-auto',
  button_previous: NAV_BUTTON,
  button_next: NAV_BUTTON,
  month_caption: 'flex h-7 items-center justify-center px-8 font-medium',
  dropdowns: 'flex items-center gap-1.5',
  dropdown_root:
    'relative rounded-md px-1.5 py-0.5 outline-ring hover:bg-foreground/6 has-focus-visible:outline-2',
  // The list itself lies unseen over its value and takes the clicks.
  dropdown: 'absolute inset-0 opacity-0',
  caption_label: 'flex items-center gap-1 font-medium',
  month_grid: 'w-full border-collapse',
  weekdays: 'flex',
  weekday: 'flex-1 pb-1 text-center text-xs font-normal text-muted-foreground',
  week: 'flex w-full',
  day: 'group/day relative flex-1 p-0 text-center select-none',
  range_start: 'rounded-l-md bg-accent/15',
  range_middle: 'bg-accent/15',
  range_end: 'rounded-r-md bg-accent/15',
  today: 'font-bold text-accent-text',
  outside: 'text-faint-foreground aria-selected:text-muted-foreground',
  disabled: 'text-muted-foreground opacity-50',
  hidden: 'invisible',
}

/** A month to pick a day, or a range of days, from. */
export function Calendar({
  showOutsideDays = true,
  captionLayout = 'label',
  classNames,
  formatters,
  labels,
  components,
  ...props
}: DayPickerProps) {
  const { t } = useTranslation()
  // Used for the first weekday as well as for the texts, so that the order of the columns and
  // their names belong to the same language.
  const language = useShownLanguage()
  // Takes the options first and the date later, so that each call makes a function that serves as
  // a formatter or as a label. In English, { weekday: 'short' } turns a Monday into "Mon".
  const write = (options: Intl.DateTimeFormatOptions) => (date: Date) =>
    date.toLocaleDateString(language, options)
  // A caller's entry replaces the default of its key whole: passing only classNames.root drops
  // 'text-sm' but keeps the other looks. The remaining props are spread last, so a weekStartsOn
  // from outside wins over the language's.
  return (
    <DayPicker
      showOutsideDays={showOutsideDays}
      captionLayout={captionLayout}
      weekStartsOn={getFirstWeekday(language)}
      classNames={{ ...LOOKS, ...classNames }}
      formatters={{
        formatCaption: write({ month: 'long', year: 'numeric' }),
        formatWeekdayName: write({ weekday: 'short' }),
        formatMonthDropdown: write({ month: 'short' }),
        ...formatters,
      }}
      labels={{
        labelDayButton: write({ dateStyle: 'full' }),
        // The month buttons show nothing but an icon, so their name for screen readers comes from
        // here.
        labelPrevious: () => t('dateRange.previousMonth'),
        labelNext: () => t('dateRange.nextMonth'),
        ...labels,
      }}
      components={{ Chevron, DayButton: CalendarDayButton, ...components }}
      {...props}
    />
  )
}

const CHEVRONS = { left: ChevronLeft, right: ChevronRight, down: ChevronDown, up: ChevronDown }

/**
 * The smaller, muted size is for the arrow that points down beside a dropdown's value.
 */
function Chevron({ orientation = 'left' }: { orientation?: keyof typeof CHEVRONS }) {
  const Icon = CHEVRONS[orientation]
  return <Icon className={orientation === 'down' ? 'size-3.5 text-muted-foreground' : 'size-4'} />
}

function CalendarDayButton({ day, modifiers, className, ...props }: DayButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // Arrow keys move the focused modifier within DayPicker. As this button replaces DayPicker's
    // own, it has to pass that on to the browser, or the focus would stay on the old day.
    if (modifiers.focused) button.current?.focus()
  }, [modifiers.focused])
  // The band already marks a range, so the raised look is for days selected outside of one. From
  // the 3rd to the 6th, the 3rd is the start, the 4th and 5th are the middle and the 6th is the
  // end: none is raised.
  const isInRange = modifiers.range_start || modifiers.range_middle || modifiers.range_end
  return (
    <button
      ref={button}
      data-day={day.isoDate}
      className={cn(
        'h-8 w-full min-w-8 rounded-md transition-colors hover:bg-foreground/6',
        modifiers.selected && !isInRange && 'bg-background font-medium shadow-minimal',
        className,
      )}
      {...props}
    />
  )
}
