import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'

/** The data source with which the workspace's new chats begin; undefined until it is known, null when there is none. */
export function useBoundDataSource(workspaceId: string): TavrelDataSourceRecord | null | undefined {
  const refresh = useAtomValue(dataSourceRefreshAtom)
  const [bound, setBound] = useState<{ workspaceId: string; record: TavrelDataSourceRecord | null }>()
  useEffect(() => {
    let isCurrent = true
    window.desktopApi
      .getBoundTavrelDataSource(workspaceId)
      .then((record) => {
        if (isCurrent) setBound({ workspaceId, record })
      })
      .catch((error: unknown) => console.error('Failed to load the data source of the workspace:', error))
    return () => {
      isCurrent = false
    }
  }, [workspaceId, refresh])
  return bound?.workspaceId === workspaceId ? bound.record : undefined
}
