import type { TypedError } from '@lumet/shared/dadud/backend-events'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { isAuthenticationError, toInfoEvent } from './translate-agent-events'

/**
 * After an authentication error the turn runs once more, with a new agent that reads the credentials afresh; `runTurn`
 * does that as soon as the failed attempt has ended. False when the error has to be shown instead.
 */
export function requestAuthRetry(
  context: SessionContext,
  managed: ManagedSession,
  error: string | TypedError,
): boolean {
  if (!isAuthenticationError(error) || managed.authRetry || managed.stopRequested) return false
  // The turn would do again what it has done.
  const sinceStart = managed.messages.slice(managed.turnStartMessageCount)
  if (managed.streamingText || sinceStart.some(({ role }) => role === 'assistant' || role === 'tool'))
    return false
  context.log.info(`Auth error detected, attempting token refresh and retry for session ${managed.id}`)
  managed.authRetry = 'due'
  pushEvents(context, managed, toInfoEvent('Token expired, refreshing session…'))
  return true
}
