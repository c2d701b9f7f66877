import { expect, test } from 'vitest'
import { flagSession, renameSession } from './edits/session-metadata'
import { createTestContext, type TestContext } from './fixtures/test-context'
import { ensureMessagesLoaded } from './message-loading'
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
  const renamed = managed.fieldWrites!.then(() => renameSession(context, 'chat', 'My name'))
  await Promise.all([flagged, renamed, ensureMessagesLoaded(context, managed)])
  expect(managed).toMatchObject({ isFlagged: true, name: 'My name' })
})
