/*
 * Binds the calls about workspaces to their channels: the list and its order, creation, the
 * workspace that a window shows, images, views, tool icons and logos. The push about a changed
 * list carries nothing, so a listener has to fetch the list again. Images, views, icons and logos
 * are declared with `call`, the rest with `localCall` or `localPush`. Switching, reading an image
 * and looking up a logo may each answer null, which callers have to handle.
 */
import type { RemoteServerConfig, Workspace } from '../../config/workspaces/workspace-types'
import type { ViewConfig } from '../../views/view-types'
import type { SuccessResult, WorkspaceSwitchResult } from '../app-requests'
import { call, localCall, localPush } from '../contract'

/**
 * A channel can't be derived from its method's name: `createWorkspace` goes by
 * `workspaces:create`, `reorderWorkspaces` by `workspace:reorder` and `switchWorkspace` by
 * `window:switchWorkspace`.
 */
export const WORKSPACES = {
  getWorkspaces: localCall<() => Promise<Workspace[]>>('workspaces:get'),
  onWorkspacesChanged: localPush<[]>('workspaces:changed'),
  createWorkspace:
    localCall<(folder: string, name: string, remoteServer?: RemoteServerConfig) => Promise<Workspace>>(
      'workspaces:create',
    ),
  createPermanentWorktree: localCall<(workspaceId: string, branch: string) => Promise<Workspace>>(
    'workspaces:createPermanentWorktree',
  ),
  /** With a name, also whether a removed workspace had it, whose folder may be called otherwise. */
  checkWorkspaceSlug:
    localCall<(slug: string, name?: string) => Promise<{ exists: boolean; path: string }>>(
      'workspaces:checkSlug',
    ),
  decideOnWorkspaceContent: localCall<(workspaceId: string, isUsed: boolean) => Promise<void>>(
    'workspaces:decideOnContent',
  ),
  /** False when it can't be stored. */
  reorderWorkspaces: localCall<(orderedIds: string[]) => Promise<boolean>>('workspace:reorder'),
  updateWorkspaceRemoteServer:
    localCall<(workspaceId: string, server: RemoteServerConfig) => Promise<SuccessResult>>(
      'workspaces:updateRemote',
    ),
  getWindowWorkspace: localCall<() => Promise<string | null | undefined>>('window:getWorkspace'),
  getWindowMode: localCall<() => Promise<string>>('window:getMode'),
  switchWorkspace:
    localCall<(workspaceId: string) => Promise<WorkspaceSwitchResult | null>>('window:switchWorkspace'),
  readWorkspaceImage:
    call<(workspaceId: string, path: string) => Promise<string | null>>('workspace:readImage'),
  writeWorkspaceImage:
    call<(workspaceId: string, path: string, base64: string, mediaType: string) => Promise<void>>(
      'workspace:writeImage',
    ),
  listViews: call<(workspaceId: string) => Promise<ViewConfig[]>>('views:list'),
  saveViews: call<(workspaceId: string, views: ViewConfig[]) => Promise<void>>('views:save'),
  getToolIconMappings:
    call<() => Promise<{ id: string; displayName: string; iconDataUrl: string; commands: string[] }[]>>(
      'toolIcons:getMappings',
    ),
  getLogoUrl: call<(serviceUrl: string, provider?: string) => Promise<string | null>>('logo:getUrl'),
}
