/*
 * Runs the discovery against a table of known addresses in place of the network, with name lookup
 * replaced as well. The first test follows the way from the refusal to the metadata, the second
 * checks when a server may lead to local addresses.
 */
import { lookup } from 'node:dns/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { discoverOAuthMetadata } from './discover-metadata'

vi.mock('node:dns/promises', () => ({ lookup: vi.fn(() => Promise.resolve([])) }))

const MCP = 'https://tools.example/mcp'
/**
 * The place asked when the refusal gives no hint: the server's path comes after the well-known
 * part.
 */
const RESOURCE = 'https://tools.example/.well-known/oauth-protected-resource/mcp'
const METADATA = {
  authorization_endpoint: 'https://login.example/go',
  token_endpoint: 'https://login.example/t',
}

afterEach(() => vi.unstubAllGlobals())

test.each([
  { hint: 'https://tools.example/about', resource: 'https://tools.example/about' },
  { hint: undefined, resource: RESOURCE },
])(
  'a server that knows only POST says who signs people in, with the hint $hint',
  async ({ hint, resource }) => {
    const refusal = {
      status: 401,
      headers: hint && { 'www-authenticate': `Bearer resource_metadata="${hint}"` },
    }
    const known: Record<string, () => Response> = {
      // HEAD and GET miss the table and get 404, so only the third attempt meets the 401.
      [`POST ${MCP}`]: () => new Response('', refusal as ResponseInit),
      [`GET ${resource}`]: () =>
        Response.json({
          resource: MCP,
          authorization_servers: ['https://login.example/team/7'],
          scopes_supported: ['read', 'write'],
        }),
      'GET https://login.example/.well-known/openid-configuration/team/7': () => Response.json(METADATA),
    }
    vi.stubGlobal('fetch', async (url: string, { method = 'GET' }: RequestInit) =>
      (known[`${method} ${url}`] ?? (() => new Response('<html>', { status: 404 })))(),
    )
    expect(await discoverOAuthMetadata(MCP)).toEqual({
      ...METADATA,
      wanted: { resource: MCP, scope: 'read write' },
    })
  },
)

// One outside address is enough to count the server as outside, as the second row shows.
test.each([
  [['10.0.0.5'], true],
  [['10.0.0.5', '203.0.113.5'], false],
  [['203.0.113.5'], false],
])('a server whose name stands for %j may have its sign-in inside: %s', async (addresses, isAllowed) => {
  const list = addresses.map((address) => ({ address, family: 4 }))
  vi.mocked(lookup as (name: string) => Promise<unknown>).mockImplementation(async () => list)
  const inside = { authorization_endpoint: 'https://10.0.0.9/go', token_endpoint: 'https://10.0.0.9/t' }
  const known: Record<string, unknown> = {
    [RESOURCE]: { resource: MCP, authorization_servers: ['https://10.0.0.9'] },
    'https://10.0.0.9/.well-known/oauth-authorization-server': inside,
  }
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url)
    // A 401 rather than a 404 also keeps the discovery from guessing the usual endpoints, so a
    // rejected lead ends in undefined.
    return known[url] ? Response.json(known[url]) : new Response('', { status: 401 })
  })
  expect(await discoverOAuthMetadata(MCP)).toEqual(isAllowed ? expect.objectContaining(inside) : undefined)
  // The result alone wouldn't show it: a rejected address must not even be asked.
  expect(asked.some((url) => url.startsWith('https://10.'))).toBe(isAllowed)
})
