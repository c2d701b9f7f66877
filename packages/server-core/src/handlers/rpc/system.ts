import { errorText } from '@lumet/core/error-text'
import { getCombinedReleaseNotes, getLatestReleaseVersion } from '@lumet/shared/config/shipped/release-notes'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { findGitBash, useGitBash, validateGitBashPath } from '../../services/git/git-bash'
import { getCurrentBranch } from '../../services/git/run-git'
import {
  requestClientOpenFileDialog,
  requestClientOpenPath,
  requestClientShowInFolder,
} from '../../transport/client-requests'
import { getCallerWorkspaceId } from '../caller-workspace'
import { getWorkspaceAllowedDirs, validateFilePath } from '../file-path-guard'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { openUrl } from './open-url'

const { system, debug, shell, releaseNotes, git, gitbash, theme } = RPC_CHANNELS

export const CORE_HANDLED_CHANNELS = [
  theme.GET_SYSTEM_PREFERENCE,
  system.VERSIONS,
  system.HOME_DIR,
  system.IS_DEBUG_MODE,
  debug.LOG,
  shell.OPEN_URL,
  shell.OPEN_FILE,
  shell.SHOW_IN_FOLDER,
  releaseNotes.GET,
  releaseNotes.GET_LATEST_VERSION,
  git.GET_BRANCH,
  gitbash.CHECK,
  gitbash.BROWSE,
  gitbash.SET_PATH,
] as const

/** The machine that the server runs on, and what a window opens outside the app. */
export function registerSystemCoreHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { platform } = deps
  const { logger } = platform

  /** The window opens things on its own machine, so the file must lie on the same one as the workspace. */
  const toLocalPath = async (ctx: RequestContext, path: string): Promise<string> => {
    const workspaceId = getCallerWorkspaceId(ctx, deps)
    if (workspaceId && getWorkspaceByNameOrId(workspaceId)?.remoteServer) {
      throw new Error('The workspace lies on another machine')
    }
    const absolutePath = resolve(path.replace(/^~/, homedir()))
    return validateFilePath(absolutePath, getWorkspaceAllowedDirs(workspaceId))
  }

  const reporting = async (what: string, work: () => Promise<void>): Promise<void> => {
    try {
      await work()
    } catch (error) {
      logger.error(`Failed to ${what}:`, error)
      throw new Error(`Failed to ${what}: ${errorText(error)}`)
    }
  }

  registerHandlers(server, CORE_HANDLED_CHANNELS, {
    [theme.GET_SYSTEM_PREFERENCE]: () => platform.systemDarkMode?.() ?? false,
    [system.VERSIONS]: () => ({ node: process.versions.node }),
    [system.HOME_DIR]: () => homedir(),
    [system.IS_DEBUG_MODE]: () => !platform.isPackaged,
    [debug.LOG]: (_ctx, ...values: unknown[]) => logger.info('[renderer]', ...values),

    [shell.OPEN_URL]: (ctx, url: string) => reporting('open URL', () => openUrl(server, ctx, url)),
    [shell.OPEN_FILE]: (ctx, path: string) =>
      reporting('open file', async () => {
        const localPath = await toLocalPath(ctx, path)
        const { error } = await requestClientOpenPath(server, ctx.clientId, localPath)
        if (error) throw new Error(error)
      }),
    [shell.SHOW_IN_FOLDER]: (ctx, path: string) =>
      reporting('show in folder', async () =>
        requestClientShowInFolder(server, ctx.clientId, await toLocalPath(ctx, path)),
      ),

    [releaseNotes.GET]: () => getCombinedReleaseNotes(),
    [releaseNotes.GET_LATEST_VERSION]: () => getLatestReleaseVersion(),
    [git.GET_BRANCH]: (_ctx, folder: string) => getCurrentBranch(folder),

    [gitbash.CHECK]: () => findGitBash(),
    [gitbash.BROWSE]: async ({ clientId }) => {
      const { canceled, filePaths } = await requestClientOpenFileDialog(server, clientId, {
        title: 'Select bash.exe',
        filters: [{ name: 'Executable', extensions: ['exe'] }],
        properties: ['openFile'],
        defaultPath: 'C:\\Program Files\\Git\\bin',
      })
      return (!canceled && filePaths[0]) || null
    },
    [gitbash.SET_PATH]: async (_ctx, path: string) => {
      const check = await validateGitBashPath(path)
      if (!check.valid) return { success: false, error: check.error }
      useGitBash(check.path)
      return { success: true }
    },
  })
}
