import { expect, test } from 'vitest'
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
