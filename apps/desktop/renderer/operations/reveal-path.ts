import { getFileManagerName } from '@/lib/file-manager-name'
import type { DesktopApi } from '../../transport/desktop-api'
import { orSayWhyNot } from './say-why-not'

/** Shows a file or folder in the system's file manager. That of a distant server can't be shown. */
export function revealPath(path: string, api: Pick<DesktopApi, 'showInFolder'> = window.desktopApi) {
  return orSayWhyNot(api.showInFolder(path), 'toast.failedToReveal', { fileManager: getFileManagerName() })
}
