import type { ChannelBase } from '../base/channel-base'
import { canBeAllowed } from '../base/shared-sessions'
import type { PermissionRequestEvent } from '../bridge/channel-bridge'
import type { SessionTarget } from '../envelope'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { sanitizeLogText } from '../text/sanitize-text'
import { findGroupConfig } from '../gates/chat-gates'
import { quoteQuestion } from '../turns/name-question'
import { formatPermissionRequest } from './permission-texts'

/** The chat to ask: that of the running turn, whatever chat the session was opened for. */
function permissionTarget(channel: ChannelBase, sessionId: string): SessionTarget | undefined {
  const route = channel.router.getTarget(sessionId)
  if (route?.channelName !== channel.name) return undefined
  const turn = channel.activePrompts.get(sessionId)
  if (!turn) return route
  const isGroup = turn.isGroup ?? route.isGroup
  return {
    channelName: route.channelName,
    senderId: turn.senderId || route.senderId,
    chatId: turn.chatId,
    ...(turn.threadId && { threadId: turn.threadId }),
    ...(isGroup !== undefined && { isGroup }),
  }
}

/** Puts the agent's question to its chat. What can't be asked is refused, so that the agent waits for nobody. */
export async function dispatchPermissionRequest(
  channel: ChannelBase,
  event: PermissionRequestEvent,
): Promise<void> {
  const { requestId, sessionId } = event
  const target = permissionTarget(channel, sessionId)
  if (!target) return refuse(channel, requestId)
  if (!canBeAllowed(channel, target)) {
    logChannel(
      channel,
      `permission refused for ${logId(target.senderId)}, who is not listed in "allowedUsers"`,
    )
    return refuse(channel, requestId)
  }
  channel.pendingPermissions.add({ ...event, target })
  const turn = channel.activePrompts.get(sessionId)
  const question = turn?.envelope
  const { groups } = channel.config
  const needsMention =
    target.isGroup &&
    (channel.commandsNeedMention || findGroupConfig(groups, target.chatId)?.requireMention !== false)
  const text = formatPermissionRequest(
    event,
    needsMention ? (command) => channel.addressCommand(command) : undefined,
    // Whoever else has asked something would take the request for the one to that.
    question && target.isGroup ? quoteQuestion(question) : undefined,
  )
  // Where nobody has written, some platforms have no message to answer.
  const isUnattended = turn !== undefined && !question
  const isPushed =
    (target.threadId || isUnattended || channel.hidesFailures) &&
    channel.supportsProactiveSend() &&
    channel.supportsProactiveTarget(target)
  try {
    await (isPushed ? channel.pushProactive(target, text) : channel.sendMessage(target.chatId, text))
  } catch (error) {
    channel.pendingPermissions.remove(requestId)
    await refuse(channel, requestId)
    throw error
  }
}

async function refuse(channel: ChannelBase, requestId: string) {
  try {
    await channel.bridge.respondToPermission(requestId, { outcome: { outcome: 'cancelled' } })
  } catch (error) {
    logChannel(
      channel,
      `permission cancellation failed for request ${sanitizeLogText(requestId, 128)}: ${errorLine(error)}`,
    )
  }
}
