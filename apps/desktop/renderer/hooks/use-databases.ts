import { errorText } from '@lumet/core/error-text'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { parseSqlResult } from '@/lib/warehouse/sql-result'

const DATABASES = `SELECT datname FROM pg_database WHERE datallowconn = true AND has_database_privilege(datname, 'CONNECT') AND datname NOT IN ('template0','template1','tavreladmin','tavrelmonitor') ORDER BY datname`

async function loadDatabases(dataSourceId: string): Promise<string[]> {
  const answer = await window.desktopApi.executeTavrelSqlByDataSource(dataSourceId, DATABASES)
  if (!answer.success) throw new Error(answer.error)
  const { rows, error } = parseSqlResult(String(answer.result))
  if (error) throw new Error(error)
  return rows.flatMap(({ datname }) => (typeof datname === 'string' && datname ? [datname] : []))
}

/**
 * The databases of a data source, and the one that is chosen among them: at first `former`, or else the data source's own.
 * Each new `refresh` loads them again.
 */
export function useDatabases(
  source: { id: string; database?: string } | null | undefined,
  refresh: unknown,
  former?: string,
) {
  const changes = useAtomValue(dataSourceRefreshAtom)
  const [known, setKnown] = useState<{ sourceId: string; changes: number; names: string[] }>()
  const [choice, setChoice] = useState<{ sourceId: string; name: string }>()
  const [isLoading, setIsLoading] = useState(false)
  const [failure, setFailure] = useState<string>()
  const sourceId = source?.id
  useEffect(() => {
    if (!sourceId) return
    let isWanted = true
    const load = async () => {
      setIsLoading(true)
      setFailure(undefined)
      try {
        const names = await loadDatabases(sourceId)
        if (isWanted) setKnown({ sourceId, changes, names })
      } catch (error) {
        // The earlier list stays when there is no new one.
        if (isWanted) setFailure(errorText(error))
      }
      if (isWanted) setIsLoading(false)
    }
    void load()
    return () => {
      isWanted = false
    }
  }, [sourceId, refresh, changes])

  const names = known && known.sourceId === sourceId ? known.names : []
  const chosen = choice && choice.sourceId === sourceId ? choice.name : undefined
  const usual = source?.database ?? ''
  // One that was changed may lead to a server with others, of which the former list says nothing.
  const isListed = names.length > 0 && known?.changes === changes
  const isOffered = (name: string | undefined) => name !== undefined && (!isListed || names.includes(name))
  return {
    names,
    isLoading: isLoading && sourceId !== undefined && names.length === 0,
    /** Why there is no new list. */
    failure,
    /** Until the list is there, what was chosen, or the data source's own. */
    selected: [chosen, former, usual].find(isOffered) ?? names[0]!,
    select: (name: string) => sourceId && setChoice({ sourceId, name }),
  }
}
