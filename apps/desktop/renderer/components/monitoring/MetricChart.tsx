import { useIsDark } from '@lumet/ui/lib/use-is-dark'
import { drawChart } from '@lumet/ui/markdown/blocks/draw-chart'
import { useEffect, useRef } from 'react'
import type { Metric, MetricTrend } from './metrics'

const SHOWN_LABELS = 5

type Values = (number | null)[]

/** A line needs two neighbours: a value without any is drawn as a point. */
const toPoints = (values: Values) =>
  values.map((value, i) => ({
    value,
    symbol: (values[i - 1] ?? values[i + 1] ?? null) === null ? 'circle' : 'none',
  }))

function toOption({ series, timeLabels }: MetricTrend, unit: string): Record<string, unknown> {
  const isWhole = series.every(({ values }) => values.every((value) => Number.isInteger(value ?? 0)))
  return {
    animation: false,
    grid: { left: 4, right: 12, top: 40, bottom: 4 },
    legend: { right: 8, top: 4, icon: 'rect', itemWidth: 12, itemHeight: 3, textStyle: { fontSize: 11 } },
    tooltip: {
      trigger: 'axis',
      valueFormatter: (value: unknown) => (typeof value === 'number' ? value.toFixed(2) : '—') + unit,
    },
    xAxis: {
      type: 'category',
      data: timeLabels,
      boundaryGap: false,
      axisLabel: {
        interval: Math.max(1, Math.floor(timeLabels.length / SHOWN_LABELS)) - 1,
        hideOverlap: true,
        alignMinLabel: 'left',
        alignMaxLabel: 'right',
      },
    },
    // Nobody has 0.2 connections.
    yAxis: { type: 'value', scale: true, ...(isWhole && { minInterval: 1 }) },
    series: series.map(({ name, role, values }) => ({
      type: 'line',
      name: role || name,
      data: toPoints(values),
      showAllSymbol: true,
      lineStyle: { width: 1.5 },
      areaStyle: { opacity: 0.08 },
      emphasis: { focus: 'series' },
    })),
  }
}

export interface MetricChartProps extends Pick<Metric, 'title' | 'unit'> {
  trend: MetricTrend
}

export function MetricChart({ title, unit = '', trend }: MetricChartProps) {
  const box = useRef<HTMLDivElement>(null)
  const isDark = useIsDark()
  const isEmpty = trend.series.every(({ values }) => values.every((value) => value === null))
  useEffect(
    () => (box.current ? drawChart(box.current, toOption(trend, unit), isDark) : undefined),
    [trend, unit, isDark],
  )
  return (
    <section className="relative min-w-0 rounded-lg border border-border">
      <h3 className="absolute top-2 left-3 text-xs font-medium">{title}</h3>
      {isEmpty ? (
        <p className="grid h-50 place-items-center text-xs text-muted-foreground">No data</p>
      ) : (
        <div ref={box} className="h-50 w-full" />
      )}
    </section>
  )
}
