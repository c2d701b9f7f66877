/*
 * Wraps a controlled text area in a SettingsField and, when maxLength is set, counts the text in
 * its lower right corner. One generated id links the field, the text area and its error props.
 */
import { Textarea } from '@lumet/ui/controls/Textarea'
import { cn } from '@lumet/ui/lib/cn'
import { useId } from 'react'
import { errorProps, SETTINGS_INPUT, SettingsField, type SettingsFieldProps } from './SettingsField'

/**
 * The component makes the id and the children itself; the frame's other props, error among them,
 * pass through.
 */
export interface SettingsTextareaProps extends Omit<SettingsFieldProps, 'id' | 'children'> {
  value: string
  onChange: (value: string) => void
  placeholder?: string
  disabled?: boolean
  /** Counted, and marked when passed; typing goes on. */
  maxLength?: number
  rows?: number
}

export function SettingsTextarea({
  value,
  onChange,
  placeholder,
  disabled,
  maxLength,
  rows = 4,
  ...frame
}: SettingsTextareaProps) {
  const id = useId()
  // Counts UTF-16 units, so one 🙂 is two: six of them against a maxLength of 10 show 12/10 and
  // mark the field. Exactly 10 still passes.
  const isTooLong = maxLength !== undefined && value.length > maxLength
  // aria-invalid follows the errorProps spread so that it wins, and too long a text marks the
  // field even without an error.
  return (
    <SettingsField id={id} {...frame}>
      <div className="relative flex">
        <Textarea
          id={id}
          value={value}
          rows={rows}
          placeholder={placeholder}
          disabled={disabled}
          onChange={(event) => onChange(event.target.value)}
          className={cn(
            SETTINGS_INPUT,
            'field-sizing-fixed min-h-[120px] resize-y',
            maxLength !== undefined && 'pb-7',
          )}
          {...errorProps(id, frame.error)}
          aria-invalid={isTooLong || Boolean(frame.error)}
        />
        {maxLength !== undefined && (
          <span
            className={cn(
              'pointer-events-none absolute right-4 bottom-2 text-2xs text-muted-foreground tabular-nums',
              isTooLong && 'text-destructive-text',
            )}
          >
            {value.length}/{maxLength}
          </span>
        )}
      </div>
    </SettingsField>
  )
}
