/*
 * Times one session switch at a time and keeps the finished ones for statistics. A start puts a
 * record in `pending`, marks add elapsed times to it, and the end moves it to `recent`, from which
 * the figures are computed. Marks and ends for a session other than the pending one are ignored.
 * No switch can start until `init` has been called with true.
 */
import { perfLog } from './renderer-log'

export interface SessionSwitchMetric {
  sessionId: string
  startTime: number
  marks: { name: string; elapsed: number }[]
  endTime?: number
  duration?: number
}

export interface SessionSwitchStats {
  count: number
  avgMs: number
  p50Ms: number
  p95Ms: number
  minMs: number
  maxMs: number
}

const MAX_RECENT_METRICS = 50

let isOn = false
/** The user goes on to another session: only the last one that was picked counts. */
let pending: SessionSwitchMetric | undefined
let recent: SessionSwitchMetric[] = []

const shortId = (sessionId: string) => `${sessionId.slice(0, 8)}...`

/** How long it takes from a click on a session until its chat is drawn. Measured in debug mode only. */
export const rendererPerf = {
  init(isDebug: boolean): void {
    isOn = isDebug
    if (isOn) perfLog.info('Renderer performance tracking enabled')
  },

  isEnabled: (): boolean => isOn,

  startSessionSwitch(sessionId: string): void {
    if (!isOn) return
    pending = { sessionId, startTime: performance.now(), marks: [] }
    perfLog.info(`${shortId(sessionId)} session-list.tap: 0.0ms`)
  },

  markSessionSwitch(sessionId: string, name: string): void {
    // With nothing pending the left side is undefined, which differs from any id, so this also
    // covers switches that were never started.
    if (pending?.sessionId !== sessionId) return
    const elapsed = performance.now() - pending.startTime
    pending.marks.push({ name, elapsed })
    perfLog.info(`${shortId(sessionId)} ${name}: ${elapsed.toFixed(1)}ms`)
  },

  endSessionSwitch(sessionId: string): number | undefined {
    if (pending?.sessionId !== sessionId) return undefined
    const endTime = performance.now()
    const duration = endTime - pending.startTime
    const marks = pending.marks.map(({ name, elapsed }) => `${name}:${elapsed.toFixed(0)}ms`).join(' → ')
    // The negative slice keeps the newest 50, so the oldest drops out first.
    recent = [...recent, { ...pending, endTime, duration }].slice(-MAX_RECENT_METRICS)
    pending = undefined
    perfLog.info(`Session switch complete: ${duration.toFixed(1)}ms${marks && ` (${marks})`}`)
    return duration
  },

  getRecentMetrics: (): SessionSwitchMetric[] => [...recent],

  getStats(): SessionSwitchStats | undefined {
    // Without the comparator, sort would compare as text and put 100 before 20.
    const times = recent.map(({ duration = 0 }) => duration).sort((a, b) => a - b)
    const count = times.length
    if (count === 0) return undefined
    // The percentiles pick a measured time, without interpolation: of 10, 20, 30 and 40, p50 is
    // index 2, so 30, and p95 is index 3, so 40.
    return {
      count,
      avgMs: times.reduce((sum, time) => sum + time, 0) / count,
      p50Ms: times[Math.floor(count * 0.5)]!,
      p95Ms: times[Math.floor(count * 0.95)]!,
      minMs: times[0]!,
      maxMs: times[count - 1]!,
    }
  },

  clear(): void {
    pending = undefined
    recent = []
  },
}
