/*
 * Edits a cron expression in three ways that are kept in step: presets, five single fields and
 * free text. They all end in `edit`, which stores the text and, if it has five parts, updates the
 * fields and tells the host. On each render the text is checked by `validateCron`, described in
 * words and, if its form passes, turned into the next three runs. A new `value` from the host
 * replaces what was being edited.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { cn } from '@lumet/ui/lib/cn'
import { computeNextRuns } from '@lumet/shared/automations/matching/next-runs'
import { CircleAlert, Clock } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { describeCron } from '@/lib/automations/describe-cron'
import { formatRuns } from '@/lib/automations/run-times'

/**
 * A preset counts as chosen when the text equals its expression exactly; the same schedule typed
 * with two spaces marks none.
 */
const PRESETS = [
  ['Every minute', '* * * * *'],
  ['Every 15 min', '*/15 * * * *'],
  ['Every hour', '0 * * * *'],
  ['Daily at midnight', '0 0 * * *'],
  ['Daily at 9am', '0 9 * * *'],
  ['Weekdays at 9am', '0 9 * * 1-5'],
  ['Monthly on 1st', '0 0 1 * *'],
] as const

/**
 * In the order of the parts of an expression: an index here is also the index into `fields`, and
 * the length is the number of parts required.
 */
const FIELDS = ['Minute', 'Hour', 'Day', 'Month', 'Weekday']

export interface CronBuilderProps {
  value?: string
  /**
   * Gets the trimmed text. Having five parts is the sole condition; their form isn't checked
   * before the call.
   */
  onChange?: (expression: string) => void
  /** Of the schedule; without one, the machine's own. */
  timezone?: string
  className?: string
}

/**
 * Blank text gives one empty part rather than none, so it fails the count of five like any other
 * short text.
 */
const split = (expression: string) => expression.trim().split(/\s+/)

/** Composes a schedule: from common ones, by its five fields, or as text. */
export function CronBuilder({ value = '0 9 * * 1-5', onChange, timezone, className }: CronBuilderProps) {
  const { t } = useTranslation()
  // The `value` from which the drafts below were last taken.
  const [shownValue, setShownValue] = useState(value)
  const [raw, setRaw] = useState(value)
  const [fields, setFields] = useState(() => split(value))
  // Setting state during render makes React start over before it draws the children, so old drafts
  // don't flash up. `shownValue` has to be set as well, or the condition would stay true and the
  // renders would never end. If the host leaves `value` alone, the drafts stand.
  if (shownValue !== value) {
    setShownValue(value)
    setRaw(value)
    setFields(split(value))
  }
  const error = validateCron(raw)
  const runs = error ? [] : formatRuns(computeNextRuns(raw, 3, timezone), timezone, 'short')

  // `editField` hands over the parts it already has; for presets and typed text they are split
  // from the text.
  const edit = (next: string, nextFields = split(next)) => {
    setRaw(next)
    // Half-typed text such as `0 9 *` stays in the input with its error, while the fields and the
    // host keep the last five parts.
    if (nextFields.length !== FIELDS.length) return
    setFields(nextFields)
    onChange?.(next.trim())
  }
  const editField = (index: number, text: string) => {
    // An emptied field becomes `*`, since a gap would shift the parts after it: clearing the hour
    // of `0 9 * * 1-5` gives `0 * * * 1-5`. Going through `FIELDS` yields five parts even if
    // `value` had fewer.
    const next = FIELDS.map((_, i) => (i === index ? text : fields[i]) || '*')
    edit(next.join(' '), next)
  }

  return (
    <div className={cn('flex flex-col gap-5 text-sm', className)}>
      <Layer title="Common Schedules">
        <div className="flex flex-wrap gap-1.5">
          {PRESETS.map(([label, expression]) => (
            <Button
              key={label}
              type="button"
              size="sm"
              variant={expression === raw ? 'default' : 'secondary'}
              aria-pressed={expression === raw}
              onClick={() => edit(expression)}
            >
              {label}
            </Button>
          ))}
        </div>
      </Layer>
      <Layer title="Custom Schedule">
        <div className="grid grid-cols-5 gap-2">
          {FIELDS.map((label, i) => (
            <CronField
              key={label}
              label={label}
              value={fields[i] || '*'}
              onChange={(text) => editField(i, text)}
            />
          ))}
        </div>
      </Layer>
      <Layer title="Advanced">
        <Input
          value={raw}
          placeholder="* * * * *"
          aria-label="Advanced"
          aria-invalid={error !== undefined}
          className={cn('font-mono', error && 'border-destructive')}
          onChange={(event) => edit(event.target.value)}
        />
        {error && (
          <p role="alert" className="flex gap-1.5 text-xs text-destructive-text">
            <CircleAlert className="size-4 shrink-0" /> {error}
          </p>
        )}
      </Layer>
      <div className="flex flex-col gap-2 rounded-lg bg-foreground/4 p-3">
        <p className="flex items-center gap-2 font-medium">
          <Clock className="size-4 shrink-0 text-muted-foreground" /> {describeCron(raw)}
        </p>
        {runs.length > 0 && (
          <div className="text-muted-foreground tabular-nums">
            Next runs:
            {runs.map((run) => (
              <p key={run}>{run}</p>
            ))}
          </div>
        )}
        <p className="text-xs text-muted-foreground">
          {t('automations.labelTimezone')}: {timezone || t('automations.systemDefault')}
        </p>
      </div>
    </div>
  )
}

function Layer({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2">
      <h4 className="text-xs font-medium text-muted-foreground">{title}</h4>
      {children}
    </section>
  )
}

interface CronFieldProps {
  label: string
  value: string
  onChange: (text: string) => void
}

/**
 * Keeps no text itself, so a field that is emptied comes back from the builder as `*`.
 */
function CronField({ label, value, onChange }: CronFieldProps) {
  return (
    <label className="flex min-w-0 flex-col gap-1 text-center text-xs text-muted-foreground">
      {label}
      <Input
        value={value}
        placeholder="*"
        className="text-center font-mono text-sm"
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  )
}

/** What is wrong with the form of a schedule, if anything is. */
export function validateCron(expression: string): string | undefined {
  const fields = split(expression)
  // Checked first, so that a part's index below surely has a label in `FIELDS`.
  if (fields.length !== FIELDS.length) {
    return 'Schedule needs 5 parts: minute, hour, day, month, and weekday'
  }
  const wrong = fields.findIndex((field) => !/^(\*|\*\/\d+|[\d,/-]+)$/.test(field))
  // Names the first wrong part alone: `0 9 * * MON` gives `Invalid value in Weekday: "MON"`.
  return wrong < 0 ? undefined : `Invalid value in ${FIELDS[wrong]}: "${fields[wrong]}"`
}
