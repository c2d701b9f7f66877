/*
 * Checks that a workspace's viewing mark is cleared once, when its last viewer goes.
 */
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import { expect, test, vi } from 'vitest'
import type { HandlerDeps } from '../handler-deps'
import { endRemoteViewing, noteRemoteViewer } from './remote-viewers'

test('once the last window of another machine is gone, a workspace’s answers are unread', () => {
  const clearActiveViewingSession = vi.fn()
  const deps = { sessionManager: { clearActiveViewingSession } } as unknown as HandlerDeps
  const look = (clientId: string, workspaceId: string) =>
    noteRemoteViewer(deps, { clientId } as RequestContext, workspaceId)
  look('ana', 'w')
  look('ben', 'w')
  // Moving ana from w to v ends her viewing of w, but ben still shows it, so nothing is cleared
  // yet.
  look('ana', 'v')
  expect(clearActiveViewingSession).not.toHaveBeenCalled()
  endRemoteViewing('ben')
  // The second call finds no entry for ben and must not clear again.
  endRemoteViewing('ben')
  expect(clearActiveViewingSession.mock.calls).toEqual([['w']])
})
