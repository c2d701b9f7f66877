/*
 * Feeds SchedulerService.tick() a row of faked clock times and checks which minutes are told, and
 * from when a gap is made up for.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { SchedulerService } from './scheduler'

afterEach(() => void vi.useRealTimers())

test('each minute counts once, though the clock is put back or the process is held up', async () => {
  vi.useFakeTimers()
  const told: (string | undefined)[] = []
  const scheduler = new SchedulerService(({ since, localTime }) => {
    told.push(since === undefined ? localTime : `${localTime} since ${new Date(since).getMinutes()}`)
  })
  for (const time of ['08:59', '09:00', '08:59', '09:00', '09:01', '09:04', '09:30', '08:00', '08:01']) {
    vi.setSystemTime(new Date(`2026-07-01T${time}:00`))
    await scheduler.tick()
  }
  // 09:30 comes 26 minutes after 09:04; ten are covered, so since is 09:21.
  expect(told).toEqual(['08:59', '09:00', '09:01', '09:04 since 2', '09:30 since 21', '08:00', '08:01'])
})
