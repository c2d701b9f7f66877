import { useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { cloudInstancesAtom, selectedMonitoringInstanceAtom, type CloudInstance } from '@/atoms/monitoring'
import { callCloudTool } from '@/lib/warehouse/cloud-tools'

export interface CloudNode {
  /** "master" or "segment", among others. */
  NodeType?: string
  /** "UP" when it is healthy. */
  NodeStatus?: string
}

export interface DiagnosisSummary {
  Items?: CloudNode[]
}

/**
 * The health of an instance's nodes. The last one known stays when there is no new one. What the instance tells of itself
 * goes into the list beside, which may have been read long ago; and when the list says that it stopped or runs again, its
 * nodes are asked, too.
 */
export function useDiagnosis(instanceId: string, status: string | undefined) {
  const [known, setKnown] = useState<{ summary: DiagnosisSummary; at: number }>()
  const [refreshes, setRefreshes] = useState(0)
  const [lastRead, setLastRead] = useState<number>()
  const changes = useAtomValue(dataSourceRefreshAtom)
  const setInstances = useSetAtom(cloudInstancesAtom)
  const setSelected = useSetAtom(selectedMonitoringInstanceAtom)
  useEffect(() => {
    let isWanted = true
    const args = { instance_id: instanceId }
    void callCloudTool<CloudInstance>('get_instance_info', args).then(({ data }) => {
      if (data?.DBInstanceId !== instanceId) return
      const renew = (each: CloudInstance) => (each.DBInstanceId === instanceId ? data : each)
      setInstances((all) => all.map(renew))
      setSelected((selected) => selected && renew(selected))
    })
    void callCloudTool<DiagnosisSummary>('get_diagnosis_summary', args).then(({ data }) => {
      if (!isWanted) return
      if (data) setKnown({ summary: data, at: Date.now() })
      setLastRead(refreshes)
    })
    return () => {
      isWanted = false
    }
  }, [instanceId, status, changes, refreshes, setInstances, setSelected])
  return {
    ...known,
    isLoading: lastRead !== refreshes,
    refresh: () => setRefreshes((count) => count + 1),
  }
}
