import type { ChannelEnvelope, SessionTarget } from '../envelope'
import type { ChannelBase } from './channel-base'

/** Whether several people may reach the session of this chat. */
export function isSharedSession(
  { config }: ChannelBase,
  { isGroup }: Pick<ChannelEnvelope, 'isGroup'> | Pick<SessionTarget, 'isGroup'>,
): boolean {
  return config.sessionScope === 'single' || (config.sessionScope === 'thread' && isGroup === true)
}

function isListed({ config }: ChannelBase, senderId: string): boolean {
  return config.allowedUsers.length === 0 || config.allowedUsers.includes(senderId)
}

/** Who may stop, clear and schedule things in a session that others use too. */
export function isAuthorizedForSharedSession(
  channel: ChannelBase,
  envelope: Pick<ChannelEnvelope, 'isGroup' | 'senderId'>,
): boolean {
  return !isSharedSession(channel, envelope) || isListed(channel, envelope.senderId)
}

/** The same for what the agent does on behalf of whoever has just written. */
export function isAuthorizedForSharedSessionToolCall(
  channel: ChannelBase,
  target: SessionTarget,
  sessionId: string,
): boolean {
  if (!isSharedSession(channel, target) || channel.config.allowedUsers.length === 0) return true
  const turn = channel.activePrompts.get(sessionId)
  return turn !== undefined && isListed(channel, turn.senderId)
}

/** Who may let the agent act on this machine. "open" lets everybody talk to it; that is no leave to do so. */
export function mayAllowTools({ config }: ChannelBase, senderId: string): boolean {
  return config.senderPolicy !== 'open' || config.allowedUsers.includes(senderId)
}

/** Whether anybody who reads the chat may say yes. Else the agent would wait for ever, and with it all who share it. */
export function canBeAllowed(channel: ChannelBase, target: SessionTarget): boolean {
  const isGroup = target.isGroup === true
  const others = isGroup && isSharedSession(channel, target) ? channel.config.allowedUsers : []
  return [target.senderId, ...others].some(
    (senderId) =>
      mayAllowTools(channel, senderId) && isAuthorizedForSharedSession(channel, { isGroup, senderId }),
  )
}
