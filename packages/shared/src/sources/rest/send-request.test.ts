/*
 * Tests API requests from the tool down to `fetch`: where redirects may lead, what the agent is
 * told of an answer, which secrets are hidden and how a lost answer is reported. Some tests
 * replace the global `fetch` by a stub that echoes what it was sent or follows a script. Others
 * start a server on this machine, because redirects that change the method, broken connections and
 * timeouts need real HTTP.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { createApiTool } from './api-tool'
import { sendApiRequest } from './send-request'

afterEach(() => vi.unstubAllGlobals())

// The last column counts the requests that follow the first. The first row leads from a public
// address into the local network and is refused; in the third, the API is itself local, so it may
// lead there.
test.each([
  ['https://93.184.216.34/v1/orders', 'http://169.254.169.254/latest/meta-data', 0],
  ['https://93.184.216.34/v1/orders', 'https://93.184.216.35/v2/orders', 1],
  ['http://127.0.0.1/v1/orders', 'http://localhost/v2/orders', 1],
])('an API at %s may lead to %s only where it is no way in', async (url, target, answers) => {
  const fetched: string[] = []
  vi.stubGlobal('fetch', (address: string) => {
    fetched.push(address)
    return Promise.resolve(
      address === url
        ? new Response(null, { status: 302, headers: { location: target } })
        : new Response('orders'),
    )
  })
  const request = sendApiRequest({ url, method: 'GET', headers: {}, secretHeaders: [] })
  if (answers) expect((await request).bytes.toString()).toBe('orders')
  else await expect(request).rejects.toThrow('leads into your own network, to 169.254.169.254')
  // For the refused target this is 1: it must fail before the second request goes out, not after.
  expect(fetched).toHaveLength(1 + answers)
})

test('an API is asked for what was meant, and an order that it led elsewhere is not told as done', async () => {
  const server = createServer((request, response) => {
    // Only the address without the closing slash redirects, so the second request gets an answer.
    if (request.url === '/v1/orders') response.writeHead(301, { location: '/v1/orders/' })
    // Makes a bare deletion fail if it still announces a content type.
    if (request.method === 'DELETE' && request.headers['content-type']) response.writeHead(400)
    if (request.url === '/v1/rows') response.writeHead(206, { 'content-range': '0-999/3573' })
    response.end(`${request.method} ${request.url}`)
  })
  // Port 0 has the system choose a free one, which is read from `server.address()` afterwards.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  const ask = async (method: 'GET' | 'POST' | 'DELETE', path: string) => {
    const tool = createApiTool({ name: 'shop', baseUrl, documentation: '' }, '')
    const { content } = await tool.handler({ path, method, params: {} }, new AbortController().signal)
    return content.map((block) => block.type === 'text' && block.text)
  }
  // Unencoded, the `#` would begin a fragment, and `&page=2` would never reach the server.
  expect(await ask('GET', '/search?q=C#&page=2')).toEqual(['GET /v1/search?q=C%23&page=2'])
  expect(await ask('GET', `${baseUrl}/items?page=2`)).toEqual(['GET /v1/items?page=2'])
  expect(await ask('GET', '/orders')).toEqual(['GET /v1/orders/'])
  expect(await ask('DELETE', '/orders/7')).toEqual(['DELETE /v1/orders/7'])
  expect(await ask('GET', '/rows')).toEqual(['GET /v1/rows', 'content-range: 0-999/3573'])
  // On a 301, `fetch` repeats a POST as a GET. The echo shows that GET, and the note after it
  // warns that the order itself may not have been carried out.
  const order = ['GET /v1/orders/', expect.stringContaining('It may not have been done')]
  expect(await ask('POST', '/orders')).toEqual(order)
  server.close()
})

test('an API that repeats the key in the address of the next page is asked for that page', async () => {
  const key = 'a-key-that-nobody-guesses'
  vi.stubGlobal('fetch', (address: string) => {
    const { searchParams, href } = new URL(address)
    // A key sent twice would be joined to `key,key` and refused with 401, so this also proves that
    // the old one was dropped.
    const isGranted = searchParams.getAll('key').join() === key
    return Promise.resolve(
      new Response(isGranted ? `${href}&page=2` : null, { status: isGranted ? 200 : 401 }),
    )
  })
  const auth = { type: 'query' as const, queryParam: 'key' }
  const tool = createApiTool({ name: 'shop', baseUrl: 'http://127.0.0.1', documentation: '', auth }, key)
  const ask = async (path: string) => {
    const { content } = await tool.handler({ path, method: 'GET' }, new AbortController().signal)
    return content[0]?.type === 'text' ? content[0].text : ''
  }
  const next = await ask('/items?tag=a,b%20c')
  // The server echoed the real key, but the agent sees `***` and hands just that back in the next
  // call.
  expect(next).toBe('http://127.0.0.1/items?tag=a,b%20c&key=***&page=2')
  // The `***` is taken out and the real key added at the end, behind `page=2`. The stub then
  // appends its own `&page=2`, hence the second one.
  expect(await ask(next)).toBe('http://127.0.0.1/items?tag=a,b%20c&page=2&key=***&page=2')
})

test('data keeps the name of who signs in, and loses the password', async () => {
  const [username, password] = ['anna.lindqvist@shop.example', 'a-password-that-nobody-guesses']
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(`${username} ${password}`)))
  const config = {
    name: 'shop',
    baseUrl: 'http://127.0.0.1',
    documentation: '',
    auth: { type: 'basic' as const },
  }
  const ask = async (secret: string) => {
    const tool = createApiTool(config, { username, password: secret })
    const request = { path: '/tickets', method: 'GET' as const, params: {} }
    return (await tool.handler(request, new AbortController().signal)).content
  }
  expect(await ask(password)).toEqual([{ type: 'text', text: `${username} ***` }])
  // Some services take their key for the name.
  for (const none of ['', 'x']) expect(await ask(none)).toEqual([{ type: 'text', text: `*** ${password}` }])
})

test('an order whose answer is lost is not told as one that was never made', async () => {
  const server = createServer((request, response) => {
    // The `end` event needs the body to be read, hence `resume`. `/cut` then loses its connection
    // after the whole order arrived, while `/slow` gets no answer and runs into the 300 ms limit.
    request.on('end', () => request.url === '/cut' && response.destroy()).resume()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const post = async (path: string, baseUrl = `http://127.0.0.1:${port}`) => {
    const tool = createApiTool({ name: 'shop', baseUrl, documentation: '' }, '', { responseTimeoutMs: 300 })
    const args = { path, method: 'POST', params: { item: 1 } } as const
    return JSON.stringify(await tool.handler(args, new AbortController().signal))
  }
  for (const path of ['/cut', '/slow']) expect(await post(path)).toContain('may have been done')
  // Port 9 is among those that `fetch` blocks, so nothing was sent and the warning would be wrong.
  expect(await post('/', 'http://127.0.0.1:9')).not.toContain('may have been done')
  // `close` alone would wait for connections whose request is still open.
  server.closeAllConnections()
  server.close()
})
