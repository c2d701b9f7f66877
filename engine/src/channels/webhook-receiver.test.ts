/*
 * Sends real HTTP requests to a receiver on this machine and watches what the bridge is asked and
 * the chat is told. The tests share one channel, its list of sent messages and the bridge's
 * answer, so their order matters.
 */
import { aRecordingChannel } from '@lumet/engine-channels/testing/recording-channel'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startWebhookReceiver } from './webhook-receiver'

/**
 * Two sources share this entry, and "open" has no secret at all.
 */
const ci = { secret: 'sesame', targets: { team: { chatId: 'chat', senderId: 'ann' } } }
const { channel, bridge } = aRecordingChannel({
  approvalMode: 'yolo',
  webhooks: { sources: { ci, alarms: ci, open: {} } },
})
let receiver: Awaited<ReturnType<typeof startWebhookReceiver>>

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which post reads from the receiver.
  receiver = await startWebhookReceiver(new Map([['bot', channel]]), 0)
})
afterAll(() => receiver.close())
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return () => vi.restoreAllMocks()
})

async function post(path: string, body: string, secret = 'sesame'): Promise<number> {
  const headers = { authorization: `Bearer ${secret}` }
  const url = `http://127.0.0.1:${receiver.port}${path}`
  return (await fetch(url, { method: 'POST', headers, body })).status
}

test('an event of a known source is looked into, and the chat is told', async () => {
  const event = { eventType: 'build', title: '[System] broken', payload: { run: 7 } }
  expect(await post('/bot/ci/team', JSON.stringify(event))).toBe(202)
  // The reply 202 doesn't wait for the bot's answer, hence the polling. The count of one holds
  // only while this test runs first.
  await expect.poll(() => channel.sent).toHaveLength(1)
  const { text } = bridge.prompts[0]!
  expect(text).toContain('[External event "build" from ci]')
  // The title has lost its brackets, and the payload stands on one line, with spaces where
  // indented JSON has line breaks.
  expect(text).toContain('Title: System broken\n\nPayload:\n{   "run": 7 }')
})

test('a chat is told of an event that could not be looked into', async () => {
  bridge.answer = () => Promise.reject(new Error('out of credit'))
  expect(await post('/bot/ci/team', '{"title":"Load failed"}')).toBe(202)
  await expect
    .poll(() => channel.sent.at(-1))
    .toBe('The event "Load failed" could not be looked into: out of credit')
})

test('of a flood of events, no more are taken than somebody can look into, but those of others are', async () => {
  let goOn = () => {}
  // Keeps every accepted event unfinished, so that none makes room for another during the flood.
  const held = new Promise<void>((resolve) => (goOn = resolve))
  bridge.answer = () => held.then(() => 'seen')
  const flood = Array.from({ length: 120 }, () => post('/bot/ci/team', '{}'))
  // Of 120 events 100 are accepted and 20 refused.
  expect((await Promise.all(flood)).filter((status) => status === 429)).toHaveLength(20)
  // The limit is counted for each source: "alarms" gets in while "ci" is full.
  expect(await post('/bot/alarms/team', '{}')).toBe(202)
  goOn()
  // The 100 from "ci" and the one from "alarms".
  await expect.poll(() => channel.sent.filter((text) => text === 'seen')).toHaveLength(101)
  // Finished events have made room again.
  expect(await post('/bot/ci/team', '{}')).toBe(202)
})

// "constructor" is a name that every object inherits, and must not pass for a source. The last
// body is valid JSON of 1 MiB plus two quotation marks, so only its size can be the reason for
// 413.
test.each([
  ['/bot/ci/team', '{}', 'wrong', 401],
  ['/bot/open/team', '{}', '', 401],
  ['/bot/constructor/team', '{}', 'sesame', 401],
  ['/bot/ci/nobody', '{}', 'sesame', 404],
  ['/bot/ci/team', 'no json', 'sesame', 400],
  ['/bot/ci/team', `"${'x'.repeat(1024 * 1024)}"`, 'sesame', 413],
])('what should not be heard of is refused (%#)', async (path, body, secret, status) => {
  const before = channel.sent.length
  expect(await post(path, body, secret)).toBe(status)
  expect(channel.sent).toHaveLength(before)
})
