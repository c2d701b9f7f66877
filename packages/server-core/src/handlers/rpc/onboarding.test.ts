/*
 * Checks the onboarding calls against a small HTTP server that plays both the MCP server and its
 * authorization server. Two variables, toolParameter and registrationStatus, change its answers in
 * the middle of a test, so the order of the steps within a test counts. The last test needs no
 * server and tries the parsing of a header alone.
 */
import type { PreparedOAuthFlow } from '@lumet/shared/oauth/prepared-oauth-flow'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { findInvalidProperties } from '@lumet/shared/mcp/tool-schema-check'
import { parseResourceMetadataFromHeader } from '@lumet/shared/oauth/discover-metadata'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createHandlerCalls } from '../fixtures/handler-calls'

const { call } = createHandlerCalls()
let server: Server
let origin: string
let toolParameter = 'city'
let registrationStatus = 200

/** An MCP server that wants a token, with its authorization server at the same address. */
beforeAll(async () => {
  server = createServer((request, response) => {
    let body = ''
    request.on('data', (part: Buffer) => (body += part.toString()))
    // The answer waits for the end of the body, since the JSON-RPC message may arrive in several
    // parts.
    request.on('end', () => {
      const answer = (status: number, content?: unknown): void => {
        response.writeHead(status, { 'Content-Type': 'application/json' })
        response.end(content === undefined ? '' : JSON.stringify(content))
      }
      if (request.url === '/.well-known/oauth-authorization-server/mcp') {
        // The authorization address already has a query. The sign-in has to replace its client_id
        // and keep its tenant, as the second test checks.
        return answer(200, {
          authorization_endpoint: `${origin}/authorize?client_id=old&tenant=7`,
          token_endpoint: `${origin}/token`,
          registration_endpoint: `${origin}/register`,
        })
      }
      if (request.url === '/register')
        return answer(registrationStatus, { client_id: 'mine', client_secret: 's' })
      if (request.url !== '/mcp') return answer(404)
      if (request.headers.authorization !== 'Bearer token') return answer(401)
      // With 405 an MCP server says that it offers no event stream by GET; the client then goes on
      // with POST alone.
      if (request.method !== 'POST') return answer(405)
      const { id, method, params } = JSON.parse(body) as { id?: number; method: string; params?: object }
      // A message without an id is a notification, which is accepted without a JSON-RPC answer.
      if (id === undefined) return answer(202)
      const inputSchema = { type: 'object', properties: { [toolParameter]: { type: 'string' } } }
      // Spreading the params sends the client's own protocol version back to it, so the two agree
      // whatever version the SDK uses. Any other request gets the tool list.
      const result =
        method === 'initialize'
          ? { ...params, capabilities: { tools: {} }, serverInfo: { name: 'weather', version: '1' } }
          : { tools: [{ name: 'forecast', inputSchema }] }
      answer(200, { jsonrpc: '2.0', id, result })
    })
  })
  // Port 0 lets the system choose a free one, so the origin is known only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

test('an MCP server is checked with its tools', async () => {
  // The server above answers 404 to /mcp/, so a success shows that the slash at the end is taken
  // off.
  const check = (...args: unknown[]) => call('onboarding:validateMcp', `${origin}/mcp/`, ...args)
  expect(await check('token')).toEqual({ success: true, tools: ['forecast'] })
  expect(await check()).toMatchObject({ success: false, errorType: 'needs-auth' })
  // A space makes the property name invalid, while the connection itself still works.
  toolParameter = 'the city'
  expect(await check('token')).toMatchObject({
    errorType: 'invalid-schema',
    error: expect.stringContaining('1 invalid property name(s) in 1 tool(s): forecast') as string,
  })
  expect(await call('onboarding:validateMcp', 'nothing')).toMatchObject({ success: false })
  // The path is put together on the way down: a, then its property b, then [] for the items of b,
  // then the key with the space, which gives a.b[].k m.
  const deep = { properties: { a: { properties: { b: { items: { properties: { 'k m': {} } } } } } } }
  expect(findInvalidProperties(deep)).toEqual([{ path: 'a.b[].k m', key: 'k m' }])
})

test('a sign-in to an MCP server is prepared for the client, who never sees the secret', async () => {
  const start = (port: number) =>
    call<PreparedOAuthFlow & { success: boolean }>('onboarding:startMcpOAuth', `${origin}/mcp`, port)
  const flow = await start(4100)
  expect(flow).toMatchObject({
    success: true,
    clientId: 'mine',
    tokenEndpoint: `${origin}/token`,
    redirectUri: 'http://localhost:4100/oauth/callback',
  })
  expect(flow).not.toHaveProperty('clientSecret')
  const { searchParams } = new URL(flow.authUrl)
  // getAll would show a second client_id if the new one had been appended beside the old.
  expect(searchParams.getAll('client_id')).toEqual(['mine'])
  expect([searchParams.get('tenant'), searchParams.get('state')]).toEqual(['7', flow.state])
  // A registration refused with 403 falls back to a fixed client id, while one refused with 400
  // fails the whole call.
  registrationStatus = 403
  expect(await start(4100)).toMatchObject({ clientId: 'lumet-agent' })
  registrationStatus = 400
  expect(await start(4100)).toMatchObject({ success: false })
  // Port 0 counts as no port, and the error comes back as an answer instead of a rejection.
  expect(await start(0)).toMatchObject({
    error: expect.stringContaining('callbackPort is required') as string,
  })
})

test('the address of the metadata stands in quotes', () => {
  // Single quotes and spaces around the equals sign are accepted; a value without quotes, as
  // below, gives undefined.
  const header = `Bearer error="x", resource_metadata = 'https://a/b'`
  expect(parseResourceMetadataFromHeader(header)).toBe('https://a/b')
  expect(parseResourceMetadataFromHeader('Bearer resource_metadata=https://a')).toBeUndefined()
})
