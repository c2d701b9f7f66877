/*
 * Names the metrics that each tab charts, and turns the cloud's untyped answers into lines of
 * points. `parseMetricsTrend` finds the entry of one chart by its exact key, and `readPoint` reads
 * the single measurements. Parts of an unexpected shape count as empty, so a chart without data
 * gets an empty list and not an exception.
 */
import { isRecord } from '@lumet/core/is-record'

export interface Metric {
  /** As the cloud names it. */
  key: string
  title: string
  unit?: string
}

export type MetricTab = 'instance' | 'node'

/** In the order in which their charts stand. */
export const METRICS: Record<MetricTab, Metric[]> = {
  instance: [
    { key: 'tavrel_conn_count', title: '实例连接数' },
    { key: 'tavrel_conn_active', title: '活跃连接数' },
    { key: 'tavrel_conn_idle', title: '空闲连接数' },
    { key: 'tavrel_qps', title: 'QPS (次/秒)' },
    { key: 'tavrel_tps', title: 'TPS (次/秒)' },
    { key: 'tavrel_query_rt', title: '查询平均响应时间', unit: 'ms' },
    { key: 'tavrel_insert_rt', title: '写入平均响应时间', unit: 'ms' },
    { key: 'tavrel_query_failure_percent', title: '查询失败率', unit: '%' },
    { key: 'tavrel_insert_failure_percent', title: '写入失败率', unit: '%' },
  ],
  node: [
    { key: 'node_cpu_used_percent', title: 'CPU 使用率', unit: '%' },
    { key: 'node_mem_used_percent', title: '内存使用率', unit: '%' },
    { key: 'node_mem_used_gb', title: '内存使用量', unit: 'GB' },
    { key: 'node_disk_iops_percent', title: 'IO 使用率', unit: '%' },
    { key: 'node_disk_usage_percent', title: '存储水位', unit: '%' },
    { key: 'node_disk_used_mb', title: '存储使用量', unit: 'MB' },
  ],
}

/** In milliseconds; null is a gap. */
export type MetricPoint = [time: number, value: number | null]

export interface MetricSeries {
  name: string
  role: string
  points: MetricPoint[]
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Why some charts may be empty, in the server's words. */
export function readUnseen(answer: unknown): string[] {
  // An entry that is not text becomes an empty string and keeps its place in the list.
  return listOf(isRecord(answer) && answer.unseen).map(textOf)
}

/**
 * Gives a list of one point or of none, so that `flatMap` leaves out an entry whose time can't be
 * read.
 */
function readPoint(entry: unknown): MetricPoint[] {
  const [when, measured] = isRecord(entry) ? listOf(entry.Point) : []
  const time = Date.parse(textOf(when))
  // `parseFloat` takes the number at the beginning and ignores what follows: "12.5 ms" gives 12.5.
  // A "-" gives NaN, which becomes null below, so the time stays and the line has a gap there.
  const value = parseFloat(String(measured))
  return Number.isNaN(time) ? [] : [[time, Number.isFinite(value) ? value : null]]
}

/** The lines of one chart, from the cloud's answer for all of them. */
export function parseMetricsTrend(answer: unknown, key: string): MetricSeries[] {
  // Entries that are not records are dropped first, since the search below takes `Name` out of
  // each.
  const entries = isRecord(answer) ? listOf(answer.PerformanceKeys).filter(isRecord) : []
  return listOf(entries.find(({ Name }) => Name === key)?.Series)
    .filter(isRecord)
    .filter(({ Values }) => Array.isArray(Values))
    .map(({ Name, Role, Values }) => ({
      name: textOf(Name),
      role: textOf(Role),
      points: listOf(Values).flatMap(readPoint),
    }))
}
