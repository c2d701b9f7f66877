import type { DesktopApi } from '../../transport/desktop-api'

type FileWatch = Pick<DesktopApi, 'watchFile' | 'unwatchFile' | 'onFileChanged' | 'onReconnected'>

/** Tells each change of a file until the undo is called. The server watches one file for each window. */
export function followFile(api: FileWatch, path: string, onChange: () => void): () => void {
  // What may not be read is not watched either, and the reader says why.
  const watch = () => void api.watchFile(path).catch(() => {})
  watch()
  const stopChanges = api.onFileChanged((changed) => changed === path && onChange())
  const stopReconnects = api.onReconnected(() => {
    watch()
    onChange()
  })
  return () => {
    stopChanges()
    stopReconnects()
    void api.unwatchFile().catch(() => {})
  }
}
