import type { PromptOptions } from '../bridge/channel-bridge'
import type { ChannelEnvelope, EnvelopeAttachment } from '../envelope'
import {
  sanitizePromptPath,
  sanitizePromptText,
  sanitizeQuotedText,
  sanitizeSenderName,
} from '../text/sanitize-text'

export const STEER_NOTE =
  '[The user sent a new message while you were working. Their previous request has been cancelled.]'

export function senderLabel({
  senderName,
  senderId,
}: Pick<ChannelEnvelope, 'senderName' | 'senderId'>): string {
  return sanitizeSenderName(senderName || senderId || 'unknown')
}

/** The prompt that a message becomes. `namesSender`: others can write into the same session. */
export function buildPromptText(envelope: ChannelEnvelope, namesSender: boolean): string {
  const { text, referencedText, attachments = [] } = envelope
  const image = findImageAttachment(envelope)
  const files = attachments.filter((one) => one.filePath && one !== image).map(describeFile)
  return [
    ...(referencedText ? [`[Replying to: "${sanitizeQuotedText(referencedText, 500)}"]`] : []),
    namesSender ? `[${senderLabel(envelope)}] ${sanitizePromptText(text)}` : text,
    ...(files.length > 0 ? [files.join('\n')] : []),
  ].join('\n\n')
}

function describeFile({ type, fileName, filePath }: EnvelopeAttachment): string {
  const name = fileName ? ` "${sanitizeQuotedText(fileName, 128)}"` : ''
  return `User sent a ${type}${name}. It has been saved to: ${sanitizePromptPath(filePath!)}`
}

/** The one image that can go with the prompt. */
export function findImage(envelope: ChannelEnvelope): PromptOptions {
  if (envelope.imageBase64)
    return { imageBase64: envelope.imageBase64, imageMimeType: envelope.imageMimeType }
  const image = findImageAttachment(envelope)
  return image ? { imageBase64: image.data, imageMimeType: image.mimeType } : {}
}

function findImageAttachment({
  imageBase64,
  attachments = [],
}: ChannelEnvelope): EnvelopeAttachment | undefined {
  return imageBase64 ? undefined : attachments.find(({ type, data }) => type === 'image' && data)
}
