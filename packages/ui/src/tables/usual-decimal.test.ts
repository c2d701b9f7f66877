/*
 * Expects a decimal sign only where the page's language, its bare form and the browser's agree:
 * es-MX writes a point but es a comma, so undefined.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { findUsualDecimal } from './usual-decimal'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['en', 'en-US', '.'],
  ['de-AT', 'de-AT', ','],
  ['de-CH', 'de-CH', undefined],
  ['es-MX', 'es-MX', undefined],
  ['en', 'pt-BR', undefined],
  ['en', 'zh-TW', '.'],
])('a page in %s for somebody from %s: %s', (language, own, decimal) => {
  vi.stubGlobal('navigator', { language: own })
  expect(findUsualDecimal(language)).toBe(decimal)
})
