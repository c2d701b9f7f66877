/** Where the browser comes back to: a port of this machine, or an address. */
export type OAuthCallback = { callbackPort: number } | { callbackUrl: string }

export function getRedirectUri(callback: OAuthCallback, path = '/callback'): string {
  return 'callbackUrl' in callback ? callback.callbackUrl : `http://localhost:${callback.callbackPort}${path}`
}
