import { fieldsOf, listOf, textOf } from '../text/read-fields'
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
  const { message_type, from_user_id, context_token, item_list } = fieldsOf(message)
  const fromUserId = textOf(from_user_id)
  if (message_type !== MessageType.USER || !fromUserId) return undefined
  const texts: string[] = []
  const found: Omit<UserMessage, 'fromUserId' | 'text'> = {}
  for (const item of listOf(item_list).map(fieldsOf)) {
    if (item.ref_msg) found.refText = readQuote(fieldsOf(item.ref_msg)) ?? found.refText
    if (item.type === MessageItemType.TEXT) texts.push(textOf(fieldsOf(item.text_item).text))
    else if (item.type === MessageItemType.IMAGE) found.image = readMedia(item.image_item) ?? found.image
    else if (item.type === MessageItemType.FILE) {
      const media = readMedia(item.file_item)
      const fileName = textOf(fieldsOf(item.file_item).file_name) || `file_${Date.now()}`
      if (media) found.file = { ...media, fileName }
    }
  }
  const written = texts.filter((one) => one !== '').join('\n')
  if (!written && !found.image && !found.file) return undefined
  const placeholder = found.file ? `(file: ${found.file.fileName})` : '(image)'
  const contextToken = textOf(context_token)
  return { fromUserId, ...(contextToken && { contextToken }), text: written || placeholder, ...found }
}

function readQuote({ message_item, title }: Record<string, unknown>): string | undefined {
  return textOf(fieldsOf(fieldsOf(message_item).text_item).text) || textOf(title) || undefined
}

function readMedia(item: unknown): MediaSource | undefined {
  const { encrypt_query_param, aes_key } = fieldsOf(fieldsOf(item).media)
  const media = { encryptQueryParam: textOf(encrypt_query_param), aesKey: textOf(aes_key) }
  return media.encryptQueryParam && media.aesKey ? media : undefined
}
