import type { Message, MessageEntity } from 'grammy/types'
import type { ChannelEnvelope } from '../envelope'

export interface TelegramBot {
  channelName: string
  id: number
  /** Empty for a bot without one, which nobody can mention. */
  username: string
}

function isMentioned(text: string, entities: MessageEntity[], username: string): boolean {
  if (!username) return false
  const name = username.toLowerCase()
  return entities.some(({ type, offset, length }) => {
    const part = text.slice(offset, offset + length).toLowerCase()
    if (type === 'mention') return part === `@${name}`
    return type === 'bot_command' && part.includes('@') && part.slice(part.indexOf('@') + 1) === name
  })
}

/** A bot that reads all of a group gets the others' commands, too: "/approve@other_bot" approves nothing here. */
export function isForOtherBot(text: string, entities: MessageEntity[], { username }: TelegramBot): boolean {
  const command = entities.find(({ type, offset }) => type === 'bot_command' && offset === 0)
  const name = command && text.slice(0, command.length).split('@')[1]
  return name !== undefined && name.toLowerCase() !== username.toLowerCase()
}

/** `text` and `entities` are the message's own, or those of its caption. */
export function buildEnvelope(
  bot: TelegramBot,
  message: Message,
  text: string,
  entities: MessageEntity[] = [],
): ChannelEnvelope {
  const { chat, from, sender_chat: channel, reply_to_message: answered, quote } = message
  const threadId = topicOf(message)
  // Of a long message, people mark what they mean.
  const referencedText = quote?.text ?? answered?.text ?? answered?.caption
  const hasMention = isMentioned(text, entities, bot.username)
  return {
    channelName: bot.channelName,
    // Who writes in the name of a channel or of the group has one account with all others who do.
    senderId: String((channel ?? from)?.id ?? ''),
    senderName: channel?.title ?? [from?.first_name, from?.last_name].filter(Boolean).join(' '),
    chatId: String(chat.id),
    writtenAt: message.date * 1000 || undefined,
    ...(threadId && { threadId }),
    text: hasMention ? removeName(text, bot.username) : text,
    isGroup: chat.type === 'group' || chat.type === 'supergroup',
    isMentioned: hasMention,
    isReplyToBot: answered?.from?.id === bot.id,
    ...(referencedText && { referencedText }),
    ...(message.media_group_id && { albumId: message.media_group_id }),
  }
}

/** What was written with a message of several parts: a long text, or the captions of an album. */
export function joinTexts(parts: Message[]): { text: string; entities: MessageEntity[] } {
  let text = ''
  const entities: MessageEntity[] = []
  for (const part of parts) {
    const own = part.text ?? part.caption
    if (!own) continue
    if (text) text += '\n'
    for (const entity of part.entities ?? part.caption_entities ?? [])
      entities.push({ ...entity, offset: entity.offset + text.length })
    text += own
  }
  return { text, entities }
}

/** Only a forum has topics; in other groups, the same number stands for the message that was answered. */
export function topicOf({ is_topic_message, message_thread_id }: Message): string | undefined {
  return is_topic_message && message_thread_id !== undefined ? String(message_thread_id) : undefined
}

/** Names are made of letters, digits and "_" only. */
function removeName(text: string, username: string): string {
  return text.replace(new RegExp(`@${username}`, 'gi'), '').trim()
}
