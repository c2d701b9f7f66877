import { writeSync } from 'node:fs'
import { workerData } from 'node:worker_threads'
import { createStallCounter } from './stall-counter'

const LOOK_EVERY_MS = 5000
const REPORT_EVERY_MS = 30_000
const STANDARD_ERROR = 2

const beats = workerData as Int32Array
const counter = createStallCounter(LOOK_EVERY_MS, REPORT_EVERY_MS)

setInterval(() => {
  const stalledMs = counter.look(Atomics.load(beats, 0))
  // Written directly: what a thread prints otherwise waits for the one that hangs. Whoever runs the engine reads it.
  if (stalledMs) writeSync(STANDARD_ERROR, `[perf] acp agent event loop stall: max=${stalledMs}ms\n`)
}, LOOK_EVERY_MS)
