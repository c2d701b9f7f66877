/*
 * Checks what the tracer keeps, sums up and prints. The clock and the error stream are replaced by
 * variables, so durations and lines are exact.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { perf, type PerfMetric } from './performance-tracing'

let lines: string[]
let now: number
beforeEach(() => {
  lines = []
  now = 0
  // `push` gives the new length, so the comparison yields the `true` that `write` is expected to
  // return.
  vi.spyOn(process.stderr, 'write').mockImplementation((text) => lines.push(String(text)) > 0)
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  // The tracer's state belongs to the module and would otherwise carry over from test to test.
  perf.clearMetrics()
  perf.configure({ enabled: true, minDurationMs: 0, onMetric: undefined })
})

function take(name: string, duration: number): void {
  const end = perf.start(name)
  now += duration
  end()
}

test('keeps the latest metrics and durations, and counts them all', () => {
  for (let i = 1; i <= 100; i++) take('a', i)
  expect(perf.getStats().get('a')).toEqual({
    count: 100,
    totalMs: 5050,
    minMs: 1,
    maxMs: 100,
    avgMs: 50.5,
    p50Ms: 51,
    p95Ms: 96,
  })
  take('a', 200)
  // The 1 has left the last hundred durations, which are now 2 to 100 and 200, so index 50 holds
  // 52. The minimum still remembers it.
  expect(perf.getStats().get('a')).toMatchObject({ count: 101, minMs: 1, p50Ms: 52 })
  for (let i = 0; i < 900; i++) take('b', 3)
  expect(perf.getRecentMetrics()).toHaveLength(1000)
  // 101 and 900 make 1001 metrics, one too many, so the first, of 1 ms, is gone.
  expect(perf.getRecentMetrics()[0]!.duration).toBe(2)
  // Four lines of heading come first; `a` leads with 5250 ms in total against 2700.
  expect(perf.formatStatsSummary().split('\n').slice(4, 6)).toEqual([
    `a${' '.repeat(39)}     101    52.0ms    52.0ms    97.0ms`,
    `b${' '.repeat(39)}     900     3.0ms     3.0ms     3.0ms`,
  ])
})

test('writes a span with its marks and metadata', () => {
  const span = perf.span('load')
  now = 1.25
  span.mark('a')
  now = 2
  span.mark('b')
  span.setMetadata('n', 1)
  expect(span.end()).toBe(2)
  expect(lines[0]).toMatch(/^\S+Z \[PERF\] load: 2\.00ms \(a:1\.3ms → b:2\.0ms\) \{"n":1\}\n$/)
})

test('records an operation that fails, and passes its failure on', async () => {
  await expect(perf.measure('x', () => Promise.reject(new Error('no')), {})).rejects.toThrow('no')
  expect(lines[0]).toMatch(/x: 0\.00ms\n$/)
})

test('drops what is too short or ends while tracing is off', () => {
  const seen: PerfMetric[] = []
  perf.configure({ minDurationMs: 5, onMetric: (metric) => seen.push(metric) })
  take('a', 3)
  perf.setEnabled(false)
  take('a', 9)
  expect(seen).toEqual([])
  expect(lines).toEqual([])
  expect(perf.formatStatsSummary()).toBe('No performance metrics collected')
})
