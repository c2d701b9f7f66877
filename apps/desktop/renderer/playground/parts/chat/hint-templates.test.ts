import { i18n, setupI18n } from '@lumet/shared/i18n/setup'
import { expect, test } from 'vitest'
import { HINT_TEMPLATE_KEYS, parseHintTemplate } from './hint-templates'

test('a hint names the things that it involves', () => {
  expect(parseHintTemplate('Sum up {source:Gmail}{file} {Folder} {skill:}')).toEqual([
    { type: 'text', content: 'Sum up ' },
    { type: 'entity', entityType: 'source', label: 'Gmail', provider: 'gmail' },
    { type: 'entity', entityType: 'file', label: 'file' },
    { type: 'text', content: ' {Folder} {skill:}' },
  ])
})

test('each language has things in its hints', () => {
  setupI18n()
  for (const lng of ['en', 'es', 'zh-Hans', 'ja', 'hu', 'de', 'pl']) {
    for (const key of HINT_TEMPLATE_KEYS) {
      const parts = parseHintTemplate(i18n.t(key, { lng })).filter(({ type }) => type === 'entity')
      expect([lng, key, parts.length > 0]).toEqual([lng, key, true])
    }
  }
})
