/*
 * Short makers of prop definitions for the gallery's entries, one for each kind of control. The
 * name's literal type is kept, which lets `entry` check it and the default value against the
 * component's props. `choice` turns `{ Small: 'sm' }` into one option with the label `Small` and
 * the value `sm`.
 */
import type { ControlType } from './entry'

/**
 * Minimum, maximum and step, all of them optional.
 */
type Range = Omit<Extract<ControlType, { type: 'number' }>, 'type'>

/** Controls of an entry's props. */
export const flag = <Name extends string>(name: Name, description: string, defaultValue = false) => ({
  name,
  description,
  control: { type: 'boolean' as const },
  defaultValue,
})

export const text = <Name extends string>(
  name: Name,
  description: string,
  defaultValue = '',
  placeholder?: string,
) => ({ name, description, control: { type: 'string' as const, placeholder }, defaultValue })

/**
 * Unlike `text`, it demands a default value and the number of rows.
 */
export const longText = <Name extends string>(
  name: Name,
  description: string,
  defaultValue: string,
  rows: number,
  placeholder?: string,
) => ({ name, description, control: { type: 'textarea' as const, rows, placeholder }, defaultValue })

export const number = <Name extends string>(
  name: Name,
  description: string,
  defaultValue: number,
  range: Range,
) => ({ name, description, control: { type: 'number' as const, ...range }, defaultValue })

/** The options by their labels. */
export const choice = <Name extends string, const Value extends string>(
  name: Name,
  description: string,
  defaultValue: NoInfer<Value>,
  options: Record<string, Value>,
) => ({
  name,
  description,
  control: {
    type: 'select' as const,
    options: Object.entries<Value>(options).map(([label, value]) => ({ label, value })),
  },
  defaultValue,
})
