/*
 * Cuts the calling session off from its chat channels, on one platform or on all, and tells how
 * many bindings went.
 */
import * as z from 'zod'
import { errorResponse, sessionTool, successResponse } from '../session-tool'

export const unbindMessagingChannel = sessionTool({
  name: 'unbind_messaging_channel',
  description:
    'Disconnect a messaging channel from the current session. Messages are no longer passed between the chat app and the session.',
  inputSchema: z.object({
    platform: z
      .enum(['telegram', 'whatsapp'])
      .optional()
      .describe('Platform to unbind. Omit for all platforms'),
  }),
  failure: 'Failed to unbind messaging channel',
  // The session comes from the context and can't be chosen in the call, so other sessions are out
  // of reach.
  async handler({ callbacks, sessionId }, { platform }) {
    if (!callbacks.unbindMessagingChannelFn) {
      return errorResponse('Messaging is not configured for this workspace.')
    }
    // An omitted platform is handed on as undefined, which the answer words as all platforms.
    const count = callbacks.unbindMessagingChannelFn(sessionId, platform)
    return successResponse(
      count > 0
        ? `Unbound ${count} messaging channel(s) for ${platform ?? 'all platforms'}.`
        : 'No messaging channels were bound to this session.',
    )
  },
})
