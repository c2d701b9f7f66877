/*
 * Reads text, mentions and media out of a message body whose fields may be missing or of another
 * type. Each function takes the raw body and goes through the same small readers, and mixed
 * messages are walked item by item. Media are also gathered from quoted messages, with one set of
 * seen URLs shared along the way.
 */
import { isRecord } from '@lumet/core/is-record'
import { basename } from 'node:path'
import { fieldsOf, listOf, textOf } from '../text/read-fields'

type Fields = Record<string, unknown>

const MEDIA_KINDS = ['image', 'file', 'video', 'voice'] as const
export type MediaKind = (typeof MEDIA_KINDS)[number]

export interface InboundMediaRef {
  kind: MediaKind
  url: string
  /** The file is encrypted with it. */
  aesKey?: string
  fileName?: string
}

const MENTION_FIELDS = [
  'mentions',
  'mentioned_list',
  'mentionedList',
  'at_list',
  'atList',
  'at_userids',
  'atUserIds',
]
/**
 * The message itself is depth 0, so quotes are followed three levels down and anything deeper is
 * ignored.
 */
const MAX_QUOTE_DEPTH = 3

/** A plain name, or an empty one. */
export function sanitizeFileName(name: string): string {
  // Backslashes are turned first, as basename on POSIX doesn't split at them: "C:\a\b.txt" gives
  // "b.txt".
  const last = basename(name.replaceAll('\\', '/'))
    .replace(/\p{Cc}/gu, '')
    .trim()
  return last === '.' || last === '..' ? '' : last
}

const mixedItems = (body: Fields): Fields[] => listOf(fieldsOf(body.mixed).msg_item).map(fieldsOf)

/**
 * Falls back to a placeholder such as "(image)" or "(file: a.pdf)" when there are no words. A
 * mixed message gets none, and is empty if it holds only pictures.
 */
export function extractText(body: Fields): string {
  const contentOf = (fields: Fields, kind: string) => textOf(fieldsOf(fields[kind]).content)
  if (body.msgtype === 'mixed')
    return mixedItems(body)
      .map((item) =>
        item.msgtype === 'text' || item.msgtype === 'voice' ? contentOf(item, item.msgtype) : '',
      )
      .filter(Boolean)
      .join('\n')
      .trim()
  const content = contentOf(body, 'text') || contentOf(body, 'voice')
  if (content) return content
  if (body.msgtype === 'file')
    return `(file: ${sanitizeFileName(textOf(fieldsOf(body.file).filename)) || 'file'})`
  return ['image', 'voice', 'video'].includes(textOf(body.msgtype)) ? `(${textOf(body.msgtype)})` : ''
}

/** Nothing when the message doesn't say whom it mentions. */
export function getExplicitMention(body: Fields, botId: string): boolean | undefined {
  // A plain yes or no outranks the lists, and a false ends the search as well.
  for (const isMentioned of [body.isInAtList, body.is_in_at_list])
    if (typeof isMentioned === 'boolean') return isMentioned
  // The presence of a field counts, not its content: an empty list means that nobody is mentioned,
  // so the answer is false, not undefined.
  if (!MENTION_FIELDS.some((field) => field in body))
    return typeof body.isMentioned === 'boolean' ? body.isMentioned : undefined
  return collectMentionValues(body).some((value) => [botId, '@all', 'all'].includes(value))
}

function collectMentionValues(body: Fields): string[] {
  return MENTION_FIELDS.flatMap((field) => listOf(body[field])).flatMap((item) => {
    if (typeof item === 'string') return [item]
    const { userid, userId, id, open_id, openId } = fieldsOf(item)
    return [userid, userId, id, open_id, openId].map(textOf).filter(Boolean)
  })
}

/** The message's own media, then those that it quotes, each once. */
export function collectInboundMediaRefs(
  body: Fields,
  depth = 0,
  seen = new Set<string>(),
): InboundMediaRef[] {
  if (depth > MAX_QUOTE_DEPTH) return []
  const found: InboundMediaRef[] = []
  const add = (holder: Fields, kind: MediaKind) => {
    const { url, aeskey, filename, file_name } = fieldsOf(holder[kind])
    // Without a URL there is nothing to fetch, and a URL met before is skipped.
    if (!textOf(url) || seen.has(textOf(url))) return
    seen.add(textOf(url))
    const fileName = textOf(filename) || textOf(file_name)
    found.push({
      kind,
      url: textOf(url),
      ...(textOf(aeskey) && { aesKey: textOf(aeskey) }),
      ...(fileName && { fileName }),
    })
  }
  for (const item of mixedItems(body)) {
    const kind = MEDIA_KINDS.find((known) => known === item.msgtype)
    if (kind) add(item, kind)
  }
  for (const kind of MEDIA_KINDS) add(body, kind)
  // Comes last, so a medium that is both sent and quoted is listed as the message's own.
  if (isRecord(body.quote)) found.push(...collectInboundMediaRefs(body.quote, depth + 1, seen))
  return found
}
