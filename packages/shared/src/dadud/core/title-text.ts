/*
 * Builds the prompts that ask a model for a session title and turns its reply into one. The prompt
 * builders shorten the session's texts with `sliceAtWord`, while `validateTitle` strips bold
 * marks, preambles, quotes and list marks from the reply before `truncateTitle` bounds its length.
 * No state is kept, and the model call between prompt and reply is left to the caller.
 */
import { cutText } from '@lumet/core/cut-text'
import { withoutBoldMarks } from '@lumet/core/without-bold-marks'
import type { TitleOptions } from './agent-types'

const MAX_TITLE_LENGTH = 60
const MAX_TITLE_WORDS = 10
const LOW_SIGNAL_MAX_CHARS = 12
const LOW_SIGNAL_MAX_WORDS = 2
const MAX_MESSAGE_CHARS = 500

const countWords = (text: string) => text.split(/\s+/).filter(Boolean).length

/** At most `limit` characters, ending between words where the text allows. */
function sliceAtWord(text: string, limit: number): string {
  if (text.length <= limit) return text
  const cut = text.slice(0, limit)
  // The limit falls exactly at the end of a word here, so the cut need not move back.
  // `text[limit]` exists because the text is longer than the limit.
  if (/\s/.test(text[limit]!)) return cut
  // A break in the first half would throw away too much: long words, and scripts without spaces.
  const lastBreak = cut.search(/\s\S*$/)
  // With a limit of 17 a break at 15 is used; a break at 5 is not, since it lies below 8.5, and
  // the text is cut at 17.
  const end = lastBreak > limit / 2 ? lastBreak : limit
  return cutText(text, end)
}

export function truncateTitle(title: string, limit = MAX_TITLE_LENGTH): string {
  const text = title.trim()
  if (text.length <= limit) return text
  if (limit <= 0) return ''
  // One character is kept for the ellipsis, so the result stays within the limit even when that is
  // 1.
  return `${sliceAtWord(text, limit - 1).trimEnd()}…`
}

const quoteAll = (texts: string[]) => texts.map((text) => `"${text}"`).join(', ')
const EXAMPLES = [
  'Auto Title Generation',
  'Dark Mode Support',
  'Fix API Authentication',
  'Database Schema Design',
]
const ACKNOWLEDGEMENTS = ['ok', 'thanks', 'do it']

const STYLE_INSTRUCTION = 'Use a short descriptive label. Use plain text only - no markdown.'

function buildLanguageInstruction(language?: string): string {
  return `Write the title in ${language ? `this language: ${language}` : 'the language in which the user writes'}.`
}

export function buildTitlePrompt(message: string, { language }: TitleOptions = {}): string {
  return [
    'What topic or area is the user exploring? Reply with ONLY a short descriptive title (2-5 words).',
    STYLE_INSTRUCTION,
    buildLanguageInstruction(language),
    `Examples: ${quoteAll([...EXAMPLES, 'React Performance'])}`,
    '',
    `User: ${sliceAtWord(message, MAX_MESSAGE_CHARS)}`,
    '',
    'Topic:',
  ].join('\n')
}

export function buildRegenerateTitlePrompt(
  messages: string[],
  lastAnswer: string,
  { language }: TitleOptions = {},
): string {
  return [
    'Based on these messages, what is this conversation about?',
    'Reply with ONLY a short descriptive title (2-5 words).',
    STYLE_INSTRUCTION,
    `Ignore short acknowledgement messages (like ${quoteAll(ACKNOWLEDGEMENTS)}) that don't carry topic information.`,
    buildLanguageInstruction(language),
    `Examples: ${quoteAll(EXAMPLES)}`,
    '',
    messages.length === 1 ? 'User message:' : 'User messages, from first to last:',
    messages.map((message) => sliceAtWord(message, MAX_MESSAGE_CHARS)).join('\n\n'),
    '',
    'Latest assistant response:',
    sliceAtWord(lastAnswer, MAX_MESSAGE_CHARS),
    '',
    'Topic:',
  ].join('\n')
}

/** A short acknowledgement such as "ok" or "do it". Scripts without spaces say more in as many characters. */
function isLowSignal(message: string): boolean {
  const text = message.trim()
  const isDense = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u.test(text)
  // Three characters for the dense scripts and twelve for others: "好的" is low signal, "按月份统计销售额"
  // with eight characters is not.
  const limit = isDense ? LOW_SIGNAL_MAX_CHARS / 4 : LOW_SIGNAL_MAX_CHARS
  return text.length <= limit && countWords(text) <= LOW_SIGNAL_MAX_WORDS
}

/** Up to three of a session's user messages that together show what it is about: the first, a later one, the last. */
export function selectSpreadMessages(messages: string[]): string[] {
  const lastTelling = messages.findLastIndex((message) => !isLowSignal(message))
  // Only the tail is dropped; short messages between telling ones stay in. When every message is
  // short, all of them are used.
  const telling = lastTelling === -1 ? messages : messages.slice(0, lastTelling + 1)
  if (telling.length <= 3) return telling
  // With seven messages the middle index is floor(14 / 3) = 4. From four messages on it never
  // meets the first or the last.
  return [telling[0]!, telling[Math.floor((2 * telling.length) / 3)]!, telling.at(-1)!]
}

/** What models put in front of a title although told not to. */
const PREAMBLE =
  /^(?:\W*)(?:(?:here(?:'s| is)|sure|okay|the|a|an|my|suggested|short|descriptive|possible|conversation|chat|session)\W+)*(?:topic|title|subject|label|answer|sure|here you go)\W*$/i

const CHINESE_FILLERS =
  '好的|当然|根据|以上|上述|内容|以下是|这是|为[你您]|生成的?|拟定的?|推荐的?|建议的?|简短的?|合适的?|对话的?|会话的?|聊天的?|一个|[，,。！!\\s]'
const CHINESE_PREAMBLE = new RegExp(
  `^[*#“"\\s]*(?:${CHINESE_FILLERS})*(?:标题|主题|话题)(?:建议|如下|是|为)?[*”"\\s]*$`,
)

/**
 * Calls itself for stacked preambles, so "Topic: Title: Dark Mode" loses both. It ends because
 * each round removes at least the colon.
 */
function dropPreambles(text: string): string {
  const colon = text.search(/[:：]/)
  const start = text.slice(0, colon)
  // Without a colon `search` gives -1, which the first test catches. Everything before the colon
  // must be a preamble, which leaves "Postgres: slow joins" alone.
  if (colon < 1 || colon > 39 || !(PREAMBLE.test(start) || CHINESE_PREAMBLE.test(start))) return text
  return dropPreambles(text.slice(colon + 1).trim())
}

function unwrap(text: string, mark: string): string {
  // A lone quote mark both starts and ends with itself; the length test keeps it from being cut as
  // a pair.
  const isWrapped = text.length >= 2 * mark.length && text.startsWith(mark) && text.endsWith(mark)
  return isWrapped ? text.slice(mark.length, -mark.length) : text
}

/** Cleans a model's reply into a title; nothing when it is no title. */
export function validateTitle(reply: string | undefined): string | undefined {
  const bare = dropPreambles(withoutBoldMarks(reply ?? '').trim())
  // The inner class excludes closing marks, so 《一月》与《二月》 is not mistaken for one quoted title.
  const unquoted = unwrap(unwrap(bare, '"'), "'").replace(/^[“「《]([^”」》]*)[”」》]$/, '$1')
  const title = unquoted
    .replace(/^[#*-]+\s+|。$/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  // Words are counted by spaces, so a Chinese title without any counts as one and is bounded by
  // its length alone.
  if (title === '' || countWords(title) > MAX_TITLE_WORDS) return undefined
  return truncateTitle(title)
}
