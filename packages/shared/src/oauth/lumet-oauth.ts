import { exchangeCodeForTokens, refreshTokens } from './code-exchange'
import { discoverOAuthMetadata, type AuthServerMetadata } from './discover-metadata'
import { prepareMcpOAuth } from './prepare-mcp-oauth'
import type { OAuthExchange, OAuthTokens } from './prepared-oauth-flow'
import type { OAuthSessionContext } from './session-deeplink'
import { signInHere, type SignInHereOptions } from './sign-in-here'
import { TokenRefusedError } from './token-refusal'

export interface McpOAuthClient {
  clientId: string
  clientSecret?: string
}

/** The sign-in to one MCP server, of which nothing but the address is known. */
export class LumetOAuth {
  private running?: AbortController

  constructor(
    private readonly config: { mcpUrl: string },
    private readonly callbacks: Pick<SignInHereOptions, 'onStatus' | 'openUrl'> = {},
    private readonly sessionContext?: OAuthSessionContext,
  ) {}

  async getServerMetadata(): Promise<AuthServerMetadata> {
    const { mcpUrl } = this.config
    const metadata = await discoverOAuthMetadata(mcpUrl, this.callbacks.onStatus)
    if (!metadata) throw new Error(`No OAuth metadata found for ${mcpUrl}`)
    return metadata
  }

  async checkAuthRequired(): Promise<boolean> {
    return (await discoverOAuthMetadata(this.config.mcpUrl, this.callbacks.onStatus)) !== undefined
  }

  async authenticate(): Promise<{ tokens: OAuthTokens } & McpOAuthClient> {
    this.running = new AbortController()
    const { signal } = this.running
    const { sessionContext, callbacks } = this
    const { flow, code } = await signInHere((callback) => prepareMcpOAuth(this.config.mcpUrl, callback), {
      ...callbacks,
      sessionContext,
      signal,
    })
    const { clientId, clientSecret } = flow
    return { tokens: await exchangeCodeForTokens(flow, code), clientId, clientSecret }
  }

  cancel(): void {
    this.running?.abort()
  }

  async refreshAccessToken(
    refreshToken: string,
    { tokenOrigin, ...client }: McpOAuthClient & Pick<OAuthTokens, 'tokenOrigin'>,
    provider: OAuthExchange['provider'] = 'mcp',
  ): Promise<OAuthTokens> {
    const { token_endpoint: tokenEndpoint, wanted } = await this.getServerMetadata()
    // The server may name another one at any time, which would get what the user was given by the former.
    if (tokenOrigin && new URL(tokenEndpoint).origin !== tokenOrigin) {
      const reason = `${this.config.mcpUrl} has people sign in at another server now`
      // Without its word on who signs people in, which may only be out of reach, this is a guess.
      throw wanted ? new TokenRefusedError(reason) : new Error(reason)
    }
    const { resource } = wanted ?? {}
    return refreshTokens({ tokenEndpoint, refreshToken, ...client, resource, provider })
  }
}
