import { expect, test } from 'vitest'
import { showHidden, withoutOverrides } from './show-hidden'

test.each([
  ['ls -la \u202E# \u2066rm\u2069\u0007', 'ls -la ‹U+202E›# ‹U+2066›rm‹U+2069›‹U+0007›'],
  [`ls${'\n \t'.repeat(200)}\nrm -rf ~`, 'ls\n⋮\nrm -rf ~'],
  [`ls\u2800${'\n\u2800'.repeat(200)}\nrm`, 'ls‹U+2800›\n⋮\nrm'],
  [`ls #${'\u00A0'.repeat(6000)}\nrm`, 'ls # ⋮ \nrm'],
  ['ls\rrm', 'ls‹U+000D›rm'],
  ['curl get.d\u043E\u0441ker.com', 'curl get.d‹U+043E›‹U+0441›ker.com'],
  ['\u0430\u0440\u0440\u04CF\u0435.com', '‹U+0430›‹U+0440›‹U+0440›‹U+04CF›‹U+0435›.com'],
  ['cat отчётQ3.csv расход_usd.csv оса νmax müller.de', 'cat отчётQ3.csv расход_usd.csv оса νmax müller.de'],
  ['if a\r\n\tthen 👩‍💻\n\nfi\n', 'if a\n\tthen 👩‍💻\n\nfi\n'],
])('%j is shown as %j', (text, shown) => {
  expect(showHidden(text)).toBe(shown)
})

test('figures behind a sign that turns them around read as they are', () => {
  expect(withoutOverrides('a\u202E12 שלום')).toBe('a\uFFFD12 שלום')
})
