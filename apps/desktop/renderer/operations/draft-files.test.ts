/*
 * Checks which name and which content a draft's file has when it is read back or sent, with a
 * small fake in place of the api.
 */
import { expect, test } from 'vitest'
import { readDraftFile, readLatest } from './draft-files'

test('a sent file that is given back has the name that its user knows', async () => {
  const stored = { type: 'text', mimeType: 'text/plain', size: 1, text: 'a' } as const
  const api = { readUserAttachment: async (path: string) => ({ ...stored, path, name: '1f0c_sales.csv' }) }
  const file = await readDraftFile(api, { path: '/chat/1f0c_sales.csv', name: 'sales.csv' })
  expect(file?.name).toBe('sales.csv')
})

test('a file is sent as it was saved last, or as it was chosen once it is gone', async () => {
  const chosen = { type: 'text', path: '/a.md', name: 'a.md', mimeType: 'text/markdown', size: 3 } as const
  const [old, corrected] = [
    { ...chosen, text: 'old', base64: 'b2xk' },
    { ...chosen, size: 9, text: 'corrected' },
  ]
  // Only this path has a file; another one gives null, which stands for a file that is gone.
  const files: Record<string, typeof corrected> = { '/a.md': corrected }
  const api = { readUserAttachment: async (path: string) => files[path] ?? null }
  // The new content has no base64, so the old one must be overwritten with undefined, which
  // toEqual treats as absent.
  expect(await readLatest(api, [old], 0)).toEqual(corrected)
  expect(await readLatest(api, [{ ...old, path: '/gone.md' }], 0)).toMatchObject({ text: 'old' })
  // Another one was saved over it, and chosen too.
  expect(await readLatest(api, [old, corrected], 0)).toBe(old)
  // It came with its content from the server, where others may write drafts.
  const { path, name, ...content } = old
  // Reading this path would give "corrected", so "old" below shows that the content was kept.
  const shown = await readDraftFile(api, { path, name, content })
  expect(await readLatest(api, [shown!], 0)).toMatchObject({ text: 'old' })
})
