/*
 * Types the requests that list, create and delete a workspace's sources, store their credentials
 * and read their permissions and MCP tools. A source is addressed by workspace id and slug
 * together. The change push carries the full list, so a listener can replace what it holds.
 */
import type { FolderSourceConfig, LoadedSource } from '../../sources/source-types'
import { call, push } from '../contract'

/**
 * `createSource` accepts a few fields of the configuration, each of them optional, and answers
 * with the complete one; take the slug and the rest from that answer. Permissions come back as
 * `unknown` and need checking. `getMcpTools` also returns tools that aren't allowed, marked by
 * `allowed: false`, so a caller must filter them itself.
 */
export const SOURCES = {
  getSources: call<(workspaceId: string) => Promise<LoadedSource[]>>('sources:get'),
  createSource:
    call<
      (
        workspaceId: string,
        source: Partial<
          Pick<FolderSourceConfig, 'name' | 'provider' | 'type' | 'enabled' | 'mcp' | 'api' | 'local'>
        >,
      ) => Promise<FolderSourceConfig>
    >('sources:create'),
  deleteSource: call<(workspaceId: string, slug: string) => Promise<void>>('sources:delete'),
  startSourceOAuth:
    call<(workspaceId: string, slug: string) => Promise<{ success: false; error: string }>>(
      'sources:startOAuth',
    ),
  saveSourceCredentials:
    call<(workspaceId: string, slug: string, credential: string) => Promise<void>>('sources:saveCredentials'),
  onSourcesChanged: push<[workspaceId: string, sources: LoadedSource[]]>('sources:changed'),
  getSourcePermissionsConfig:
    call<(workspaceId: string, slug: string) => Promise<unknown>>('sources:getPermissions'),
  getMcpTools:
    call<
      (
        workspaceId: string,
        slug: string,
      ) => Promise<
        | { success: true; tools: { name: string; description?: string; allowed: boolean }[] }
        | { success: false; error: string }
      >
    >('sources:getMcpTools'),
}
