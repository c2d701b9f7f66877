import { useEffect, useState } from 'react'
import { callCloudTool } from '@/lib/cloud-tools'

export interface CloudNode {
  /** "master" or "segment", among others. */
  NodeType?: string
  /** "UP" when it is healthy. */
  NodeStatus?: string
}

export interface DiagnosisSummary {
  Items?: CloudNode[]
}

/** The health of an instance's nodes. The last one known stays when there is no new one. */
export function useDiagnosis(instanceId: string) {
  const [summary, setSummary] = useState<DiagnosisSummary>()
  const [refreshes, setRefreshes] = useState(0)
  const [lastRead, setLastRead] = useState<number>()
  useEffect(() => {
    let isWanted = true
    const args = { instance_id: instanceId }
    void callCloudTool<DiagnosisSummary>('get_diagnosis_summary', args).then(({ data }) => {
      if (!isWanted) return
      if (data) setSummary(data)
      setLastRead(refreshes)
    })
    return () => {
      isWanted = false
    }
  }, [instanceId, refreshes])
  return {
    summary,
    isLoading: lastRead !== refreshes,
    refresh: () => setRefreshes((count) => count + 1),
  }
}
