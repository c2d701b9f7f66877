/*
 * Joins the permission and the credential that wait in the current chat into one request to show,
 * and gives the function that answers it. `toStructuredInput` picks which of the two is shown,
 * while `answer` picks the handler by the type of the response. So a credential answer finds its
 * request even when a permission has come up in the meantime.
 */
import { useAppShellContext, usePendingCredential, usePendingPermission } from '@/contexts/app-shell-context'
import { useChat } from '@/contexts/chat-context'
import { toStructuredInput, type StructuredInputState, type StructuredResponse } from './structured-input'

export interface PendingRequest {
  request: StructuredInputState | undefined
  answer: (response: StructuredResponse) => unknown
}

/** What the agent asks in a chat, one thing at a time. The ids come from what waits: a card may answer late. */
export function usePendingRequest(): PendingRequest {
  const { sessionId } = useChat()
  const { onRespondToPermission, onRespondToCredential } = useAppShellContext()
  const permission = usePendingPermission(sessionId)
  const credential = usePendingCredential(sessionId)

  // It holds the permission of the render that made it. With none waiting the handler is not
  // called.
  const answerPermission = (allowed: boolean, alwaysAllow = false, options?: Record<string, unknown>) =>
    permission && onRespondToPermission?.(sessionId, permission.requestId, allowed, alwaysAllow, options)
  const answer = (response: StructuredResponse) => {
    switch (response.type) {
      case 'credential':
        return credential && onRespondToCredential?.(sessionId, credential.requestId, response)
      case 'permission':
        return answerPermission(response.allowed, response.alwaysAllow)
      case 'admin_approval':
        // alwaysAllow stays false here: how long the approval lasts travels in the options.
        return answerPermission(response.approved, false, { rememberForMinutes: response.rememberForMinutes })
      case 'ask_user_question':
        return answerPermission(!response.cancelled, false, response.answers && { answers: response.answers })
    }
  }
  return { request: toStructuredInput(permission, credential), answer }
}
