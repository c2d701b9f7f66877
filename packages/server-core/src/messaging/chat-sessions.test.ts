/*
 * Checks that a yes to ExitPlanMode through `answerPermission` moves the answered session to 'ask'
 * while another session stays in 'safe'. The stubbed `respondToPermission` plays the engine, which
 * reports its new mode as soon as it is answered.
 */
import { expect, test } from 'vitest'
import type { PlatformServices } from '../runtime/platform-services'
import { createTestContext } from '../sessions/fixtures/test-context'
import { followAgentPermissionMode, setGlobalPermissionMode } from '../sessions/requests/permission-mode'
import { createChatSessions } from './chat-sessions'

test('whoever accepts a plan from a chat leaves Plan mode in its session alone', async () => {
  const context = createTestContext({
    respondToPermission(sessionId) {
      // The engine tells its new mode.
      void followAgentPermissionMode(context, context.sessions.get(sessionId)!, 'ask')
      return true
    },
  })
  const [own, other] = [context.addSession('own'), context.addSession('other')]
  await setGlobalPermissionMode(context, 'safe')
  // This type is neither of the two that `answerPermission` turns down, so the call reaches the
  // stub.
  const request = { requestId: 'r', toolName: 'ExitPlanMode', description: '', type: 'mcp_mutation' } as const
  context.pendingPermissions.set('r', { sessionId: 'own', request })
  expect(createChatSessions(context, {} as PlatformServices).answerPermission('own', 'r', true)).toBe(true)
  expect([own.permissionMode, other.permissionMode]).toEqual(['ask', 'safe'])
})
