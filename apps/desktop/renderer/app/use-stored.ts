import { useEffect, useState } from 'react'
import * as storage from '@/lib/storage/local-storage'

/** A piece of the window's look, as it was left. Written once it stays: not with every move of the pointer. */
export function useStored<Value extends boolean | number>(key: storage.StorageKey, fallback: Value) {
  const [value, setValue] = useState<Value>(() => {
    const stored = storage.get<unknown>(key, fallback)
    return typeof stored === typeof fallback ? (stored as Value) : fallback
  })
  useEffect(() => {
    const timer = setTimeout(() => storage.set(key, value), 150)
    return () => clearTimeout(timer)
  }, [key, value])
  return [value, setValue] as const
}
