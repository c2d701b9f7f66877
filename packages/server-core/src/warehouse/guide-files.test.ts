/*
 * Checks how the guide block gets into context files: first placeGuideBlock on plain strings, then
 * writeGuideBlock on real folders. The folder tests hold that files which can't be read as text,
 * or which lead elsewhere, stay untouched while the other context file is still written.
 */
import { mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { GUIDE_BEGIN, GUIDE_END, placeGuideBlock } from '@lumet/shared/warehouse/guide-block'
import { expect, test } from 'vitest'
import { writeGuideBlock } from './guide-files'

const block = (content: string) => `${GUIDE_BEGIN}\n${content}\n${GUIDE_END}`

// Each row gives the case, the text before, the new content and the text expected; null removes
// the block. Removal tidies the blank lines around the block, but a text without one keeps its
// own.
test.each([
  ['an empty file', '', 'new', `${block('new')}\n`],
  ['text without a last line break', 'mine', 'new', `mine\n\n${block('new')}\n`],
  ['text with one', 'mine\n', 'new', `mine\n\n${block('new')}\n`],
  ['an older block', `a\n${block('old')}\nb`, 'new', `a\n${block('new')}\nb`],
  ['a block to remove', `a\n\n${block('old')}\n\n\nb\n\n`, null, 'a\n\nb\n'],
  ['nothing to remove', 'a\n\n\n\nb', null, 'a\n\n\n\nb'],
  ['an end mark before the begin mark', `${GUIDE_END} ${GUIDE_BEGIN}`, null, `${GUIDE_END} ${GUIDE_BEGIN}`],
])('the block of %s', (_case, text, content, expected) => {
  expect(placeGuideBlock(text, content)).toBe(expected)
})

test('a context file that is no text stays as it is, and the other one is written', () => {
  const folder = mkdtempSync(join(tmpdir(), 'guide-'))
  // The byte 0xff occurs nowhere in UTF-8, so the fatal decoder throws before anything is written.
  const bytes = Buffer.from([0xff, 0xfe, 0x41, 0x00])
  writeFileSync(join(folder, 'AGENTS.md'), bytes)
  writeGuideBlock([folder, join(folder, 'missing')], 'guide')
  expect(readFileSync(join(folder, 'AGENTS.md'))).toEqual(bytes)
  expect(readFileSync(join(folder, 'ORVAN.md'), 'utf8')).toBe(`${block('guide')}\n`)
})

test('a context file that is a link stays one, and brings nothing from elsewhere into the folder', () => {
  const folder = mkdtempSync(join(tmpdir(), 'guide-'))
  const outside = join(mkdtempSync(join(tmpdir(), 'outside-')), 'keys')
  writeFileSync(outside, 'secret')
  // Leads out of the folder, so findFile throws before the file is read or written.
  symlinkSync(outside, join(folder, 'AGENTS.md'))
  // Leads to a file in the same folder, so the block goes into notes.md and the link remains.
  symlinkSync('notes.md', join(folder, 'ORVAN.md'))
  writeFileSync(join(folder, 'notes.md'), '')
  writeGuideBlock([folder], 'guide')
  expect(readFileSync(outside, 'utf8')).toBe('secret')
  expect(readFileSync(join(folder, 'AGENTS.md'), 'utf8')).toBe('secret')
  expect(readFileSync(join(folder, 'notes.md'), 'utf8')).toBe(`${block('guide')}\n`)
})
