import { useState } from 'react'
import * as storage from '@/lib/storage/local-storage'

/** What is folded away, or open, in a list: remembered for each scope, such as a workspace. */
export function useStoredSet(key: storage.StorageKey, scope: string) {
  const [held, setHeld] = useState(() => ({ scope, ids: readSet(key, scope) }))
  const current = held.scope === scope ? held : { scope, ids: readSet(key, scope) }
  // Read once for each scope, not with every drawing.
  if (current !== held) setHeld(current)
  const change = (ids: ReadonlySet<string>) => {
    setHeld({ scope, ids })
    storage.set(key, [...ids], scope)
  }
  return [current.ids, change] as const
}

function readSet(key: storage.StorageKey, scope: string): ReadonlySet<string> {
  const stored = storage.get<unknown>(key, [], scope)
  return new Set(Array.isArray(stored) ? (stored as string[]) : [])
}
