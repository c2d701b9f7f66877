import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSession } from '../base/shared-sessions'
import type { ChannelEnvelope } from '../envelope'
import { requestActivePromptCancellation } from '../turns/cancel-turn'

/** The session whose turn runs for this chat: in a group without shared sessions, only the sender's own. */
function findActiveSessionId(channel: ChannelBase, envelope: ChannelEnvelope): string | undefined {
  const sessionId = channel.router.getSession(envelope)
  return sessionId !== undefined && channel.activePrompts.has(sessionId) ? sessionId : undefined
}

/** Stops the running turn, and gives what to tell the chat. */
export async function cancelRunningTurn(channel: ChannelBase, envelope: ChannelEnvelope): Promise<string> {
  if (!isAuthorizedForSharedSession(channel, envelope))
    return 'Only authorized members can cancel requests in this shared session.'
  const sessionId = findActiveSessionId(channel, envelope)
  if (!sessionId) return 'No request is currently running.'
  return (await requestActivePromptCancellation(channel, sessionId))
    ? 'Cancelled current request.'
    : 'Failed to cancel current request.'
}
