/*
 * Turns a media reference from a message into an attachment. The URL is checked, the content
 * downloaded and, if there is a key, decrypted; an image is then put into the attachment as
 * base64, and anything else is saved and passed on by path.
 */
import { decryptFile } from '@wecom/aibot-node-sdk'
import type { EnvelopeAttachment } from '../envelope'
import { detectImageMime } from '@lumet/shared/utils/image-mime'
import { saveInboundFile } from '../media/inbound-files'
import { guardedHttpsDownload, isSafeInboundMediaUrl, type DownloadedMedia } from './guarded-download'
import { sanitizeFileName, type InboundMediaRef, type MediaKind } from './message-body'

/**
 * Chosen by kind alone; only for images are the bytes looked at.
 */
const TYPE_OF_KIND = { file: 'application/octet-stream', video: 'video/mp4', voice: 'audio/amr' }

async function downloadInboundMedia({ url, aesKey, fileName }: InboundMediaRef): Promise<DownloadedMedia> {
  // Has to come first: for a host written as an IP address, the download makes no check of its
  // own.
  const verdict = await isSafeInboundMediaUrl(url)
  if (!verdict.safe) throw new Error(`unsafe media URL (${verdict.reason})`)
  const media = await guardedHttpsDownload(url)
  return {
    content: aesKey ? decryptFile(media.content, aesKey) : media.content,
    fileName: fileName ?? media.fileName,
  }
}

/** Images go to the model itself; whatever else is saved for it to open. */
export async function downloadAttachment(reference: InboundMediaRef): Promise<EnvelopeAttachment> {
  const { kind } = reference
  const { content, fileName: senderName = '' } = await downloadInboundMedia(reference)
  // Can come out empty. Files then get a name such as wecom_file, while images keep the empty one.
  const fileName = sanitizeFileName(senderName)
  if (kind === 'image')
    return {
      type: 'image',
      data: content.toString('base64'),
      mimeType: detectImageMime(content) ?? 'application/octet-stream',
      fileName,
    }
  return saveAttachment(kind, content, fileName || `wecom_${kind}`)
}

async function saveAttachment(
  kind: Exclude<MediaKind, 'image'>,
  content: Buffer,
  fileName: string,
): Promise<EnvelopeAttachment> {
  const filePath = await saveInboundFile(content, fileName)
  return { type: kind === 'voice' ? 'audio' : kind, filePath, mimeType: TYPE_OF_KIND[kind], fileName }
}
