import { createServer } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { describeFetchError, fetchUrl } from './http-fetch'

test('a proxy whose password has changed is named as such', async () => {
  const proxy = createServer().listen(0, '127.0.0.1')
  proxy.on('connect', (_request, socket) => socket.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n'))
  await once(proxy, 'listening')
  vi.stubEnv('HTTPS_PROXY', `http://anna:old@127.0.0.1:${(proxy.address() as AddressInfo).port}`)
  const failure = await fetchUrl('https://model.example/').catch(describeFetchError)
  expect(failure).toContain('the proxy does not take its user name and password')
  proxy.close()
})
