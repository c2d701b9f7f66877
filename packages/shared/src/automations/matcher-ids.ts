import { randomBytes } from 'node:crypto'
import type { AutomationsConfig } from './automations-schema'

export function generateShortId(): string {
  return randomBytes(3).toString('hex')
}

/** Where the first automation with that id stands. */
export function findMatcherById(
  automations: AutomationsConfig['automations'],
  id: string,
): { event: string; index: number } | undefined {
  for (const [event, matchers] of Object.entries(automations)) {
    const index = matchers.findIndex((matcher) => matcher.id === id)
    if (index >= 0) return { event, index }
  }
  return undefined
}
