/*
 * Turns sources and the secrets handed in with them into the servers a session can use.
 * buildSourceServers goes through the list, skips what isn't usable, and passes each source by its
 * type to buildMcpServer or buildApiServer. Both return null when they can't build one, and the
 * loop decides whether that becomes an error under the source's slug. Secrets aren't loaded here:
 * callers supply them, along with the callbacks that fetch or renew tokens later.
 */
import { errorText } from '@lumet/core/error-text'
import { debug } from '@lumet/core/scoped-logger'
import { normalizeMcpUrl } from '../mcp/mcp-url'
import type { ApiSourceServer, SourceMcpServerConfig } from '../mcp/wanted-sources'
import { mergeHeaders } from './merge-headers'
import type { ApiAuth } from './rest/build-request'
import { createApiServer, type ApiConfig, type ApiToolOptions, type TokenGetter } from './rest/api-tool'
import { hasRenewEndpoint, isApiOAuthProvider, isOAuthSource } from './source-auth'
import { isMultiHeaderCredential, type ApiCredential } from './source-credentials'
import { isSourceUsable } from './source-lookup'
import type { FolderSourceConfig, LoadedSource } from './source-types'

export interface SourceWithCredentials {
  source: LoadedSource
  token?: string | null
  credential?: ApiCredential | null
}

export interface ServerBuildResult {
  mcpServers: Record<string, SourceMcpServerConfig>
  apiServers: Record<string, ApiSourceServer>
  errors: { sourceSlug: string; error: string }[]
}

export const AUTH_REQUIRED = 'Authentication required'

/**
 * The warehouse server runs in folders whose Python files must not run for its own modules. Sources that were stored
 * long ago don't say so; programs of others may need such files.
 */
function protect(args: string[] = [], env?: Record<string, string>): Record<string, string> | undefined {
  // PYTHONSAFEPATH comes last so that it wins over a value in the configured env; for other
  // programs env passes through as it is, even undefined.
  return args.includes('tavrel_mcp_server') ? { ...env, PYTHONSAFEPATH: '1' } : env
}

/** Null for a source whose configuration has a gap, or whose sign-in no longer holds. */
export function buildMcpServer({
  source,
  token,
  credential,
}: SourceWithCredentials): SourceMcpServerConfig | null {
  const { config } = source
  const { transport, command, args, env, url, authType, headers, headerNames = [] } = config.mcp ?? {}
  if (transport === 'stdio') {
    // Many programs leave files where they start.
    const cwd = source.workspaceRootPath
    return command ? { type: 'stdio', command, args, env: protect(args, env), cwd } : null
  }
  if (!url) return null
  const headerSet = isMultiHeaderCredential(credential) ? credential : undefined
  // A set of headers already carries the sign-in, so no bearer token is asked for beside it.
  const needsToken = authType !== 'none' && !headerSet
  // What is stored for a set of headers is no token, even where one of its values lacks.
  const bearer = headerNames.length === 0 ? token : null
  // Without isAuthenticated the server is still built, just with no Authorization header.
  // buildSourceServers never gets that far, since isSourceUsable has already dropped such a
  // source; only direct callers do.
  if (needsToken && !bearer && config.isAuthenticated) return null
  const merged = mergeHeaders(
    headers,
    headerSet,
    needsToken && bearer ? { Authorization: `Bearer ${bearer}` } : undefined,
  )
  return {
    type: transport === 'sse' ? 'sse' : 'http',
    url: normalizeMcpUrl(url),
    ...(Object.keys(merged).length > 0 && { headers: merged }),
  }
}

/**
 * The fallbacks for headerName and queryParam also replace an empty text, while authScheme falls
 * back to Bearer only when it is undefined. So header without a name sends x-api-key.
 */
export function toApiAuth(api: NonNullable<FolderSourceConfig['api']>): ApiAuth {
  const { authType, authScheme = 'Bearer', headerName, queryParam } = api
  switch (authType) {
    case 'bearer':
    case 'oauth':
      return { type: 'bearer', authScheme }
    case 'header':
      return { type: 'header', headerName: headerName || 'x-api-key' }
    case 'query':
      return { type: 'query', queryParam: queryParam || 'api_key' }
    default:
      return { type: authType === 'basic' ? 'basic' : 'none' }
  }
}

function buildApiConfig({ config, guide }: LoadedSource): ApiConfig | null {
  const { slug, api } = config
  if (!api) return null
  return {
    name: slug,
    baseUrl: api.baseUrl,
    documentation: guide?.raw ?? '',
    defaultHeaders: api.defaultHeaders,
    auth: toApiAuth(api),
  }
}

/** What the source's tool authenticates with; null while there is nothing. */
function chooseCredential(
  source: LoadedSource,
  credential: ApiCredential | null,
  getToken: TokenGetter | undefined,
): ApiCredential | TokenGetter | null {
  const { provider, api, isAuthenticated } = source.config
  // These take a getter and never the stored credential: without a getter, or before sign-in, the
  // result is null.
  if (provider === 'google' || provider === 'slack' || api?.authType === 'oauth') {
    return (isAuthenticated && getToken) || null
  }
  // Must not be null, which buildApiServer takes as a missing sign-in and answers with no server.
  if (api?.authType === 'none') return ''
  return (hasRenewEndpoint(source) && getToken) || credential
}

export function buildApiServer(
  { source, credential = null }: SourceWithCredentials,
  getToken?: TokenGetter,
  options?: ApiToolOptions,
): ApiSourceServer | null {
  const config = buildApiConfig(source)
  const chosen = config && chooseCredential(source, credential, getToken)
  if (!config || chosen === null) return null
  // Equal keys mean equal settings: the guide's text, the api block and a fixed credential all
  // count, so changing one changes the key. A getter is written as true, because functions have no
  // JSON form; a renewed token therefore leaves the key alone.
  const key = JSON.stringify([config, source.config.api, typeof chosen === 'function' || chosen])
  return { server: createApiServer(config, chosen, options), key, baseUrl: config.baseUrl }
}

/** Whether the app renews the source's token while it is in use. */
export function hasRenewedToken(source: LoadedSource): boolean {
  const { provider, api } = source.config
  return isApiOAuthProvider(provider) || api?.authType === 'oauth' || hasRenewEndpoint(source)
}

/** The servers of the sources that can be used now. One that fails stops no other. */
export function buildSourceServers(
  sources: readonly SourceWithCredentials[],
  getTokenGetter?: (source: LoadedSource) => TokenGetter | undefined,
  options?: ApiToolOptions,
  renewToken?: (source: LoadedSource, refused: string, missingScope?: string) => Promise<string | undefined>,
): ServerBuildResult {
  const result: ServerBuildResult = { mcpServers: {}, apiServers: {}, errors: [] }
  for (const item of sources) {
    const { source } = item
    const { slug, type, mcp } = source.config
    // Disabled sources and those still waiting for sign-in are left out without an error.
    if (!isSourceUsable(source)) continue
    try {
      if (type === 'mcp') {
        const server = buildMcpServer(item)
        if (server) {
          if (renewToken && server.type !== 'stdio' && isOAuthSource(source)) {
            // Takes the refused token out of the headers that were sent and hands it to
            // renewToken. The headers are then built anew from the same item with the new token,
            // so configured headers are kept. Undefined means that no token came back or no server
            // could be built with it.
            server.renewHeaders = async ({ Authorization = '' }, missingScope) => {
              const token = await renewToken(source, Authorization.replace('Bearer ', ''), missingScope)
              const renewed = token && buildMcpServer({ ...item, token })
              return renewed && 'headers' in renewed ? renewed.headers : undefined
            }
          }
          result.mcpServers[slug] = server
        } else if (mcp?.transport !== 'stdio' && mcp?.url) {
          // With a url present, null from buildMcpServer can only mean a missing token. A stdio
          // source without a command, or a remote one without a url, is left out silently, as
          // signing in wouldn't help.
          result.errors.push({ sourceSlug: slug, error: AUTH_REQUIRED })
        }
      } else if (type === 'api') {
        const server = buildApiServer(item, getTokenGetter?.(source), options)
        if (server) result.apiServers[slug] = server
        else result.errors.push({ sourceSlug: slug, error: AUTH_REQUIRED })
      }
    } catch (error) {
      // Catching inside the loop keeps the servers already built and lets the remaining sources
      // have their turn.
      debug(`[Sources] Failed to build server for ${slug}: ${errorText(error)}`)
      result.errors.push({ sourceSlug: slug, error: errorText(error) })
    }
  }
  return result
}
