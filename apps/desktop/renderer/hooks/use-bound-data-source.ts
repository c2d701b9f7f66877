import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { loadUntilThere } from '@/lib/load-until-there'

/** The data source with which the workspace's new chats begin; undefined until it is known, null when there is none. */
export function useBoundDataSource(workspaceId: string): TavrelDataSourceRecord | null | undefined {
  const refresh = useAtomValue(dataSourceRefreshAtom)
  const [bound, setBound] = useState<{ workspaceId: string; record: TavrelDataSourceRecord | null }>()
  useEffect(
    () =>
      loadUntilThere(
        () => window.desktopApi.getBoundTavrelDataSource(workspaceId),
        (record) => setBound({ workspaceId, record }),
      ),
    [workspaceId, refresh],
  )
  return bound?.workspaceId === workspaceId ? bound.record : undefined
}
