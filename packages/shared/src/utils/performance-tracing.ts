/*
 * Measures how long named operations take and keeps the results in memory shared by the whole
 * process. The ways to time something differ only in how they take the start time; they all end in
 * `record`, which works out the duration and decides whether it counts. A metric that counts goes
 * into the list of recent ones, then into the statistics of its name, then to the callback, and
 * last to the error stream.
 */
import { isDebugEnabled, isTerminalQuiet } from '@lumet/core/debug-switch'

const RECENT_METRICS = 1000
/**
 * The percentiles rest on these alone, while count, total, average, minimum and maximum cover
 * everything since the last clearing.
 */
const RECENT_DURATIONS = 100

type Metadata = Record<string, unknown>

export interface PerfMark {
  name: string
  time: number
  /** Milliseconds since the span started. */
  elapsed: number
}

/**
 * Both times are readings of `performance.now()`, in milliseconds, and not dates.
 */
export interface PerfMetric {
  name: string
  startTime: number
  endTime: number
  duration: number
  marks: PerfMark[]
  metadata?: Metadata
}

export interface PerfStats {
  count: number
  totalMs: number
  minMs: number
  maxMs: number
  avgMs: number
  p50Ms: number
  p95Ms: number
}

export interface PerfConfig {
  enabled: boolean
  /** Shorter metrics are dropped. */
  minDurationMs: number
  /**
   * Called synchronously, once the metric is stored and before its line is written.
   */
  onMetric?: (metric: PerfMetric) => void
}

export interface PerfSpan {
  mark(name: string): void
  setMetadata(key: string, value: unknown): void
  elapsed(): number
  /** Records the span and gives its duration. */
  end(): number
}

const config: PerfConfig = { enabled: false, minDurationMs: 0 }
const recentMetrics: PerfMetric[] = []
const statsByName = new Map<string, { stats: PerfStats; durations: number[] }>()

/**
 * With debugging on, tracing stays on even after it was switched off in the configuration.
 */
function isPerfEnabled(): boolean {
  return config.enabled || isDebugEnabled()
}

export function setPerfEnabled(enabled: boolean): void {
  config.enabled = enabled
}

/**
 * Keys left out keep their values, but one given as undefined is copied too: that is how a
 * callback is taken away.
 */
function configurePerfTracking(changes: Partial<PerfConfig>): void {
  Object.assign(config, changes)
}

/** Starts a timer; each call of what it gives records a metric and gives its duration. */
function start(name: string, metadata?: Metadata): () => number {
  const startTime = performance.now()
  return () => record({ name, startTime, marks: [], metadata })
}

async function measure<T>(name: string, work: () => Promise<T>, metadata?: Metadata): Promise<T> {
  const end = start(name, metadata)
  try {
    // Without `await`, the `finally` block would run as soon as the promise exists, and the work
    // itself would not be timed.
    return await work()
  } finally {
    end()
  }
}

function measureSync<T>(name: string, work: () => T, metadata?: Metadata): T {
  const end = start(name, metadata)
  try {
    return work()
  } finally {
    end()
  }
}

function span(name: string, givenMetadata?: Metadata): PerfSpan {
  const startTime = performance.now()
  const marks: PerfMark[] = []
  // A copy, so that `setMetadata` leaves the caller's object as it was.
  const metadata = { ...givenMetadata }
  return {
    mark(markName) {
      const time = performance.now()
      marks.push({ name: markName, time, elapsed: time - startTime })
    },
    setMetadata(key, value) {
      metadata[key] = value
    },
    elapsed: () => performance.now() - startTime,
    end: () =>
      record({ name, startTime, marks, metadata: Object.keys(metadata).length > 0 ? metadata : undefined }),
  }
}

function record(started: Omit<PerfMetric, 'endTime' | 'duration'>): number {
  const endTime = performance.now()
  const duration = endTime - started.startTime
  // Judged at the end and not at the start, so an operation begun while tracing was off is still
  // recorded if it is on by now. The caller gets the duration either way.
  if (!isPerfEnabled() || duration < config.minDurationMs) return duration
  const metric = { ...started, endTime, duration }
  recentMetrics.push(metric)
  if (recentMetrics.length > RECENT_METRICS) recentMetrics.shift()
  addToStats(metric)
  config.onMetric?.(metric)
  if (!isTerminalQuiet()) process.stderr.write(`${formatMetric(metric)}\n`)
  return duration
}

function addToStats({ name, duration }: PerfMetric): void {
  const entry = statsByName.get(name)
  const durations = [...(entry?.durations ?? []), duration].slice(-RECENT_DURATIONS)
  const ascending = durations.toSorted((a, b) => a - b)
  // A share below 1 keeps the index inside the list. With ten durations, 0.5 gives index 5, the
  // sixth shortest, and 0.95 gives index 9, the longest.
  const percentile = (share: number) => ascending[Math.floor(ascending.length * share)]!
  // Starting from Infinity lets the first duration become the minimum.
  const { count, totalMs, minMs, maxMs } = entry?.stats ?? { count: 0, totalMs: 0, minMs: Infinity, maxMs: 0 }
  const stats = {
    count: count + 1,
    totalMs: totalMs + duration,
    minMs: Math.min(minMs, duration),
    maxMs: Math.max(maxMs, duration),
    avgMs: (totalMs + duration) / (count + 1),
    p50Ms: percentile(0.5),
    p95Ms: percentile(0.95),
  }
  statsByName.set(name, { stats, durations })
}

function formatMetric({ name, duration, marks, metadata }: PerfMetric): string {
  const steps = marks.map((mark) => `${mark.name}:${mark.elapsed.toFixed(1)}ms`).join(' → ')
  const details = metadata && Object.keys(metadata).length > 0 ? ` ${JSON.stringify(metadata)}` : ''
  // Without marks this is the empty string, so no empty brackets are printed.
  const marksText = steps && ` (${steps})`
  return `${new Date().toISOString()} [PERF] ${name}: ${duration.toFixed(2)}ms${marksText}${details}`
}

function formatStatsSummary(): string {
  if (statsByName.size === 0) return 'No performance metrics collected'
  const rule = '─'.repeat(80)
  const row = (name: string, count: string, ...times: string[]) =>
    name.padEnd(40) + count.padStart(8) + times.map((time) => time.padStart(10)).join('')
  // The name with the largest total comes first, which need not be the one with the slowest single
  // call.
  const rows = [...perf.getStats()]
    .sort(([, a], [, b]) => b.totalMs - a.totalMs)
    .map(([name, { count, avgMs, p50Ms, p95Ms }]) =>
      row(name, String(count), ...[avgMs, p50Ms, p95Ms].map((ms) => `${ms.toFixed(1)}ms`)),
    )
  const header = row('Operation', 'Count', 'Avg', 'P50', 'P95')
  return ['Performance Summary:', rule, header, rule, ...rows, rule].join('\n')
}

/** Times named operations. Costs little while it is off. */
export const perf = {
  start,
  measure,
  measureSync,
  span,
  // Each statistic is copied, so a caller can change what it gets without touching the stored
  // numbers.
  getStats: () => new Map([...statsByName].map(([name, { stats }]) => [name, { ...stats }])),
  // Only the list is copied; the metrics in it are the stored objects.
  getRecentMetrics: () => [...recentMetrics],
  clearMetrics() {
    recentMetrics.length = 0
    statsByName.clear()
  },
  formatStatsSummary,
  configure: configurePerfTracking,
  setEnabled: setPerfEnabled,
  isEnabled: isPerfEnabled,
}
