/*
 * Draws one metric as a line chart, or says that there is no data. toOption turns the series into
 * chart options, and toMarks splits the points at gaps and decides which stretches need visible
 * dots. The component hands these options to drawChart in an effect, which runs again when the
 * series, the unit, the span or the theme changes. Screen readers get the newest values as the
 * chart's label.
 */
import { useIsDark } from '@lumet/ui/lib/use-is-dark'
import { drawChart } from '@lumet/ui/markdown/blocks/draw-chart'
import { useEffect, useRef } from 'react'
import type { Metric, MetricPoint, MetricSeries } from './metrics'
import type { TimeSpan } from './time-range'

/** Measurements that lie so close together, or alone, make no line that one could see: each is drawn as a point. */
function toMarks(points: MetricPoint[], shortestLine: number) {
  // Stretches between gaps. The points a, b, null, c become [a, b], [null] and [c]: the null stays
  // in the data, so the line breaks there.
  const runs: MetricPoint[][] = [[]]
  for (const point of points) {
    if (point[1] === null) runs.push([point], [])
    else runs.at(-1)!.push(point)
  }
  return runs.flatMap((run) => {
    // The first and last times of the run. An empty run, as left after a null at the end, gives 0
    // for both and adds nothing to the result.
    const [start, end] = [run[0], run.at(-1)].map((point) => point?.[0] ?? 0) as [number, number]
    // With a span of one hour, shortestLine is 36 seconds: measurements covering 30 seconds get
    // circles, while those covering five minutes are drawn as a bare line.
    const symbol = end - start < shortestLine ? 'circle' : 'none'
    return run.map((value) => ({ value, symbol }))
  })
}

function toOption(series: MetricSeries[], unit: string, [min, max]: TimeSpan): Record<string, unknown> {
  // The server's clock may be ahead.
  const latest = series.flatMap(({ points }) => points.at(-1)?.[0] ?? [])
  // Gaps count as 0 here and don't matter. A single fractional value in one series is enough to
  // allow fractional steps on the axis.
  const isWhole = series.every(({ points }) => points.every(([, value]) => Number.isInteger(value ?? 0)))
  return {
    animation: false,
    grid: { left: 4, right: 12, top: 40, bottom: 4 },
    legend: { right: 8, top: 4, icon: 'rect', itemWidth: 12, itemHeight: 3, textStyle: { fontSize: 11 } },
    tooltip: {
      trigger: 'axis',
      // A gap has no number and shows a dash, while 3 shows as 3.00, both followed by the unit.
      valueFormatter: (value: unknown) => (typeof value === 'number' ? value.toFixed(2) : '—') + unit,
    },
    xAxis: {
      type: 'time',
      min,
      max: Math.max(max, ...latest),
      splitNumber: 4,
      axisLabel: { hideOverlap: true },
    },
    // Nobody has 0.2 connections.
    yAxis: { type: 'value', scale: true, ...(isWhole && { minInterval: 1 }) },
    series: series.map(({ name, role, points }) => ({
      type: 'line',
      name: role || name,
      data: toMarks(points, (max - min) / 100),
      showAllSymbol: true,
      lineStyle: { width: 1.5 },
      areaStyle: { opacity: 0.08 },
      emphasis: { focus: 'series' },
    })),
  }
}

/** Who hears the page gets the newest values. */
const describeLatest = (series: MetricSeries[], unit: string) =>
  series.map(({ name, role, points }) => `${role || name} ${points.at(-1)?.[1] ?? '—'}${unit}`).join(', ')

export interface MetricChartProps extends Pick<Metric, 'title' | 'unit'> {
  series: MetricSeries[]
  span: TimeSpan
}

export function MetricChart({ title, unit = '', series, span }: MetricChartProps) {
  const box = useRef<HTMLDivElement>(null)
  const isDark = useIsDark()
  // Also true without series or points, as every() holds for an empty list. The box is then not
  // rendered, and the effect finds no element to draw in.
  const isEmpty = series.every(({ points }) => points.every(([, value]) => value === null))
  // What drawChart returns becomes the effect's cleanup. Dependencies are compared by identity, so
  // a parent that passes a new series or span array on each render causes a redraw each time.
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
        <div ref={box} role="img" aria-label={describeLatest(series, unit)} className="h-50 w-full" />
      )}
    </section>
  )
}
