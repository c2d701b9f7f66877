/*
 * Types the requests used while the app is being set up: what is still needed, whether an MCP
 * server can be used, the start of a sign-in to it, and putting the setup off. An MCP server is
 * given by its URL here, not by the slug of a stored source.
 */
import type { Workspace } from '../../config/workspaces/workspace-types'
import type { McpValidationResult } from '../../mcp/mcp-validation-result'
import type { PreparedOAuthFlow } from '../../oauth/prepared-oauth-flow'
import type { SetupNeeds, SuccessResult } from '../app-requests'
import { localCall } from '../contract'

/**
 * `Omit` acts on types alone, so the code that answers `startMcpOAuth` has to build its result
 * without `clientSecret` and `provider`; nothing strips them at run time.
 */
export const ONBOARDING = {
  getAuthState: localCall<
    () => Promise<{
      setupNeeds: SetupNeeds
      authState: {
        /**
         * `type` and `apiKey` can only be null, which leaves `hasCredentials` as the one field to
         * decide by.
         */
        billing: { type: null; hasCredentials: boolean; apiKey: null }
        /**
         * The two fields aren't tied together by the type, so test `active` for null even where
         * `hasWorkspace` is true.
         */
        workspace: { hasWorkspace: boolean; active: Workspace | null }
      }
    }>
  >('onboarding:getAuthState'),
  validateMcp:
    localCall<(mcpUrl: string, accessToken?: string) => Promise<McpValidationResult>>(
      'onboarding:validateMcp',
    ),
  startMcpOAuth:
    localCall<
      (
        mcpUrl: string,
        callbackPort?: number,
      ) => Promise<
        | ({ success: true } & Omit<PreparedOAuthFlow, 'clientSecret' | 'provider'>)
        | { success: false; error: string }
      >
    >('onboarding:startMcpOAuth'),
  deferSetup: localCall<() => Promise<SuccessResult>>('onboarding:deferSetup'),
}
