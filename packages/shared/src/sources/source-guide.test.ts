/*
 * Covers how parseGuideMarkdown finds sections, including headings it must pass over.
 */
import { expect, test } from 'vitest'
import { parseGuideMarkdown } from './source-guide'

test('the known sections of a guide are told apart', () => {
  const text = [
    '# CRM',
    '## scope',
    'Customers',
    '### Detail',
    'More',
    '## Examples',
    'none',
    '## Context ',
    'not a heading of ours',
    '## Cache',
    '```json',
    '{ "ids": [1] }',
    '```',
    '## API Notes',
    'Slow',
  ].join('\n')
  expect(parseGuideMarkdown(text)).toEqual({
    raw: text,
    scope: 'Customers\n### Detail\nMore',
    cache: { ids: [1] },
    apiNotes: 'Slow',
  })
  // The fence closes but its JSON doesn't parse, so cache is undefined; a heading with nothing
  // below gives an empty text, not undefined.
  expect(parseGuideMarkdown('## Cache\n```json\n{\n```\n## Scope\n')).toMatchObject({
    cache: undefined,
    scope: '',
  })
})
