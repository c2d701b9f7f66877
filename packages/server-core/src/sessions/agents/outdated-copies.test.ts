import type { Message, StoredAttachment } from '@lumet/shared/sessions/message-types'
import { rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { findOutdatedCopies } from './outdated-copies'

test('a file counts as changed until it is attached anew', async () => {
  const ownPath = join(homedir(), 'offer.xlsx')
  writeFileSync(ownPath, 'old')
  const attach = (): Message => {
    const attachment = { ownPath, ownModifiedAt: statSync(ownPath).mtimeMs } as StoredAttachment
    return { id: 'm', role: 'user', content: '', timestamp: 1, attachments: [attachment] }
  }
  const messages = [attach()]
  expect(await findOutdatedCopies(messages)).toEqual([])
  utimesSync(ownPath, 1, 1)
  expect(await findOutdatedCopies(messages)).toEqual([ownPath])
  messages.push(attach())
  expect(await findOutdatedCopies(messages)).toEqual([])
  rmSync(ownPath)
  expect(await findOutdatedCopies(messages)).toEqual([])
})
