import { findAddressEnd } from '@lumet/core/bare-address'
import { escapeHtml } from '@lumet/core/escape-html'
import { definesLink } from '@lumet/core/link-definition'
import { countCells, escapeTextBars } from '@lumet/core/table-bars'
import { MULTIPLYING_STARS, SIGN_STARS, arePowersWritten, areStarsWritten } from '@lumet/core/written-stars'
import { marked, Tokenizer, type Token, type Tokens } from 'marked'
import { htmlToPlainText, readReferences } from './split-html'

/** Reads what Markdown would take from figures, and Chinese texts. */
class ChatTokenizer extends Tokenizer {
  /** A bare address ends at full-width punctuation. */
  override url(source: string) {
    return super.url(source.slice(0, findAddressEnd(source)))
  }

  /** One such sign alone stands between two figures: 10~20 元，30~40 件. */
  override del(source: string, masked: string, before?: string) {
    return source.startsWith('~~') ? super.del(source, masked, before) : undefined
  }

  /** Stars that calculate stay, as in 12*30*1.1 and 2**10 + 2**5. */
  override emStrong(source: string, masked: string, before = '') {
    const token = super.emStrong(source, masked, before)
    if (!token || !source.startsWith('*')) return token
    const { length } = token.raw
    // Those of a power, one by one.
    if (before === '*' && source[length] === '*') return undefined
    const areWritten = token.type === 'em' ? areStarsWritten : arePowersWritten
    return areWritten(before, token.raw.replaceAll(PARTING, ''), source[length]) ? undefined : token
  }

  /** "[2024]: 120" is a line like any other. */
  override def(source: string) {
    const token = super.def(source)
    return token && definesLink(token.href) ? token : undefined
  }

  /** Rows keep all of their cells, also those in whose text a bar stands. */
  override table(source: string) {
    const table = super.table(source)
    if (!table) return undefined
    const columns = table.header.length
    const [head = '', delimiters = '', ...rows] = table.raw.trimEnd().split('\n')
    const written = rows.map((row) => escapeTextBars(row, columns))
    const more = Math.max(0, ...written.map((row) => countCells(row) - columns))
    if (more === 0 && written.every((row, i) => row === rows[i])) return table
    const widen = (row: string, cell: string) => row.trim().replace(/\|?$/, `|${cell.repeat(more)}`)
    const whole = super.table([widen(head, ' |'), widen(delimiters, '-|'), ...written].join('\n'))
    return whole && { ...whole, raw: table.raw }
  }
}

/** Telegram knows a few tags only, and refuses a message with any other. */
export function markdownToTelegramHtml(markdown: string): string {
  const keepStars = (stars: string) => SIGN.repeat(stars.length)
  const text = partMarks(markdown.replace(SIGN_STARS, keepStars).replace(MULTIPLYING_STARS, keepStars))
  return blocks(marked.lexer(text, { ...marked.defaults, tokenizer: new ChatTokenizer() }))
    .replaceAll(PARTING, '')
    .replaceAll(SIGN, '*')
    .trim()
}

/** Takes part in no text; Markdown reads it as a letter. */
const PARTING = '\uE000'
/** Stands for a star that is no mark. */
const SIGN = '\uE001'

/**
 * Markdown takes marks between punctuation and a letter for the other end, since it waits for a blank between words. A
 * single star means that beside full-width punctuation only: elsewhere it may multiply.
 */
function partMarks(markdown: string): string {
  return markdown
    .replace(
      /(?<=[\p{P}\p{S}])(?<![*_~])(\*{2,}|~~|(?<=[“”‘’…—\u3000-\u303F\uFF00-\uFFEF])\*)(?=[\p{L}\p{N}])/gu,
      `${PARTING}$1`,
    )
    .replace(
      /(?<=[\p{L}\p{N}])(\*{2,}|~~|\*(?=[“”‘’…—\u3000-\u303F\uFF00-\uFFEF]))(?=[\p{P}\p{S}])(?![*_~，、。；：])/gu,
      `$1${PARTING}`,
    )
}

const INLINE_TAGS: Record<string, string> = { strong: 'b', em: 'i', del: 's' }

function blocks(tokens: Token[]): string {
  // With a plus among the marks before figures, all of them are signs: "+ 12 % North", "- 5 % South".
  const areSigns = tokens.some(({ type, raw }) => type === 'list' && /^\s*\+/.test(raw) && CHANGE.test(raw))
  return tokens
    .map((token) => (token.type === 'list' ? list(token as Tokens.List, areSigns) : block(token)))
    .filter((text) => text !== '')
    .join('\n\n')
}

function block(token: Token): string {
  switch (token.type) {
    case 'space':
    case 'def':
      return ''
    case 'heading':
      // Bold within bold is refused.
      return `<b>${inline(token.tokens ?? []).replace(/<\/?b>/g, '')}</b>`
    case 'code': {
      const { lang, text } = token as Tokens.Code
      const language = lang ? ` class="language-${escapeHtml(lang.split(/\s/)[0]!)}"` : ''
      return `<pre><code${language}>${escapeHtml(text)}</code></pre>`
    }
    case 'blockquote':
      return `<blockquote>${blocks(token.tokens ?? []).replace(/<\/?blockquote>/g, '')}</blockquote>`
    case 'list':
      return list(token as Tokens.List)
    case 'table':
      return `<pre>${escapeHtml(drawTable(token as Tokens.Table))}</pre>`
    case 'hr':
      return '———'
    default:
      return inlineOne(token)
  }
}

function list({ items, ordered, start }: Tokens.List, areSigns = false): string {
  const numbers = items.map(({ raw }) => /^\s*(\d+)/.exec(raw)?.[1] ?? '')
  // Whoever writes 1. before each item leaves the counting to the reader. Others may have written ranks or days.
  const isCounted = Number(start) <= 1 && numbers.every((number) => number === numbers[0])
  return items
    .map((item, index) => {
      const sign = areSigns && CHANGE.test(item.raw) ? item.raw.trim()[0]! : '•'
      const mark = ordered ? `${isCounted ? Number(start) + index : numbers[index]}.` : sign
      const box = item.task ? (item.checked ? '☑ ' : '☐ ') : ''
      const text = item.tokens
        .filter(({ type }) => type !== 'checkbox')
        .map((token, place) => (place === 0 ? firstBlock(token) : block(token)))
        .filter((part) => part !== '')
        .join('\n')
      return `${mark} ${box}${text.replaceAll('\n', '\n  ')}`
    })
    .join('\n')
}

/** Right behind an item's mark, another one is a sign: "1. - 5 % North", "- > 100: 3 orders". */
function firstBlock(token: Token): string {
  if (token.type === 'list') return list(token as Tokens.List, (token as Tokens.List).items.length === 1)
  return token.type === 'blockquote' && ABOVE.test(token.raw) ? aboveFigure(token) : block(token)
}

const CHANGE = /^\s*[+-]\s+(?!\d+[.)]\s)(\*\*)?\p{Sc}?\d/u
/** In one line: each line of a quotation has the sign. */
const ABOVE = /^>\s*=?\s*\**\p{Sc}?\d(?![^]*\n\s*>)/u

/** An entry such as "- > 100: 3 orders" quotes nobody. */
const aboveFigure = (token: Token) => escapeHtml(/^>\s*/.exec(token.raw)![0]) + blocks(childrenOf(token))

/** In letters of one width, for there are no tables. */
function drawTable({ header, rows }: Tokens.Table): string {
  const lines = [header, ...rows].map((cells) =>
    cells.map(({ tokens }) => htmlToPlainText(inline(tokens)).replaceAll(PARTING, '').replaceAll('\n', ' ')),
  )
  const widths = header.map((_, column) => Math.max(...lines.map((cells) => measure(cells[column] ?? ''))))
  const draw = (cells: string[]) =>
    cells
      .map((cell, column) => cell + ' '.repeat(widths[column]! - measure(cell)))
      .join(' | ')
      .trimEnd()
  const rule = widths.map((width) => '-'.repeat(width)).join('-|-')
  return [draw(lines[0]!), rule, ...lines.slice(1).map(draw)].join('\n')
}

/** Chinese, Japanese and Korean letters are two wide. */
const measure = (text: string) =>
  text.replace(/[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFF00-\uFF60]/g, '  ').length

function inline(tokens: Token[]): string {
  return tokens.map(inlineOne).join('')
}

function inlineOne(token: Token): string {
  const tag = INLINE_TAGS[token.type]
  if (tag) return `<${tag}>${inline(childrenOf(token))}</${tag}>`
  // Its item shows it; between items with blank lines, it stands in their text.
  if (token.type === 'checkbox') return ''
  if (token.type === 'br' || /^<br\s*\/?>$/i.test(token.raw)) return '\n'
  if (token.type === 'codespan') return `<code>${escapeHtml((token as Tokens.Codespan).text)}</code>`
  if (token.type === 'link' || token.type === 'image') {
    const { href, text } = token as Tokens.Link
    const children = childrenOf(token)
    const label = token.type === 'link' && children.length > 0 ? inline(children) : escapeHtml(text)
    // Others, such as paths, can't be opened from a chat.
    return /^(https?|tg|mailto):/i.test(href)
      ? `<a href="${escapeHtml(href)}">${label || escapeHtml(href)}</a>`
      : label
  }
  const children = childrenOf(token)
  if (children.length > 0) return inline(children)
  const text = 'text' in token ? (token.text as string) : token.raw
  return escapeHtml(token.type === 'text' ? readReferences(text) : text)
}

const childrenOf = (token: Token) => ('tokens' in token ? (token.tokens ?? []) : [])
