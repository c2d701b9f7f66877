import { createServer, type Server } from 'node:https'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { makeCertificate } from '../testing/certificate'
import { guardedHttpsDownload, isSafeInboundMediaUrl } from './guarded-download'
import { isPublicIpAddress } from './public-address'

test('only addresses in the internet are public', () => {
  const open = [
    '1.2.3.4',
    '192.0.1.5',
    '100.63.255.255',
    '172.32.0.1',
    '::ffff:1.2.3.4',
    '2606:4700::1',
    '2002:102:304::',
  ]
  const closed = [
    ...['192.0.2.5', '100.64.0.1', '172.31.255.255', '198.19.0.1', '255.255.255.255', '127.0.0.1'],
    ...['::', '::1', 'fe80::1', 'fd00::1', 'ff02::1', '2001:db8::1', '::ffff:7f00:1', '::ffff:127.0.0.1'],
    // Ways to 10.0.0.1.
    ...['2002:a00:1::', '64:ff9b::a00:1', '2001::f5ff:fffe', '::a00:1', '::ffff:0:a00:1'],
    ...['1.2.3', '01.2.3.4', 'a.example'],
  ]
  expect(open.filter((address) => !isPublicIpAddress(address))).toEqual([])
  expect(closed.filter(isPublicIpAddress)).toEqual([])
})

// Each of these is settled without asking DNS. The URL parser itself turns 0x7f.1 into 127.0.0.1.
test.each([
  ['http://1.2.3.4/', 'non-HTTPS protocol'],
  ['https://a:b@1.2.3.4/', 'URL contains embedded credentials'],
  ['https://x.LOCALHOST./', 'local hostname'],
  ['https://printer.local/', 'local hostname'],
  ['https://0x7f.1/', 'private address 127.0.0.1'],
  ['https://[::1]/', 'private address ::1'],
  ['https://intranet/', 'bare hostname'],
  ['no url', 'invalid URL'],
])('%s is refused: %s', async (url, reason) => {
  expect(await isSafeInboundMediaUrl(url)).toEqual({ safe: false, reason })
})

let server: Server
let root: string
beforeAll(async () => {
  // Turns off certificate checks for the whole process, until afterAll restores the environment.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
  server = createServer(makeCertificate(), (request, response) => {
    if (request.url === '/moved') return response.writeHead(302, { location: '/file' }).end()
    // Sends one byte and never ends, so the refusal has to come from the announced length.
    if (request.url === '/large') return response.writeHead(200, { 'content-length': 99_999_999 }).write('x')
    if (request.url === '/none') return response.writeHead(204).end()
    response.setHeader('content-disposition', `attachment; filename="x"; filename*=UTF-8''%E6%8A%A5.pdf`)
    response.end('content')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  root = `https://files.example:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  // The answer to /large is never finished, and close() alone would wait for its connection.
  server.closeAllConnections()
  server.close()
  vi.unstubAllEnvs()
})

test('a file is fetched from where its host lies now, and from nowhere else', async () => {
  const fetchFile = (path: string) =>
    guardedHttpsDownload(`${root}${path}`, (_host, options, done) => {
      if (options.all) done(null, [{ address: '127.0.0.1', family: 4 }])
      else done(null, '127.0.0.1', 4)
    })
  // The encoded name wins over the plain "x".
  expect(await fetchFile('/file')).toEqual({ content: Buffer.from('content'), fileName: '报.pdf' })
  await expect(fetchFile('/moved')).rejects.toThrow('redirected media URL')
  await expect(fetchFile('/large')).rejects.toThrow('oversized attachment (99999999 bytes)')
  await expect(fetchFile('/none')).rejects.toThrow('empty media response')
  await expect(guardedHttpsDownload(root.replace('files.example', 'localhost'))).rejects.toThrow(
    'localhost resolved to private address',
  )
})
