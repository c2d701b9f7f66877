/*
 * Lets the user choose the last few minutes from a segmented control, or a range of their own from
 * a picker that takes the control's place. The chosen range is the parent's and comes back through
 * `value`. Only the range that the picker starts from is held here, until a picked one, cut to
 * seven days, goes up through `onChange`.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { lastMinutes, type DateRangeValue } from '@/components/date-picker/date-texts'
import { DateRangePicker } from '@/components/date-picker/DateRangePicker'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { limitRange, TIME_RANGES, type TimeRange } from './time-range'

const OWN = 'own'
const OPTIONS = [
  ...TIME_RANGES.map(({ minutes, label }) => ({ value: String(minutes), label })),
  { value: OWN, label: '自选' },
]

export interface TimeRangeControlProps {
  value: TimeRange
  onChange: (range: TimeRange) => void
}

/** The last minutes, or a range of the user's own. */
export function TimeRangeControl({ value, onChange }: TimeRangeControlProps) {
  const { t } = useTranslation()
  /** Where the picker begins, until it has given a range. */
  const [begun, setBegun] = useState<DateRangeValue>()
  const { minutes, custom } = value
  // A committed range wins over the starting one; with neither, the segmented control is shown.
  const shown = custom ?? begun

  const begin = () => setBegun(lastMinutes(minutes))
  const commit = (picked: DateRangeValue) => {
    const { range, adjusted } = limitRange(picked)
    if (adjusted) toast.info(`监控数据仅支持 7 天日期范围，已自动调整为 ${adjusted.join(' ~ ')}`)
    // The minutes go along although the custom range holds, so that clearing it later returns to
    // the same choice.
    onChange({ minutes, custom: range })
  }
  if (!shown) {
    return (
      <SettingsSegmentedControl
        size="sm"
        aria-label={t('monitoring.timeRange')}
        value={String(minutes)}
        options={OPTIONS}
        onValueChange={(next) => (next === OWN ? begin() : onChange({ minutes: Number(next) }))}
      />
    )
  }
  return (
    <DateRangePicker
      value={shown}
      autoOpen={!custom}
      onChange={commit}
      onOpenChange={(isOpen) => !isOpen && setBegun(undefined)}
      onClear={
        custom &&
        (() => {
          // A starting range left behind would keep the picker open in place of the segmented
          // control.
          setBegun(undefined)
          onChange({ minutes })
        })
      }
    />
  )
}
