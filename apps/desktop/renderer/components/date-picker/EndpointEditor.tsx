/*
 * Two dropdowns set the hour and minute of a date that the caller owns. Each pick goes through
 * `change`, which builds a new date and hands it to `onChange`; no state is held here, so the
 * dropdowns show the new time once the caller passes the date back.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'

const HOURS = Array.from({ length: 24 }, (_, hour) => hour)
/**
 * Steps of five, 0 to 55. A time between two steps is shown as the lower one: 19:33 selects 30,
 * since 33 - 33 % 5 = 30.
 */
const MINUTES = Array.from({ length: 12 }, (_, index) => index * 5)

interface EndpointEditorProps {
  label: string
  date: Date
  onChange: (date: Date) => void
}

/** The time of day of one end of a range. */
export function EndpointEditor({ label, date, onChange }: EndpointEditorProps) {
  const { t } = useTranslation()
  const change = (hours: number, minutes: number) => {
    // A copy, because `setHours` changes a date in place and this one belongs to the caller.
    const next = new Date(date)
    next.setHours(hours, minutes)
    onChange(next)
  }
  // The exact minutes, not the rounded ones: picking another hour for 19:33 keeps the 33.
  const [hours, minutes] = [date.getHours(), date.getMinutes()]
  return (
    <div className="flex items-center gap-1 text-xs text-muted-foreground">
      <span className="mr-0.5">{label}</span>
      <TimeSelect
        label={nameWith(label, t('dateRange.hour'))}
        options={HOURS}
        value={hours}
        onChange={(hour) => change(hour, minutes)}
      />
      :
      <TimeSelect
        label={nameWith(label, t('dateRange.minute'))}
        options={MINUTES}
        value={minutes - (minutes % 5)}
        onChange={(minute) => change(hours, minute)}
      />
    </div>
  )
}

interface TimeSelectProps {
  label: string
  options: number[]
  value: number
  onChange: (value: number) => void
}

function TimeSelect({ label, options, value, onChange }: TimeSelectProps) {
  return (
    <Select value={String(value)} onValueChange={(text) => onChange(Number(text))}>
      <SelectTrigger aria-label={label} className="h-7 gap-1 px-1.5 text-xs tabular-nums">
        <SelectValue />
      </SelectTrigger>
      <SelectContent className="min-w-0 tabular-nums">
        {options.map((option) => (
          <SelectItem key={option} value={String(option)}>
            {String(option).padStart(2, '0')}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
