/**
 * Builds the JSON-schema-like objects in OUTPUT_FORMATS from a few small helpers. Each entry is a
 * plain object, put together once when the module loads, so callers share the same instances. The
 * entries list more properties than they require: summary, for example, describes word_count but
 * leaves it out of its required names.
 */
type Field = object

const text = (description: string): Field => ({ type: 'string', description })
const number = (description: string): Field => ({ type: 'number', description })
/**
 * Without a description the spread adds nothing, so the key is absent rather than undefined.
 * list() gives just { type: 'array', items: { type: 'string' } }.
 */
const list = (description?: string, type = 'string'): Field => ({
  type: 'array',
  items: { type },
  ...(description && { description }),
})

/**
 * TypeScript doesn't tie the required names to the properties, so a renamed property must be
 * changed in both places.
 */
const answer = (properties: Record<string, Field>, required: string[]) => ({
  type: 'object',
  properties,
  required,
})

/** Schemas of the answers that are often asked for. */
export const OUTPUT_FORMATS = {
  summary: answer(
    {
      summary: text('Concise summary'),
      key_points: list('Main points'),
      word_count: number('Approximate word count of source'),
    },
    ['summary', 'key_points'],
  ),
  classification: answer(
    {
      category: text('Primary category'),
      confidence: number('Confidence 0-1'),
      reasoning: text('Why this classification'),
    },
    ['category', 'confidence', 'reasoning'],
  ),
  extraction: answer({ items: list('Extracted items', 'object'), count: number('Number of items found') }, [
    'items',
    'count',
  ]),
  analysis: answer(
    {
      findings: list('Key findings'),
      issues: list('Problems found'),
      recommendations: list('Suggested actions'),
    },
    ['findings'],
  ),
  comparison: answer(
    { similarities: list(), differences: list(), verdict: text('Overall comparison result') },
    ['similarities', 'differences', 'verdict'],
  ),
  validation: answer(
    {
      valid: { type: 'boolean', description: 'Whether input is valid' },
      errors: list('Validation errors'),
      warnings: list('Warnings'),
    },
    ['valid', 'errors'],
  ),
}
