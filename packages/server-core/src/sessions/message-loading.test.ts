/*
 * Checks that edits survive a load that runs beside them, and what getSession answers for a chat
 * whose transcript is missing, blank or whole. The second test collects the storage problems told
 * on the way. Its steps depend on their order: the folder of the transcripts must not exist until
 * the first chat has been opened.
 */
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { onStorageProblem, type StorageProblem } from '@lumet/shared/utils/storage-problems'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { flagSession, renameSession } from './edits/session-metadata'
import { createTestContext, type TestContext } from './fixtures/test-context'
import { ensureMessagesLoaded, getSession } from './message-loading'
import { persistNow, persistSession, saveSession } from './session-persistence'

test('what the user changes while a chat is opened is not taken back by its file', async () => {
  const context: TestContext = createTestContext({
    saveSession: (managed, undo) => saveSession(context, managed, undo),
    syncExternalBackendTitleIfSupported: () => Promise.resolve(),
  })
  context.persist = (managed) => persistSession(context, managed)
  await persistNow(context, context.addSession('chat'))
  const managed = context.addSession('chat', { messagesLoaded: false })
  const flagged = flagSession(context, 'chat')
  // The load has begun by the time this callback runs, so the rename falls into the middle of it.
  const renamed = managed.fieldWrites!.then(() => renameSession(context, 'chat', 'My name'))
  await Promise.all([flagged, renamed, ensureMessagesLoaded(context, managed)])
  expect(managed).toMatchObject({ isFlagged: true, name: 'My name' })
})

test('a chat whose transcript is gone for good opens as an empty one, and its user hears why', async () => {
  const problems: StorageProblem[] = []
  const stop = onStorageProblem((problem) => void problems.push(problem))
  const context = createTestContext()
  const open = (id: string) => {
    // The engine could not tell what was said.
    const state = { isEngineHistoryMissing: true, externalMessagesLoadedThroughAt: Infinity }
    // The role says that something was said here. Without it or a preview, hasLostTranscript
    // returns false before it looks at the file.
    context.addSession(id, { sdkSessionId: id, lastMessageRole: 'assistant', ...state })
    return getSession(context, id)
  }
  const folder = dirname(getTranscriptPath('any'))
  expect(await open('all-gone')).toMatchObject({ messageCount: 0 })
  mkdirSync(folder, { recursive: true })
  writeFileSync(getTranscriptPath('blank'), Buffer.alloc(20_000))
  writeFileSync(getTranscriptPath('whole'), '{"type":"user"}\n')
  for (const id of ['gone', 'blank']) expect(await open(id)).toMatchObject({ messageCount: 0 })
  const whole = await open('whole')
  expect(whole).toMatchObject({ lacksMessages: true })
  expect(whole).not.toHaveProperty('messageCount', 0)
  const paths = [folder, getTranscriptPath('gone'), getTranscriptPath('blank')]
  // The first chat is told of by the folder, as that was missing too; the next two by their own
  // paths. The whole one adds nothing, because its first line starts with a brace.
  expect(problems).toEqual(paths.map((path) => ({ kind: 'left-out', path, isTranscript: true })))
  stop()
})
