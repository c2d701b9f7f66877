import { isRecord } from '@lumet/core/is-record'

/** What the bot reads of an event. Texts that are missing are empty. */
export interface QQEvent {
  id: string
  content: string
  groupId: string
  /** Who added the bot to the group, or removed it. */
  operatorId: string
  author?: { id: string; userId: string; memberId: string; name: string; isBot: boolean }
  /** How the message mentions the bot, if it does. */
  ownMention?: { openId: string }
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')

export function readEvent(data: unknown): QQEvent {
  const { id, content, group_openid, op_member_openid, author, mentions } = isRecord(data) ? data : {}
  const own = Array.isArray(mentions)
    ? mentions.filter(isRecord).find(({ is_you }) => is_you === true)
    : undefined
  return {
    id: text(id),
    content: text(content),
    groupId: text(group_openid),
    operatorId: text(op_member_openid),
    ...(isRecord(author) && {
      author: {
        id: text(author.id),
        userId: text(author.user_openid),
        memberId: text(author.member_openid),
        name: text(author.username),
        isBot: author.bot === true,
      },
    }),
    ...(own && { ownMention: { openId: text(own.member_openid) || text(own.id) } }),
  }
}

/** Ids become parts of addresses. */
export function isValidChatId(id: string): boolean {
  return /^[A-Za-z0-9_-]{1,128}$/.test(id)
}
