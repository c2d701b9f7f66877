import { isRecord } from '@lumet/core/is-record'
import { fieldsOf, listOf, textOf } from '../text/read-fields'

/** What the bot reads of an event. Texts that are missing are empty. */
export interface QQEvent {
  id: string
  content: string
  /** In milliseconds: after a cut of the line, the platform sends what was missed. */
  writtenAt?: number
  groupId: string
  /** Who added the bot to the group, or removed it. */
  operatorId: string
  author?: { id: string; userId: string; memberId: string; name: string; isBot: boolean }
  /** How the message mentions the bot, if it does. */
  ownMention?: { openId: string }
}

export function readEvent(data: unknown): QQEvent {
  const { id, content, group_openid, op_member_openid, author, mentions, timestamp } = fieldsOf(data)
  const own = listOf(mentions)
    .filter(isRecord)
    .find(({ is_you }) => is_you === true)
  return {
    id: textOf(id),
    content: textOf(content),
    writtenAt: Date.parse(textOf(timestamp)) || undefined,
    groupId: textOf(group_openid),
    operatorId: textOf(op_member_openid),
    ...(isRecord(author) && {
      author: {
        id: textOf(author.id),
        userId: textOf(author.user_openid),
        memberId: textOf(author.member_openid),
        name: textOf(author.username),
        isBot: author.bot === true,
      },
    }),
    ...(own && { ownMention: { openId: textOf(own.member_openid) || textOf(own.id) } }),
  }
}

/** Ids become parts of addresses. */
export function isValidChatId(id: string): boolean {
  return /^[A-Za-z0-9_-]{1,128}$/.test(id)
}
