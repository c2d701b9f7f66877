/*
 * Drives `WeComConnection` through outages with fake timers and a fake client. Each `connect()`
 * records its client in `platform.clients`, so the length of that list counts the attempts, the
 * first connection included. `platform.isUp` decides whether an attempt succeeds.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WeComConnection } from './connection'

/**
 * Hoisted because the mock factory below runs before the module's ordinary constants exist.
 */
const platform = vi.hoisted(() => ({ isUp: true, clients: [] as EventEmitter[] }))

vi.mock('@wecom/aibot-node-sdk', () => ({
  WSClient: class extends EventEmitter {
    connect() {
      platform.clients.push(this)
      // The outcome comes after `connect()` has returned, so listeners added right after the call
      // still hear it.
      queueMicrotask(() =>
        platform.isUp ? this.emit('authenticated') : this.emit('error', new Error('down')),
      )
    }
    disconnect() {}
  },
}))

// Fake timers don't reach these.
vi.mock('node:timers/promises', () => ({
  // The global `setTimeout` is looked up at each call, so these pauses follow the fake clock.
  setTimeout: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms)),
}))

const MINUTE = 60_000
let log: string[]
let connection: WeComConnection

beforeEach(async () => {
  vi.useFakeTimers()
  log = []
  // Changes the object in place, since the mocked class holds on to this very one.
  Object.assign(platform, { isUp: true, clients: [] })
  const settings = { botId: 'bot', secret: 'secret' }
  connection = new WeComConnection({ settings, log: (text) => log.push(text), onMessage() {} })
  await connection.connect()
})
afterEach(() => {
  connection.disconnect()
  vi.useRealTimers()
})

const count = (text: string) => log.filter((line) => line.includes(text)).length

test('a bot that cannot come back is tried in cycles, with a long pause after some, until it can', async () => {
  platform.isUp = false
  platform.clients[0]!.emit('event.disconnected_event', { headers: {} })
  await vi.advanceTimersByTimeAsync(31_000)
  expect(platform.clients).toHaveLength(6)
  expect(log.at(-1)).toBe('reconnect after server kick gave up after 5 attempts; retrying later.')
  // Four more cycles, each a minute's pause and up to 31 seconds of attempts, make five in all.
  await vi.advanceTimersByTimeAsync(4 * (MINUTE + 31_000))
  expect(log.at(-1)).toContain('exhausted 5 retry cycles; next attempt in 30 minutes.')
  platform.isUp = true
  await vi.advanceTimersByTimeAsync(30 * MINUTE + 1000)
  expect(log.at(-1)).toBe('reconnected after server kick.')
  // The first connection, five cycles of five failed attempts, and the one that succeeds: 1 + 25 +
  // 1 = 27.
  expect(platform.clients).toHaveLength(27)
})

test('a lost connection is left to the library for a while, and a silent one replaced', async () => {
  const [client] = platform.clients
  client!.emit('disconnected', 'code: 1006')
  await vi.advanceTimersByTimeAsync(MINUTE)
  // The same client comes back after a minute, so the five minutes that follow bring no
  // replacement.
  client!.emit('authenticated')
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect(platform.clients).toHaveLength(1)
  client!.emit('disconnected', 'code: 1006')
  await vi.advanceTimersByTimeAsync(2 * MINUTE + 1000)
  expect(count('reconnected after SDK disconnect')).toBe(1)
  // No event arrives from the second client in this time, and the watchdog replaces it with the
  // third.
  await vi.advanceTimersByTimeAsync(31 * MINUTE + 1000)
  expect(count('reconnected after activity watchdog')).toBe(1)
  expect(platform.clients).toHaveLength(3)
})
