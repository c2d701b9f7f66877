/*
 * Checks which channel names switch the payload log on, and what the written line still shows.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { isDebugPayloadEnabled, writeDebugPayload } from './debug-payload'

afterEach(() => vi.unstubAllEnvs())

test('payloads are written for the channels that the environment names, without secrets and people', () => {
  vi.stubEnv('ORVAN_CHANNEL_DEBUG_PAYLOAD', 'one, two')
  expect(['one', 'two', 'three', ''].map(isDebugPayloadEnabled)).toEqual([true, true, false, false])
  const write = vi.spyOn(console, 'error').mockImplementation(() => {})
  // `senderStaffId` and `downloadCode` match the pattern of private keys. The latter's value is
  // replaced whole, so that nothing nested in it shows; `text` stays.
  writeDebugPayload('Any', 'one', { text: 'hi', senderStaffId: 7, file: { downloadCode: { a: 1 } } })
  expect(write).toHaveBeenCalledWith(
    '[Any:one] debug payload {"text":"hi","senderStaffId":"[redacted]","file":{"downloadCode":"[redacted]"}}',
  )
  vi.stubEnv('ORVAN_CHANNEL_DEBUG_PAYLOAD', 'ALL')
  expect(isDebugPayloadEnabled('three')).toBe(true)
})
