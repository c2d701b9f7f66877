/*
 * Checks that names are sorted by the rules of the current language, and that a new language takes
 * effect on the very next sort, although the collator is kept between calls.
 */
import { afterEach, expect, test } from 'vitest'
import { compareNames } from './compare-names'
import { i18n } from './setup'

const { resolvedLanguage } = i18n
afterEach(() => void (i18n.resolvedLanguage = resolvedLanguage))

test('names stand as the user looks for them, also after a change of the language', () => {
  const names = ['张伟', 'zebra', 'Öl', '安娜', 'Ähre']
  const sort = (language: string) => {
    i18n.resolvedLanguage = language
    return names.toSorted(compareNames)
  }
  expect(sort('zh-Hans')).toEqual(['安娜', '张伟', 'Ähre', 'Öl', 'zebra'])
  expect(sort('de').slice(0, 3)).toEqual(['Ähre', 'Öl', 'zebra'])
})
