import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { getToolIconsDir } from '@lumet/shared/config/appearance/tool-icons'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getDefaultWorkspacesDir } from '@lumet/shared/config/workspaces/workspace-paths'
import {
  addWorkspace,
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
  setActiveWorkspace,
  updateWorkspaceRemoteServer,
} from '@lumet/shared/config/workspaces/workspace-registry'
import type { RemoteServerConfig, Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { encodeIconToDataUrl } from '@lumet/shared/icons/icon-data-url'
import { loadToolIcons } from '@lumet/shared/icons/tool-icons'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { perf } from '@lumet/shared/utils/performance-tracing'
import { getLogoUrl } from '@lumet/shared/utils/provider-logos'
import type { ViewConfig } from '@lumet/shared/views/view-types'
import { listViews, saveViews } from '@lumet/shared/views/views-file'
import { createWorktree } from '../../services/git/create-worktree'
import { isValidWorkspaceRootPath } from '../../services/server-paths'
import { readWorkspaceImage, writeWorkspaceImage } from '../../services/workspace-images'
import { getCallerWorkspaceId } from '../caller-workspace'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

const { workspaces: CHANNELS, window, workspace: IMAGES, views, toolIcons, logo } = RPC_CHANNELS

export const CORE_HANDLED_CHANNELS = [
  CHANNELS.GET,
  CHANNELS.CREATE,
  CHANNELS.CREATE_PERMANENT_WORKTREE,
  CHANNELS.CHECK_SLUG,
  CHANNELS.UPDATE_REMOTE,
  window.GET_WORKSPACE,
  window.GET_MODE,
  window.SWITCH_WORKSPACE,
  IMAGES.READ_IMAGE,
  IMAGES.WRITE_IMAGE,
  views.LIST,
  views.SAVE,
  toolIcons.GET_MAPPINGS,
  logo.GET_URL,
] as const

/** The registered workspaces, which of them each window shows, and what belongs to one. */
export function registerWorkspaceCoreHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager, platform } = deps
  const { logger } = platform

  const register = (rootPath: string, name: string, remoteServer?: RemoteServerConfig): Workspace => {
    const workspace = addWorkspace({ name, rootPath, ...(remoteServer && { remoteServer }) })
    setActiveWorkspace(workspace.id)
    const origin = remoteServer ? ` (${remoteServer.url})` : ''
    logger.info(`Created workspace "${name}" at ${workspace.rootPath}${origin}`)
    return workspace
  }

  registerHandlers(server, CORE_HANDLED_CHANNELS, {
    [CHANNELS.GET]: () => sessionManager.getWorkspaces(),
    [CHANNELS.CREATE]: (_ctx, folder: string, name: string, remoteServer?: RemoteServerConfig) =>
      register(requireRootPath(folder.trim()), name, remoteServer ?? undefined),
    [CHANNELS.CREATE_PERMANENT_WORKTREE]: async (_ctx, workspaceId: string, givenBranch: string) => {
      const branch = givenBranch.trim()
      if (!branch) throw new Error('Branch name is required.')
      if (branch.startsWith('-')) throw new Error('Branch name must not start with "-".')
      const workspace = getWorkspaceOrThrow(workspaceId)
      if (workspace.remoteServer) {
        throw new Error('Cannot create a local git worktree from a remote workspace.')
      }
      const folder = loadWorkspaceConfig(workspace.rootPath)?.defaults?.workingDirectory || workspace.rootPath
      return register(await createWorktree(requireRootPath(folder), branch, logger), branch)
    },
    [CHANNELS.CHECK_SLUG]: (_ctx, slug: string) => {
      const path = join(getDefaultWorkspacesDir(), slug)
      return { exists: existsSync(path), path }
    },
    [CHANNELS.UPDATE_REMOTE]: (_ctx, workspaceId: string, remoteServer: RemoteServerConfig) => {
      if (!updateWorkspaceRemoteServer(workspaceId, remoteServer)) {
        throw new Error(`Workspace not found: ${workspaceId}`)
      }
      logger.info(`Workspace ${workspaceId} is now served by ${remoteServer.url}`)
      return { success: true }
    },

    [window.GET_WORKSPACE]: (ctx) => {
      const workspaceId = getCallerWorkspaceId(ctx, deps)
      watchConfig(deps, workspaceId)
      return workspaceId
    },
    [window.GET_MODE]: () => 'main',
    [window.SWITCH_WORKSPACE]: (ctx, workspaceId: string) => {
      const end = perf.start('ipc.switchWorkspace', { workspaceId })
      server.updateClientWorkspace?.(ctx.clientId, workspaceId)
      moveWindow(deps, ctx, workspaceId)
      watchConfig(deps, workspaceId)
      end()
      return { workspaceId, remoteServer: getWorkspaceByNameOrId(workspaceId)?.remoteServer ?? null }
    },

    [IMAGES.READ_IMAGE]: (_ctx, workspaceId: string, path: string) =>
      readWorkspaceImage(getWorkspaceOrThrow(workspaceId).rootPath, path),
    [IMAGES.WRITE_IMAGE]: (_ctx, workspaceId: string, path: string, base64: string, mimeType: string) =>
      writeWorkspaceImage(
        getWorkspaceOrThrow(workspaceId).rootPath,
        path,
        { base64, mimeType },
        platform.imageProcessor,
      ),
    [views.LIST]: (_ctx, workspaceId: string) => listViews(getWorkspaceOrThrow(workspaceId).rootPath),
    // Views are shown among the labels.
    [views.SAVE]: (_ctx, workspaceId: string, changed: ViewConfig[]) => {
      const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
      saveViews(rootPath, changed)
      server.push(RPC_CHANNELS.labels.CHANGED, { to: 'workspace', workspaceId: id }, id)
    },
    [toolIcons.GET_MAPPINGS]: () => {
      const folder = getToolIconsDir()
      return loadToolIcons(folder).flatMap(({ id, displayName, icon, commands }) => {
        const iconDataUrl = encodeIconToDataUrl(join(folder, icon))
        return iconDataUrl ? [{ id, displayName, iconDataUrl, commands }] : []
      })
    },
    [logo.GET_URL]: (_ctx, serviceUrl: string, provider?: string) =>
      getLogoUrl(serviceUrl, provider ?? undefined) ?? null,
  })
}

function requireRootPath(path: string): string {
  const check = isValidWorkspaceRootPath(path)
  if (!check.valid) throw new Error(check.reason)
  return path
}

/** Changes of the workspace's files reach its windows from now on. */
function watchConfig({ sessionManager }: HandlerDeps, workspaceId: string | undefined): void {
  const workspace = workspaceId ? getWorkspaceByNameOrId(workspaceId) : undefined
  if (workspace) sessionManager.setupConfigWatcher(workspace.rootPath, workspace.id)
}

function moveWindow(
  { windowManager, sessionManager }: HandlerDeps,
  { webContentsId }: RequestContext,
  workspaceId: string,
): void {
  if (!windowManager || webContentsId === null) return
  const oldId = windowManager.getWorkspaceForWindow(webContentsId)
  windowManager.updateWindowWorkspace(webContentsId, workspaceId)
  // Nobody looks at the old workspace's session any more.
  if (oldId && oldId !== workspaceId && windowManager.getAllWindowsForWorkspace(oldId).length === 0) {
    sessionManager.clearActiveViewingSession(oldId)
  }
}
