import { useIsDark } from '@lumet/ui/lib/use-is-dark'
import { drawChart } from '@lumet/ui/markdown/blocks/draw-chart'
import { useEffect, useRef } from 'react'
import type { Metric, MetricPoint, MetricSeries } from './metrics'
import type { TimeSpan } from './time-range'

/** A line needs two neighbours: a value without any is drawn as a point. */
const toMarks = (points: MetricPoint[]) =>
  points.map((value, i) => ({
    value,
    symbol: (points[i - 1]?.[1] ?? points[i + 1]?.[1] ?? null) === null ? 'circle' : 'none',
  }))

function toOption(series: MetricSeries[], unit: string, [min, max]: TimeSpan): Record<string, unknown> {
  const isWhole = series.every(({ points }) => points.every(([, value]) => Number.isInteger(value ?? 0)))
  return {
    animation: false,
    grid: { left: 4, right: 12, top: 40, bottom: 4 },
    legend: { right: 8, top: 4, icon: 'rect', itemWidth: 12, itemHeight: 3, textStyle: { fontSize: 11 } },
    tooltip: {
      trigger: 'axis',
      valueFormatter: (value: unknown) => (typeof value === 'number' ? value.toFixed(2) : '—') + unit,
    },
    xAxis: { type: 'time', min, max, splitNumber: 4, axisLabel: { hideOverlap: true } },
    // Nobody has 0.2 connections.
    yAxis: { type: 'value', scale: true, ...(isWhole && { minInterval: 1 }) },
    series: series.map(({ name, role, points }) => ({
      type: 'line',
      name: role || name,
      data: toMarks(points),
      showAllSymbol: true,
      lineStyle: { width: 1.5 },
      areaStyle: { opacity: 0.08 },
      emphasis: { focus: 'series' },
    })),
  }
}

export interface MetricChartProps extends Pick<Metric, 'title' | 'unit'> {
  series: MetricSeries[]
  span: TimeSpan
}

export function MetricChart({ title, unit = '', series, span }: MetricChartProps) {
  const box = useRef<HTMLDivElement>(null)
  const isDark = useIsDark()
  const isEmpty = series.every(({ points }) => points.every(([, value]) => value === null))
  useEffect(
    () => (box.current ? drawChart(box.current, toOption(series, unit, span), isDark) : undefined),
    [series, unit, span, isDark],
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
