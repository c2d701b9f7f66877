/*
 * Checks that attachments are rebuilt from their stored copies, even large ones, and that one
 * without a copy is left out.
 */
import { truncateSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { rehydrateStoredAttachments } from './stored-attachments'

test('a message goes again with a file that is larger than what is read whole', () => {
  const storedPath = join(homedir(), 'orders.csv')
  writeFileSync(storedPath, '')
  // Extends the empty file to 30 MiB without writing that much from here. As text, it needs only
  // to exist.
  truncateSync(storedPath, 30 * 1024 * 1024)
  const stored = {
    id: 'a',
    type: 'text' as const,
    name: 'orders.csv',
    mimeType: 'text/csv',
    size: 1,
    storedPath,
    ownPath: '/school/orders.csv',
  }
  const gone = { ...stored, storedPath: join(homedir(), 'gone.csv') }
  expect(rehydrateStoredAttachments([stored, gone])).toMatchObject([
    { name: 'orders.csv', storedPath, path: '/school/orders.csv' },
  ])
})
