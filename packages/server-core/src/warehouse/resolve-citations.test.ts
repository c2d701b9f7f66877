import { getConfigDir } from '@lumet/shared/config/user-folder'
import { mkdirSync, mkdtempSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { composeCitationBlock, getCitationsFile, getSessionCitations, setSessionCitations } from './citations'
import { renewCitations } from './renew-citations'
import { resolveCitations } from './resolve-citations'

const chunk = (id: string, seq: number, heading_path: string, status = 'active') => ({
  id,
  seq,
  heading_path,
  status,
  content: `text of ${id}`,
})
const documents: Record<string, unknown> = {
  a: [chunk('a1', 0, ''), chunk('a2', 1, 'Sales > Margin'), chunk('a3', 2, 'Old', 'disabled')],
  b: [chunk('b1', 0, 'Costs')],
}

test('pinned passages are read anew, and those that are gone are named', async () => {
  const listed: string[] = []
  const { citations, missing } = await resolveCitations(
    [
      { documentId: 'a', docTitle: 'Terms', chunkId: 'a1', baseName: 'Shop' },
      { documentId: 'b', chunkId: 'b1' },
      { documentId: 'a', docTitle: 'Terms', chunkId: 'edited', chunkHeading: 'Sales > Margin' },
      { documentId: 'a', docTitle: 'Terms', chunkId: 'a3', chunkHeading: 'Old' },
      {},
    ],
    async (id) => {
      listed.push(id)
      return { success: true, data: documents[id] }
    },
  )
  expect(listed).toEqual(['a', 'b'])
  expect(citations.map(({ base, doc, chunk, content }) => [base, doc, chunk, content])).toEqual([
    ['Shop', 'Terms', '分段 1', 'text of a1'],
    ['知识库', 'Terms', 'Sales > Margin', 'text of a2'],
    ['知识库', 'b', 'Costs', 'text of b1'],
  ])
  expect(missing).toEqual(['(未知文档)', 'Terms / Old'])
})

test('a document that cannot be read fails the whole', async () => {
  const listChunks = async () => ({ success: false as const, error: 'no such document' })
  await expect(resolveCitations([{ documentId: 'a' }], listChunks)).rejects.toThrow('no such document')
})

test('a chat goes on with its pinned passages as they are after the documents changed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pins-'))
  const pin = (chunkId: string, chunk: string, content: string) => ({
    ...{ base: 'Shop', doc: 'Terms', chunk, content },
    ref: { documentId: 'a', docTitle: 'Terms', baseName: 'Shop', chunkId, chunkHeading: chunk },
  })
  setSessionCitations(folder, [
    pin('1', 'Long', 'second part'),
    pin('2', 'GMV', 'old'),
    pin('3', 'Gone', 'x'),
  ])
  const chunks = [
    { ...chunk('n1', 0, 'Long'), content: 'first part' },
    { ...chunk('n2', 1, 'Long'), content: 'second part' },
    { ...chunk('n3', 2, 'GMV'), content: 'new' },
  ]
  const listChunks = async () => ({ success: true as const, data: chunks })
  expect(await renewCitations(folder, listChunks)).toBe(false)

  mkdirSync(getConfigDir(), { recursive: true })
  writeFileSync(join(getConfigDir(), 'tavrel_knowledge.sqlite'), '')
  utimesSync(getCitationsFile(folder), 1, 1)
  expect(await renewCitations(folder, listChunks)).toBe(true)
  const renewed = getSessionCitations(folder)
  expect(renewed.map(({ content }) => content)).toEqual(['second part', 'new', ''])
  expect(composeCitationBlock(renewed).block).toContain('【已失效】Shop / Terms / Gone')
  expect(await renewCitations(folder, listChunks)).toBe(false)
})
