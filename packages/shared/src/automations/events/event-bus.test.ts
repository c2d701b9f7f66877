/*
 * Holds WorkspaceEventBus to its limit for each event name and to the order of its handlers.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { WorkspaceEventBus } from './event-bus'

afterEach(() => void vi.useRealTimers())

test('the minute’s limit ends with the minute, and when the clock is put back', async () => {
  vi.useFakeTimers({ now: 1_000_000_000 })
  const bus = new WorkspaceEventBus()
  const handler = vi.fn()
  bus.onAny(handler)
  const emitMany = async () => {
    handler.mockClear()
    for (let i = 0; i < 15; i++) await bus.emit('LabelAdd', {} as never)
    return handler.mock.calls.length
  }
  // Of 15 events, 10 pass. The fake clock stands still, so the next round finds the same window
  // full.
  expect(await emitMany()).toBe(10)
  expect(await emitMany()).toBe(0)
  // Exactly 60,000 ms on, the window is over.
  vi.setSystemTime(Date.now() + 60_000)
  expect(await emitMany()).toBe(10)
  // The window now starts an hour ahead of the clock, and must not block until then.
  vi.setSystemTime(Date.now() - 3_600_000)
  expect(await emitMany()).toBe(10)
})

test('handlers of one event come first, until they are taken back', async () => {
  const bus = new WorkspaceEventBus('w')
  const heard: unknown[] = []
  bus.onAny((event) => heard.push(event))
  const stop = bus.on('FlagChange', ({ isFlagged }) => heard.push(isFlagged))
  expect([bus.getHandlerCount(), bus.getHandlerCount('FlagChange')]).toEqual([2, 1])
  const payload = { workspaceId: 'w', timestamp: 0, isFlagged: true }
  await bus.emit('FlagChange', payload)
  stop()
  await bus.emit('FlagChange', payload)
  // The first event reaches `on` before the earlier `onAny`; after `stop`, only `onAny` hears.
  expect(heard).toEqual([true, 'FlagChange', 'FlagChange'])
})
