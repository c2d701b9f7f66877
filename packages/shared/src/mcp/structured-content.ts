import { isRecord } from '@lumet/core/is-record'

/** So many values are looked for in the text; all of a long list would take too long. */
const SAMPLE = 50

function sampleValues(value: unknown, found: string[] = []): string[] {
  if (typeof value !== 'object') found.push(typeof value === 'string' ? value : JSON.stringify(value))
  else if (value)
    for (const part of Object.values(value)) if (found.length < SAMPLE) sampleValues(part, found)
  return found
}

const isJson = (text: string): boolean => /^\s*[{[]/.test(text) && /[}\]]\s*$/.test(text.slice(-100))

/**
 * What a server tells only in its result's record: some keep the text for people, and say there no more than how many
 * they found.
 */
export function tellStructuredContent(
  texts: readonly string[],
  structured: unknown,
  blocks: readonly unknown[] = [],
): string | undefined {
  if (!isRecord(structured) || texts.some(isJson)) return undefined
  // Some repeat their whole answer there, pictures too.
  const answer = JSON.stringify(blocks)
  const isTold = (value: string) =>
    texts.some((text) => text.includes(value)) || answer.includes(JSON.stringify(value))
  if (sampleValues(structured).every(isTold)) return undefined
  // Nobody may take an id for exact that has lost its last digits on the way.
  return JSON.stringify(structured, (_name, value: unknown) =>
    Number.isInteger(value) && !Number.isSafeInteger(value) ? `about ${String(value)}` : value,
  )
}
