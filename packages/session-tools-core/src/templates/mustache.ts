import { escapeHtml } from '@lumet/core/escape-html'

/** A template can multiply itself through nested sections, and this process waits for it. */
const TIME_LIMIT_MS = 2000
const MAX_PAGE_CHARS = 20_000_000

/** How much a page may still take. */
interface Budget {
  deadline: number
  charsLeft: number
}

/**
 * Fills a template in the plain part of the Mustache language: variables, sections, inverted sections and comments,
 * but neither partials nor other delimiters.
 */
export function renderMustache(template: string, data: object): string {
  const budget = { deadline: performance.now() + TIME_LIMIT_MS, charsLeft: MAX_PAGE_CHARS }
  return renderWithStack(template, [data], budget)
}

/** The last value of the stack is the innermost. */
function renderWithStack(template: string, stack: unknown[], budget: Budget): string {
  const pieces: string[] = []
  const write = (text: string) => {
    budget.charsLeft -= text.length
    if (budget.charsLeft < 0) throw new Error('The page is too large')
    pieces.push(text)
  }
  let position = 0
  for (;;) {
    if (performance.now() > budget.deadline) throw new Error('The page takes too long')
    const start = template.indexOf('{{', position)
    if (start < 0) break
    write(template.slice(position, start))
    const [open, close] = template[start + 2] === '{' ? ['{{{', '}}}'] : ['{{', '}}']
    const end = template.indexOf(close, start + open.length)
    if (end < 0) {
      write(open)
      position = start + open.length
      continue
    }
    const tag = template.slice(start + open.length, end).trim()
    position = end + close.length
    if (open === '{{{') {
      write(toText(resolveContextKey(tag, stack)))
    } else if (tag.startsWith('#') || tag.startsWith('^')) {
      const key = tag.slice(1).trim()
      const bodyEnd = findMatchingEnd(template, position, key)
      // Without an end, the text that follows stands for itself.
      if (bodyEnd < 0) continue
      const body = template.slice(position, bodyEnd)
      position = bodyEnd + `{{/${key}}}`.length
      const value = resolveContextKey(key, stack)
      for (const inner of tag.startsWith('#') ? innerStacks(value, stack) : isTruthy(value) ? [] : [stack]) {
        // What it writes has been counted there.
        pieces.push(renderWithStack(body, inner, budget))
      }
    } else if (!tag.startsWith('/') && !tag.startsWith('!')) {
      write(escapeHtml(toText(resolveContextKey(tag, stack))))
    }
  }
  write(template.slice(position))
  return pieces.join('')
}

/** What a section's body is rendered with: once for each entry. */
function innerStacks(value: unknown, stack: unknown[]): unknown[][] {
  if (Array.isArray(value)) return value.map((element: unknown) => [...stack, element])
  if (!isTruthy(value)) return []
  return [typeof value === 'object' ? [...stack, value] : stack]
}

/** Where the closing tag of a section begins, or -1. Only tags without blanks count. */
function findMatchingEnd(template: string, start: number, key: string): number {
  const [opening, closing] = [`{{#${key}}}`, `{{/${key}}}`]
  let position = start
  for (let depth = 1; ;) {
    const nextEnd = template.indexOf(closing, position)
    if (nextEnd < 0) return -1
    const nested = template.slice(position, nextEnd).indexOf(opening)
    if (nested >= 0) {
      depth++
      position += nested + opening.length
      continue
    }
    depth--
    if (depth === 0) return nextEnd
    position = nextEnd + closing.length
  }
}

/** The innermost value in which the whole path is found counts. */
function resolveContextKey(key: string, stack: unknown[]): unknown {
  if (key === '.') return stack.at(-1)
  const parts = key.split('.')
  for (const entry of stack.toReversed()) {
    let value = entry
    const isFound = parts.every((part) => {
      if (typeof value !== 'object' || value === null || !Object.hasOwn(value, part)) return false
      value = (value as Record<string, unknown>)[part]
      return true
    })
    if (isFound) return value
  }
  return undefined
}

function isTruthy(value: unknown): boolean {
  return Array.isArray(value) ? value.length > 0 : Boolean(value)
}

function toText(value: unknown): string {
  if (value === undefined || value === null) return ''
  if (Array.isArray(value)) return value.map(toText).join(',')
  return typeof value === 'string' ? value : JSON.stringify(value)
}
