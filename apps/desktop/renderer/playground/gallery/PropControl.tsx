/*
 * Draws one labelled editor for a prop of a component and reports each change at once. The type of
 * control in the definition picks the field, and the value itself stays with the caller. Only the
 * number field keeps state of its own, to hold text that is still being typed.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { useState } from 'react'
import { OptionSelect } from '@/components/ui/OptionSelect'
import type { ControlType, PropDefinition } from '../registry/entry'

interface PropControlProps {
  definition: PropDefinition
  value: unknown
  onChange: (value: unknown) => void
}

export function PropControl({ definition, value, onChange }: PropControlProps) {
  const { name, description, control } = definition
  return (
    <div className="flex flex-col gap-1">
      <span className="text-sm font-medium">{name}</span>
      {description && <span className="text-xs text-muted-foreground">{description}</span>}
      <Editor control={control} label={name} value={value} onChange={onChange} />
    </div>
  )
}

/**
 * Takes over the value and its callback, with the definition already split into control and label.
 */
interface EditorProps extends Omit<PropControlProps, 'definition'> {
  control: ControlType
  label: string
}

function Editor({ control, label, value, onChange }: EditorProps) {
  // Other kinds of value, such as undefined or an object, show as empty text. The check by type
  // keeps the number 0, which a plain test for truth would drop.
  const text = typeof value === 'string' || typeof value === 'number' ? String(value) : ''
  switch (control.type) {
    // A missing value counts as false, so the first click gives true.
    case 'boolean':
      return (
        <Button
          variant={value ? 'default' : 'outline'}
          size="sm"
          aria-label={label}
          aria-pressed={!!value}
          className="self-start"
          onClick={() => onChange(!value)}
        >
          {String(!!value)}
        </Button>
      )
    case 'string':
      return (
        <Input
          aria-label={label}
          placeholder={control.placeholder}
          value={text}
          onChange={(event) => onChange(event.target.value)}
        />
      )
    case 'textarea':
      return (
        <Textarea
          aria-label={label}
          placeholder={control.placeholder}
          rows={control.rows ?? 3}
          value={text}
          onChange={(event) => onChange(event.target.value)}
          className="resize-y font-mono text-xs"
        />
      )
    case 'number':
      // A missing value starts as 0, and the spread hands on the limits and the step.
      return <NumberField {...control} label={label} value={Number(value ?? 0)} onChange={onChange} />
    case 'select':
      return (
        <OptionSelect
          aria-label={label}
          className="w-full"
          value={text}
          onValueChange={onChange}
          options={control.options}
        />
      )
  }
}

interface NumberFieldProps extends Extract<ControlType, { type: 'number' }> {
  label: string
  value: number
  onChange: (value: number) => void
}

/** Keeps what is typed, of which the beginning need not be a number yet. */
function NumberField({ min, max, step, label, value, onChange }: NumberFieldProps) {
  const [typed, setTyped] = useState(String(value))
  // The typed text stays as long as it means the same number as the value. An emptied field counts
  // as 0 and so stays empty while the value is 0, and `1.0` is not cut to `1`. If the value
  // becomes 5 from elsewhere while `1` was typed, 5 is shown.
  const shown = (Number(typed) || 0) === value ? typed : String(value)
  return (
    <Input
      type="number"
      aria-label={label}
      min={min}
      max={max}
      step={step}
      value={shown}
      className="w-24"
      onChange={(event) => {
        setTyped(event.target.value)
        // Uses the same fallback to 0 as the comparison above; if the two differed, the typed text
        // could be replaced during typing.
        onChange(Number(event.target.value) || 0)
      }}
    />
  )
}
