import { isGoogleOAuthConfigured } from '@lumet/shared/oauth/google-oauth'
import {
  inferGoogleServiceFromUrl,
  inferMicrosoftServiceFromUrl,
  inferSlackServiceFromUrl,
} from '@lumet/shared/sources/service-from-url'
import { getSourceToken } from '@lumet/shared/sources/source-credentials'
import type { FolderSourceConfig } from '@lumet/shared/sources/source-types'
import { Refusal, sessionTool, successResponse, type SessionToolDef } from '../session-tool'
import { IF_RIGHTS_LACK, OAuthTriggerSchema, requestSignIn, requireSource } from './sign-in-request'

/** A service whose sign-in the app knows by itself. */
interface Provider {
  id: 'google' | 'slack' | 'microsoft'
  name: string
  /** What the agent is told of the tool, besides. */
  hint?: string
  /** For a source of another provider. */
  otherProviderHint?: string
  /** Throws when the source can't be signed in to as it is. */
  check?: (config: FolderSourceConfig) => void
  /** Whose rights the sign-in asks for. */
  findService: (config: FolderSourceConfig) => string | undefined
}

function createProviderTool(provider: Provider): SessionToolDef {
  const { id, name, hint, otherProviderHint = '', check, findService } = provider
  return sessionTool({
    name: `source_${id}_oauth_trigger`,
    description: [
      `Open a browser window in which the user signs in to ${name}, for a ${name} API source.`,
      ...(hint ? [hint] : []),
      'Execution pauses while OAuth completes.',
    ].join('\n\n'),
    inputSchema: OAuthTriggerSchema,
    failure: 'Authentication could not be requested',
    async handler(context, { sourceSlug }) {
      const source = requireSource(context, sourceSlug)
      const { config } = source
      if (config.provider !== id) {
        const advice = config.provider
          ? `This source has provider '${config.provider}'.${otherProviderHint}`
          : `Add "provider": "${id}" to config.json and retry.`
        throw new Refusal(`Source '${sourceSlug}' is not configured as a ${name} API source. ${advice}`)
      }
      check?.(config)
      if (config.isAuthenticated && (await getSourceToken(source))) {
        return successResponse(`Source '${sourceSlug}' is already authenticated.${IF_RIGHTS_LACK}`)
      }
      requestSignIn(context, source, { type: `oauth-${id}`, service: findService(config) })
      return successResponse(
        `${name} OAuth requested for '${config.name}'. Opening browser for authentication.`,
      )
    },
  })
}

export const googleOAuthTrigger = createProviderTool({
  id: 'google',
  name: 'Google',
  hint: '**Supported services:** Gmail, Calendar, Drive, Docs, Sheets, YouTube, Search Console',
  otherProviderHint: ' Use source_oauth_trigger for MCP sources.',
  check({ slug, api }) {
    if (isGoogleOAuthConfigured(api?.googleOAuthClientId, api?.googleOAuthClientSecret)) return
    throw new Refusal(explainGoogleClient(slug))
  },
  findService: ({ api }) => api?.googleService ?? inferGoogleServiceFromUrl(api?.baseUrl),
})

export const slackOAuthTrigger = createProviderTool({
  id: 'slack',
  name: 'Slack',
  check({ type }) {
    if (type === 'api') return
    const advice =
      'For Slack integration, use the native Slack API approach (type: "api", provider: "slack") instead of an MCP server. This enables proper OAuth authentication via source_slack_oauth_trigger.'
    throw new Refusal(
      `source_slack_oauth_trigger only works with API sources (type: "api"), not ${type} sources. ${type === 'mcp' ? advice : ''}`,
    )
  },
  findService: ({ api }) => api?.slackService ?? inferSlackServiceFromUrl(api?.baseUrl) ?? 'full',
})

export const microsoftOAuthTrigger = createProviderTool({
  id: 'microsoft',
  name: 'Microsoft',
  hint: '**Supported services:** Outlook, Calendar, OneDrive, Teams, SharePoint',
  findService({ slug, api }) {
    const service = api?.microsoftService ?? inferMicrosoftServiceFromUrl(api?.baseUrl)
    if (service) return service
    throw new Refusal(
      `Cannot determine Microsoft service for source '${slug}'. Set microsoftService ('outlook', 'microsoft-calendar', 'onedrive', 'teams', or 'sharepoint') in api config.`,
    )
  },
})

function explainGoogleClient(slug: string): string {
  const id = 'YOUR_CLIENT_ID.apps.googleusercontent.com'
  const secret = 'YOUR_CLIENT_SECRET'
  const api = { googleOAuthClientId: id, googleOAuthClientSecret: secret }
  return `Google OAuth credentials not configured for source '${slug}'.

To authenticate with Google services, you need to provide your own OAuth credentials.

**Option 1: Add credentials to source config**
Edit the source's config.json:
\`\`\`json
${JSON.stringify({ api }, null, 2)}
\`\`\`

**Option 2: Set environment variables**
\`\`\`bash
export GOOGLE_OAUTH_CLIENT_ID="${id}"
export GOOGLE_OAUTH_CLIENT_SECRET="${secret}"
\`\`\``
}
