import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'

/** The stored data sources, loaded again whenever somebody changed them; undefined until the first answer. */
export function useDataSources(): TavrelDataSourceRecord[] | undefined {
  const refresh = useAtomValue(dataSourceRefreshAtom)
  const [records, setRecords] = useState<TavrelDataSourceRecord[]>()
  useEffect(() => {
    let isCurrent = true
    window.desktopApi
      .getTavrelDataSources()
      .then((loaded) => {
        if (isCurrent) setRecords(loaded)
      })
      .catch((error: unknown) => console.error('Failed to load data sources:', error))
    return () => {
      isCurrent = false
    }
  }, [refresh])
  return records
}
