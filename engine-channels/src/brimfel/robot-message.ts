import { isRecord } from '@lumet/core/is-record'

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

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const fields = (value: unknown) => (isRecord(value) ? value : {})
const list = (value: unknown) => (Array.isArray(value) ? value.map(fields) : [])

/** Throws when the data is no message at all. `frameId` stands in for a missing id. */
export function readRobotMessage(data: unknown, frameId: string): RobotMessage {
  const message: unknown = typeof data === 'string' ? JSON.parse(data) : data
  if (!isRecord(message)) throw new Error('not an object')
  const isMentioned = Boolean(message.isInAtList)
  const content = extractContent(message)
  const sessionWebhook = text(message.sessionWebhook)
  return {
    id: text(message.msgId) || frameId,
    isGroup: message.conversationType === '2',
    isMentioned,
    conversationId: text(message.conversationId),
    sessionWebhook: isWebAddress(sessionWebhook) ? sessionWebhook : '',
    senderNick: text(message.senderNick),
    senderStaffId: text(message.senderStaffId),
    senderId: text(message.senderId),
    ...content,
    text: isMentioned ? content.text.replace(/@[^\s\p{Cf}]+/u, '').trim() : content.text,
    ...extractQuotedContext(message),
  }
}

const isWebAddress = (url: string) => URL.canParse(url) && ['http:', 'https:'].includes(new URL(url).protocol)

function extractContent(
  message: Record<string, unknown>,
): Pick<RobotMessage, 'text' | 'placeholder' | 'media'> {
  const content = fields(message.content)
  const withMedia = (kind: Media['kind'], placeholder: string, downloadCode: unknown, written = '') => ({
    text: written || placeholder,
    placeholder,
    ...(text(downloadCode) && {
      media: { kind, downloadCode: text(downloadCode), fileName: text(content.fileName) },
    }),
  })
  switch (message.msgtype) {
    case 'richText': {
      const parts = list(content.richText)
      const written = parts.map((part) => ((part.type ?? 'text') === 'text' ? text(part.text) : '')).join('')
      const picture = parts.find(({ type, downloadCode }) => type === 'picture' && text(downloadCode))
      return picture
        ? withMedia('image', '(image)', picture.downloadCode, written.trim())
        : { text: written.trim(), placeholder: '' }
    }
    case 'picture':
      return withMedia('image', '(image)', content.downloadCode)
    case 'file':
      return withMedia('file', `(file: ${text(content.fileName) || 'file'})`, content.downloadCode)
    case 'audio':
      return withMedia('audio', '(audio)', content.downloadCode, text(content.recognition))
    case 'video':
      return withMedia('video', '(video)', content.downloadCode)
    default:
      return { text: text(fields(message.text).content).trim(), placeholder: '' }
  }
}

function extractQuotedContext(
  message: Record<string, unknown>,
): Pick<RobotMessage, 'quotedText' | 'isReplyToBot'> {
  const { isReplyMsg, repliedMsg } = fields(message.text)
  const botId = text(message.chatbotUserId)
  const isOwn = (quoted: Record<string, unknown>) => botId !== '' && quoted.senderId === botId
  if (isReplyMsg && isRecord(repliedMsg))
    return { quotedText: summarizeRepliedContent(repliedMsg), isReplyToBot: isOwn(repliedMsg) }
  const quoted = fields(message.quoteMessage)
  return { quotedText: text(fields(quoted.text).content).trim(), isReplyToBot: isOwn(quoted) }
}

function summarizeRepliedContent(replied: Record<string, unknown>): string {
  const content = fields(replied.content)
  const parts = list(content.richText).map(({ type = 'text', text: written, atName }) => {
    if (type === 'picture') return '[image]'
    if (type === 'at') return text(atName) && `@${text(atName)}`
    return type === 'text' ? text(written) : ''
  })
  const kinds: Record<string, string> = {
    picture: '[image]',
    file: `[file: ${text(content.fileName) || 'file'}]`,
    audio: '[audio]',
    video: '[video]',
  }
  return text(content.text).trim() || parts.join('').trim() || (kinds[text(replied.msgType)] ?? '')
}
