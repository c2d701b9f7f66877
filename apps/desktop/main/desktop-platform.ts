/*
 * Gathers what the server core needs from the desktop into one plain object. The facts about the
 * app are read from the shell once, when the object is made, while opening, showing and dark mode
 * go to the shell anew at each call. Errors and log lines go to the main process's own log
 * modules.
 */
import { headlessImageProcessor } from '@lumet/server-core/runtime/headless-images'
import type { PlatformServices } from '@lumet/server-core/runtime/platform-services'
import type { Shell } from '../shell/shell-types'
import { isDebugMode } from './logs/debug-mode'
import { reportError } from './logs/error-reports'
import { getLogFilePath, mainLog } from './logs/main-log'

/** What the server core gets of the desktop. */
export function createDesktopPlatform(shell: Shell, quit: () => void): PlatformServices {
  const { isPackaged, appPath, resourcesPath, version } = shell
  return {
    appRootPath: appPath,
    resourcesPath,
    isPackaged,
    appVersion: version,
    openExternal: (url) => shell.openExternal(url),
    async openPath(path) {
      // A failure comes back as the result of the call, so it ends as a warning in the log.
      const failure = await shell.openPath(path)
      if (failure) mainLog.warn(`Could not open ${path}:`, failure)
    },
    showItemInFolder: (path) => shell.showItem(path),
    quit,
    systemDarkMode: () => shell.dark(),
    imageProcessor: headlessImageProcessor,
    logger: mainLog,
    isDebugMode,
    getLogFilePath,
    captureError: (error) => reportError(error),
  }
}
