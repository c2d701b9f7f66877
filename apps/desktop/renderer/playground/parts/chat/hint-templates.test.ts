/*
 * Checks how templates are cut into segments, how numbers wrap, and that the translations kept
 * their tokens.
 */
import { i18n, setupI18n } from '@lumet/shared/i18n/setup'
import { expect, test } from 'vitest'
import { getHintCount, getHintTemplate, parseAllHints, parseHintTemplate } from './hint-templates'

test('a hint names the things that it involves', () => {
  // A bare `{file}` is labelled by its kind. `{Folder}` has a capital and `{skill:}` an empty
  // label, so both stay text, in one segment with the spaces around them.
  expect(parseHintTemplate('Sum up {source:Gmail}{file} {Folder} {skill:}', 'a').segments).toEqual([
    { type: 'text', content: 'Sum up ' },
    { type: 'entity', entityType: 'source', label: 'Gmail', provider: 'gmail' },
    { type: 'entity', entityType: 'file', label: 'file' },
    { type: 'text', content: ' {Folder} {skill:}' },
  ])
})

test('hints are numbered, and begin again after the last', () => {
  expect(getHintTemplate(getHintCount() + 1)).toBe('hints.screenshotToWebsite')
})

test('each language has things in its hints', () => {
  setupI18n()
  for (const lng of ['en', 'es', 'zh-Hans', 'ja', 'hu', 'de', 'pl']) {
    for (const { id, segments } of parseAllHints((key) => i18n.t(key, { lng }))) {
      // Language and id are compared too, so that a failure tells which text has no entity.
      expect([lng, id, segments.some(({ type }) => type === 'entity')]).toEqual([lng, id, true])
    }
  }
})
