/*
 * Tests convertOfficeFile with a real worker thread. The worker is first bundled into a folder
 * with a random name, each test writes an Office file to the home directory and hands over its
 * path together with the bundled program, and the bundle's folder is deleted at the end.
 */
import { randomUUID } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { utils, write } from '@e965/xlsx'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { bundleNode } from '../../../../../scripts/bundle-node.mjs'
import { convertOfficeFile } from './convert-office-file'

// Inside the repository, where the libraries are found.
const folder = join('build', `test-documents-${randomUUID()}`)
const program = pathToFileURL(resolve(folder, 'document-worker.mjs'))

beforeAll(() =>
  bundleNode({ 'document-worker': 'packages/server-core/src/services/documents/document-worker.ts' }, folder),
)
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('a document is read in a thread of its own, whose failure is told', async () => {
  const path = join(homedir(), 'sales.xlsx')
  const book = utils.book_new(utils.aoa_to_sheet([['Region'], ['North']]), 'Sales')
  writeFileSync(path, write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer)
  expect(await convertOfficeFile(path, { program })).toBe('## Sales\n\n| Region |\n| --- |\n| North |')

  const failing = (file: string, limits = {}) => convertOfficeFile(file, { program, ...limits })
  // The missing file fails inside the thread; its ENOENT comes back as an answer that holds an
  // error, which convertOfficeFile throws anew.
  await expect(failing(join(homedir(), 'gone.docx'))).rejects.toThrow('ENOENT')
  await expect(failing(path, { timeLimitMs: 1 })).rejects.toThrow('It took too long')
})

test('the borders of a long table need no memory', async () => {
  const borders = ['top', 'left', 'bottom', 'right'].map((side) => `<w:${side} w:val="single" w:sz="2"/>`)
  const cell = `<w:tc><w:tcPr><w:tcBorders>${borders.join('')}</w:tcBorders></w:tcPr><w:p><w:r><w:t>7</w:t></w:r></w:p></w:tc>`
  // 4,000 rows of five cells with four borders each make 80,000 border elements, to be converted
  // within the 200 MB given below.
  const rows = `<w:tr>${cell.repeat(5)}</w:tr>`.repeat(4000)
  const schemas = 'http://schemas.openxmlformats.org'
  const parts = {
    '_rels/.rels': strToU8(
      `<Relationships xmlns="${schemas}/package/2006/relationships"><Relationship Id="r1" Type="${schemas}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    ),
    'word/document.xml': strToU8(
      `<w:document xmlns:w="${schemas}/wordprocessingml/2006/main"><w:body><w:tbl>${rows}</w:tbl></w:body></w:document>`,
    ),
  }
  const path = join(homedir(), 'contract.docx')
  writeFileSync(path, zipSync(parts))
  // Without the m flag, $ matches only at the very end of the text, so this checks that the last
  // row arrived with five cells.
  expect(await convertOfficeFile(path, { program, memoryLimitMb: 200 })).toMatch(/(\| 7 +){5}\|$/)
}, 60_000)
