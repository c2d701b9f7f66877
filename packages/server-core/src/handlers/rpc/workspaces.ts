/*
 * Answers the workspace calls that clients send: it registers folders, orders them, moves windows
 * between them, and reads or writes what lies in a workspace's folder. Handlers that touch files
 * turn the caller's workspace id into a registered root path first, and an unknown id ends them
 * with an error. Creating a workspace and creating a worktree both end in `register`, which also
 * makes the new workspace the active one. Several changes to the registry are pushed to every
 * client, while changed views go to the clients of one workspace.
 */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { AUTOMATIONS_CONFIG_FILE } from '@lumet/shared/automations/automations-path'
import { getToolIconsDir } from '@lumet/shared/config/appearance/tool-icons'
import { decideOnContent } from '@lumet/shared/config/workspaces/brought-content'
import { loadWorkspaceConfig, renameWorkspaceFolder } from '@lumet/shared/config/workspaces/workspace-folder'
import { getDefaultWorkspacesDir } from '@lumet/shared/config/workspaces/workspace-paths'
import {
  addWorkspace,
  findRemovedWorkspace,
  findWorkspaceOfFolder,
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
  getWorkspaces,
  reorderWorkspaces,
  setActiveWorkspace,
  updateWorkspaceRemoteServer,
} from '@lumet/shared/config/workspaces/workspace-registry'
import type { RemoteServerConfig, Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { encodeIconToDataUrl } from '@lumet/shared/icons/icon-data-url'
import { loadToolIconConfig } from '@lumet/shared/icons/tool-icons'
import { LABELS } from '@lumet/shared/protocol/contracts/labels'
import { WORKSPACES } from '@lumet/shared/protocol/contracts/workspaces'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { perf } from '@lumet/shared/utils/performance-tracing'
import { getLogoUrl } from '@lumet/shared/utils/provider-logos'
import { listViews, saveViews } from '@lumet/shared/views/views-file'
import { createWorktree } from '../../services/git/create-worktree'
import { isValidWorkspaceRootPath } from '../../services/server-paths'
import { readWorkspaceImage, writeWorkspaceImage } from '../../services/workspace-images'
import { getCallerWorkspaceId } from '../caller-workspace'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'

/** The registered workspaces, which of them each window shows, and what belongs to one. */
export function registerWorkspaceCoreHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager, platform } = deps
  const { logger } = platform

  // The id exists only once the folder is added, so activating comes second. `remoteServer` is
  // left out of the entry altogether when there is none, rather than stored as undefined.
  const register = (rootPath: string, name: string, remoteServer?: RemoteServerConfig): Workspace => {
    const workspace = addWorkspace({ name, rootPath, ...(remoteServer && { remoteServer }) })
    setActiveWorkspace(workspace.id)
    const origin = remoteServer ? ` (${remoteServer.url})` : ''
    logger.info(`Created workspace "${name}" at ${workspace.rootPath}${origin}`)
    return workspace
  }

  registerHandlers(server, WORKSPACES, {
    getWorkspaces: () => sessionManager.getWorkspaces(),
    createWorkspace: makeOnce((_ctx, folder, name, remoteServer) => {
      // The path is checked before anything is registered, so a refused folder leaves the registry
      // as it was.
      const rootPath = requireRootPath(folder.trim())
      // Pages offer the folder's name. For a folder that is opened again, it must not take the place of the workspace's own.
      const isTyped = name !== basename(rootPath)
      // Has to be looked up before `register` adds the folder. Opening /data/shop with the offered
      // name "shop" while the registry knows it as "Sales" gives "Sales"; with "Shop 2", which
      // differs from the folder's name, the typed name counts and nothing is looked up.
      const ownName = isTyped ? undefined : findWorkspaceOfFolder(rootPath)?.name
      const workspace = register(rootPath, ownName ?? name, remoteServer ?? undefined)
      try {
        // With a name from the registry there is nothing to settle, as `register` was already
        // given that name.
        if (!ownName) nameOpenedFolder(workspace, name, isTyped)
      } catch (error) {
        // The folder is registered by now, so a failed rename costs the new name and not the whole
        // call.
        logger.warn(`The workspace at ${workspace.rootPath} keeps its name:`, error)
      }
      // Looked up again, so that the answer comes from the registry as it stands after a possible
      // rename.
      return getWorkspaceOrThrow(workspace.id)
    }),
    createPermanentWorktree: makeOnce(async (_ctx, workspaceId, givenBranch) => {
      const branch = givenBranch.trim()
      if (!branch) throw new Error('Branch name is required.')
      // On a git command line, a name with a leading dash would be read as an option.
      if (branch.startsWith('-')) throw new Error('Branch name must not start with "-".')
      const workspace = getWorkspaceOrThrow(workspaceId)
      if (workspace.remoteServer) {
        throw new Error('Cannot create a local git worktree from a remote workspace.')
      }
      // An empty working directory counts as none, hence `||` and not `??`; a missing config falls
      // back to the root path too.
      const folder = loadWorkspaceConfig(workspace.rootPath)?.defaults?.workingDirectory || workspace.rootPath
      // The worktree has to exist before it is registered, and if git refuses, no workspace is
      // left behind. The branch doubles as the workspace's name.
      return register(await createWorktree(requireRootPath(folder), branch, logger), branch)
    }),
    checkWorkspaceSlug: (_ctx, slug, name) => {
      const path = join(getDefaultWorkspacesDir(), slug)
      // A removed workspace is searched for only while the default path is free. If "sales" has no
      // folder there but a removed "Sales" is found at /data/sales, the answer is `exists: true`
      // with that path, and the caller can offer to open it again.
      const removed = name && !existsSync(path) ? findRemovedWorkspace(name) : undefined
      return { exists: !!removed || existsSync(path), path: removed ?? path }
    },
    decideOnWorkspaceContent: (_ctx, workspaceId, isUsed) => {
      const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
      decideOnContent(id, isUsed)
      // Sources and permissions are read for each turn.
      sessionManager.notifyConfigFileChange(rootPath, AUTOMATIONS_CONFIG_FILE)
      server.push(WORKSPACES.onWorkspacesChanged, { to: 'all' })
    },
    reorderWorkspaces: (_ctx, orderedIds) => {
      const isStored = reorderWorkspaces(orderedIds)
      // An order that was not stored is told to the caller alone, through the return value.
      if (isStored) server.push(WORKSPACES.onWorkspacesChanged, { to: 'all' })
      return isStored
    },
    updateWorkspaceRemoteServer: (_ctx, workspaceId, remoteServer) => {
      // An unknown id ends the call here, before anything is logged or pushed.
      if (!updateWorkspaceRemoteServer(workspaceId, remoteServer)) {
        throw new Error(`Workspace not found: ${workspaceId}`)
      }
      logger.info(`Workspace ${workspaceId} is now served by ${remoteServer.url}`)
      server.push(WORKSPACES.onWorkspacesChanged, { to: 'all' })
      return { success: true }
    },

    getWindowWorkspace: (ctx) => {
      // A caller without a workspace gets undefined, and one whose workspace is no longer
      // registered gets null. `watchConfig` does nothing for undefined.
      const workspaceId = getCallerWorkspaceId(ctx, deps)
      // A window of another machine may remember one that is gone.
      if (workspaceId && !getWorkspaceByNameOrId(workspaceId)) return null
      watchConfig(deps, workspaceId)
      return workspaceId
    },
    getWindowMode: () => 'main',
    switchWorkspace: (ctx, workspaceId) => {
      const end = perf.start('ipc.switchWorkspace', { workspaceId })
      server.updateClientWorkspace?.(ctx.clientId, workspaceId)
      moveWindow(deps, ctx, workspaceId)
      watchConfig(deps, workspaceId)
      end()
      // Null stands both for a workspace without a remote server and for an id that the registry
      // does not know; this handler throws for neither.
      return { workspaceId, remoteServer: getWorkspaceByNameOrId(workspaceId)?.remoteServer ?? null }
    },

    readWorkspaceImage: (_ctx, workspaceId, path) =>
      readWorkspaceImage(getWorkspaceOrThrow(workspaceId).rootPath, path),
    writeWorkspaceImage: (_ctx, workspaceId, path, base64, mimeType) =>
      writeWorkspaceImage(
        getWorkspaceOrThrow(workspaceId).rootPath,
        path,
        { base64, mimeType },
        platform.imageProcessor,
      ),
    listViews: (_ctx, workspaceId) => listViews(getWorkspaceOrThrow(workspaceId).rootPath),
    // Views are shown among the labels.
    saveViews: (_ctx, workspaceId, changed) => {
      const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
      saveViews(rootPath, changed)
      server.push(LABELS.onLabelsChanged, { to: 'workspace', workspaceId: id }, id)
    },
    getToolIconMappings: () => {
      const folder = getToolIconsDir()
      return loadToolIconConfig(folder).flatMap(({ id, displayName, icon, commands }) => {
        // The icon's file name is relative to the icon folder. A tool whose icon gives no data URL
        // is dropped from the list.
        const iconDataUrl = encodeIconToDataUrl(join(folder, icon))
        return iconDataUrl ? [{ id, displayName, iconDataUrl, commands }] : []
      })
    },
    getLogoUrl: (_ctx, serviceUrl, provider) => getLogoUrl(serviceUrl, provider ?? undefined) ?? null,
  })
}

/**
 * Hands the path back unchanged, so that callers can check it in the middle of an expression.
 */
function requireRootPath(path: string): string {
  const check = isValidWorkspaceRootPath(path)
  if (!check.valid) throw new Error(check.reason)
  return path
}

/** Changes of the workspace's files reach its windows from now on. */
function watchConfig({ sessionManager }: HandlerDeps, workspaceId: string | undefined): void {
  // No id and an unknown id both end quietly, which lets `switchWorkspace` pass on whatever it was
  // given.
  const workspace = workspaceId ? getWorkspaceByNameOrId(workspaceId) : undefined
  if (workspace) sessionManager.setupConfigWatcher(workspace.rootPath, workspace.id)
}

/**
 * Ends what the caller was viewing and, if it is a window of this app, records its new workspace.
 * Other clients stop after the first step, since no window here belongs to them.
 */
function moveWindow(
  { windowManager, sessionManager }: HandlerDeps,
  caller: RequestContext,
  workspaceId: string,
): void {
  const { webContentsId } = caller
  sessionManager.endViewing(caller.clientId)
  if (webContentsId === null || !windowManager?.isOwnWindow(caller)) return
  // Has to be read before the update below, which overwrites it. The count of remaining windows in
  // turn has to follow the update, or this window would still be counted for the old workspace.
  const oldId = windowManager.getWorkspaceForWindow(webContentsId)
  windowManager.updateWindowWorkspace(webContentsId, workspaceId)
  // Nobody looks at the old workspace's session any more.
  if (oldId && oldId !== workspaceId && windowManager.getAllWindowsForWorkspace(oldId).length === 0) {
    sessionManager.clearActiveViewingSession(oldId)
  }
}

/** A folder that was a workspace before has a name, which a copy shares with its original: nobody could tell the two apart. */
function nameOpenedFolder({ id, rootPath }: Workspace, name: string, isTyped: boolean): void {
  // Links are resolved so that one folder reached by two paths is not taken for a copy of itself.
  const place = followLinks(rootPath)
  const workspaces = getWorkspaces()
  // The registry may hold another name than the one passed to `register`, so it is asked for the
  // current one.
  const ownName = workspaces.find((workspace) => workspace.id === id)?.name
  const isTaken = workspaces.some((other) => other.name === ownName && followLinks(other.rootPath) !== place)
  // A folder "shop-copy" that calls itself "Sales" is renamed to "shop-copy" while another folder
  // named "Sales" is registered, and stays "Sales" otherwise. A typed name replaces the old one in
  // both cases.
  if (ownName !== name && (isTyped || isTaken)) renameWorkspaceFolder(rootPath, name)
}
