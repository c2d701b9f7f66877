/*
 * Checks that a session's change of id neither crosses a write of its file nor swallows a status
 * change. Both tests take a session from "old" to "new", one amid many writes, the other with
 * automations running.
 */
import { sessionPersistenceQueue } from '@lumet/shared/sessions/persistence-queue'
import { expect, test } from 'vitest'
import { startAutomations } from '../automations/workspace-automations'
import { createTestContext } from '../fixtures/test-context'
import { getAutomationMetadata } from '../managed-session'
import { persistNow, persistSession } from '../session-persistence'
import { canonicalizeOrvanManagedSessionId } from './engine-id-adoption'

test('a session takes its new id between two writes of its file, which would mix', async () => {
  const context = createTestContext()
  context.persist = (managed) => persistSession(context, managed)
  const managed = context.addSession('old', { sdkSessionId: 'new' })
  let wasWriting = false
  context.sendEvent = () => {
    wasWriting = sessionPersistenceQueue.isWriting(managed.workspace.rootPath, 'old')
  }
  const change = async () => {
    for (let count = 0; count < 20; count++) await persistNow(context, managed)
  }
  const adoption = persistNow(context, managed).then(() =>
    canonicalizeOrvanManagedSessionId(context, managed),
  )
  await Promise.all([change(), change(), change(), adoption])
  // The adoption gives up while a write is running or waiting, so the one above may have done
  // nothing. With the writes over, this call completes it, or returns at once if the id is already
  // new.
  await canonicalizeOrvanManagedSessionId(context, managed)
  expect(managed.id).toBe('new')
  expect(wasWriting).toBe(false)
})

test('automations still hear of what changed just before a session took its new id', async () => {
  const context = createTestContext()
  const managed = context.addSession('old', { sdkSessionId: 'new' })
  const { rootPath, id: workspaceId } = managed.workspace
  startAutomations(context, rootPath, workspaceId)
  const automations = context.automationSystems.get(rootPath)!
  managed.sessionStatus = 'done'
  await canonicalizeOrvanManagedSessionId(context, managed)
  // The automations' former metadata moved along to the new id, so the comparison still finds the
  // status changed. Had the current metadata been taken over, nothing would be told.
  const told = await automations.updateSessionMetadata('new', getAutomationMetadata(managed))
  expect(told).toEqual(['SessionStatusChange'])
  await automations.dispose()
})
