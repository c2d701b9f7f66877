/*
 * Counts how many tables are built and remembers the last result in local storage, so a number can
 * be shown before a new check is made.
 */
import type { OntologyCompletenessResult } from '@lumet/shared/protocol/contracts/ontology'
import { useCallback, useState } from 'react'

type Completeness = Pick<OntologyCompletenessResult, 'total' | 'done' | 'isUnfinished'>

interface CompletenessCache extends OntologyCompletenessResult {
  dataSourceId: string
  database: string
  timestamp: number
}

function readCache(key: string): CompletenessCache | undefined {
  try {
    // A missing entry is parsed as `null` and broken JSON throws; both end as undefined, like an
    // entry without numeric counts.
    const cache = JSON.parse(localStorage.getItem(key) ?? 'null') as CompletenessCache | null
    return typeof cache?.total === 'number' && typeof cache.done === 'number' ? cache : undefined
  } catch {
    return undefined
  }
}

/** How many tables the graph has of those that there are. The last count of a workspace is there at once. */
export function useCompleteness(workspaceId: string, dataSourceId: string, database: string) {
  // One entry per workspace: a check of another database replaces it, so the stored ids are
  // compared before the counts are used.
  const key = `ontologyCompleteness_${workspaceId}`
  const [counts, setCounts] = useState<Completeness | undefined>(() => {
    const cache = readCache(key)
    return cache?.database === database && cache.dataSourceId === dataSourceId ? cache : undefined
  })
  const check = useCallback(async (): Promise<Completeness> => {
    const found = await window.desktopApi.checkOntologyCompleteness(database || undefined)
    setCounts(found)
    const cache: CompletenessCache = { ...found, dataSourceId, database, timestamp: Date.now() }
    localStorage.setItem(key, JSON.stringify(cache))
    // Returned as well as stored, because a caller needs the numbers before the next render.
    return found
  }, [key, dataSourceId, database])
  return { counts, check }
}
