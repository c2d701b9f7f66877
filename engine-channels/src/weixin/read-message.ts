import { isRecord } from '@lumet/core/is-record'
import { MessageItemType, MessageType } from './bot-api'

/** Where a received file lies in the media store, and its key. */
export interface MediaSource {
  encryptQueryParam: string
  aesKey: string
}

export interface UserMessage {
  fromUserId: string
  /** Comes back with what is said to the user next. */
  contextToken?: string
  text: string
  image?: MediaSource
  file?: MediaSource & { fileName: string }
  /** What the message quotes. */
  refText?: string
}

/** Reads what a user has written; nothing for messages of bots, and for those with nothing in them to answer. */
export function readMessage(message: unknown): UserMessage | undefined {
  const { message_type, from_user_id, context_token, item_list } = fields(message)
  const fromUserId = text(from_user_id)
  if (message_type !== MessageType.USER || !fromUserId) return undefined
  const texts: string[] = []
  const found: Omit<UserMessage, 'fromUserId' | 'text'> = {}
  for (const item of Array.isArray(item_list) ? item_list.map(fields) : []) {
    if (item.ref_msg) found.refText = readQuote(fields(item.ref_msg)) ?? found.refText
    if (item.type === MessageItemType.TEXT) texts.push(text(fields(item.text_item).text))
    else if (item.type === MessageItemType.IMAGE) found.image = readMedia(item.image_item) ?? found.image
    else if (item.type === MessageItemType.FILE) {
      const media = readMedia(item.file_item)
      const fileName = text(fields(item.file_item).file_name) || `file_${Date.now()}`
      if (media) found.file = { ...media, fileName }
    }
  }
  const written = texts.filter((one) => one !== '').join('\n')
  if (!written && !found.image && !found.file) return undefined
  const placeholder = found.file ? `(file: ${found.file.fileName})` : '(image)'
  const contextToken = text(context_token)
  return { fromUserId, ...(contextToken && { contextToken }), text: written || placeholder, ...found }
}

function readQuote({ message_item, title }: Record<string, unknown>): string | undefined {
  return text(fields(fields(message_item).text_item).text) || text(title) || undefined
}

function readMedia(item: unknown): MediaSource | undefined {
  const { encrypt_query_param, aes_key } = fields(fields(item).media)
  const media = { encryptQueryParam: text(encrypt_query_param), aesKey: text(aes_key) }
  return media.encryptQueryParam && media.aesKey ? media : undefined
}

const fields = (value: unknown) => (isRecord(value) ? value : {})
const text = (value: unknown) => (typeof value === 'string' ? value : '')
