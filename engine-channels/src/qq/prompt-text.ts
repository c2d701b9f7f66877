import { sanitizeMessage, sanitizePromptText, sanitizeSenderName } from '../text/sanitize-text'

/** What only the channel itself may tell the agent. */
const CHANNEL_TAG = /\[atMention=[^\]]*\]|\[botOpenId:[^\]]*\]|\[bot\]/g
const MENTION_TAG = /<@[^>]{1,64}>/g

export interface PromptText {
  text: string
  isCommand: boolean
}

/** Again and again, since what is left may join to another tag. */
function withoutTags(text: string): string {
  const plain = text.replace(CHANNEL_TAG, '')
  return plain === text ? text.trim() : withoutTags(plain)
}

export function withoutMentions(content: string): string {
  return content.replace(MENTION_TAG, '').trim()
}

export function buildDirectText(content: string, senderName: string): PromptText {
  const plain = withoutTags(content)
  if (plain.startsWith('/')) return { text: sanitizePromptText(plain), isCommand: true }
  return {
    text: `[atMention=true] [${sanitizeSenderName(senderName)}]: ${sanitizeMessage(plain)}`,
    isCommand: false,
  }
}

export interface GroupMessage {
  content: string
  senderName: string
  senderOpenId: string
  isMentioned: boolean
  /** Whether the agent sees mentions, and learns its own id. */
  allowMention: boolean
  botOpenId: string | undefined
}

export function prepareGroupMessage(message: GroupMessage): PromptText {
  const { content, senderName, senderOpenId, isMentioned, allowMention, botOpenId } = message
  const words = withoutTags(withoutMentions(content))
  if (isMentioned && words.startsWith('/')) return { text: sanitizePromptText(words), isCommand: true }
  const ownId = allowMention ? botOpenId : undefined
  const idStart = /^[0-9a-f]+$/i.test(senderOpenId) ? `(${senderOpenId.slice(0, 8)}…)` : ''
  const text = [
    `[atMention=${isMentioned}]`,
    ownId ? ` [botOpenId:${ownId}]` : '',
    ` [${sanitizeSenderName(senderName)}${idStart}]: `,
    sanitizeMessage(allowMention ? withoutTags(content) : words),
    ownId ? `\n机器人 OPENID: ${ownId}` : '',
  ].join('')
  return { text, isCommand: false }
}
