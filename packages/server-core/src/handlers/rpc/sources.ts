/*
 * Lets a window list, create, sign in and delete the sources of a workspace, and look at their
 * permissions and tools. A request for tools takes the longest path: findObstacle rules out
 * sources that can't be asked, listSourceTools asks the server, checkPlanMode marks the answers,
 * and describeFailure words what went wrong. Reads answer an unknown workspace with an empty value
 * or an error result, while creation, deletion and sign-in throw.
 */
import { errorText } from '@lumet/core/error-text'
import {
  isLocalMcpEnabled,
  loadWorkspaceConfig,
  updateWorkspaceDefaults,
} from '@lumet/shared/config/workspaces/workspace-folder'
import {
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
} from '@lumet/shared/config/workspaces/workspace-registry'
import { httpStatusOf } from '@lumet/shared/mcp/mcp-requests'
import { SOURCES } from '@lumet/shared/protocol/contracts/sources'
import { CodedError, type RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { createSource } from '@lumet/shared/sources/create-source'
import { listSourceTools } from '@lumet/shared/sources/list-source-tools'
import { toPageSource } from '@lumet/shared/sources/page-source'
import { deleteSource, signInWithSecret } from '@lumet/shared/sources/save-source'
import { loadSource, loadWorkspaceSources } from '@lumet/shared/sources/source-folders'
import { SOURCE_SLUG_REGEX } from '@lumet/shared/sources/source-slug'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'
import { checkPlanMode } from '../plan-mode-check'
import { readPermissionsFile } from './permissions'
import { isContentHeldBack } from '@lumet/shared/config/workspaces/brought-content'
import { getSourcePermissionsPath } from '@lumet/shared/dadud/policy/permission-file'

/** The MCP servers, APIs and folders that a workspace offers to its agents. */
export function registerSourcesHandlers(server: RpcServer, { platform }: HandlerDeps): void {
  const { logger } = platform
  registerHandlers(server, SOURCES, {
    getSources: (_ctx, workspaceId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      // A stored config can hold secrets, such as the values of default headers, so sources pass
      // through toPageSource before they leave for a client.
      if (workspace) return loadWorkspaceSources(workspace.rootPath).map(toPageSource)
      logger.error(`SOURCES_GET: Workspace not found: ${workspaceId}`)
      return []
    },
    createSource: makeOnce(
      (_ctx, workspaceId, source) => {
        // Fields are picked by name, so whatever else the client sends is dropped. A bare { name:
        // 'Bare' } becomes type "mcp" with provider "custom" and no mcp part, which createSource
        // refuses.
        const { name = 'New Source', provider = 'custom', type = 'mcp', enabled, mcp, api, local } = source
        const { rootPath } = getWorkspaceOrThrow(workspaceId)
        return createSource(rootPath, { name, provider, type, enabled, mcp, api, local })
      },
      ({ slug }, workspaceId) => loadSource(getWorkspaceOrThrow(workspaceId).rootPath, slug) !== null,
    ),
    deleteSource: async (_ctx, workspaceId, slug) => {
      const { rootPath } = getWorkspaceOrThrow(workspaceId)
      // The slug names a folder that is about to be deleted, so its form is checked before
      // anything else happens to it. JSON.stringify makes odd characters visible in the message.
      if (!SOURCE_SLUG_REGEX.test(slug)) {
        throw new CodedError('INVALID_ARGUMENT', `Invalid source slug: ${JSON.stringify(slug)}`)
      }
      await deleteSource(rootPath, slug)
      // Without this test the workspace config would be rewritten even when the source wasn't
      // enabled there.
      if (!loadWorkspaceConfig(rootPath)?.defaults?.enabledSourceSlugs?.includes(slug)) return
      updateWorkspaceDefaults(rootPath, (defaults) => {
        // The list is filtered as the updater finds it, not as it was read above: ['other',
        // 'shop', 'last'] without 'shop' becomes ['other', 'last'].
        defaults.enabledSourceSlugs = defaults.enabledSourceSlugs?.filter((other) => other !== slug)
      })
    },
    startSourceOAuth: () => ({
      success: false,
      error: 'Deprecated: use the client-side performOAuth() flow (oauth:start + oauth:complete) instead',
    }),
    saveSourceCredentials: async (_ctx, workspaceId, slug, credential) => {
      const source = loadSource(getWorkspaceOrThrow(workspaceId).rootPath, slug)
      if (!source) throw new Error(`Source not found: ${slug}`)
      await signInWithSecret(source, credential)
      // The log names the source but leaves out the credential.
      logger.info(`Saved credentials for source: ${slug}`)
    },
    getSourcePermissionsConfig: (_ctx, workspaceId, slug) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      if (!workspace) return null
      // The path is worked out inside the callback, so an error about the slug arises within
      // readPermissionsFile and not before it.
      return readPermissionsFile(logger, () => getSourcePermissionsPath(workspace.rootPath, slug))
    },
    getMcpTools: async (_ctx, workspaceId, slug) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      if (!workspace) return { success: false, error: 'Workspace not found' }
      const source = loadSource(workspace.rootPath, slug)
      const error = source ? findObstacle(source) : 'Source not found'
      // A missing source has its error already, so the test of source and the empty fallback serve
      // the type checker.
      if (!source || error) return { success: false, error: error ?? '' }
      try {
        const tools = await listSourceTools(source)
        const names = tools.map(({ name }) => name)
        // The verdicts come back as a list in the order of the names and are joined to the tools
        // by index, so neither list may be sorted or filtered in between.
        const allowed = checkPlanMode(workspace.rootPath, slug, names)
        return {
          success: true,
          tools: tools.map(({ name, description }, i) => ({ name, description, allowed: allowed[i]! })),
        }
      } catch (failure) {
        // A failure is returned as a result rather than thrown. The log gets the raw text, the
        // page the friendlier one.
        logger.error(`Failed to get MCP tools: ${errorText(failure)}`)
        return { success: false, error: describeFailure(failure) }
      }
    },
  })
}

/** Why the source can't be asked for its tools, if it can't. */
function findObstacle({ config, workspaceRootPath }: LoadedSource): string | undefined {
  const { type, mcp, connectionStatus, connectionError } = config
  if (type !== 'mcp') return 'Source is not an MCP server'
  if (!mcp) return 'MCP config not found'
  // A source without a stored status passes these three tests and is tried. Only the named states
  // stop it, before a request goes out.
  if (connectionStatus === 'needs_auth') return 'Source requires authentication'
  if (connectionStatus === 'failed') return connectionError || 'Connection failed'
  if (connectionStatus === 'untested') return 'Source has not been tested yet'
  // What isn't stdio is reached by URL and starts no program here, so it skips the two checks on
  // local programs further down.
  if (mcp.transport !== 'stdio') {
    return mcp.url ? undefined : 'MCP source URL is required for HTTP/SSE transport'
  }
  if (!mcp.command) return 'Stdio MCP source is missing required "command" field'
  // Stdio means running a command from the source's config. Content that came along with a
  // workspace and is held back must not get that far, even where local servers are enabled.
  if (isContentHeldBack(workspaceRootPath)) return 'What came with this workspace is not in use'
  // To look at a source must not start a program that the workspace has switched off.
  return isLocalMcpEnabled(workspaceRootPath) ? undefined : 'Local MCP servers are disabled in this workspace'
}

/**
 * Takes the HTTP status first, because it tells the user more than the error's own text: 404
 * points to the address, 401 and 403 to the sign-in. Other errors keep their text, and an empty
 * text gets a general sentence.
 */
function describeFailure(error: unknown): string {
  const status = httpStatusOf(error)
  if (status === 404) {
    return 'MCP server endpoint not found. The server may be offline or the URL may be incorrect.'
  }
  if (status === 401 || status === 403) {
    return 'Authentication failed. Please re-authenticate with this source.'
  }
  return errorText(error) || 'Failed to fetch tools'
}
