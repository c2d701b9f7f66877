import { isRecord } from '@lumet/core/is-record'
import { checkLead, hasLocalAddress, isInLocalNetwork } from './safe-url'

const DISCOVERY_TIMEOUT_MS = 5000
const MAX_REDIRECTS = 5
const WELL_KNOWN_PATH = '/.well-known/oauth-authorization-server'
const OPENID_PATH = '/.well-known/openid-configuration'
const RESOURCE_PATH = '/.well-known/oauth-protected-resource'

/** What an authorization server tells of itself; further members are kept. */
export interface AuthServerMetadata {
  authorization_endpoint: string
  token_endpoint: string
  registration_endpoint?: string
  /** What the MCP server wants of a token; without it, some servers give none, or one that the MCP server refuses. */
  wanted?: { resource?: string; scope?: string }
  [member: string]: unknown
}

type Log = (line: string) => void

type ProtectedResource = { authServer: string; resource?: string; scope?: string }

/** Finds where one signs in to an MCP server, by nothing but its address. Never fails. */
export async function discoverOAuthMetadata(
  mcpUrl: string,
  log: Log = () => {},
): Promise<AuthServerMetadata | undefined> {
  if (!URL.canParse(mcpUrl)) return void log(`Invalid MCP URL: ${mcpUrl}`)
  log(`Discovering OAuth metadata for ${mcpUrl}`)
  const { origin, pathname } = new URL(mcpUrl)
  const found =
    (await discoverViaProtectedResource(mcpUrl, log)) ??
    (await tryFetchAuthServerMetadata(`${origin}${WELL_KNOWN_PATH}`, log)) ??
    (await tryFetchAuthServerMetadata(`${origin}${WELL_KNOWN_PATH}${pathname}`, log)) ??
    (await tryUsualEndpoints(origin, log))
  if (!found) log(`No OAuth metadata found for ${mcpUrl}`)
  return found
}

/** What is to be signed in to says who signs people in to it. */
async function discoverViaProtectedResource(
  mcpUrl: string,
  log: Log,
): Promise<AuthServerMetadata | undefined> {
  log('  Trying RFC 9728 protected resource discovery...')
  try {
    const { authServer, ...wanted } = (await fetchProtectedResourceMetadata(mcpUrl, log)) ?? {}
    if (!authServer) return void log('  ✗ No authorization_servers in protected resource metadata')
    const check = await checkLead(mcpUrl, authServer)
    if (!check.safe) return void log(`  ✗ Unsafe authorization server URL rejected: ${check.reason}`)
    log('  ✓ Found authorization server')
    for (const url of listMetadataUrls(authServer)) {
      const metadata = await tryFetchAuthServerMetadata(url, log)
      if (metadata) return { ...metadata, wanted }
    }
    return undefined
  } catch (error) {
    return void log(`  ✗ RFC 9728 discovery failed: ${(error as Error).message}`)
  }
}

/** The server refuses whoever is not signed in, and mostly says in its refusal where its metadata lies. */
async function fetchProtectedResourceMetadata(
  mcpUrl: string,
  log: Log,
): Promise<ProtectedResource | undefined> {
  const refusal = await probe(mcpUrl)
  if (refusal.status !== 401) log(`  ✗ Expected 401, got ${refusal.status}`)
  const header = refusal.headers.get('www-authenticate')
  const read = (metadata: unknown) =>
    readResource(metadata, mcpUrl, /\bscope="([^"]+)"/.exec(header ?? '')?.[1])
  const hint = parseResourceMetadataFromHeader(header)
  if (hint) {
    const check = await checkLead(mcpUrl, hint)
    if (!check.safe) return void log(`  ✗ Unsafe resource_metadata URL rejected: ${check.reason}`)
    const response = await fetchWithTimeout(hint, {})
    return response.ok ? read(await response.json()) : void log(`  ✗ ${response.status} at metadata endpoint`)
  }
  log('  ✗ No resource_metadata in WWW-Authenticate header')
  const { origin, pathname } = new URL(mcpUrl)
  for (const path of new Set([pathname.replace(/\/$/, ''), ''])) {
    const response = await fetchWithTimeout(`${origin}${RESOURCE_PATH}${path}`, {})
    const resource = response.ok && read(await response.json().catch(() => undefined))
    if (resource) return resource
  }
  return undefined
}

/** Where a server whose address has a path keeps its metadata is told differently by each of the standards. */
function listMetadataUrls(authServer: string): string[] {
  const { origin, pathname, href } = new URL(authServer)
  const [whole, path] = [href, pathname].map((text) => text.replace(/\/$/, ''))
  const urls = [WELL_KNOWN_PATH, OPENID_PATH].flatMap((name) => [
    `${whole}${name}`,
    `${origin}${name}${path}`,
  ])
  return [...new Set(urls)]
}

async function probe(url: string): Promise<Response> {
  const attempts: RequestInit[] = [
    { method: 'HEAD' },
    { method: 'GET' },
    { method: 'POST', body: '{}', headers: { 'Content-Type': 'application/json' } },
  ]
  let response: Response | undefined
  for (const attempt of attempts) {
    response = await fetchWithTimeout(url, attempt)
    // A stream that nobody reads would keep its connection.
    await response.body?.cancel()
    // Many know nothing but a POST, and say so in different ways.
    if (response.ok || response.status === 401) break
  }
  return response!
}

/** Also the configured server may lead on within its own origin, or where it may send the app, only. */
async function fetchWithTimeout(url: string, init: RequestInit): Promise<Response> {
  const signal = AbortSignal.timeout(DISCOVERY_TIMEOUT_MS)
  let target = url
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const response = await fetch(target, { ...init, redirect: 'manual', signal })
    const location = response.headers.get('location')
    if (response.status < 300 || response.status > 399 || !location) return response
    await response.body?.cancel()
    const next = new URL(location, target).href
    const check = await checkLead(target, next)
    if (new URL(next).origin !== new URL(url).origin && !check.safe) {
      throw new Error(`Unsafe redirect rejected: ${check.reason}`)
    }
    target = next
  }
  throw new Error('Too many redirects')
}

export function parseResourceMetadataFromHeader(header: string | null | undefined): string | undefined {
  return /resource_metadata\s*=\s*(["'])(.*?)\1/.exec(header ?? '')?.[2] || undefined
}

function asFolder(url: string): string {
  const { origin, pathname } = new URL(url)
  return origin + pathname.replace(/\/?$/, '/')
}

function readResource(metadata: unknown, mcpUrl: string, scope?: string): ProtectedResource | undefined {
  if (!isRecord(metadata) || typeof metadata.resource !== 'string') return undefined
  const { resource, authorization_servers: servers, scopes_supported: scopes } = metadata
  const authServer: unknown = Array.isArray(servers) ? servers[0] : undefined
  if (typeof authServer !== 'string') return undefined
  return {
    authServer,
    // A token for another server is not to be had here.
    resource:
      URL.canParse(resource) && asFolder(mcpUrl).startsWith(asFolder(resource)) ? resource : undefined,
    scope: scope ?? (Array.isArray(scopes) && scopes.length > 0 ? scopes.join(' ') : undefined),
  }
}

async function tryFetchAuthServerMetadata(url: string, log: Log): Promise<AuthServerMetadata | undefined> {
  log(`  Trying: ${url}`)
  try {
    const response = await fetchWithTimeout(url, {})
    if (!response.ok) return void log(`  ✗ ${response.status} at ${url}`)
    const metadata: unknown = await response.json()
    if (isRecord(metadata) && (await leadsIntoLocalNetwork(url, metadata)))
      return void log(`  ✗ Metadata at ${url} lead into the local network`)
    if (isRecord(metadata) && metadata.authorization_endpoint && metadata.token_endpoint) {
      log(`  ✓ Found OAuth metadata at ${url}`)
      return metadata as AuthServerMetadata
    }
    return void log(`  ✗ Invalid metadata at ${url} (missing required fields)`)
  } catch (error) {
    return void log(`  ✗ Error fetching ${url}: ${(error as Error).message}`)
  }
}

/** Servers of the protocol's first edition may tell nothing of themselves, and then sign people in at these paths. */
async function tryUsualEndpoints(origin: string, log: Log): Promise<AuthServerMetadata | undefined> {
  const ask = (url: string) =>
    fetchWithTimeout(url, {}).then(
      ({ status }) => status,
      () => 0,
    )
  // What it does tell, or can't tell now, is no reason to guess.
  if ((await ask(origin + WELL_KNOWN_PATH)) !== 404) return undefined
  const page = `${origin}/authorize`
  const status = await ask(page)
  // Called without a client, such a page answers, or says that something lacks.
  if (status !== 200 && status !== 400) return void log(`  ✗ ${status} at ${page}`)
  return {
    authorization_endpoint: page,
    token_endpoint: `${origin}/token`,
    registration_endpoint: `${origin}/register`,
  }
}

/** The app posts to these addresses. A server outside may not choose one in the user's own network; one inside may. */
async function leadsIntoLocalNetwork(url: string, metadata: Record<string, unknown>): Promise<boolean> {
  const { authorization_endpoint: page, token_endpoint: tokens, registration_endpoint: clients } = metadata
  const endpoints = [page, tokens, clients].filter((endpoint) => typeof endpoint === 'string')
  return endpoints.some(hasLocalAddress) && !(await isInLocalNetwork(url))
}
