/*
 * Records a sign-in that the agent asks for, and later its outcome. The request's id ties the two
 * steps together.
 */
import { changeMessages } from '@lumet/shared/sessions/change-messages'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { appendMessage } from '../helpers'
import type { EventOf } from '../types'

/** The agent waits for a sign-in; a new message lets it go on. */
export function handleAuthRequest(session: Session, { message }: EventOf<'auth_request'>): Session {
  return { ...appendMessage(session, message), isProcessing: false }
}

export function handleAuthCompleted(session: Session, event: EventOf<'auth_completed'>): Session {
  // Success outweighs `cancelled`, and with neither the request has failed. Only a pending request
  // is changed, so a second report for the same id leaves the first outcome alone.
  const { requestId, success, cancelled, error } = event
  return {
    ...session,
    messages: changeMessages(
      session.messages,
      ({ role, authRequestId, authStatus }) =>
        role === 'auth-request' && authRequestId === requestId && authStatus === 'pending',
      () => ({
        authStatus: success ? 'completed' : cancelled ? 'cancelled' : 'failed',
        authError: error,
      }),
    ),
  }
}
