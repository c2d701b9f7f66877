import { useState } from 'react'
import * as storage from '@/lib/local-storage'

const KEY = storage.KEYS.collapsedSessionGroups

/** The groups that are folded away, remembered for each scope. */
export function useCollapsedGroups(scope: string) {
  const [held, setHeld] = useState(() => ({ scope, groups: readGroups(scope) }))
  const current = held.scope === scope ? held : { scope, groups: readGroups(scope) }
  // Read once for each scope, not with every drawing.
  if (current !== held) setHeld(current)
  const collapse = (groups: ReadonlySet<string>) => {
    setHeld({ scope, groups })
    storage.set(KEY, [...groups], scope)
  }
  return [current.groups, collapse] as const
}

function readGroups(scope: string): ReadonlySet<string> {
  const stored = storage.get<unknown>(KEY, [], scope)
  return new Set(Array.isArray(stored) ? (stored as string[]) : [])
}
