/*
 * Runs `WhatsAppAdapter` against a scripted worker process instead of a real account. A new
 * adapter is started and connected before each test, and `events` and `messages` collect what it
 * reports. The texts sent are cues for the script, such as `crash` or `be silent`.
 */
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import type { WhatsAppUiEvent } from '@lumet/shared/protocol/messaging-types'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { IncomingMessage } from '../messaging-adapter'
import { WhatsAppAdapter } from './whatsapp-adapter'

const WORKER = join(import.meta.dirname, 'fixtures/scripted-worker.mjs')

let adapter: WhatsAppAdapter
let events: WhatsAppUiEvent[]
let messages: IncomingMessage[]

beforeEach(async () => {
  events = []
  messages = []
  adapter = new WhatsAppAdapter()
  // Throws on every event. That `events` fills all the same shows that one subscriber's failure
  // doesn't reach the next.
  adapter.onEvent(() => {
    throw new Error('a broken subscriber')
  })
  adapter.onEvent((event) => void events.push(event))
  adapter.onMessage(
    async (message) => void messages.push(message),
    (channelId) => channelId === 'ann',
  )
  // Saved before `initialize`, which reads the proxy settings when it spawns the worker.
  const networkProxy = { enabled: true, httpsProxy: 'http://proxy.test:8080' }
  saveConfig({ ...createEmptyConfig(), networkProxy })
  await adapter.initialize({
    workerEntry: WORKER,
    authStateDir: '/none',
    selfChatMode: true,
    sendTimeoutMs: 60_000,
  })
  // `initialize` ends when the process runs. The connection is reported later, so it has to be
  // waited for.
  await expect.poll(() => adapter.isConnected()).toBe(true)
})
afterEach(() => adapter.destroy())

test('texts and choices are sent, and a refusal says why', async () => {
  expect(events).toMatchObject([{ qr: 'scan-true' }, { name: 'Me' }])
  expect(await adapter.sendText('ann', 'hi')).toEqual({
    platform: 'whatsapp',
    channelId: 'ann',
    messageId: 'm1',
  })
  // The worker reaches WhatsApp as the app reaches the rest.
  expect((await adapter.sendText('ann', 'tell your proxy')).messageId).toBe('http://proxy.test:8080')
  await expect(adapter.sendText('ann', 'refuse')).rejects.toThrow('refused')

  // Only the timeout functions are faked. `sendText` sets its timer before it returns, so the 60
  // seconds can pass at once, and the expectation is attached first, so that the rejection finds a
  // handler.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const isLate = expect(adapter.sendText('ann', 'be silent')).rejects.toThrow('send timed out after 60000ms')
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await isLate
})

test('broken and endless lines are dropped, and their neighbours arrive', async () => {
  expect((await adapter.sendText('ann', 'break lines')).messageId).toBe('1')
  expect(messages).toMatchObject([
    { platform: 'whatsapp', channelId: 'ann', text: 'in two pieces', timestamp: 5 },
  ])
})

test('a chat keeps its session when WhatsApp gives it another id', async () => {
  await adapter.sendText('ann', 'write under another id')
  await expect.poll(() => messages).toMatchObject([{ channelId: 'ann', text: 'moved' }])
})

test('the worker hears that a message was taken once its session has it', async () => {
  const taken = { type: 'pairing_code', code: 'taken: 1' }
  // The handler's promise stays open until `finish` is called. The round trip of `hi` in between
  // gives a `taken` that was sent too early the time to show up.
  let finish: (() => void) | undefined
  adapter.onMessage(
    () => new Promise((resolve) => (finish = resolve)),
    () => true,
  )
  await adapter.sendText('ann', 'say it back')
  await expect.poll(() => finish).toBeDefined()
  await adapter.sendText('ann', 'hi')
  expect(events).not.toContainEqual(taken)
  finish!()
  await expect.poll(() => events).toContainEqual(taken)
})

test('a worker that crashes fails what waits for it, and can be started again', async () => {
  // Both wait in the same worker when it exits, so both must fail with its reason rather than run
  // into their timeouts.
  const waiting = [adapter.sendText('ann', 'be silent'), adapter.sendText('ann', 'crash')]
  const ends = await Promise.allSettled(waiting)
  expect(ends.map((end) => String((end as PromiseRejectedResult).reason))).toEqual([
    'Error: worker exited with code 1',
    'Error: worker exited with code 1',
  ])
  expect(events.at(-1)).toEqual({ type: 'error', message: 'Worker exited with code 1' })
  expect(() => adapter.requestPairingCode('12345678')).toThrow('WhatsApp adapter not started')
  // A failed start must leave no worker behind, or the next `initialize` would be refused.
  await expect(
    adapter.initialize({ workerEntry: WORKER, authStateDir: '/none', nodeBin: '/none' }),
  ).rejects.toThrow(/could not be started/)
  await adapter.initialize({ workerEntry: WORKER, authStateDir: '/none' })
  await expect.poll(() => adapter.isConnected()).toBe(true)
})
