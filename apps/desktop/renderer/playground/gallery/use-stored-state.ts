import { useEffect, useState } from 'react'

/** State that a reload keeps. Whatever else stands in the storage counts as nothing. */
export function useStoredState<Value>(
  name: string,
  fallback: Value,
  isValid: (value: unknown) => value is Value,
) {
  const key = `playground-${name}`
  const [value, setValue] = useState<Value>(() => {
    try {
      const stored: unknown = JSON.parse(sessionStorage.getItem(key) ?? 'null')
      return isValid(stored) ? stored : fallback
    } catch {
      return fallback
    }
  })
  useEffect(() => sessionStorage.setItem(key, JSON.stringify(value)), [key, value])
  return [value, setValue] as const
}
