/*
 * Hands the answer of a card to the handler for its kind, together with the id of the request that
 * waits. A credential answer is passed on as it is; the other kinds are brought to the one form
 * that the permission handler takes. Where no matching request waits or no handler is given,
 * nothing is sent.
 */
import type { ChatDisplayProps } from '../chat-display-props'
import type { StructuredResponse } from './structured-input'

type WaitingRequests = Pick<
  ChatDisplayProps,
  'pendingPermission' | 'onRespondToPermission' | 'pendingCredential' | 'onRespondToCredential'
>

/** The ids come from the request that waits: a card may answer late. */
export function answerRequest(
  requests: WaitingRequests,
  sessionId: string,
  response: StructuredResponse,
): Promise<unknown> | undefined {
  const { pendingPermission, pendingCredential } = requests
  if (response.type === 'credential') {
    return (
      pendingCredential && requests.onRespondToCredential?.(sessionId, pendingCredential.requestId, response)
    )
  }
  if (!pendingPermission) return undefined
  const answer = (allowed: boolean, alwaysAllow = false, options?: Record<string, unknown>) =>
    requests.onRespondToPermission?.(sessionId, pendingPermission.requestId, allowed, alwaysAllow, options)
  if (response.type === 'permission') return answer(response.allowed, response.alwaysAllow)
  if (response.type === 'admin_approval') {
    return answer(response.approved, false, { rememberForMinutes: response.rememberForMinutes })
  }
  // Without `cancelled` the answer counts as allowed, and without `answers` the options stay
  // undefined.
  return answer(!response.cancelled, false, response.answers && { answers: response.answers })
}
