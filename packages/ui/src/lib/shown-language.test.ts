/*
 * Checks that a page's language takes on a country only if the browser lists that same language
 * with one: `fr-CH` does not make `de` Swiss.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { languageOf } from './shown-language'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['de', ['de-CH', 'de'], 'de-CH'],
  ['de', ['en-US', 'fr-CH'], 'de'],
  ['zh-Hans', ['zh-CN'], 'zh-Hans'],
])('a page in %s is written for readers of %j', (lang, languages, expected) => {
  vi.stubGlobal('navigator', { languages })
  expect(languageOf({ closest: () => ({ lang }) } as unknown as Element)).toBe(expected)
})
