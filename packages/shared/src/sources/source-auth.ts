import type { OAuthProviderKind } from '../oauth/prepared-oauth-flow'
import type { LoadedSource } from './source-types'

type Source = Pick<LoadedSource, 'config'>

/** Services whose sign-in the app knows by itself. */
const API_OAUTH_PROVIDERS = ['google', 'microsoft', 'slack'] as const

export function isApiOAuthProvider(provider: string): provider is (typeof API_OAUTH_PROVIDERS)[number] {
  return (API_OAUTH_PROVIDERS as readonly string[]).includes(provider)
}

/** Where the source's secret goes. A configuration may hold the block of another type, too, which nobody uses. */
export function getSourceAddress({ config: { type, mcp, api } }: Source): string | undefined {
  return type === 'mcp' ? mcp?.url : api?.baseUrl
}

export function isGenericOAuthSource({ config }: Source): boolean {
  return config.type === 'api' && config.api?.authType === 'oauth' && !isApiOAuthProvider(config.provider)
}

export function isOAuthSource(source: Source): boolean {
  const { type, mcp, provider } = source.config
  if (type === 'mcp') return mcp?.authType === 'oauth'
  return type === 'api' && (isApiOAuthProvider(provider) || isGenericOAuthSource(source))
}

export function hasRenewEndpoint({ config }: Source): boolean {
  return config.type === 'api' && !!config.api?.renewEndpoint?.path
}

export function isRefreshableSource(source: Source): boolean {
  return isOAuthSource(source) || hasRenewEndpoint(source)
}

/** Whose way of signing in the source takes. */
export function detectOAuthProvider({ config }: Source): OAuthProviderKind {
  // An MCP server of one of the services signs people in by itself.
  if (config.type === 'mcp') return 'mcp'
  if (isApiOAuthProvider(config.provider)) return config.provider
  return config.api?.authType === 'oauth' ? 'generic' : 'mcp'
}

/** By the flags in the configuration alone: the credential store isn't asked. */
export function sourceNeedsAuthentication({ config }: Source): boolean {
  if (config.isAuthenticated || config.type === 'local') return false
  if (config.type === 'mcp' && config.mcp?.transport === 'stdio') return false
  return (config[config.type]?.authType ?? 'none') !== 'none'
}

/** The session tool with which the agent has the user sign in to the source. */
export function getAuthToolName({ config }: Source): string | undefined {
  const authType = config.type === 'local' ? undefined : config[config.type]?.authType
  if (!authType || authType === 'none') return undefined
  if (config.type === 'api' && isApiOAuthProvider(config.provider)) {
    return `source_${config.provider}_oauth_trigger`
  }
  return authType === 'oauth' ? 'source_oauth_trigger' : 'source_credential_prompt'
}
