/*
 * Builds the actions for files and links from the caller's openers, which pass through unchanged,
 * and from calls to the desktop API for reading, finding and revealing files.
 */
import type { PlatformActions } from '@lumet/ui/lib/platform-actions'
import { getFileManagerName } from '@/lib/file-manager-name'
import type { DesktopApi } from '../../transport/desktop-api'
import { revealPath } from './reveal-path'

/**
 * Optional in `PlatformActions`, but a caller here has to supply all four.
 */
type Openers = Required<
  Pick<PlatformActions, 'onOpenFile' | 'onOpenFileExternal' | 'onOpenUrl' | 'onOpenUrlExternal'>
>

/** What previews and answers can do with files and links in this window. */
export function createPlatformActions(api: DesktopApi, openers: Openers): PlatformActions {
  return {
    ...openers,
    onReadFile: (path) => api.readFile(path),
    onReadFileDataUrl: (path) => api.readFileDataUrl(path),
    onReadFileBinary: (path) => api.readFileBinary(path),
    onFindShownFile: (file, sessionFolder) => api.findShownFile(file, sessionFolder),
    onRevealInFinder: (path) => void revealPath(path, api),
    fileManagerName: getFileManagerName(),
    // A failure is dropped on purpose, so it can't surface as an unhandled rejection.
    onSetTrafficLightsVisible: (visible) => void api.setTrafficLightsVisible(visible).catch(() => {}),
  }
}
