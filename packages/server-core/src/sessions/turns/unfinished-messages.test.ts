/*
 * Notes a message, renames the home folder and checks that a second instance still finds the note
 * by its workspace, until the turn ends.
 */
import { renameSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { ManagedSession } from '../managed-session'
import { UnfinishedMessages } from './unfinished-messages'

const home = homedir()
const moved = `${home} 2`
afterAll(() => {
  renameSync(moved, home)
  vi.unstubAllEnvs()
})

const chatIn = (folder: string) =>
  ({ id: 'chat', workspace: { rootPath: join(folder, 'work') } }) as unknown as ManagedSession

test('a message that waits for its answer is known in a home folder that has moved', () => {
  new UnfinishedMessages().note(chatIn(home), 'message')
  renameSync(home, moved)
  // homedir() reads HOME on POSIX and USERPROFILE on Windows.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, moved)
  // The notes' path is fixed at construction, so this comes after the stubs.
  const unfinished = new UnfinishedMessages()
  expect(unfinished.isNoted(chatIn(moved), 'message')).toBe(true)
  // With nothing queued or in transit, listSaid counts the message as dealt with.
  unfinished.endTurn({ ...chatIn(moved), messageQueue: [], messagesInTransit: new Set() })
  expect(unfinished.isNoted(chatIn(moved), 'message')).toBe(false)
})
