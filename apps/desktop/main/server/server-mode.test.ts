/*
 * Checks how stored settings and the environment together decide where the server listens, and
 * that the network door carries encrypted traffic to a plain server behind it. Most cases call
 * chooseServerOptions and look at the resulting host, port and token; the last one opens a real
 * door and talks through it. The order of the tests matters, since the certificate files are
 * written by the last one.
 */
import { execFileSync } from 'node:child_process'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { connect } from 'node:tls'
import { getServerConfig } from '@lumet/shared/config/app-settings'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { expect, test, vi } from 'vitest'
import { openNetworkDoor } from './network-door'
import { chooseServerOptions, isInsecureBind, isReachableLocally, withFreePort } from './server-options'
import { describeServer } from './server-settings'

/**
 * The first test counts on these two files being absent.
 */
const cert = join(homedir(), 'cert.pem')
const key = join(homedir(), 'key.pem')
const stored = { enabled: true, port: 9200, token: 'a-token-that-lasts', tlsCertPath: cert, tlsKeyPath: key }

test('server mode listens for other machines, and without its certificate for none', () => {
  // With server mode off the stored 9200 is ignored: port 0 lets the system pick.
  expect(chooseServerOptions({ enabled: false, port: 9200 })).toMatchObject({ host: '127.0.0.1', port: 0 })
  const unencrypted = chooseServerOptions({ enabled: true, port: 9200 })
  expect(unencrypted).toMatchObject({ host: '0.0.0.0', port: 9200 })
  expect([isInsecureBind(unencrypted), isReachableLocally(unencrypted)]).toEqual([true, true])
  expect(chooseServerOptions(stored)).toMatchObject({ host: '127.0.0.1', token: 'a-token-that-lasts' })

  vi.stubEnv('LUMET_RPC_PORT', '9300')
  vi.stubEnv('LUMET_RPC_HOST', '192.0.2.7')
  const overridden = chooseServerOptions({ enabled: false, port: 9200 })
  expect(overridden).toMatchObject({ host: '192.0.2.7', port: 9300 })
  expect(isReachableLocally(overridden)).toBe(false)
  vi.unstubAllEnvs()
})

test('a token that only another machine can read gives way to a new one, which stays', () => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  const say = vi.spyOn(console, 'error').mockReturnValue()
  const moved = { enabled: true, port: 9200, token: `protected:v1:${Buffer.alloc(80).toString('base64')}` }
  const { token } = chooseServerOptions(moved)
  // The shape of a random UUID: 32 hex digits and 4 hyphens.
  expect(token).toMatch(/^[\da-f-]{36}$/)
  expect(say.mock.calls.join()).toContain('there is a new one')
  // The new token is stored as well, or each start would lock out everyone who was given the last
  // one.
  expect(getServerConfig().token).toBe(token)
  vi.restoreAllMocks()
})

test('the app starts when another program has taken the port', async () => {
  const other = createServer().listen(0)
  await vi.waitFor(() => expect(other.listening).toBe(true))
  const { port } = other.address() as AddressInfo
  const options = await withFreePort(chooseServerOptions({ enabled: true, port }))
  expect(options).toMatchObject({
    host: '127.0.0.1',
    port: 0,
    problem: `Another program uses port ${port}`,
  })
  other.close()
})

test('other machines come in encrypted, and the status says where', async () => {
  const subject = ['-subj', '/CN=localhost', '-days', '2', '-nodes']
  execFileSync('openssl', ['req', '-x509', '-newkey', 'rsa:2048', '-keyout', key, '-out', cert, ...subject], {
    stdio: 'ignore',
  })
  vi.stubEnv('LUMET_RPC_TLS_CERT', cert)
  vi.stubEnv('LUMET_RPC_TLS_KEY', key)
  // The pair from the environment is enough for TLS, although server mode is off.
  expect(chooseServerOptions({ enabled: false, port: 9200 }).tls).toBeDefined()
  vi.unstubAllEnvs()
  const options = chooseServerOptions(stored)
  expect(isReachableLocally(options)).toBe(false)
  // Stands in for the app's server: it speaks plain HTTP on loopback, so an answer proves that the
  // door has decrypted the request.
  const server = createServer((_request, response) => response.end('inside')).listen(0, '127.0.0.1')
  await vi.waitFor(() => expect(server.listening).toBe(true))
  // Port 0 keeps the test independent of whether 9200 is free.
  const door = await openNetworkDoor({ ...options, port: 0 }, (server.address() as AddressInfo).port)
  // The certificate signs itself, so the client has to take it as its own authority, under the
  // name it was made for.
  const socket = connect({
    port: door.port,
    host: '127.0.0.1',
    ca: options.tls!.cert,
    servername: 'localhost',
  })
  // Asking to close the connection lets the loop below end after the answer.
  socket.write('GET / HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n')
  let answer = ''
  for await (const chunk of socket) answer += String(chunk)
  expect(answer).toContain('inside')
  door.close()
  server.close()

  expect(describeServer(options, stored)).toMatchObject({
    url: expect.stringMatching(/^wss:\/\/[\d.]+:9200$/) as string,
    needsRestart: false,
    insecureWarning: false,
  })
  expect(describeServer(options, { ...stored, port: 9201 }).needsRestart).toBe(true)
  // No restart would change it.
  const given = { ...options, given: { port: true } }
  expect(describeServer(given, { ...stored, port: 9201 }).needsRestart).toBe(false)
})
