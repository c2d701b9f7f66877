import { useMemo } from 'react'
import { MetricChart } from './MetricChart'
import { METRICS, parseMetricsTrend, type MetricTab } from './metrics'

export interface MetricChartsProps {
  /** The cloud's, for all of them. */
  answer: unknown
  tab: MetricTab
  columns: number
}

export function MetricCharts({ answer, tab, columns }: MetricChartsProps) {
  const charts = useMemo(
    () => METRICS[tab].map((metric) => ({ ...metric, trend: parseMetricsTrend(answer, metric.key) })),
    [answer, tab],
  )
  return (
    <div className="grid gap-3" style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
      {charts.map(({ key, ...chart }) => (
        <MetricChart key={key} {...chart} />
      ))}
    </div>
  )
}
