import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'

/** A turn outlives its request; what keeps it from running reaches the caller as the session's own events. */
export function tellFailedTurn(
  server: RpcServer,
  { clientId, workspaceId }: RequestContext,
  sessionId: string,
  failure: unknown,
): void {
  const error = failure instanceof Error ? failure.message : 'Unknown error'
  const target = { to: 'client', clientId } as const
  const origin = { sessionId, workspaceId: workspaceId ?? undefined }
  server.push(SESSIONS.onSessionEvent, target, { type: 'error', error, ...origin })
  server.push(SESSIONS.onSessionEvent, target, { type: 'complete', ...origin })
}
