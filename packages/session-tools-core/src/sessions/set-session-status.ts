/*
 * Sets the status of a session once the session is found and the status is known. The agent's word
 * for the status is resolved first, and both the app and the answer get the resolved form.
 */
import * as z from 'zod'
import { errorResponse, sessionTool, successResponse } from '../session-tool'
import { describeTarget, notAvailable, optionalSessionId, refuseUnknownSession } from './target-session'

export const setSessionStatus = sessionTool({
  name: 'set_session_status',
  description: `Set the status of the current session, or of another one by its ID.

Use it to signal that work is done, or to trigger status automations (SessionStatusChange events).`,
  inputSchema: z.object({
    sessionId: optionalSessionId,
    status: z.string().describe('Status ID to set (e.g. "todo", "needs-review", "done")'),
  }),
  failure: 'Failed to set status',
  async handler(context, { sessionId, status }) {
    const { setSessionStatusFn, resolveStatusFn } = context.callbacks
    if (!setSessionStatusFn) return notAvailable('set_session_status')
    const refusal = refuseUnknownSession(context, sessionId)
    if (refusal) return refusal
    // Without a resolver the status is taken as given, and the list of choices is empty.
    const { resolved, available } = resolveStatusFn?.(sessionId, status) ?? {
      resolved: status,
      available: [],
    }
    // Lists the choices, so that the agent can pick a valid one at its next call. An empty status
    // is refused here too.
    if (!resolved) {
      return errorResponse(`Unknown status: "${status}". Available status IDs: ${available.join(', ')}`)
    }
    await setSessionStatusFn(sessionId, resolved)
    return successResponse(`Status set to "${resolved}" on ${describeTarget(sessionId)}.`)
  },
})
