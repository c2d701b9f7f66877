/*
 * Answers a client's requests about files on the server's machine: reads, previews, thumbnails,
 * attachments, search and folder listings. Plain reads share one wrapper, which settles the path
 * against the caller's workspace folders, has the file checked and only then runs the reader it
 * was given. What the user attached takes another way, with an absolute path and a key-file check
 * in place of the folder limits. Failures differ by request: the wrapped reads and the storing of
 * an attachment throw, the attachment reads log and answer null, and a failed search gives an
 * empty list.
 */
import { isMissingFileError } from '@lumet/shared/utils/stored-json'
import { decodeText } from '@lumet/core/decode-text'
import { errorText } from '@lumet/core/error-text'
import { isAppKeyFile } from '@lumet/shared/config/key-files'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { FILES } from '@lumet/shared/protocol/contracts/files'
import type { FileDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { ensureAttachmentsDir } from '@lumet/shared/sessions/session-folders'
import { validateSessionId } from '@lumet/shared/sessions/session-ids'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { detectExtensionFromMagic } from '@lumet/shared/tool-results/binary-content'
import { checkRegularFile } from '@lumet/shared/utils/regular-files'
import { readFileAttachment } from '@lumet/shared/utils/read-file-attachment'
import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { extname, isAbsolute } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { storeAttachment } from '../../services/attachments/store-attachment'
import { createThumbnail } from '../../services/attachments/thumbnail'
import { searchFiles } from '../../services/file-search'
import { listDirectory } from '../../services/folder-listing'
import { findShownFile } from '../../services/shown-files'
import { requestClientOpenFileDialog } from '../../transport/client-requests'
import { getCallerWorkspaceId } from '../caller-workspace'
import { getWorkspaceAllowedDirs, validateFilePath } from '../file-path-guard'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { endShownFileWatch, watchShownFile } from './shown-file-watch'

/** What was attached comes back whole, after a restart or from the queue: about as much as can be sent. */
const USER_ATTACHMENT_MAX_BYTES = 50 * 1024 * 1024

/** A file that is sent in one message holds all others up, and from some size on cuts its reader's line. */
const MAX_SENT_BYTES = 150 * 1024 * 1024

/**
 * The size comes from stat before any byte is read, so a file that is too large costs no memory.
 * One of exactly 150 MB still passes.
 */
async function readWhole(path: string): Promise<Buffer> {
  const { size } = await stat(path)
  if (size > MAX_SENT_BYTES)
    throw new Error(`${path} is larger than ${MAX_SENT_BYTES / 2 ** 20} MB. Open it in another program.`)
  return readFile(path)
}

/** Whoever names a small file gets it as it is. In a message, a zero byte takes six, and long ones hold up all others. */
async function readText(path: string): Promise<string> {
  const bytes = await readWhole(path)
  // Only a file above 1 MiB is tested for zero bytes, and only in its first 64 KiB; a smaller one
  // skips the test. The piece may end in the middle of a character, hence isCut.
  const start = bytes.length > 2 ** 20 ? decodeText(bytes.subarray(0, 2 ** 16), { isCut: true }) : ''
  if (start.includes('\0')) throw new Error(`${path} is not a text file. Open it in another program.`)
  return decodeText(bytes)
}

/**
 * The keys are lower-case and keep their dot, as extname gives it, so an extension taken from a
 * name must be lower-cased before the lookup.
 */
const IMAGE_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.bmp': 'image/bmp',
  '.ico': 'image/x-icon',
  '.avif': 'image/avif',
}

/**
 * The extensions come as one string with spaces between them: 'pdf docx' becomes ['pdf', 'docx'].
 */
const filter = (name: string, extensions: string) => ({ name, extensions: extensions.split(' ') })

const OPEN_DIALOG: FileDialogSpec = {
  properties: ['openFile', 'multiSelections'],
  filters: [
    filter('All Files', '*'),
    filter('Images', 'png jpg jpeg gif webp svg bmp ico avif'),
    filter('Documents', 'pdf docx xlsx pptx doc xls ppt txt md rtf'),
    filter('Code', 'js ts tsx jsx py json css html xml yaml yml sh sql go rs rb php java c cpp h swift kt'),
  ],
}

/** Files on the server's machine, for previews, attachments and the choice of folders. */
export function registerFilesHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { platform } = deps
  const { logger } = platform

  // The allowed folders are worked out for each request, since they depend on the workspace of the
  // caller. Readers must open the path that this returns, not the one that the client sent.
  const toAllowedPath = (ctx: RequestContext, path: string): Promise<string> =>
    validateFilePath(path, getWorkspaceAllowedDirs(getCallerWorkspaceId(ctx, deps)))

  /** A handler that reads the one file that the client names, as far as it may. */
  const reading =
    <Args extends unknown[], Result>(
      what: string,
      read: (path: string, ...args: Args) => Result | Promise<Result>,
    ) =>
    async (ctx: RequestContext, path: string, ...args: Args): Promise<Result> => {
      try {
        const allowed = await toAllowedPath(ctx, path)
        await checkRegularFile(allowed)
        // The await is needed although the value is only returned: without it a rejected read
        // would leave this try, and its error would be neither logged nor given its prefix.
        return await read(allowed, ...args)
      } catch (error) {
        // A missing file is logged at debug level, any other failure as an error. The client gets
        // the same prefixed error in both cases.
        logger[isMissingFileError(error) ? 'debug' : 'error'](`Failed to read ${what}:`, path, error)
        throw new Error(`Failed to read ${what}: ${errorText(error)}`)
      }
    }

  // If createThumbnail yields nothing, the attachment goes out as it is, without thumbnailBase64.
  // No attachment at all becomes null.
  const withThumbnail = async (attachment: FileAttachment | undefined): Promise<FileAttachment | null> => {
    if (!attachment) return null
    const thumbnail = await createThumbnail(platform, attachment.path)
    return thumbnail ? { ...attachment, thumbnailBase64: thumbnail.toString('base64') } : attachment
  }

  registerHandlers(server, FILES, {
    readFile: reading('file', readText),
    readFileStart: reading('file', async (path, maxBytes: number) => {
      // One byte more tells whether there is more. Many small pieces would take ten times as long.
      const bytes = await buffer(createReadStream(path, { end: maxBytes, highWaterMark: 2 ** 20 }))
      // The stream's end is inclusive, so up to maxBytes + 1 bytes arrive. With maxBytes 100, a
      // file of 100 bytes gives 100 and is whole; a longer one gives 101 and is not, and only its
      // first 100 are decoded.
      const isWhole = bytes.length <= maxBytes
      const text = decodeText(bytes.subarray(0, maxBytes), { isCut: !isWhole })
      return { text, isWhole }
    }),
    readFileDataUrl: reading('file as data URL', async (path) => {
      const bytes = await readWhole(path)
      // An attached image may have been stored in another format than its name tells.
      const extension = detectExtensionFromMagic(bytes) || extname(path).toLowerCase()
      // An extension that the table lacks, or none at all, gives the generic binary type instead
      // of an error.
      const type = IMAGE_TYPES[extension] ?? 'application/octet-stream'
      return `data:${type};base64,${bytes.toString('base64')}`
    }),
    readFilePreviewDataUrl: reading('file preview', async (path, maxSize?: number) => {
      // Sizes are rounded down and held between 16 and 256: 300 gives 256, 5 gives 16 and 40.7
      // gives 40. Without a finite number it is 64.
      const size = Number.isFinite(maxSize) ? Math.min(256, Math.max(16, Math.floor(maxSize!))) : 64
      const preview = await platform.imageProcessor.process(path, { resize: { width: size, height: size } })
      return `data:image/png;base64,${preview.toString('base64')}`
    }),
    readFileBinary: reading('file as binary', readWhole),

    // The search gets a path check that is bound to this caller, so it needs to know nothing of
    // requests or workspaces.
    findShownFile: (ctx, file, sessionFolder) =>
      findShownFile(file, sessionFolder, (path) => toAllowedPath(ctx, path)),

    // The path check is handed on as a promise and not awaited here. The notice goes to this
    // client alone and carries the path as the client sent it, so that the client can match it
    // with its request.
    watchFile: (ctx, path) => {
      const { clientId } = ctx
      const tell = () => server.push(FILES.onFileChanged, { to: 'client', clientId }, path)
      return watchShownFile(clientId, toAllowedPath(ctx, path), tell)
    },
    // No path is needed, as a watch is ended by the client's id alone.
    unwatchFile: ({ clientId }) => endShownFileWatch(clientId),

    openFileDialog: async ({ clientId }) => {
      // The dialog opens at the client that asked. Cancelling it is no error but gives an empty
      // list.
      const { canceled, filePaths } = await requestClientOpenFileDialog(server, clientId, OPEN_DIALOG)
      return canceled ? [] : filePaths
    },
    // Held to the workspace folders, unlike readUserAttachment. A path check that fails is logged
    // and answered with null, like any other failure.
    readFileAttachment: async (ctx, path) => {
      try {
        const allowed = await toAllowedPath(ctx, path)
        return await withThumbnail(readFileAttachment(allowed, USER_ATTACHMENT_MAX_BYTES))
      } catch (error) {
        logger.error('readFileAttachment error:', error)
        return null
      }
    },
    // Drafts name files that their user chose, and those lie anywhere on the user's own machine.
    readUserAttachment: async (_ctx, path: unknown) => {
      // The path is tested here because its type is unknown, and because a relative one would be
      // resolved against the server's working directory.
      if (typeof path !== 'string' || !isAbsolute(path)) return null
      try {
        // No folder limits apply in this handler, so this check is what keeps the app's own key
        // files from going out as attachments.
        if (isAppKeyFile(path)) return null
        // The size is looked at beforehand so that a file above 50 MB is logged as a warning of
        // its own. It ends in the same null as a failure.
        const { size } = await stat(path)
        if (size <= USER_ATTACHMENT_MAX_BYTES)
          return await withThumbnail(readFileAttachment(path, USER_ATTACHMENT_MAX_BYTES))
        logger.warn(`[readUserAttachment] file exceeds ${USER_ATTACHMENT_MAX_BYTES} bytes, skipping: ${path}`)
      } catch (error) {
        logger.error('readUserAttachment error:', error)
      }
      return null
    },
    // Here createThumbnail gets the image's bytes instead of a path. If it yields nothing, the
    // answer is null.
    generateThumbnail: async (_ctx, base64) =>
      (await createThumbnail(platform, Buffer.from(base64, 'base64')))?.toString('base64') ?? null,
    storeAttachment: async (ctx, sessionId, attachment): Promise<StoredAttachment> => {
      try {
        const workspaceId = getCallerWorkspaceId(ctx, deps)
        if (!workspaceId) throw new Error('Cannot determine workspace for attachment storage')
        const workspace = getWorkspaceByNameOrId(workspaceId)
        if (!workspace) throw new Error(`Workspace not found: ${workspaceId}`)
        // The id goes into the choice of a folder next, so it must be validated before
        // ensureAttachmentsDir gets it.
        validateSessionId(sessionId)
        return await storeAttachment(
          ensureAttachmentsDir(workspace.rootPath, sessionId),
          attachment,
          platform,
        )
      } catch (error) {
        logger.error('storeAttachment error:', error)
        throw new Error(`Failed to store attachment: ${errorText(error)}`)
      }
    },

    searchFiles: async (_ctx, basePath, query, most) => {
      try {
        return await searchFiles(basePath, query, most)
      } catch (error) {
        logger.error('[FS_SEARCH] error:', error)
        return []
      }
    },
    listServerDirectory: (_ctx, path) => listDirectory(path),
  })
}
