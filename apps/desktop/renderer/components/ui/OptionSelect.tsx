/*
 * Builds a controlled select from a plain list of options. The caller owns the value: a choice is
 * reported through `onValueChange` and shows once the new `value` comes back.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import type { ComponentProps } from 'react'

/**
 * These go to the trigger, which is the element that a label's `id` reference has to reach.
 */
export interface OptionSelectProps extends Pick<
  ComponentProps<typeof SelectTrigger>,
  'id' | 'className' | 'aria-label'
> {
  value: string
  onValueChange: (value: string) => void
  /**
   * Values must be unique, since they also serve as React keys.
   */
  options: readonly { value: string; label: string }[]
  placeholder?: string
  disabled?: boolean
}

/** A select whose options are texts. */
export function OptionSelect(props: OptionSelectProps) {
  const { value, onValueChange, options, placeholder, disabled, ...trigger } = props
  return (
    <Select value={value} onValueChange={onValueChange} disabled={disabled}>
      <SelectTrigger {...trigger}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        {options.map((option) => (
          <SelectItem key={option.value} value={option.value}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
