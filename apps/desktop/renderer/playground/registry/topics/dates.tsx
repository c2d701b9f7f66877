/*
 * Puts the calendar and the date range picker into the playground with state of their own, so that
 * a choice stays visible after a click. The dates are fixed, which keeps the demos the same on
 * whatever day they are opened.
 */
import { useState } from 'react'
import type { DateRange } from 'react-day-picker'
import { Calendar } from '@/components/date-picker/Calendar'
import { DateRangePicker } from '@/components/date-picker/DateRangePicker'
import { entry } from '../entry'

interface CalendarDemoProps {
  mode: 'single' | 'range'
  captionLayout: 'label' | 'dropdown'
  numberOfMonths: number
}

/**
 * Holds a single day and a range in separate states, because the two modes hand different shapes
 * to onSelect. That is also why there are two returns with a literal mode in each.
 */
function CalendarDemo({ mode, ...props }: CalendarDemoProps) {
  // Months count from zero in this constructor, so 7 is August and this is 12 August 2026.
  const [day, setDay] = useState<Date | undefined>(new Date(2026, 7, 12))
  const [range, setRange] = useState<DateRange>()
  // Opens on August 2026 and disables the days after 20 September 2026, which itself can still be
  // chosen. The remaining props are spread last, so they would win over these defaults.
  const shared = { defaultMonth: new Date(2026, 7), disabled: { after: new Date(2026, 8, 20) }, ...props }
  if (mode === 'single') return <Calendar mode="single" selected={day} onSelect={setDay} {...shared} />
  return <Calendar mode="range" selected={range} onSelect={setRange} {...shared} />
}

function DateRangeDemo({ canClear }: { canClear: boolean }) {
  // Local times to the minute without a zone. Clearing resets both ends together, and with
  // canClear off no callback is passed at all.
  const [range, setRange] = useState({ start: '2026-08-12T19:30', end: '2026-08-26T08:00' })
  return (
    <DateRangePicker
      className="w-80"
      value={range}
      onChange={setRange}
      onClear={canClear ? () => setRange({ start: '', end: '' }) : undefined}
    />
  )
}

export const dateComponents = [
  entry({
    id: 'calendar',
    name: 'Calendar',
    category: 'Controls',
    description: 'A month to pick a day, or a range of days, from',
    component: CalendarDemo,
    props: [{ name: 'numberOfMonths', control: { type: 'number', min: 1, max: 3 }, defaultValue: 1 }],
    variants: [
      { name: 'With lists', props: { captionLayout: 'dropdown' } },
      { name: 'Range', props: { mode: 'range', numberOfMonths: 2 } },
    ],
    // Both props lack a control, so their starting values must come from here. The variants change
    // one or the other.
    mockData: () => ({ mode: 'single' as const, captionLayout: 'label' as const }),
  }),
  entry({
    id: 'date-range-picker',
    name: 'DateRangePicker',
    category: 'Controls',
    description: 'A range of times, to the minute',
    component: DateRangeDemo,
    props: [{ name: 'canClear', control: { type: 'boolean' }, defaultValue: true }],
  }),
]
