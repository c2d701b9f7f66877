/*
 * Declares file reading, watching, attachments and search, mostly for the workspace's server. The
 * open dialog and `readUserAttachment` stay on this machine, so a path picked here is read here;
 * `readFileAttachment` would look for the same path on the server.
 */
import type { ShownFile, StoredAttachment } from '../../sessions/message-types'
import type { FileAttachment } from '../../utils/file-attachments'
import { call, localCall, push } from '../contract'
import type { DirectoryListingResult, FileSearchResult, FileStart } from '../file-requests'

/**
 * `unwatchFile` takes no path, so a caller cannot say which watch to end, and `onFileChanged`
 * names the path so that a listener can compare it with the one it shows. Several results may be
 * null, among them both attachment reads and the thumbnail.
 */
export const FILES = {
  readFile: call<(path: string) => Promise<string>>('file:read'),
  readFileStart: call<(path: string, maxBytes: number) => Promise<FileStart>>('file:readStart'),
  readFileDataUrl: call<(path: string) => Promise<string>>('file:readDataUrl'),
  readFilePreviewDataUrl:
    call<(path: string, maxSize?: number) => Promise<string>>('file:readPreviewDataUrl'),
  readFileBinary: call<(path: string) => Promise<Uint8Array>>('file:readBinary'),
  /** Where it still is as an answer showed it; null when nobody has it any more. */
  findShownFile: call<(file: ShownFile, sessionFolder: string) => Promise<string | null>>('file:findShown'),
  watchFile: call<(path: string) => Promise<void>>('file:watch'),
  unwatchFile: call<() => Promise<void>>('file:unwatch'),
  onFileChanged: push<[path: string]>('file:changed'),
  openFileDialog: localCall<() => Promise<string[]>>('file:openDialog'),
  readFileAttachment: call<(path: string) => Promise<FileAttachment | null>>('file:readAttachment'),
  readUserAttachment: localCall<(path: string) => Promise<FileAttachment | null>>('file:readUserAttachment'),
  storeAttachment:
    call<(sessionId: string, attachment: FileAttachment) => Promise<StoredAttachment>>(
      'file:storeAttachment',
    ),
  generateThumbnail:
    call<(base64: string, mimeType: string) => Promise<string | null>>('file:generateThumbnail'),
  searchFiles:
    call<(folder: string, query: string, most?: number) => Promise<FileSearchResult[]>>('fs:search'),
  listServerDirectory: call<(folder: string) => Promise<DirectoryListingResult>>('fs:listDirectory'),
}
