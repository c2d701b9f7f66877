import { decodeText } from '@lumet/core/decode-text'
import { waitAtMost } from '@lumet/core/time-limit'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { inferFileAttachmentMetadata } from '@/lib/composer/attachment-files'

/** Nothing can be sent before: a busy server is not waited for. */
const THUMBNAIL_MS = 1000

/**
 * Reads a file whole. What was pasted has no path on the disk, and its name stands there instead. So it is with any file
 * when the server is another machine's: it would read one of its own under that path.
 */
export async function readFileAsAttachment(file: File, name = file.name): Promise<FileAttachment> {
  const api = window.desktopApi
  const place = !api?.isServerElsewhere?.() && api?.getFilePath?.(file)
  try {
    return await readInPage(file, name, place || name)
  } catch (error) {
    // Pages can't read a file that has changed since it was picked, such as a log that is still written.
    const attachment = place ? await api?.readUserAttachment?.(place).catch(() => null) : null
    if (!attachment) throw error
    return { ...attachment, name }
  }
}

async function readInPage(file: File, name: string, path: string): Promise<FileAttachment> {
  const api = window.desktopApi
  const base64 = await readBase64(file)
  const { type, mimeType } = inferFileAttachmentMetadata(name, file.type)
  const text = type === 'text' ? { text: decodeText(new Uint8Array(await file.arrayBuffer())) } : {}
  const drawThumbnail = async () => {
    // Over a line, the whole file would travel there for it.
    const isFar = (await api?.getTransportConnectionState?.())?.mode === 'remote'
    return isFar ? null : api?.generateThumbnail?.(base64, mimeType)
  }
  const thumbnailBase64 = await waitAtMost(drawThumbnail(), THUMBNAIL_MS).catch(() => null)
  return {
    type,
    path,
    name,
    mimeType,
    base64,
    size: file.size,
    ...text,
    ...(thumbnailBase64 && { thumbnailBase64 }),
  }
}

function readBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve((reader.result as string).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error ?? new Error('The file could not be read'))
    reader.readAsDataURL(file)
  })
}
