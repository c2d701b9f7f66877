import { getAuthToolName } from '@lumet/shared/sources/source-auth'
import { getSourceToken } from '@lumet/shared/sources/source-credentials'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { TokenRefreshManager } from '@lumet/shared/sources/token-refresh-manager'

export interface SignInCheck {
  lines: string[]
  /** `missing`: the source asks for a sign-in that it doesn't have. */
  state: 'valid' | 'missing' | 'not-needed'
}

/** Whether the source's sign-in holds. One that has run out is renewed where that works. */
export async function checkSignIn(source: LoadedSource): Promise<SignInCheck> {
  const authTool = getAuthToolName(source)
  if (!authTool) return { lines: ['ℹ Source does not require authentication'], state: 'not-needed' }
  if (!source.config.isAuthenticated) {
    const lines = ['⚠ Source not authenticated', `  Use ${authTool} to authenticate`]
    return { lines, state: 'missing' }
  }
  try {
    if (await getSourceToken(source)) {
      return { lines: ['✓ Source is authenticated (token valid)'], state: 'valid' }
    }
    if ((await new TokenRefreshManager().ensureFreshToken(source)).success) {
      return { lines: ['✓ Source is authenticated (token refreshed)'], state: 'valid' }
    }
  } catch {
    // The store could not be read, which leaves the agent with the same advice.
  }
  const lines = [
    '⚠ Source marked authenticated but token missing or refresh failed',
    '  Re-authenticate to refresh credentials',
  ]
  return { lines, state: 'missing' }
}
