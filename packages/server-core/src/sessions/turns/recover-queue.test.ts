import { expect, test, vi } from 'vitest'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { recoverQueue } from './recover-queue'

test.each([true, false])('what a killed server left begins only if that can be noted: %s', (canStore) => {
  const unfinished = { isNoted: () => true, canStore: () => canStore, listSaid: () => [] }
  const context = { unfinished, log: { info: vi.fn() }, operations: { processNextQueuedMessage: vi.fn() } }
  const asked = { id: 'asked', role: 'user', content: 'Delete it', timestamp: Date.now() }
  const managed = { messages: [asked], messageQueue: [] as unknown[] }
  recoverQueue(context as unknown as SessionContext, managed as unknown as ManagedSession)
  expect(managed.messageQueue).toHaveLength(canStore ? 1 : 0)
})
