/*
 * Measures how far the event loop is held up while a shell command floods its output in the
 * background. A 10 ms timer runs for three seconds, then its widest gap, its ticks, CPU time and
 * memory are printed; nothing is asserted.
 */
import { homedir } from 'node:os'
import { test } from 'vitest'
import { runProgram } from './tools/run-program'
import { shellCall } from './tools/run-shell-command'
import { killAllGroups } from './process-groups'

test('x', async () => {
  const { signal } = new AbortController()
  const r = await runProgram({ ...shellCall('yes "some long line of a log that goes on" & echo started'), cwd: homedir(), signal })
  console.log(r.output.length, r.isTimedOut)
  let last = performance.now()
  let worst = 0
  let ticks = 0
  const cpu = process.cpuUsage()
  // An undisturbed loop gives about 300 ticks; a worst far above 10 means that something blocked
  // it.
  const timer = setInterval(() => { const now = performance.now(); worst = Math.max(worst, now - last); last = now; ticks++ }, 10)
  await new Promise((resolve) => setTimeout(resolve, 3000))
  clearInterval(timer)
  const used = process.cpuUsage(cpu)
  console.log({ worst, ticks, cpuSeconds: (used.user + used.system) / 1e6, rss: process.memoryUsage().rss / 1e6 })
  killAllGroups()
}, 20000)
