import { refreshSourceToken } from '@lumet/shared/sources/refresh-source-token'
import { loadSourceCredential } from '@lumet/shared/sources/source-credentials'
import { Refusal, sessionTool, successResponse } from '../session-tool'
import { IF_RIGHTS_LACK, OAuthTriggerSchema, requestSignIn, requireSource } from './sign-in-request'

export const sourceOAuthTrigger = sessionTool({
  name: 'source_oauth_trigger',
  description: `Start OAuth 2.0 authentication with PKCE for a source.

**Prerequisites:**
- The source exists in the current workspace
- Its auth type is \`oauth\`
- An MCP source has a valid URL

Execution pauses while OAuth completes.`,
  inputSchema: OAuthTriggerSchema,
  failure: 'Authentication could not be requested',
  async handler(context, { sourceSlug }) {
    const source = requireSource(context, sourceSlug)
    const { type, name, isAuthenticated, ...config } = source.config
    if (type === 'local' || config[type]?.authType !== 'oauth') {
      throw new Refusal(`Source '${sourceSlug}' is not configured for OAuth authentication.`)
    }
    const lacksScope = (await loadSourceCredential(source))?.lacksScope
    if (isAuthenticated && !lacksScope && (await refreshSourceToken(source).catch(() => null))) {
      return successResponse(
        `Token for source '${sourceSlug}' has been refreshed successfully. The source is ready — proceed with using its tools directly.${IF_RIGHTS_LACK}`,
      )
    }
    requestSignIn(context, source, { type: 'oauth' })
    return successResponse(
      `OAuth authentication requested for '${name}'. Opening browser for authentication.`,
    )
  },
})
