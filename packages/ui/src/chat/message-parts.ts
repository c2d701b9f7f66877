import { FULL_WIDTH_MARKS } from '@lumet/core/bare-address'
import { textElementsToContentBadges, type ContentBadge } from '@lumet/core/text-elements'
import type { MessageTextElement } from '@lumet/shared/sessions/message-types'

export type MessagePart =
  { type: 'text'; text: string } | { type: 'link'; url: string } | { type: 'badge'; badge: ContentBadge }

const WEB_ADDRESS = new RegExp(
  `(https?://[^\\s<>"${FULL_WIDTH_MARKS}]*[^\\s<>"'.,;:!?)\\]}${FULL_WIDTH_MARKS}])`,
)

/** A user's text as it was typed, with its mentions and web addresses told apart. */
export function splitMessageText(content: string, elements?: MessageTextElement[]): MessagePart[] {
  const badges = (textElementsToContentBadges(content, elements) ?? []).sort((a, b) => a.start - b.start)
  const parts: MessagePart[] = []
  let position = 0
  for (const badge of badges) {
    if (badge.start < position) continue
    parts.push(...splitLinks(content.slice(position, badge.start)), { type: 'badge', badge })
    position = badge.end
  }
  return [...parts, ...splitLinks(content.slice(position))]
}

function splitLinks(text: string): MessagePart[] {
  return text
    .split(WEB_ADDRESS)
    .map((part, i): MessagePart => (i % 2 ? { type: 'link', url: part } : { type: 'text', text: part }))
    .filter((part) => part.type !== 'text' || part.text !== '')
}

const FOLLOW_UPS = /(?:^|\n\n---\n\n)(?=\*\*Follow-ups\*\*\n)/

/** The notes on earlier answers that a message carries at its end are Markdown; the rest is not. */
export function splitFollowUps(content: string): { text: string; followUps?: string } {
  const match = FOLLOW_UPS.exec(content)
  if (!match) return { text: content }
  return { text: content.slice(0, match.index), followUps: content.slice(match.index + match[0].length) }
}
