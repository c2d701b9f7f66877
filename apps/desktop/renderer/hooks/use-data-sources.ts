import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { loadUntilThere } from '@/lib/load-until-there'

/** The stored data sources, loaded again whenever somebody changed them; undefined until the first answer. */
export function useDataSources(): TavrelDataSourceRecord[] | undefined {
  const refresh = useAtomValue(dataSourceRefreshAtom)
  const [records, setRecords] = useState<TavrelDataSourceRecord[]>()
  useEffect(() => loadUntilThere(() => window.desktopApi.getTavrelDataSources(), setRecords), [refresh])
  return records
}
