import { useRef } from 'react'

/** The earlier record or list for as long as the new one holds the same, so that it redraws nobody. */
export function useSteady<Value extends object | undefined>(value: Value): Value {
  const held = useRef(value)
  if (!holdSame(held.current, value)) held.current = value
  return held.current
}

export function holdSame(a: object | undefined, b: object | undefined): boolean {
  if (!a || !b) return a === b
  const [first, second] = [a, b] as Record<string, unknown>[]
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length && names.every((name) => Object.is(first![name], second![name]))
  )
}
