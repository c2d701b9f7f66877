/** A sign-in that has begun: the user goes to `authUrl`, and the rest turns the returned code into tokens. */
export interface PreparedOAuthFlow {
  authUrl: string
  state: string
  codeVerifier: string
  tokenEndpoint: string
  clientId: string
  clientSecret?: string
  redirectUri: string
  provider: string
}
