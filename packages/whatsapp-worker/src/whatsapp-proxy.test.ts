/*
 * Walks findProxyAgent through three environments in turn: no proxy, one for HTTP only, and that
 * one with WhatsApp excepted. A local server plays the proxy and notes which host it is asked for.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { findProxyAgent } from './whatsapp-proxy'

test('the socket to WhatsApp takes the way through the proxy, unless the user excepts it', async () => {
  for (const name of ['HTTPS_PROXY', 'HTTP_PROXY', 'ALL_PROXY', 'NO_PROXY'])
    for (const known of [name, name.toLowerCase()]) vi.stubEnv(known, undefined)
  expect(findProxyAgent()).toBeUndefined()

  const proxy = createServer()
  const wanted = new Promise((resolve) =>
    proxy.on('connect', ({ url }, socket) => {
      resolve(url)
      // Refusing the tunnel ends the attempt here, so WhatsApp is never reached. The socket then
      // emits an error, which would be thrown without the empty listener below.
      socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
    }),
  )
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  vi.stubEnv('HTTP_PROXY', `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`)
  const socket = new WebSocket('wss://web.whatsapp.com/ws/chat', { agent: findProxyAgent() })
  socket.on('error', () => {})
  expect(await wanted).toBe('web.whatsapp.com:443')

  vi.stubEnv('NO_PROXY', '.whatsapp.com')
  expect(findProxyAgent()).toBeUndefined()
  vi.unstubAllEnvs()
  proxy.close()
})
