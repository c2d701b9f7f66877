/*
 * Shows a range on a button and opens a popover to change it by a quick span, by two clicks in the
 * calendar or by an editor for each end. The value stays with the owner: each of these ways builds
 * a new DateRangeValue for onChange, and what is drawn comes from the value prop. Only the open
 * state and a half-picked range are held here. toDate and fromDate translate between the value's
 * ends and the dates that the calendar and the editors use.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { cn } from '@lumet/ui/lib/cn'
import { CalendarDays, X } from 'lucide-react'
import { useState } from 'react'
import type { DateRange } from 'react-day-picker'
import { useTranslation } from 'react-i18next'
import { Calendar } from './Calendar'
import { display, fromDate, lastMinutes, toDate, withDays, type DateRangeValue } from './date-texts'
import { EndpointEditor } from './EndpointEditor'

export interface DateRangePickerProps {
  value: DateRangeValue
  /** Gets every change at once. */
  onChange: (value: DateRangeValue) => void
  /** With it there is a button to clear the range. */
  onClear?: () => void
  className?: string
  /** Decides alone, if it is given. */
  open?: boolean
  /**
   * Read on mount only: turning it on later opens nothing.
   */
  autoOpen?: boolean
  /**
   * With open given, the owner has to act on this call, or the popover stays as it is.
   */
  onOpenChange?: (isOpen: boolean) => void
}

export function DateRangePicker(props: DateRangePickerProps) {
  const { value, onChange, onClear, className, autoOpen = false, onOpenChange } = props
  const { t } = useTranslation()
  const [isOpenByItself, setOpenByItself] = useState(autoOpen)
  // An open of false counts as given, so it keeps the popover shut whatever the state here says.
  const isOpen = props.open ?? isOpenByItself
  const setOpen = (next: boolean) => {
    setOpenByItself(next)
    onOpenChange?.(next)
  }
  return (
    <div className={cn('flex items-center gap-1', className)}>
      <Popover open={isOpen} onOpenChange={setOpen}>
        <PopoverTrigger asChild>
          <Button type="button" variant="outline" className="min-w-0 flex-1 justify-start font-mono text-xs">
            <CalendarDays />
            <span className="truncate">
              {display(value.start)} ~ {display(value.end)}
            </span>
          </Button>
        </PopoverTrigger>
        <PopoverContent align="end" className="flex flex-col gap-3 overflow-y-auto">
          <RangeEditor value={value} onChange={onChange} onDone={() => setOpen(false)} />
        </PopoverContent>
      </Popover>
      {onClear && <IconButton icon={X} label={t('common.clear')} onClick={onClear} />}
    </div>
  )
}

/** Spans in minutes that end now. */
const QUICK_RANGES = [
  { minutes: 30, label: 'dateRange.last30Minutes' },
  { minutes: 60, label: 'dateRange.lastHour' },
  { minutes: 360, label: 'dateRange.last6Hours' },
  { minutes: 1440, label: 'dateRange.last24Hours' },
]

interface RangeEditorProps extends Pick<DateRangePickerProps, 'value' | 'onChange'> {
  /**
   * Called after a quick range only. Days and edited ends leave the popover open for further
   * changes.
   */
  onDone: () => void
}

/** There for as long as the popover is open, so that a range that was only begun is forgotten with it. */
function RangeEditor({ value, onChange, onDone }: RangeEditorProps) {
  const { t } = useTranslation()
  // The first day clicked, until the second one comes. The owner hears nothing in between.
  const [begun, setBegun] = useState<Date>()
  const [start, end] = [toDate(value.start), toDate(value.end)]
  // While a range is begun, its first day alone is marked and the old range is not shown.
  const shown: DateRange = begun ? { from: begun } : { from: start, to: end }
  // Goes by the clicked day and ignores the range that DayPicker works out, which would adjust the
  // existing range where a click here begins a new one.
  const pickDay = (day: Date) => {
    if (!begun) return setBegun(day)
    setBegun(undefined)
    // The earlier day goes first: the 10th and then the 4th give the 4th to the 10th. The same day
    // twice passes the comparison and becomes both ends.
    onChange(begun <= day ? withDays(value, begun, day) : withDays(value, day, begun))
  }
  const pickQuick = (minutes: number) => {
    // Worked out on the click rather than when drawn, so a popover that has been open for a while
    // still gives a span up to the present: 60 is the hour before the click.
    onChange(lastMinutes(minutes))
    onDone()
  }
  return (
    <>
      <div className="flex max-w-64 flex-wrap gap-1.5">
        {QUICK_RANGES.map(({ minutes, label }) => (
          <Button
            key={minutes}
            type="button"
            variant="secondary"
            size="sm"
            onClick={() => pickQuick(minutes)}
          >
            {t(label)}
          </Button>
        ))}
      </div>
      <Calendar mode="range" defaultMonth={end} selected={shown} onSelect={(_range, day) => pickDay(day)} />
      <div className="flex items-center justify-between gap-2 border-t pt-3">
        <EndpointEditor
          label={t('dateRange.start')}
          date={start}
          onChange={(date) => onChange({ ...value, start: fromDate(date) })}
        />
        <span className="text-muted-foreground">~</span>
        <EndpointEditor
          label={t('dateRange.end')}
          date={end}
          onChange={(date) => onChange({ ...value, end: fromDate(date) })}
        />
      </div>
    </>
  )
}
