/*
 * Runs findNetworkProblem against proxies on free local ports, so that no outside network is
 * needed. Each test hands over its own settings in place of process.env, and the registry's name
 * only travels to the proxy in a CONNECT request. One test varies the proxy's reply; the other
 * puts a TLS server with a self-signed certificate behind it, for which the openssl command must
 * be there.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createServer as createTlsServer } from 'node:tls'
import { expect, test } from 'vitest'
import { findNetworkProblem } from './npm-network.mjs'

test('a proxy that is dead or refuses is named, without its password', async () => {
  // Read anew at each CONNECT, so that a later assignment changes the next reply.
  let answer = '200 Connection established'
  const proxy = createServer().on('connect', (_request, socket) => socket.end(`HTTP/1.1 ${answer}\r\n\r\n`))
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const place = `127.0.0.1:${(proxy.address() as AddressInfo).port}`
  const look = () =>
    findNetworkProblem({
      HTTPS_PROXY: `http://ana:s3cret@${place}`,
      npm_config_registry: 'http://packages.example/',
    })
  // For an http registry the 200 is enough: no TLS handshake follows.
  expect(await look()).toBeUndefined()
  answer = '407 Proxy Authentication Required'
  expect(await look()).toBe(`the proxy http://${place} gives no way to the packages (it answers 407)`)
  proxy.close()
  expect(await look()).toBe(`the proxy http://${place} gives no way to the packages (ECONNREFUSED)`)
})

test('a proxy that looks into connections leads to the setting for its certificate', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'proxy-'))
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')]
  const subject = ['-nodes', '-subj', '/CN=packages.example']
  execFileSync('openssl', ['req', '-x509', '-newkey', 'rsa:2048', '-keyout', key, '-out', cert, ...subject], {
    stdio: 'ignore',
  })
  const registry = createTlsServer({ key: readFileSync(key), cert: readFileSync(cert) })
  const proxy = createServer().on('connect', (_request, socket) => {
    socket.write('HTTP/1.1 200 Connection established\r\n\r\n')
    // The TLS server listens on no port of its own: it takes over the tunnel's socket and shakes
    // hands there.
    registry.emit('connection', socket)
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const HTTPS_PROXY = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`
  const npm_config_registry = 'https://packages.example/'
  expect(await findNetworkProblem({ HTTPS_PROXY, npm_config_registry })).toContain('NODE_EXTRA_CA_CERTS')
  // The handshake fails as before, but with an authority's file set for npm the failure is not
  // reported.
  const own = { npm_config_cafile: cert }
  expect(await findNetworkProblem({ HTTPS_PROXY, npm_config_registry, ...own })).toBeUndefined()
  proxy.close()
})
