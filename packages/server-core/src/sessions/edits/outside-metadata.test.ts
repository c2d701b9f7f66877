/*
 * Checks how changes to a session made in memory and changes made to its file are brought
 * together. openSession stores a session on disk and registers its managed counterpart. From there
 * a test either changes the managed session and has it persisted, or rewrites the file's header
 * and hands that to receiveSessionHeader, the part that a watcher plays otherwise. The last test
 * needs no file: it builds the headers by hand and looks only at which status the session shows
 * afterwards.
 */
import { messageToStored } from '@lumet/shared/sessions/message-mapping'
import { readSessionHeader } from '@lumet/shared/sessions/session-file'
import { getSessionFilePath } from '@lumet/shared/sessions/session-folders'
import { EMPTY_TOKEN_USAGE } from '@lumet/shared/sessions/session-header'
import { createSession, loadSession, saveSession } from '@lumet/shared/sessions/session-store'
import type { SessionHeader } from '@lumet/shared/sessions/session-types'
import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { copyPersistedFields, flushManagedSession, persistSession } from '../session-persistence'
import { applyExternalSessionMetadata, receiveSessionHeader } from './outside-metadata'

/** A session that lies on the disk with a message, and whose messages nobody has asked for yet. */
async function openSession() {
  const context = createTestContext()
  const { rootPath } = context.addSession('other').workspace
  const stored = await createSession(rootPath, { name: 'Name', labels: ['a'] })
  const message = messageToStored({ id: 'm', role: 'user', content: 'Hello', timestamp: 1 })
  const fields = { enabledSourceSlugs: ['source'], tokenUsage: { ...EMPTY_TOKEN_USAGE }, messages: [message] }
  await saveSession({ ...stored, ...fields })
  // As the list of sessions has it: without the sources.
  const managed = context.addSession(stored.id, { ...stored, messagesLoaded: false })
  // The baseline for persisting has to be copied before a test changes anything, or the change
  // would look as if it had been written already.
  managed.writtenFields = copyPersistedFields(managed)
  const path = getSessionFilePath(rootPath, stored.id)
  const editOutside = (change: Partial<SessionHeader>): SessionHeader => {
    // The header is the first line of the file. The lines after it, with the messages, go back as
    // they were.
    const [first, ...rest] = readFileSync(path, 'utf8').split('\n')
    const header = { ...(JSON.parse(first!) as SessionHeader), ...change }
    writeFileSync(path, [JSON.stringify(header), ...rest].join('\n'))
    return header
  }
  return { context, managed, path, editOutside, load: () => loadSession(rootPath, stored.id) }
}

test('a change to a session that was never opened writes just that field', async () => {
  const { context, managed, load } = await openSession()
  managed.isFlagged = true
  managed.workingDirectory = '/default'
  // With the same value in the baseline, this counts as no change. So the default stays in memory,
  // and the file is expected to have no working directory.
  managed.writtenFields!.workingDirectory = '/default'
  persistSession(context, managed)
  await flushManagedSession(managed)
  const stored = load()!
  expect(stored).toMatchObject({
    isFlagged: true,
    enabledSourceSlugs: ['source'],
    messages: [{ content: 'Hello' }],
  })
  expect(stored.workingDirectory).toBeUndefined()
})

test('an edit from outside that comes during a turn waits, and changes only what it was about', async () => {
  const { context, managed, path, editOutside } = await openSession()
  managed.isProcessing = true
  // The header as it stands differs in no field, so even during a turn nothing is left pending.
  receiveSessionHeader(context, managed, readSessionHeader(path)!)
  expect(managed.pendingExternalMetadata).toBeUndefined()
  // The edit holds just name and status, next to the values the session had before. Its timer runs
  // out at once, but does nothing while the session is processing.
  receiveSessionHeader(context, managed, editOutside({ name: 'Edited', sessionStatus: 'done' }))
  expect(managed.name).toBe('Name')

  // Labels were not part of the edit, so ['b'] stays. The status changed on both sides:
  // 'in-progress' is no longer what it was when the edit came, so 'done' is dropped. Only the name
  // is still the old one and gets replaced.
  managed.labels = ['b']
  managed.sessionStatus = 'in-progress'
  expect(applyExternalSessionMetadata(context, managed, managed.pendingExternalMetadata!)).toBe(true)
  expect(managed).toMatchObject({ name: 'Edited', labels: ['b'], sessionStatus: 'in-progress' })
  expect(context.events).toEqual([{ type: 'name_changed', name: 'Edited', sessionId: managed.id }])
  const written = () => readSessionHeader(path)!
  // Applying the edit starts the write without waiting for it, so the file has to be polled.
  await expect.poll(written).toMatchObject({ name: 'Edited', labels: ['b'], sessionStatus: 'in-progress' })
})

test('the file of a session whose status is gone was not edited', () => {
  const context = createTestContext()
  const [gone, back] = [
    context.addSession('gone', { sessionStatus: 'todo', goneStatus: 'in-qa' }),
    context.addSession('back', { sessionStatus: 'in-qa' }),
  ]
  const { rootPath: workspaceRootPath } = gone.workspace
  receiveSessionHeader(context, gone, { id: 'gone', workspaceRootPath, sessionStatus: 'in-qa' })
  const written = { sessionStatus: 'todo', goneStatus: 'in-qa' }
  receiveSessionHeader(context, back, { id: 'back', workspaceRootPath, ...written })
  expect([gone.sessionStatus, back.sessionStatus]).toEqual(['todo', 'in-qa'])
})
