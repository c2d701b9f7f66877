/*
 * Answers questions about the server's machine and has the calling client open links, files and
 * folders. A path from a window goes through toLocalPath, which ties it to the caller's workspace
 * and its allowed folders, before it is sent back to that client. The calls that open something
 * run inside reporting, so their failures are logged and reach the window with the name of the
 * action.
 */
import { errorText } from '@lumet/core/error-text'
import { getCombinedReleaseNotes, getLatestReleaseVersion } from '@lumet/shared/config/shipped/release-notes'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { SYSTEM } from '@lumet/shared/protocol/contracts/system'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { isAttachedCopy } from '@lumet/shared/sessions/session-folders'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { findGitBash, useGitBash, validateGitBashPath } from '../../services/git/git-bash'
import { getCurrentBranch } from '../../services/git/run-git'
import {
  requestClientOpenFileDialog,
  requestClientOpenPath,
  requestClientShowInFolder,
} from '../../transport/client-requests'
import { copyAttachedFile } from '../../services/shown-files'
import { getCallerWorkspaceId } from '../caller-workspace'
import { getWorkspaceAllowedDirs, validateFilePath } from '../file-path-guard'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { openUrl } from './open-url'

/** The machine that the server runs on, and what a window opens outside the app. */
export function registerSystemCoreHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { platform } = deps
  const { logger } = platform

  /** The window opens things on its own machine, so the file must lie on the same one as the workspace. */
  const toLocalPath = async (ctx: RequestContext, path: string): Promise<string> => {
    // The workspace is taken from the calling window and not from an argument, so a caller can't
    // name another one to widen the allowed folders.
    const workspaceId = getCallerWorkspaceId(ctx, deps)
    if (workspaceId && getWorkspaceByNameOrId(workspaceId)?.remoteServer) {
      throw new Error('The workspace lies on another machine')
    }
    // A leading "~" is replaced first, because resolve would treat it as an ordinary folder name:
    // with the home /home/u, "~/a.txt" becomes "/home/u/a.txt". The guard then sees the full path,
    // with ".." already resolved.
    const absolutePath = resolve(path.replace(/^~/, homedir()))
    return validateFilePath(absolutePath, getWorkspaceAllowedDirs(workspaceId))
  }

  // Logs the original error and throws a new one with the action in front, as in "Failed to open
  // file: The workspace lies on another machine".
  const reporting = async (what: string, work: () => Promise<void>): Promise<void> => {
    try {
      await work()
    } catch (error) {
      logger.error(`Failed to ${what}:`, error)
      throw new Error(`Failed to ${what}: ${errorText(error)}`)
    }
  }

  registerHandlers(server, SYSTEM, {
    // A platform that can't tell counts as light.
    getSystemTheme: () => platform.systemDarkMode?.() ?? false,
    getVersions: () => ({ node: process.versions.node }),
    getHomeDir: () => homedir(),
    isDebugMode: () => !platform.isPackaged,
    debugLog: (_ctx, ...values) => logger.info('[renderer]', ...values),

    openUrl: (ctx, url) => reporting('open URL', () => openUrl(server, ctx, url)),
    openFile: (ctx, path) =>
      reporting('open file', async () => {
        // Looked up inside reporting, so a refused path is logged like a failed opening. An
        // attached file is copied and the copy opened, so the other program doesn't work on the
        // one the session keeps; if copying fails, that one is opened after all.
        const localPath = await toLocalPath(ctx, path)
        // Also on a full disk, it can be looked at.
        const shownPath = isAttachedCopy(localPath)
          ? await copyAttachedFile(localPath).catch(() => localPath)
          : localPath
        const { error } = await requestClientOpenPath(server, ctx.clientId, shownPath)
        // The client reports a failure as a value. Throwing it here brings it into reporting,
        // where it is logged.
        if (error) throw new Error(error)
      }),
    showInFolder: (ctx, path) =>
      reporting('show in folder', async () =>
        requestClientShowInFolder(server, ctx.clientId, await toLocalPath(ctx, path)),
      ),

    getReleaseNotes: () => getCombinedReleaseNotes(),
    getLatestReleaseVersion: () => getLatestReleaseVersion(),
    getGitBranch: (_ctx, folder) => getCurrentBranch(folder),

    checkGitBash: () => findGitBash(),
    browseForGitBash: async ({ clientId }) => {
      // The dialog opens at the client, hence its id in the request.
      const { canceled, filePaths } = await requestClientOpenFileDialog(server, clientId, {
        title: 'Select bash.exe',
        filters: [{ name: 'Executable', extensions: ['exe'] }],
        properties: ['openFile'],
        defaultPath: 'C:\\Program Files\\Git\\bin',
      })
      // Both a cancelled dialog and an empty choice become null.
      return (!canceled && filePaths[0]) || null
    },
    setGitBashPath: async (_ctx, path) => {
      const check = await validateGitBashPath(path)
      // A bad path comes back as a result that the page can show, and the bash in use so far
      // stays. On success the path from the check is taken, not the text as typed.
      if (!check.valid) return { success: false, error: check.error }
      useGitBash(check.path)
      return { success: true }
    },
  })
}
