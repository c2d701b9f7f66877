/*
 * Loads the tables of a database and hands them to React as one value that covers loading, success
 * and failure. The hook asks again when the database or the refresh value changes, and goes back
 * to the loading state in between.
 */
import { errorText } from '@lumet/core/error-text'
import type { DbTable } from '@lumet/shared/protocol/contracts/ontology'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'

export interface DbTables {
  tables: DbTable[]
  isLoading: boolean
  error?: string
}

const LOADING: DbTables = { tables: [], isLoading: true }

/**
 * Never rejects: a refused request and a thrown error both become a value with an error text, so
 * the hook can start it without a catch.
 */
async function loadTables(database: string): Promise<DbTables> {
  try {
    const answer = await window.desktopApi.listOntologyDbTables(database || undefined)
    if (answer.success) return { tables: answer.result, isLoading: false }
    return { tables: [], isLoading: false, error: answer.error || 'Failed to list tables' }
  } catch (error) {
    return { tables: [], isLoading: false, error: errorText(error) }
  }
}

/** The user's tables in a database; a new list for each change of the data sources. */
export function useDbTables(database: string): DbTables {
  const refresh = useAtomValue(dataSourceRefreshAtom)
  const [loaded, setLoaded] = useState(LOADING)
  useEffect(() => {
    // Each run of the effect has its own flag. A slow answer for the former database finds it
    // false and is dropped, instead of replacing the newer list.
    let isWanted = true
    void loadTables(database).then((answer) => isWanted && setLoaded(answer))
    return () => {
      isWanted = false
      setLoaded(LOADING)
    }
  }, [database, refresh])
  return loaded
}
