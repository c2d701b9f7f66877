import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { findNetworkProblem } from './npm-network.mjs'

test('a proxy that is dead or refuses is named, without its password', async () => {
  let answer = '200 Connection established'
  const proxy = createServer().on('connect', (_request, socket) => socket.end(`HTTP/1.1 ${answer}\r\n\r\n`))
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const place = `127.0.0.1:${(proxy.address() as AddressInfo).port}`
  const look = () => findNetworkProblem({ HTTPS_PROXY: `http://ana:s3cret@${place}` })
  expect(await look()).toBeUndefined()
  answer = '407 Proxy Authentication Required'
  expect(await look()).toBe(`the proxy http://${place} gives no way to the packages (it answers 407)`)
  proxy.close()
  expect(await look()).toBe(`the proxy http://${place} gives no way to the packages (ECONNREFUSED)`)
})
