import { cutText } from '@lumet/core/cut-text'
import { fieldsOf, listOf, textOf } from '../text/read-fields'
import { extractContent, type MessageContent } from './message-content'
import { isSafeId } from './open-api'

export interface InboundMessage extends MessageContent {
  messageId: string
  chatId: string
  senderId: string
  isGroup: boolean
  isMentioned: boolean
  /** Of a topic. A mere reply goes on with the group's conversation, in which the bot answers it. */
  threadId: string
  /** The message that this one answers. */
  parentId: string
  /** In milliseconds: what can't be delivered at once comes minutes or hours later. */
  writtenAt?: number
}

const firstId = (id: unknown) => {
  const { open_id, user_id, union_id } = fieldsOf(id)
  return textOf(open_id) || textOf(user_id) || textOf(union_id)
}

/** Nothing for what another app wrote. Fails when the event can't be read. */
export function readMessageEvent(data: unknown, botOpenId: string): InboundMessage | undefined {
  const { sender, message } = fieldsOf(data)
  if (fieldsOf(sender).sender_type === 'app') return undefined
  const {
    message_id,
    chat_id,
    chat_type,
    message_type,
    content,
    thread_id,
    parent_id,
    mentions,
    create_time,
  } = fieldsOf(message)
  const [messageId, chatId] = [textOf(message_id), textOf(chat_id)]
  if (!messageId || !chatId) throw new Error('no message id or chat id')
  const extracted = extractContent(textOf(message_type), textOf(content))
  const mentioned = resolveMentions(extracted.text, listOf(mentions).map(fieldsOf), botOpenId)
  return {
    ...extracted,
    isMentioned: mentioned.isMentioned,
    text: mentioned.text || (extracted.imageKeys?.length ? '(image)' : ''),
    messageId,
    chatId,
    senderId: firstId(fieldsOf(sender).sender_id),
    isGroup: chat_type === 'group' || chat_type === 'topic_group',
    threadId: textOf(thread_id),
    parentId: textOf(parent_id),
    writtenAt: Number(create_time) || undefined,
  }
}

/** Puts names where the text has placeholders, and takes the bot's own out. */
function resolveMentions(text: string, mentions: Record<string, unknown>[], botOpenId: string) {
  // "@_user_1" is the start of "@_user_10".
  const longestFirst = mentions.toSorted((a, b) => textOf(b.key).length - textOf(a.key).length)
  let resolved = text
  for (const { key, name } of longestFirst)
    if (textOf(key)) resolved = resolved.replaceAll(textOf(key), () => `@${textOf(name)}`)
  const ofBot = mentions.filter(({ id }) => botOpenId !== '' && firstId(id) === botOpenId)
  for (const { name } of ofBot) resolved = resolved.replace(`@${textOf(name)}`, () => '').trim()
  return { text: resolved, isMentioned: ofBot.length > 0 }
}

export const questionTitle = (text: string) => (text.length > 20 ? `${cutText(text, 20)}...` : text)

export const mentionOf = (senderId: string) => `好的，${isSafeId(senderId) ? `<at id=${senderId}></at>` : ''}`
