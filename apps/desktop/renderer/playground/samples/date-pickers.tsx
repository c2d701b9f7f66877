/*
 * Shows a calendar for one day and a range picker that opens by itself, each controlled by its own
 * state.
 */
import { useState } from 'react'
import { Calendar } from '@/components/date-picker/Calendar'
import { DateRangePicker } from '@/components/date-picker/DateRangePicker'

export default function DatePickers() {
  // Months count from 0 in Date, so 7 is August: the start value is 12 August 2026, and days after
  // the 28th are disabled. The type allows undefined for a cleared selection.
  const [day, setDay] = useState<Date | undefined>(new Date(2026, 7, 12))
  // Start and end are strings without a time zone; clearing sets both to an empty string.
  const [range, setRange] = useState({ start: '2026-08-12T19:30', end: '2026-08-26T08:00' })
  return (
    <main className="flex items-start gap-10 p-8">
      <Calendar
        mode="single"
        captionLayout="dropdown"
        defaultMonth={day}
        selected={day}
        onSelect={setDay}
        disabled={{ after: new Date(2026, 7, 28) }}
      />
      <DateRangePicker
        className="w-80"
        value={range}
        onChange={setRange}
        onClear={() => setRange({ start: '', end: '' })}
        autoOpen
      />
    </main>
  )
}
