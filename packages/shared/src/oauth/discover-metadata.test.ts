import { afterEach, expect, test, vi } from 'vitest'
import { discoverOAuthMetadata } from './discover-metadata'

const MCP = 'https://tools.example/mcp'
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
