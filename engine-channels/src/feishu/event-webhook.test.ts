/*
 * Runs the webhook server on a local port and posts to it what the platform would post. The
 * dispatcher is the library's own, so encryption and signatures are really checked, and its one
 * handler puts the answers it gets into events. The log and events arrays are shared by the tests
 * and not emptied, so the counts in the second test rely on the first one adding nothing.
 */
import { EventDispatcher } from '@larksuiteoapi/node-sdk'
import { createCipheriv, createHash } from 'node:crypto'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startEventWebhook } from './event-webhook'

const encryptKey = 'encrypt-key'
const verificationToken = 'right-token'
const log: string[] = []
const events: unknown[] = []

let server: Server
let url: string
beforeAll(async () => {
  const logger = { error() {}, warn() {}, info() {}, debug() {}, trace() {} }
  const dispatcher = new EventDispatcher({ encryptKey, verificationToken, logger }).register({
    pressed: (data: { answer: unknown }) => {
      events.push(data.answer)
      return { toast: 'done' }
    },
  })
  // Port 0 lets the system choose a free port, which is read from the server's address afterwards.
  const options = { host: '127.0.0.1', port: 0, encryptKey, verificationToken, dispatcher }
  server = await startEventWebhook({ ...options, log: (text) => log.push(text) })
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => void server.close())

/**
 * The result is base64 of the 16 bytes of the iv followed by the AES-256-CBC text; the key is the
 * SHA-256 of encryptKey.
 */
function encrypt(content: object): string {
  const iv = Buffer.alloc(16, 7)
  const cipher = createCipheriv('aes-256-cbc', createHash('sha256').update(encryptKey).digest(), iv)
  return Buffer.concat([iv, cipher.update(JSON.stringify(content)), cipher.final()]).toString('base64')
}

async function post(body: string | object, headers = {}): Promise<[status: number, text: string]> {
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  const response = await fetch(url, { method: 'POST', body: text, headers })
  return [response.status, await response.text()]
}

test('the platform may make sure of the address, also encrypted, and others may not', async () => {
  const check = { type: 'url_verification', challenge: 'c', token: verificationToken }
  expect(await post(check)).toEqual([200, '{"challenge":"c"}'])
  expect(await post({ encrypt: encrypt(check) })).toEqual([200, '{"challenge":"c"}'])
  expect(await post({ ...check, token: 'wrong-token' })).toEqual([403, 'Forbidden'])
  // A token that is a number is refused like a wrong one, also inside an encrypted body.
  expect(await post({ encrypt: encrypt({ ...check, token: 1 }) })).toEqual([403, 'Forbidden'])
  expect(await (await fetch(url)).text()).toBe('OK')
})

test('an event is answered when the platform signed it, and a broken one costs one line of the log', async () => {
  const event = {
    encrypt: encrypt({ schema: '2.0', header: { event_type: 'pressed' }, event: { answer: 42 } }),
  }
  // The signature is the SHA-256 of timestamp, nonce, key and body joined without separators; here
  // "1" and "n" come first.
  const signature = createHash('sha256')
    .update(`1n${encryptKey}${JSON.stringify(event)}`)
    .digest('hex')
  const headers = { 'x-lark-request-timestamp': '1', 'x-lark-request-nonce': 'n' }
  expect(await post(event, { ...headers, 'x-lark-signature': signature })).toEqual([200, '{"toast":"done"}'])
  // A forged event still gets status 200, but with an empty object, and its handler does not run:
  // events holds 42 once.
  expect(await post(event, { ...headers, 'x-lark-signature': 'forged' })).toEqual([200, '{}'])
  expect(events).toEqual([42])
  expect(await post('no json')).toEqual([400, 'Bad Request'])
  expect(await post('null')).toEqual([400, 'Bad Request'])
  // The two lines come from "no json", which does not parse, and "null", which parses but is no
  // record.
  expect(log).toHaveLength(2)
  const limit = 1024 * 1024
  // The frame around the x's takes 8 bytes, so this body has exactly 1048576 bytes and is
  // accepted. One x more gives 413.
  expect((await post(`{"x":"${'x'.repeat(limit - 8)}"}`))[0]).toBe(200)
  expect((await post(`{"x":"${'x'.repeat(limit - 7)}"}`))[0]).toBe(413)
})
