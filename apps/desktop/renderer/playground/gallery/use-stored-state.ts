import { useEffect, useState } from 'react'

/** How a value stands in the storage. Nothing does for null. */
export interface StoredForm<Value> {
  read: (stored: string | null) => Value
  write: (value: Value) => string | null
}

/** State that a reload keeps, and that every tab begins with. What can't be stored is merely forgotten. */
export function useStoredState<Value>(name: string, { read, write }: StoredForm<Value>) {
  const key = `playground-${name}`
  const [value, setValue] = useState<Value>(() => read(readItem(key)))
  const text = write(value)
  useEffect(() => {
    try {
      if (text === null) localStorage.removeItem(key)
      else localStorage.setItem(key, text)
    } catch {
      // The gallery goes on with what it holds.
    }
  }, [key, text])
  return [value, setValue] as const
}

function readItem(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}
