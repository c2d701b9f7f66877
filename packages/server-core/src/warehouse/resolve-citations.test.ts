/*
 * Checks how pinned passages are found again after their documents changed. The first two tests
 * call `resolveCitations` with an in-memory `listChunks`; the last stores pins in a temporary
 * folder and runs `renewCitations` on it several times. There each renewal starts from what the
 * previous one stored, so the order of the calls matters.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { composeCitationBlock, getSessionCitations, setSessionCitations } from './citations'
import { renewCitations } from './renew-citations'
import { resolveCitations } from './resolve-citations'

/**
 * The content is made from the id, so an expected text shows which passage was picked.
 */
const chunk = (id: string, seq: number, heading_path: string, status = 'active') => ({
  id,
  seq,
  heading_path,
  status,
  content: `text of ${id}`,
})
const documents: Record<string, unknown> = {
  a: [
    chunk('a1', 0, ''),
    chunk('a2', 1, 'Sales > Margin'),
    chunk('a3', 2, 'Old', 'disabled'),
    chunk('a4', 3, 'Old'),
  ],
  b: [chunk('b1', 0, 'Costs')],
}

test('pinned passages are read anew, and those that are gone are named', async () => {
  const listed: string[] = []
  // The id `edited` is in no listing, so its heading leads to a2. a3 is found by id but disabled,
  // and a4 doesn't replace it: it has the same heading but other words.
  const { citations, missing } = await resolveCitations(
    [
      { documentId: 'a', docTitle: 'Terms', chunkId: 'a1', baseName: 'Shop' },
      { documentId: 'b', chunkId: 'b1' },
      { documentId: 'a', docTitle: 'Terms', chunkId: 'edited', chunkHeading: 'Sales > Margin' },
      { documentId: 'a', docTitle: 'Terms', chunkId: 'a3', chunkHeading: 'Old' },
      {},
    ],
    {
      state: 'today',
      listChunks: async (id) => {
        listed.push(id)
        return { success: true, data: documents[id] }
      },
    },
  )
  // One listing per document, though three references name `a`.
  expect(listed).toEqual(['a', 'b'])
  expect(citations.map(({ base, doc, chunk, content }) => [base, doc, chunk, content])).toEqual([
    ['Shop', 'Terms', '分段 1', 'text of a1'],
    ['知识库', 'Terms', 'Sales > Margin', 'text of a2'],
    ['知识库', 'b', 'Costs', 'text of b1'],
  ])
  // References without a document are collected before any listing, so the last one given comes
  // first here.
  expect(missing).toEqual(['(未知文档)', 'Terms / Old'])
})

test('a document that cannot be read fails the whole', async () => {
  const listChunks = async () => ({ success: false as const, error: 'no such document' })
  await expect(resolveCitations([{ documentId: 'a' }], { state: '', listChunks })).rejects.toThrow(
    'no such document',
  )
})

test('a chat goes on with its pinned passages as they are after the documents or its data source changed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pins-'))
  // The ids 1 to 4 match none of the new chunks, which leaves only text and heading to find them
  // by.
  const pin = (chunkId: string, chunk: string, content: string) => ({
    ...{ base: 'Shop', doc: 'Terms', chunk, content, readFrom: 'monday' },
    ref: { documentId: 'a', docTitle: 'Terms', baseName: 'Shop', chunkId, chunkHeading: chunk },
  })
  setSessionCitations(folder, [
    pin('1', 'Long', 'The sum.\nWithout freight.'),
    pin('2', 'GMV', 'old'),
    pin('3', 'Gone', 'x'),
    pin('4', 'Stock', 'See above.'),
  ])
  // For "Long", n2 shares "The sum" and "Without freight.", 7 + 16 = 23 characters, and n1 none.
  // "GMV" follows its heading to n3, though n6 has the old text. "Stock" takes n5, since its own
  // heading is searched before n4.
  const chunks = [
    { ...chunk('n1', 0, 'Long'), content: 'first part' },
    { ...chunk('n2', 1, 'Long'), content: 'The sum, since May.\nWithout freight.' },
    { ...chunk('n6', 2, 'GMV until 2026'), content: 'old' },
    { ...chunk('n3', 2, 'GMV'), content: 'new' },
    { ...chunk('n4', 3, 'Orders'), content: 'See above.' },
    { ...chunk('n5', 4, 'Stock'), content: 'See above.' },
  ]
  const knowledge = (state: string, data: unknown[]) => ({
    state,
    listChunks: async () => ({ success: true as const, data }),
  })
  // The pins were read from `monday` already, so the empty listing isn't even asked for.
  expect(await renewCitations(folder, knowledge('monday', []))).toBe(false)
  expect(await renewCitations(folder, knowledge('tuesday', chunks))).toBe(true)
  const renewed = getSessionCitations(folder)
  expect(renewed.map(({ chunk, content }) => [chunk, content])).toEqual([
    ['Long', 'The sum, since May.\nWithout freight.'],
    ['GMV', 'new'],
    ['Gone', ''],
    ['Stock', 'See above.'],
  ])
  expect(composeCitationBlock(renewed).block).toContain('【已失效】Shop / Terms / Gone')
  expect(await renewCitations(folder, knowledge('another source', []))).toBe(true)
  expect(composeCitationBlock(getSessionCitations(folder)).block).not.toContain('freight')
  expect(await renewCitations(folder, knowledge('tuesday', chunks))).toBe(true)
  // The emptied pins kept their references. "GMV" has one candidate and comes back; "Long" has two
  // and no text left to choose by, so it stays empty.
  expect(getSessionCitations(folder)).toMatchObject([{ content: '' }, { content: 'new' }, {}, {}])
})
