/*
 * Joins the stored credentials of sources to the servers through which agents reach them. A build
 * first reads each source's token and credential, then makes the servers, and last goes through
 * the sign-in errors to mark the sources that need the user. Sources that fail are reported in
 * `errors` beside the servers.
 */
import type { Logger } from '@lumet/core/scoped-logger'
import { McpClientPool } from '@lumet/shared/mcp/mcp-client-pool'
import {
  markSourceNeedsReauth,
  NOT_SIGNED_IN_HERE,
  signInWithSecret,
} from '@lumet/shared/sources/save-source'
import {
  getApiCredential,
  getSourceToken,
  isSourceCredentialGone,
  loadSourceCredential,
} from '@lumet/shared/sources/source-credentials'
import { AUTH_REQUIRED, buildSourceServers, hasRenewedToken } from '@lumet/shared/sources/source-servers'
import { TokenRefreshManager } from '@lumet/shared/sources/token-refresh-manager'
import type { SourceRuntime } from './source-seams'

/** Lets sessions use the sources of their workspaces. */
export function createSourceRuntime(log: Logger): SourceRuntime {
  const debug = (text: string) => log.debug(text)
  // One set for all pools of this runtime, so what one pool enters is seen by the others.
  const hanging = new Set<string>()
  return {
    createTokenRefresh: () => new TokenRefreshManager(debug),
    createPool: (options) => new McpClientPool({ ...options, debug, hanging }),
    async buildServersFromSources(
      sources,
      { sessionPath, summarize, tokenRefresh = new TokenRefreshManager(debug) },
    ) {
      const withCredentials = await Promise.all(
        sources.map(async (source) => ({
          source,
          token: await getSourceToken(source),
          credential: await getApiCredential(source),
        })),
      )
      const servers = buildSourceServers(
        withCredentials,
        (source) => (hasRenewedToken(source) ? tokenRefresh.createTokenGetter(source) : undefined),
        { sessionPath, summarize },
        (...refusal) => tokenRefresh.renewRefusedToken(...refusal),
      )
      for (const { sourceSlug, error } of servers.errors) {
        // Other errors say nothing about the sign-in and leave the source's status alone.
        if (error !== AUTH_REQUIRED) continue
        const source = sources.find(({ config }) => config.slug === sourceSlug)
        if (!source) continue
        const credential = await loadSourceCredential(source)
        // A token that can be renewed only waits for its server; a refusal has been noted by then.
        if (credential ? credential.refreshToken : !(await isSourceCredentialGone(source))) continue
        // Two cases get here: a credential without a refresh token, and one that is surely gone.
        // One that merely can't be read was skipped above, so a passing failure doesn't sign
        // anybody out.
        const reason = credential ? 'Token missing or expired' : NOT_SIGNED_IN_HERE
        markSourceNeedsReauth(source.workspaceRootPath, sourceSlug, reason)
      }
      return servers
    },
    saveCredential: signInWithSecret,
  }
}
