/*
 * Tells which chat channels are bound to a session, a line for each binding, disabled ones
 * included.
 */
import * as z from 'zod'
import { errorResponse, sessionTool, successResponse } from '../session-tool'
import { optionalSessionId } from '../sessions/target-session'

export const listMessagingChannels = sessionTool({
  name: 'list_messaging_channels',
  description: `List the messaging channels (Telegram, WhatsApp) that are bound to a session: the chat apps that can send and receive its messages.`,
  inputSchema: z.object({ sessionId: optionalSessionId }),
  readOnly: true,
  failure: 'Failed to list messaging channels',
  // The tool's own session stands in when the call names none.
  async handler({ callbacks, sessionId: ownId }, { sessionId = ownId }) {
    // A missing callback is an error, whereas a session without bindings is a normal answer.
    if (!callbacks.getMessagingBindingsFn) {
      return errorResponse('Messaging is not configured for this workspace.')
    }
    const bindings = callbacks.getMessagingBindingsFn(sessionId)
    if (bindings.length === 0) {
      return successResponse(`No messaging channels bound to session ${sessionId}.`)
    }
    // An empty channel name falls back to the id just as a missing one does.
    const lines = bindings.map(
      ({ platform, channelId, channelName, enabled }) =>
        `- ${platform}: ${channelName || channelId} (${enabled ? 'active' : 'disabled'})`,
    )
    return successResponse([`Messaging bindings for session ${sessionId}:`, ...lines].join('\n'))
  },
})
