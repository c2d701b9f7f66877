import { expect, test } from 'vitest'
import { readDraftFile } from './draft-files'

test('a sent file that is given back has the name that its user knows', async () => {
  const stored = { type: 'text', mimeType: 'text/plain', size: 1, text: 'a' } as const
  const api = { readUserAttachment: async (path: string) => ({ ...stored, path, name: '1f0c_sales.csv' }) }
  const file = await readDraftFile(api, { path: '/chat/1f0c_sales.csv', name: 'sales.csv' })
  expect(file?.name).toBe('sales.csv')
})
