import { randomUUID } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { utils, write } from '@e965/xlsx'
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
  await expect(failing(join(homedir(), 'gone.docx'))).rejects.toThrow('ENOENT')
  await expect(failing(path, { timeLimitMs: 1 })).rejects.toThrow('It took too long')
})
