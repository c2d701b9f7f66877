/*
 * Looks up one session through the app's callback, by default the calling one, and gives its
 * details to the agent.
 */
import * as z from 'zod'
import { errorResponse, sessionTool } from '../session-tool'
import { notAvailable, optionalSessionId, tellFacts } from './target-session'

export const getSessionInfo = sessionTool({
  name: 'get_session_info',
  description: `Get the metadata of a session: labels, status, name, permission mode and more.

Without arguments it describes the session that you are in.`,
  inputSchema: z.object({ sessionId: optionalSessionId }),
  readOnly: true,
  failure: 'Failed to get session info',
  // The own ID is filled in, although the callback would also do without, so that the message for
  // a missing session has an ID to name.
  async handler({ callbacks, sessionId: ownId }, { sessionId = ownId }) {
    if (!callbacks.getSessionInfoFn) return notAvailable('get_session_info')
    const info = callbacks.getSessionInfoFn(sessionId)
    return info ? tellFacts(info) : errorResponse(`Session not found: ${sessionId}`)
  },
})
