import { isRecord } from '@lumet/core/is-record'
import { fieldsOf, listOf, textOf } from '../text/read-fields'

export interface Media {
  downloadCode: string
  kind: 'image' | 'file' | 'audio' | 'video'
  fileName: string
}

/** A message to the robot. Texts that are missing are empty. */
export interface RobotMessage {
  id: string
  isGroup: boolean
  isMentioned: boolean
  conversationId: string
  /** Where answers to the conversation are posted. Whoever knows it can write there. */
  sessionWebhook: string
  senderNick: string
  senderStaffId: string
  senderId: string
  text: string
  /** Stands for the media until they have come. */
  placeholder: string
  /** The first of the message. */
  media?: Media
  quotedText: string
  isReplyToBot: boolean
}

/** Throws when the data is no message at all. `frameId` stands in for a missing id. */
export function readRobotMessage(data: unknown, frameId: string): RobotMessage {
  const message: unknown = typeof data === 'string' ? JSON.parse(data) : data
  if (!isRecord(message)) throw new Error('not an object')
  const isMentioned = Boolean(message.isInAtList)
  const content = extractContent(message)
  const sessionWebhook = textOf(message.sessionWebhook)
  return {
    id: textOf(message.msgId) || frameId,
    isGroup: message.conversationType === '2',
    isMentioned,
    conversationId: textOf(message.conversationId),
    sessionWebhook: isWebAddress(sessionWebhook) ? sessionWebhook : '',
    senderNick: textOf(message.senderNick),
    senderStaffId: textOf(message.senderStaffId),
    senderId: textOf(message.senderId),
    ...content,
    text: isMentioned ? content.text.replace(/@[^\s\p{Cf}]+/u, '').trim() : content.text,
    ...extractQuotedContext(message),
  }
}

const isWebAddress = (url: string) => URL.canParse(url) && ['http:', 'https:'].includes(new URL(url).protocol)

function extractContent(
  message: Record<string, unknown>,
): Pick<RobotMessage, 'text' | 'placeholder' | 'media'> {
  const content = fieldsOf(message.content)
  const withMedia = (kind: Media['kind'], placeholder: string, downloadCode: unknown, written = '') => ({
    text: written || placeholder,
    placeholder,
    ...(textOf(downloadCode) && {
      media: { kind, downloadCode: textOf(downloadCode), fileName: textOf(content.fileName) },
    }),
  })
  switch (message.msgtype) {
    case 'richText': {
      const parts = listOf(content.richText).map(fieldsOf)
      const written = parts
        .map((part) => ((part.type ?? 'text') === 'text' ? textOf(part.text) : ''))
        .join('')
      const picture = parts.find(({ type, downloadCode }) => type === 'picture' && textOf(downloadCode))
      return picture
        ? withMedia('image', '(image)', picture.downloadCode, written.trim())
        : { text: written.trim(), placeholder: '' }
    }
    case 'picture':
      return withMedia('image', '(image)', content.downloadCode)
    case 'file':
      return withMedia('file', `(file: ${textOf(content.fileName) || 'file'})`, content.downloadCode)
    case 'audio':
      return withMedia('audio', '(audio)', content.downloadCode, textOf(content.recognition))
    case 'video':
      return withMedia('video', '(video)', content.downloadCode)
    default:
      return { text: textOf(fieldsOf(message.text).content).trim(), placeholder: '' }
  }
}

function extractQuotedContext(
  message: Record<string, unknown>,
): Pick<RobotMessage, 'quotedText' | 'isReplyToBot'> {
  const { isReplyMsg, repliedMsg } = fieldsOf(message.text)
  const botId = textOf(message.chatbotUserId)
  const isOwn = (quoted: Record<string, unknown>) => botId !== '' && quoted.senderId === botId
  if (isReplyMsg && isRecord(repliedMsg))
    return { quotedText: summarizeRepliedContent(repliedMsg), isReplyToBot: isOwn(repliedMsg) }
  const quoted = fieldsOf(message.quoteMessage)
  return { quotedText: textOf(fieldsOf(quoted.text).content).trim(), isReplyToBot: isOwn(quoted) }
}

function summarizeRepliedContent(replied: Record<string, unknown>): string {
  const content = fieldsOf(replied.content)
  const parts = listOf(content.richText)
    .map(fieldsOf)
    .map(({ type = 'text', text: written, atName }) => {
      if (type === 'picture') return '[image]'
      if (type === 'at') return textOf(atName) && `@${textOf(atName)}`
      return type === 'text' ? textOf(written) : ''
    })
  const kinds: Record<string, string> = {
    picture: '[image]',
    file: `[file: ${textOf(content.fileName) || 'file'}]`,
    audio: '[audio]',
    video: '[video]',
  }
  return textOf(content.text).trim() || parts.join('').trim() || (kinds[textOf(replied.msgType)] ?? '')
}
