/** The session from which a sign-in was started, so that the page at its end can lead back there. */
export interface OAuthSessionContext {
  sessionId?: string
  deeplinkScheme?: string
}

export function buildOAuthDeeplinkUrl(context: OAuthSessionContext = {}): string | undefined {
  const { sessionId, deeplinkScheme } = context
  return sessionId && deeplinkScheme ? `${deeplinkScheme}://allSessions/session/${sessionId}` : undefined
}
