/*
 * Each case saves good settings, lets `mendHandWritten` take its copy, damages the file and mends
 * again. What is only a beginning of the copy, or holds NUL characters, gives way to the copy; a
 * typing mistake stays.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { mendHandWritten } from './hand-written-json'

const SETTINGS = JSON.stringify({ env: { KEY: 'k' }, tools: { approvalMode: 'default' } }, null, 2)
/**
 * Only the first brace is replaced, the one that closes `env`, so two commas follow it and parsing
 * fails.
 */
const TYPO = SETTINGS.replace('}', '},')

test.each([
  ['cut short', SETTINGS.slice(0, 20), SETTINGS],
  ['empty', '', SETTINGS],
  ['full of zeros', '\0'.repeat(SETTINGS.length), SETTINGS],
  ['changed by hand, with a comma too many', TYPO, TYPO],
])('settings that are %s', (_damage, damaged, expected) => {
  const path = join(mkdtempSync(join(homedir(), 'written-')), 'settings.json')
  writeFileSync(path, SETTINGS)
  // Finds valid JSON here, and so only makes the copy that the second call needs.
  mendHandWritten(path)
  writeFileSync(path, damaged)
  mendHandWritten(path)
  expect(readFileSync(path, 'utf8')).toBe(expected)
})
