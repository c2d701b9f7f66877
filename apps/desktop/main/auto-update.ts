import { APP_VERSION } from '@lumet/shared/config/branding'

export interface UpdateInfo {
  available: boolean
  currentVersion: string
  /** Null until a feed has answered. */
  latestVersion: string | null
  downloadState: 'idle' | 'downloading' | 'ready' | 'installing' | 'error'
  downloadProgress: number
  error?: string
}

// No build of this app updates itself: it runs from its sources, and its brand names no place to look for releases.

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
