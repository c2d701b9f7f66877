/*
 * Builds ids from a date, a slug and, if needed, a number, and checks ids that come from outside.
 * `generateUniqueSessionId` tries the hint's slug first and random word pairs after it. It knows
 * only the set it is given, so its caller has to reserve the result.
 */
import { randomInt } from 'node:crypto'
import { basename } from 'node:path'
import { format } from 'date-fns'
import { slugFromTitle } from '../utils/name-slug'
import { ADJECTIVES, NOUNS } from './session-id-words'

const SLUG_LENGTH = 48

export function generateDatePrefix(date = new Date()): string {
  return format(date, 'yyMMdd')
}

export function generateHumanSlug(): string {
  return `${pick(ADJECTIVES)}-${pick(NOUNS)}`
}

function pick(words: readonly string[]): string {
  return words[randomInt(words.length)] as string
}

/** Tags, and what stands before the name in a mention such as "[skill:agents:report]". */
const MARKUP = /<[^<>]+>|\[(?:skill|source|file|folder):(?:[\w.-]+:)?/g

export function generateSlugFromHint(hint?: string): string | undefined {
  // Normalizing first turns full-width brackets into plain ones that `MARKUP` can match. The space
  // keeps the words around a mention apart.
  const text = (hint ?? '').normalize('NFKC').replace(MARKUP, ' ')
  return slugFromTitle(text, SLUG_LENGTH) || undefined
}

export function generateUniqueSessionId(
  inUse: ReadonlySet<string>,
  date = new Date(),
  hint?: string,
): string {
  const prefix = generateDatePrefix(date)
  const firstFree = (slug: string, tries: number): string | undefined => {
    const id = `${prefix}-${slug}`
    if (!inUse.has(id)) return id
    // The plain id counts as the first, so a taken `260105-sales` is followed by `260105-sales-2`.
    for (let i = 2; i <= tries; i++) if (!inUse.has(`${id}-${i}`)) return `${id}-${i}`
    return undefined
  }
  const slug = generateSlugFromHint(hint)
  const hinted = slug && firstFree(slug, 999)
  if (hinted) return hinted
  for (let i = 0; i < 100; i++) {
    const id = firstFree(generateHumanSlug(), 99)
    if (id) return id
  }
  // Reached when 100 word pairs were taken with all their numbers up to 99.
  return `${prefix}-${generateHumanSlug()}-${randomInt(0x10000).toString(16)}`
}

export const SESSION_ID_PATTERN = /^[\p{L}\p{N}_-]+$/u

/** For every id that comes from outside, before a path is built from it. */
export function validateSessionId(value: unknown): asserts value is string {
  if (typeof value !== 'string' || value === '') throw new Error('Security Error: Session ID is required')
  // `a/b` has the base name `b` and fails here. `..` is its own base name and passes, but the
  // pattern below allows no dots.
  if (value !== sanitizeSessionId(value))
    throw new Error('Security Error: Invalid session ID - path traversal detected')
  if (!SESSION_ID_PATTERN.test(value)) throw new Error('Security Error: Invalid session ID format')
}

/** What of a path could name a session; empty for anything else than a text. */
export function sanitizeSessionId(value: unknown): string {
  return typeof value === 'string' ? basename(value) : ''
}
