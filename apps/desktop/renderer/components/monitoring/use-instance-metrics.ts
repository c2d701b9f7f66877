import { serverNow } from '@lumet/ui/lib/server-clock'
import { useAtomValue } from 'jotai'
import { useEffect, useRef, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { callCloudTool, type CloudAnswer } from '@/lib/warehouse/cloud-tools'
import { METRICS, type MetricTab } from './metrics'
import { spanOf, type TimeRange, type TimeSpan } from './time-range'

/** How long an answer is shown again without asking. */
const FRESHNESS_MS = 30_000

const cacheKeyFor = (tab: MetricTab, { minutes, custom }: TimeRange): string =>
  custom ? `${tab}:custom:${custom.start}:${custom.end}` : `${tab}:${minutes}`

const toMoment = (localTime: string) => new Date(localTime).toISOString()

/** The measurements of one instance, for the charts of one tab. */
export function useInstanceMetrics(instanceId: string, tab: MetricTab, range: TimeRange) {
  const cache = useRef(new Map<string, { data: unknown; at: number }>())
  const [refreshes, setRefreshes] = useState(0)
  const [renewals, setRenewals] = useState(0)
  const [shown, setShown] = useState<CloudAnswer<unknown> & { wanted: string; span: TimeSpan; at: number }>()
  // It may lead to another server from then on. What is shown stays until that one has answered.
  const changes = useAtomValue(dataSourceRefreshAtom)
  const key = `${changes} ${cacheKeyFor(tab, range)}`
  const wanted = `${refreshes} ${cacheKeyFor(tab, range)}`
  const { minutes } = range
  const { start, end } = range.custom ?? {}
  useEffect(() => {
    let isWanted = true
    const load = async () => {
      const getSpan = () =>
        spanOf({ minutes, custom: start && end ? { start, end } : undefined }, serverNow())
      const kept = cache.current.get(key)
      if (kept && Date.now() - kept.at < FRESHNESS_MS) return setShown({ ...kept, wanted, span: getSpan() })
      const { data, error } = await callCloudTool<unknown>('get_instance_metrics', {
        instance_id: instanceId,
        key: METRICS[tab].map((metric) => metric.key).join(','),
        // With its zone: the server may be in another than this window.
        ...(start && end ? { start_time: toMoment(start), end_time: toMoment(end) } : { minutes }),
      })
      if (error === undefined) cache.current.set(key, { data, at: Date.now() })
      if (isWanted) setShown({ data, error, wanted, span: getSpan(), at: Date.now() })
    }
    void load()
    return () => {
      isWanted = false
    }
  }, [instanceId, tab, minutes, start, end, key, wanted, renewals])

  const askAnew = (count: typeof setRefreshes) => {
    cache.current.delete(key)
    count((before) => before + 1)
  }
  const isLoading = shown?.wanted !== wanted
  return {
    isLoading,
    data: isLoading ? undefined : shown.data,
    span: shown?.span,
    at: isLoading ? undefined : shown.at,
    error: isLoading ? undefined : shown.error,
    refresh: () => askAnew(setRefreshes),
    /** What is shown, and how far somebody has scrolled in it, stays until there is an answer. */
    renew: () => askAnew(setRenewals),
  }
}
