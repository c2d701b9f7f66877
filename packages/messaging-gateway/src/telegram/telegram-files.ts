/*
 * Finds the file that a Telegram message offers and downloads it into the temporary folder.
 * `findOfferedFile` reads only the message, so a size that is too large can be refused before
 * anything is fetched. `downloadFile` completes the same record with the local path and the size
 * actually read; deleting the file is left to others.
 */
import { readLimited } from '@lumet/shared/utils/read-limited'
import type { Message } from 'grammy/types'
import { randomBytes } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import type { IncomingAttachment } from '../messaging-adapter'

export const MAX_ATTACHMENT_BYTES = 20 * 1024 * 1024
const DOWNLOAD_TIMEOUT_MS = 60_000
/** Of the files that wait in the temporary folder until their session has them. */
export const FILE_PREFIX = 'lumet-agent-messaging-'

/**
 * Asked only when the path that Telegram gave has no extension.
 */
const MIME_EXT_FALLBACK: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/heic': '.heic',
  'application/pdf': '.pdf',
  'audio/ogg': '.ogg',
  'audio/mpeg': '.mp3',
  'audio/mp4': '.m4a',
  'video/mp4': '.mp4',
  'video/quicktime': '.mov',
}

/** A file as a message offers it, before its download. */
export function findOfferedFile({
  photo,
  document,
  voice,
  video,
  audio,
}: Message): IncomingAttachment | undefined {
  // The sizes of a photo, the largest last.
  const largest = photo?.at(-1)
  if (largest) return describe('photo', largest, 'image/jpeg')
  // Has no usual type, so `mimeType` stays undefined when Telegram names none.
  if (document) return describe('document', document)
  if (voice) return describe('voice', voice, 'audio/ogg')
  if (video) return describe('video', video, 'video/mp4')
  return audio && describe('audio', audio, 'audio/mpeg')
}

function describe(
  type: IncomingAttachment['type'],
  file: { file_id: string; file_name?: string; mime_type?: string; file_size?: number },
  usualType?: string,
): IncomingAttachment {
  const { file_id: fileId, file_name: fileName, mime_type: mimeType = usualType, file_size: fileSize } = file
  // Photos and voice messages have no name and get one like `photo-5`, from the type and the
  // clock.
  return { type, fileId, fileName: fileName ?? `${type}-${Date.now()}`, mimeType, fileSize }
}

/** Keeps the file for this user only, until the session has it. */
export async function downloadFile(
  offered: IncomingAttachment,
  filePath: string,
  url: string,
): Promise<IncomingAttachment> {
  const { fileName = '', mimeType = '' } = offered
  const response = await fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`download failed: ${response.status} ${response.statusText}`)
  const bytes = await readLimited(response, MAX_ATTACHMENT_BYTES)
  const extension = extname(filePath) || MIME_EXT_FALLBACK[mimeType] || '.bin'
  const localPath = join(tmpdir(), `${FILE_PREFIX}${randomBytes(8).toString('hex')}${extension}`)
  // `wx` fails when the path exists already, rather than write into another's file.
  await writeFile(localPath, bytes, { mode: 0o600, flag: 'wx' })
  // `photo-5` becomes `photo-5.jpg` here, while `plan.pdf` keeps its name.
  return {
    ...offered,
    fileName: extname(fileName) ? fileName : fileName + extension,
    fileSize: bytes.length,
    localPath,
  }
}
