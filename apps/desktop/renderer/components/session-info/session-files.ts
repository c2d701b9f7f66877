import type { SessionFile } from '@lumet/shared/protocol/session-requests'
import type { DesktopApi } from '../../../transport/desktop-api'

export function getFileExtension(name: string): string {
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase()
}

const KB = 1024
const MB = KB * 1024

export function formatFileSize(size: number | undefined): string {
  if (size === undefined) return ''
  if (size < KB) return `${size} B`
  return size < MB ? `${(size / KB).toFixed(1)} KB` : `${(size / MB).toFixed(1)} MB`
}

/** The folders at every depth. */
export function listFolderPaths(files: readonly SessionFile[]): string[] {
  return files.flatMap(({ type, path, children = [] }) =>
    type === 'directory' ? [path, ...listFolderPaths(children)] : [],
  )
}

/** The server forgets a window's watch with its connection. The files are read again whether or not it can be renewed. */
export async function restoreSessionFileWatch(
  api: Pick<DesktopApi, 'watchSessionFiles'>,
  sessionId: string,
  reload: () => Promise<void>,
): Promise<void> {
  try {
    await api.watchSessionFiles(sessionId)
  } catch (error) {
    console.error(`[SessionFiles] Failed to restore file watch for ${sessionId}:`, error)
  }
  try {
    await reload()
  } catch (error) {
    console.error(`[SessionFiles] Failed to reload files for ${sessionId} after reconnect:`, error)
  }
}
