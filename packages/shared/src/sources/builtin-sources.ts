/*
 * Makes the documentation source in code, as a record of the same shape as the sources kept in
 * workspace folders.
 */
import { DOCS_SOURCE_SLUG } from './source-slug'
import type { LoadedSource } from './source-types'

// The service has no public address yet; a name under ".example" can never belong to a stranger.
const DOCS_MCP_URL = 'https://help.corvessa.example/docs/mcp'

/**
 * The source starts disabled. It counts as authenticated and connected from the start because its
 * server is configured with no authentication, so there is no sign-in to wait for.
 */
export function getDocsSource(workspaceId: string, workspaceRootPath: string): LoadedSource {
  return {
    config: {
      id: `builtin-${DOCS_SOURCE_SLUG}`,
      name: 'Orvan Code Docs',
      slug: DOCS_SOURCE_SLUG,
      enabled: false,
      provider: 'mintlify',
      type: 'mcp',
      mcp: { transport: 'http', url: DOCS_MCP_URL, authType: 'none' },
      tagline: 'Search Orvan Code documentation and source setup guides',
      icon: '📚',
      isAuthenticated: true,
      connectionStatus: 'connected',
    },
    guide: { raw: '' },
    folderPath: '',
    workspaceRootPath,
    workspaceId,
    isBuiltin: true,
  }
}

/**
 * Builds new objects on each call, so changing one result leaves the next untouched.
 */
export function getBuiltinSources(workspaceId: string, workspaceRootPath: string): LoadedSource[] {
  return [getDocsSource(workspaceId, workspaceRootPath)]
}
