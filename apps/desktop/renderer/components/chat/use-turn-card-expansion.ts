/*
 * Keeps the open turns and activity groups of a session in local storage. The hook reads them once
 * when it mounts, holds them as sets, and writes both back whenever either changes.
 */
import { useEffect, useState } from 'react'
import * as storage from '@/lib/storage/local-storage'

interface StoredExpansion {
  turns: string[]
  groups: string[]
  lastAccessed: number
}

type StoredExpansions = Record<string, Partial<StoredExpansion>>

const MAX_SESSIONS = 100

/** Which cards of a session are open, also when one comes back to it. */
export function useTurnCardExpansion(sessionId: string | undefined) {
  // Read at mount only, so another session needs a fresh mount to get its own cards.
  const [stored] = useState(() => (sessionId && readAll()[sessionId]) || {})
  const [expandedTurns, setExpandedTurns] = useState<ReadonlySet<string>>(() => new Set(stored.turns))
  const [expandedActivityGroups, setExpandedActivityGroups] = useState<ReadonlySet<string>>(
    () => new Set(stored.groups),
  )
  useEffect(() => {
    if (sessionId) save(sessionId, [...expandedTurns], [...expandedActivityGroups])
  }, [sessionId, expandedTurns, expandedActivityGroups])

  const toggleTurn = (key: string, isExpanded: boolean) =>
    setExpandedTurns((keys) => {
      // Copied, because React skips an update that returns the same set.
      const next = new Set(keys)
      if (isExpanded) next.add(key)
      else next.delete(key)
      return next
    })
  return { expandedTurns, toggleTurn, expandedActivityGroups, setExpandedActivityGroups }
}

function readAll(): StoredExpansions {
  const stored = storage.get<unknown>(storage.KEYS.turnCardExpansion, {})
  return stored && typeof stored === 'object' && !Array.isArray(stored) ? (stored as StoredExpansions) : {}
}

function save(sessionId: string, turns: string[], groups: string[]): void {
  const { [sessionId]: previous, ...others } = readAll()
  const isEmpty = turns.length === 0 && groups.length === 0
  // A session with nothing open and no entry causes no write; one whose last card closes loses its
  // entry.
  if (isEmpty && !previous) return
  const all = isEmpty ? others : { ...others, [sessionId]: { turns, groups, lastAccessed: Date.now() } }
  // Sorted from oldest to newest, so the slice drops the oldest: of 101 entries the first goes. An
  // entry without a time counts as 0 and goes before the others.
  const newest = Object.entries(all)
    .sort(([, a], [, b]) => (a.lastAccessed ?? 0) - (b.lastAccessed ?? 0))
    .slice(-MAX_SESSIONS)
  storage.set(storage.KEYS.turnCardExpansion, Object.fromEntries(newest))
}
