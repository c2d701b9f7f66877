import { isRecord } from '@lumet/core/is-record'
import { randomBytes } from 'node:crypto'

export function generateShortId(): string {
  return randomBytes(3).toString('hex')
}

/** Where the first automation with that id stands, in a file that was checked or in one as it is written. */
export function findMatcherById(
  automations: Record<string, unknown>,
  id: string,
): { event: string; index: number } | undefined {
  for (const [event, matchers] of Object.entries(automations)) {
    if (!Array.isArray(matchers)) continue
    const index = matchers.findIndex((matcher) => isRecord(matcher) && matcher.id === id)
    if (index >= 0) return { event, index }
  }
  return undefined
}
