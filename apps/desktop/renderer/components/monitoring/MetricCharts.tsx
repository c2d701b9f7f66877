/*
 * Renders the charts of one metrics tab in a grid, all fed from a single answer that is parsed per
 * metric key. Whatever reasons readUnseen finds in that answer are listed above them.
 */
import { useMemo } from 'react'
import { MetricChart } from './MetricChart'
import { METRICS, parseMetricsTrend, readUnseen, type MetricTab } from './metrics'
import type { TimeSpan } from './time-range'

export interface MetricChartsProps {
  /** The cloud's, for all of them. */
  answer: unknown
  span: TimeSpan
  tab: MetricTab
  columns: number
}

export function MetricCharts({ answer, span, tab, columns }: MetricChartsProps) {
  // Keeps the parsed series the same between renders, so changing the number of columns doesn't
  // make MetricChart draw again.
  const charts = useMemo(
    () => METRICS[tab].map((metric) => ({ ...metric, series: parseMetricsTrend(answer, metric.key) })),
    [answer, tab],
  )
  return (
    <>
      {readUnseen(answer).map((reason) => (
        <p key={reason} className="pb-3 text-xs text-muted-foreground">
          {reason}
        </p>
      ))}
      <div className="grid gap-3" style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
        {charts.map(({ key, ...chart }) => (
          <MetricChart key={key} span={span} {...chart} />
        ))}
      </div>
    </>
  )
}
