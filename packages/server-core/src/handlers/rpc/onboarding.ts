/*
 * Answers what a window asks before and during set-up: the state of the workspace and what is
 * still needed, whether an MCP server can be reached, and how to sign in to one. The two calls
 * that reach out to an MCP server run inside answerFailure, so an error thrown there is logged and
 * comes back as an answer. Deferring the set-up is the one call here that writes configuration.
 */
import { setSetupDeferred } from '@lumet/shared/config/app-settings'
import { getActiveWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import { validateMcpConnection } from '@lumet/shared/mcp/validate-mcp-connection'
import { prepareMcpOAuth } from '@lumet/shared/oauth/prepare-mcp-oauth'
import { ONBOARDING } from '@lumet/shared/protocol/contracts/onboarding'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { answerFailure } from '../failure-answer'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { ensureConfiguration, getOrvanSetupNeeds } from './setup-needs'

/** Whether a window shows the set-up or the main screen. */
export function registerOnboardingHandlers(server: RpcServer, { platform }: HandlerDeps): void {
  registerHandlers(server, ONBOARDING, {
    getAuthState: async () => {
      // Becomes null when there is none, so that hasWorkspace and active agree.
      const active = getActiveWorkspace() ?? null
      return {
        authState: {
          billing: { type: null, hasCredentials: true, apiKey: null },
          workspace: { hasWorkspace: active !== null, active },
        },
        setupNeeds: await getOrvanSetupNeeds(platform),
      }
    },
    // A token given as null is passed on as undefined, like one left out.
    validateMcp: (_ctx, mcpUrl, accessToken) =>
      answerFailure(platform.logger, 'Failed to validate an MCP server', () =>
        validateMcpConnection({ mcpUrl, mcpAccessToken: accessToken ?? undefined }),
      ),
    // The browser and the server that waits for its return are the client's.
    startMcpOAuth: (_ctx, mcpUrl, callbackPort) =>
      answerFailure(platform.logger, '[Onboarding:Main] MCP OAuth prepare failed', async () => {
        // Refuses 0 as well. The port goes into the redirect address, so it has to be known before
        // the flow is prepared.
        if (!callbackPort) {
          throw new Error('callbackPort is required — client must run a local callback server')
        }
        // Taken out by name so that the rest can go to the client: the secret must not leave the
        // server. A secret field added to the prepared flow later would have to be named here too.
        const {
          clientSecret: _secret,
          provider: _provider,
          ...flow
        } = await prepareMcpOAuth(mcpUrl, {
          callbackPort,
        })
        return { success: true, ...flow }
      }),
    deferSetup: () => {
      ensureConfiguration()
      setSetupDeferred(true)
      platform.logger.info('[Onboarding] User deferred setup')
      return { success: true }
    },
  })
}
