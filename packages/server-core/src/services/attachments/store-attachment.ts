/*
 * Decodes an attachment from Base64 or text, checks its bytes, writes it under a fresh random id
 * and returns the record that describes it. Each write goes through one helper that notes the path
 * in a shared list, and the catch block deletes what is on that list before it passes the error
 * on. The order matters: the thumbnail and the Markdown are made from the stored file, so that
 * must be on disk first.
 */
import { errorText } from '@lumet/core/error-text'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { findOwnPath, type FileAttachment } from '@lumet/shared/utils/file-attachments'
import { detectExtensionFromMagic } from '@lumet/shared/tool-results/binary-content'
import { READABLE_INSTEAD } from '@lumet/shared/tool-results/zip-kind'
import { randomUUID } from 'node:crypto'
import { rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { sanitizeFilename } from '../../handlers/sanitize-filename'
import type { PlatformServices } from '../../runtime/platform-services'
import { convertOfficeFile } from '../documents/convert-office-file'
import { fitImage } from './fit-image'
import { createThumbnail } from './thumbnail'

/** What Base64 may add or lose at its end. */
const SIZE_TOLERANCE = 100

/**
 * Keeps a file that the user attached in the session's folder, from where the agent reads it: images made to fit,
 * Office documents with their text beside them. After a failure nothing of it remains.
 */
export async function storeAttachment(
  folder: string,
  attachment: FileAttachment,
  platform: PlatformServices,
  convert: (path: string) => Promise<string> = convertOfficeFile,
): Promise<StoredAttachment> {
  const { name, size } = attachment
  if (size === 0) throw new Error('Cannot attach empty file')
  const id = randomUUID()
  const storedPath = join(folder, `${id}_${sanitizeFilename(name)}`)
  const written: string[] = []
  // The path is noted before the write begins, so a file that was left half written is deleted
  // too.
  const write = async (path: string, content: string | Uint8Array): Promise<string> => {
    written.push(path)
    await writeFile(path, content)
    return path
  }

  try {
    const content = decodeContent(attachment)
    // The kind is told from the bytes, so a renamed OpenDocument file is refused as well, before
    // anything is written.
    const readable = READABLE_INSTEAD[detectExtensionFromMagic(content)]
    if (readable) throw new Error(`OpenDocument files cannot be read. Please save it as ${readable}`)
    const isImage = attachment.type === 'image' && attachment.base64 !== undefined
    const fitted = isImage ? await fitImage(content, attachment.mimeType, platform) : undefined
    await write(storedPath, fitted?.bytes ?? content)
    if (fitted) {
      // Of 4,000,000 bytes fitted to 1,000,000 this gives 75; an image that grew in its new
      // encoding gives a negative number.
      const reduction = Math.round((1 - fitted.bytes.length / size) * 100)
      platform.logger.info(`Image resized: ${size} -> ${fitted.bytes.length} bytes (${reduction}% reduction)`)
    }

    // Made anew, a picture keeps its first page only.
    const { pages = 1 } = (fitted && (await platform.imageProcessor.getMetadata(content))) || {}
    const thumbnail = await createThumbnail(platform, storedPath)
    const ownPath = findOwnPath(attachment)
    // A path that can't be looked up, say because the file was moved since, leaves only the time
    // of change undefined and doesn't fail the attachment.
    const own = ownPath === undefined ? undefined : await stat(ownPath).catch(() => undefined)
    const stored: StoredAttachment = {
      id,
      type: attachment.type === 'unknown' ? 'text' : attachment.type,
      name,
      mimeType: fitted?.mimeType ?? attachment.mimeType,
      size: fitted?.bytes.length ?? size,
      storedPath,
      ownPath,
      ownModifiedAt: own?.mtimeMs,
      ...(thumbnail && {
        thumbnailPath: await write(join(folder, `${id}_thumb.png`), thumbnail),
        thumbnailBase64: thumbnail.toString('base64'),
      }),
      ...(pages > 1 && { pageCount: pages }),
      wasResized: fitted !== undefined,
      ...(fitted && { originalSize: size, resizedBase64: fitted.bytes.toString('base64') }),
    }
    if (attachment.type !== 'office') return stored
    // The converter gets a path, not bytes. When it fails or gives no text, the stored document is
    // deleted as well: an Office file is not kept without its Markdown.
    const markdownPath = await write(`${storedPath}.md`, await readAsMarkdown(storedPath, name, convert))
    platform.logger.info(`Converted Office file to markdown: ${markdownPath}`)
    return { ...stored, markdownPath }
  } catch (error) {
    platform.logger.info(`Cleaning up ${written.length} orphaned file(s) after storage error`)
    // allSettled waits for each removal and holds back its failure, so the caller gets the error
    // that started this; force passes over paths that were never created.
    await Promise.allSettled(written.map((path) => rm(path, { force: true })))
    throw error
  }
}

function decodeContent({ base64, text, size }: FileAttachment): Buffer {
  if (base64 !== undefined) {
    const content = Buffer.from(base64, 'base64')
    // Buffer.from skips characters that aren't Base64 instead of throwing, so lost data shows only
    // in the length: for a stated size of 5000, 4900 to 5100 bytes pass.
    if (Math.abs(content.length - size) <= SIZE_TOLERANCE) return content
    throw new Error(`Attachment corrupted: size mismatch (expected ${size}, got ${content.length})`)
  }
  if (text === undefined) throw new Error('Attachment has no content (neither base64 nor text)')
  return Buffer.from(text)
}

async function readAsMarkdown(
  path: string,
  name: string,
  convert: (path: string) => Promise<string>,
): Promise<string> {
  try {
    const markdown = await convert(path)
    if (!markdown) throw new Error('Conversion returned empty result')
    return markdown
  } catch (error) {
    throw new Error(`Failed to convert "${name}" to readable format: ${errorText(error)}`)
  }
}
