/*
 * Plays one chat by pushing messages into a session by hand, and asks after each step which
 * attached files count as changed. The steps build on each other, so none can be moved or left out
 * alone.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { findOutdatedCopies } from './outdated-copies'

test('a change of an attached file is told once, and again after a summary, until it is attached anew', async () => {
  const managed = createTestContext().addSession('s')
  managed.sdkSessionId = 'engine'
  const ownPath = join(homedir(), 'offer.xlsx')
  writeFileSync(ownPath, 'old')
  const say = (role: string, more = {}) =>
    managed.messages.push({ id: 'm', role, content: '', timestamp: Date.now(), ...more } as Message)
  const attach = () => {
    const attachments = [{ ownPath, ownModifiedAt: statSync(ownPath).mtimeMs }]
    // The times of files go some milliseconds behind the clock.
    say('user', { attachments, timestamp: Date.now() - 100 })
  }
  attach()
  expect(await findOutdatedCopies(managed)).toEqual([])
  say('assistant')
  // The file now claims to be from one second after 1970, older than what was attached. It counts
  // as changed all the same, since any other time does, and the system sets its ctime to now.
  utimesSync(ownPath, 1, 1)
  // A question that was stopped before the agent heard it.
  for (const timestamp of [Date.now() + 1000, Date.now() + 2000]) {
    // These questions lie later than the change. If an unheard one counted as told, the list would
    // be empty.
    say('user', { timestamp })
    expect(await findOutdatedCopies(managed)).toEqual([ownPath])
  }
  // With an answer after it, the question two seconds ahead counts as heard, and the change lies
  // before it.
  say('assistant')
  say('user')
  expect(await findOutdatedCopies(managed)).toEqual([])
  say('status', { statusType: 'compaction_complete' })
  expect(await findOutdatedCopies(managed)).toEqual([ownPath])
  say('tool', { toolName: 'Read', toolInput: { path: '~/offer.xlsx' } })
  expect(await findOutdatedCopies(managed)).toEqual([])
  // Takes the Read away again, so that only the new attachment can empty the list.
  managed.messages.pop()
  attach()
  expect(await findOutdatedCopies(managed)).toEqual([])
  rmSync(ownPath)
  expect(await findOutdatedCopies(managed)).toEqual([])
})
