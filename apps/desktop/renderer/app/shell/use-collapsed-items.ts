import { useState } from 'react'
import * as storage from '@/lib/local-storage'

const KEY = storage.KEYS.collapsedSidebarItems

/** Which sections of the sidebar are closed, as they were left. At first all of them are: the workspaces get the room. */
export function useCollapsedItems(closedAtFirst: string[]) {
  const [ids, setIds] = useState<readonly string[]>(() => {
    const stored = storage.get<unknown>(KEY, null)
    return Array.isArray(stored) && stored.every((id) => typeof id === 'string') ? stored : closedAtFirst
  })
  const toggle = (id: string) => {
    const next = ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]
    setIds(next)
    storage.set(KEY, next)
  }
  return [ids, toggle] as const
}
