import type { LoadedSource } from '../../sources/source-types'
import { call, push } from '../contract'

export const SOURCES = {
  getSources: call<(workspaceId: string) => Promise<LoadedSource[]>>('sources:get'),
  createSource: call('sources:create'),
  deleteSource: call<(workspaceId: string, slug: string) => Promise<void>>('sources:delete'),
  startSourceOAuth: call('sources:startOAuth'),
  saveSourceCredentials: call('sources:saveCredentials'),
  onSourcesChanged: push<[workspaceId: string, sources: LoadedSource[]]>('sources:changed'),
  getSourcePermissionsConfig: call('sources:getPermissions'),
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
