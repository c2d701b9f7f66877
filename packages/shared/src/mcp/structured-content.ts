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

/** As a word of its own: the 1 of "12 orders" says nothing of an id 1. */
function says(text: string, value: string): boolean {
  if (value === '') return true
  for (let at = text.indexOf(value); at >= 0; at = text.indexOf(value, at + 1))
    if (!/\w/.test(text.charAt(at - 1) + text.charAt(at + value.length))) return true
  return false
}

/**
 * What a server tells only in its result's record: some keep the text for people, and say there no more than how many
 * they found.
 */
export function tellStructuredContent(
  blocks: readonly Record<string, unknown>[],
  structured: unknown,
): string | undefined {
  const texts = blocks.flatMap((block) => {
    const { text } = isRecord(block.resource) ? block.resource : block
    return typeof text === 'string' ? text : []
  })
  if (structured === undefined || texts.some(isJson)) return undefined
  // Some repeat their whole answer there, pictures too.
  const answer = sampleValues(blocks)
  const isTold = (value: string) => answer.includes(value) || texts.some((text) => says(text, value))
  if (sampleValues(structured).every(isTold)) return undefined
  // Nobody may take an id for exact that has lost its last digits on the way.
  return JSON.stringify(structured, (_name, value: unknown) =>
    Number.isInteger(value) && !Number.isSafeInteger(value) ? `about ${String(value)}` : value,
  )
}
