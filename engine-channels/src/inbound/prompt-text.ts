import type { PromptImage } from '../bridge/channel-bridge'
import type { ChannelEnvelope, EnvelopeAttachment } from '../envelope'
import {
  sanitizePromptPath,
  sanitizeMessage,
  sanitizeQuotedText,
  sanitizeSenderName,
} from '../text/sanitize-text'

export const STEER_NOTE =
  '[The user sent a new message while you were working. Their previous request has been cancelled.]'

/** Else the "yes" that one of a group says to something would be taken for the answer to what another was asked since. */
export const CROSSED_NOTE =
  "This message was written before your last answer was there, so it replies to nothing that you ask or offer in that. If you can't tell what it means without that, ask."

export function senderLabel({
  senderName,
  senderId,
}: Pick<ChannelEnvelope, 'senderName' | 'senderId'>): string {
  return sanitizeSenderName(senderName || senderId || 'unknown')
}

/** The prompt that a message becomes. `namesSender`: others can write into the same session. */
export function buildPromptText(envelope: ChannelEnvelope, namesSender: boolean): string {
  const { text, referencedText, attachments = [] } = envelope
  const files = attachments.filter((one) => one.filePath && !toImage(one)).map(describeFile)
  return [
    ...(referencedText ? [`[Replying to: "${sanitizeQuotedText(referencedText, 500)}"]`] : []),
    namesSender ? `[${senderLabel(envelope)}] ${sanitizeMessage(text)}` : text,
    ...(files.length > 0 ? [files.join('\n')] : []),
  ].join('\n\n')
}

function describeFile({ type, fileName, filePath }: EnvelopeAttachment): string {
  const name = fileName ? ` "${sanitizeQuotedText(fileName, 128)}"` : ''
  return `User sent a ${type}${name}. It has been saved to: ${sanitizePromptPath(filePath!)}`
}

/** The images that go with the prompt. */
export function findImages({ imageBase64, imageMimeType, attachments = [] }: ChannelEnvelope): PromptImage[] {
  const own = toImage({ type: 'image', data: imageBase64, mimeType: imageMimeType })
  return [own, ...attachments.map(toImage)].filter((image) => image !== undefined)
}

function toImage({ type, data, mimeType }: EnvelopeAttachment): PromptImage | undefined {
  return type === 'image' && data && mimeType ? { data, mimeType } : undefined
}
