/*
 * A tool call goes two ways: cleaned and shortened as a lifecycle event, and as it came to the
 * channel's own hook.
 */
import type { ToolCallEvent } from '../bridge/channel-bridge'
import { sanitizeLogText } from '../text/sanitize-text'
import { callHook, emitTaskLifecycle, lifecycleBase } from '../turns/task-events'
import type { ChannelBase } from './channel-base'

/** Tells the chat of a session what the agent does for it. */
export function dispatchToolCall(channel: ChannelBase, event: ToolCallEvent): void {
  const { sessionId, toolCallId } = event
  const turn = channel.activePrompts.get(sessionId)
  // A call may come while no turn is recorded; the router may still know the chat.
  const chatId = turn?.chatId ?? channel.router.getTarget(sessionId)?.chatId
  if (!chatId) return
  // A turn that is being cancelled reports no more calls, though the hook below still gets them.
  if (turn && !turn.cancelled && !turn.cancelPending)
    emitTaskLifecycle(channel, {
      type: 'tool_call',
      toolCall: {
        sessionId,
        toolCallId,
        kind: sanitizeLogText(event.kind, 20),
        title: sanitizeLogText(event.title, 80),
        status: sanitizeLogText(event.status, 20),
      },
      ...lifecycleBase(sessionId, turn),
    })
  callHook(channel, () => channel.onToolCall(chatId, event), 'onToolCall threw')
}
