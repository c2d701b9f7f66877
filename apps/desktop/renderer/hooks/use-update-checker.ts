/*
 * Keeps one record of the update and lets several sources write to it: a first read on mount,
 * events for a found update and for progress, and the check that the user starts. Failures of the
 * read, the check and the installation end in the same record, as the state error with a message.
 */
import { APP_VERSION } from '@lumet/shared/config/branding'
import type { UpdateInfo } from '@lumet/shared/protocol/app-requests'
import { useCallback, useEffect, useState } from 'react'

const NO_UPDATE: UpdateInfo = {
  available: false,
  currentVersion: APP_VERSION,
  latestVersion: null,
  downloadState: 'idle',
  downloadProgress: 0,
}

/** A late word of the download leaves an update that is ready as it is. */
export function withProgress(info: UpdateInfo, downloadProgress: number): UpdateInfo {
  const downloadState = info.downloadState === 'ready' ? 'ready' : 'downloading'
  return { ...info, downloadProgress, downloadState }
}

/** The app's own update, as the main process reports it. */
export function useUpdateChecker() {
  const [updateInfo, setUpdateInfo] = useState(NO_UPDATE)
  const [isChecking, setChecking] = useState(false)
  const fail = useCallback((error: unknown, fallback: string) => {
    // Something thrown that is no Error, or an Error with an empty message, gets the fallback
    // text.
    const message = (error instanceof Error && error.message) || fallback
    setUpdateInfo((info) => ({ ...info, downloadState: 'error', error: message }))
  }, [])

  useEffect(() => {
    const api = window.desktopApi
    // The first read cannot be called off, so an answer after unmounting is dropped by this flag.
    let isShown = true
    api.getUpdateInfo().then(
      (info) => isShown && setUpdateInfo(info),
      (error: unknown) => isShown && fail(error, 'Unable to read update state'),
    )
    const undos = [
      api.onUpdateAvailable(setUpdateInfo),
      api.onUpdateDownloadProgress((percent) => setUpdateInfo((info) => withProgress(info, percent))),
    ]
    return () => {
      isShown = false
      undos.forEach((undo) => undo())
    }
  }, [fail])

  async function checkForUpdates(): Promise<void> {
    setChecking(true)
    try {
      setUpdateInfo(await window.desktopApi.checkForUpdates())
    } catch (error) {
      // Ends here and is not thrown on, so a caller learns of it from updateInfo alone.
      fail(error, 'Unable to check for updates')
    } finally {
      setChecking(false)
    }
  }

  /** Restarts the app. A failure is told in the state, and to the caller. */
  async function installUpdate(): Promise<void> {
    try {
      await window.desktopApi.installUpdate()
    } catch (error) {
      fail(error, 'Unable to install update')
      throw error
    }
  }

  return { updateInfo, isChecking, checkForUpdates, installUpdate }
}
