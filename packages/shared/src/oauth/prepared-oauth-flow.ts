/** Whose way of signing in it is: a service that the app knows, one that a configuration describes, or discovery. */
export type OAuthProviderKind = 'google' | 'slack' | 'microsoft' | 'generic' | 'mcp'

/** A sign-in that has begun: the user goes to `authUrl`, and the rest turns the returned code into tokens. */
export interface PreparedOAuthFlow {
  authUrl: string
  state: string
  /** Empty where the service takes no proof. */
  codeVerifier: string
  tokenEndpoint: string
  clientId: string
  clientSecret?: string
  redirectUri: string
  /** The server that the tokens are for, where it said so. */
  resource?: string
  /** What the server has asked for beyond a first sign-in. */
  addedScope?: string
  provider: OAuthProviderKind
}

/** What the end of a sign-in needs, apart from the code. */
export type OAuthExchange = Omit<PreparedOAuthFlow, 'authUrl' | 'state'>

export interface OAuthTokens {
  accessToken: string
  refreshToken?: string
  /** Of the server that gave them, where a source itself says who that is. */
  tokenOrigin?: string
  /** Milliseconds since the epoch. */
  expiresAt?: number
  /** Who signed in, to be shown. */
  account?: string
}
