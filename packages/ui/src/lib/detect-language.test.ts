/*
 * Pins guesses that could easily go wrong: a log line in brackets is no JSON, and a sentence that
 * opens with "Select" is no SQL, as it ends in a full stop.
 */
import { expect, test } from 'vitest'
import { detectLanguage } from './detect-language'

test.each([
  ['{"status": "ok"}', 'json'],
  ['[note] build started', 'text'],
  ['# Result\n\nSome text', 'markdown'],
  ['See **this**:\n- one\n- two', 'markdown'],
  ['Build completed.\n\n  dist/main.js (245 KB)', 'text'],
  ['SELECT a\nFROM b\nWHERE c = 1;', 'sql'],
  ['Select a table from the list.', 'text'],
  ['<!DOCTYPE html><html></html>', 'html'],
  ['', 'text'],
])('%j is %s', (text, language) => {
  expect(detectLanguage(text)).toBe(language)
})
