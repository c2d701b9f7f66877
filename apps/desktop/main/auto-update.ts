import { APP_VERSION } from '@lumet/shared/config/branding'
import { clearDismissedUpdateVersion, getDismissedUpdateVersion } from '@lumet/shared/config/app-settings'
import type { UpdateInfo } from '@lumet/shared/protocol/app-requests'

// No build of this app updates itself: it runs from its sources, and its brand names no place to look for releases.

/** Whoever put an update off and installed it after all hears of the next one. */
export function forgetInstalledUpdate(): void {
  if (getDismissedUpdateVersion() === APP_VERSION) clearDismissedUpdateVersion()
}

export function getUpdateInfo(): UpdateInfo {
  return {
    available: false,
    currentVersion: APP_VERSION,
    latestVersion: null,
    downloadState: 'idle',
    downloadProgress: 0,
  }
}

export const checkForUpdates = getUpdateInfo

export function installUpdate(): never {
  throw new Error('Auto-update is not available for this build')
}
