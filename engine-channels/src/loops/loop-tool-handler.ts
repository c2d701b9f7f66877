/*
 * Lets the agent create, list and cancel loops from within a session, by passing its calls to the
 * functions of manage-loops. The three operations run inside `answer`, which needs a loop
 * controller and turns a LoopRefusal into an error result that the agent can read. The target is
 * worked out again for each operation, because in a shared session it depends on whose prompt is
 * active.
 */
import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSessionToolCall, isSharedSession } from '../base/shared-sessions'
import type { ChannelLoopToolHandler, LoopToolResult } from '../bridge/channel-bridge'
import type { SessionTarget } from '../envelope'
import type { ChannelLoopController } from './channel-loop'
import { cancelLoop, createLoop, listLoops, LoopRefusal, requireLoopSupport } from './manage-loops'

/** The chat for which the agent asks. In a shared session, a loop belongs to whoever has just written. */
function loopToolTarget(channel: ChannelBase, sessionId: string): SessionTarget {
  const target = channel.router.getTarget(sessionId)
  // A session without a target ends here as well, since undefined is not the channel's name.
  if (target?.channelName !== channel.name)
    throw new LoopRefusal('No channel target is bound to this session.')
  if (!isAuthorizedForSharedSessionToolCall(channel, target, sessionId))
    throw new LoopRefusal('Only authorized members can use loops in this shared session.')
  const turn = channel.activePrompts.get(sessionId)
  // If the router has ann as sender but bob's prompt is active in a shared session, the loop is
  // bob's. Without an active prompt ann stays.
  return turn && isSharedSession(channel, target) ? { ...target, senderId: turn.senderId } : target
}

/** What the agent's scheduling tools do in this channel's sessions. */
export function createLoopToolHandler(channel: ChannelBase): ChannelLoopToolHandler {
  async function answer(
    work: (controller: ChannelLoopController) => Promise<string>,
  ): Promise<LoopToolResult> {
    try {
      if (!channel.loopController) throw new LoopRefusal('Channel loops are not configured.')
      // The `await` brings a rejection into this catch. What `work` throws before it has a
      // promise, such as a refusal by loopToolTarget, lands there too.
      return await work(channel.loopController)
    } catch (error) {
      if (error instanceof LoopRefusal) return { text: error.message, isError: true }
      // Other errors are no answer for the agent and go on to the caller.
      throw error
    }
  }

  return {
    canHandle: (sessionId) => channel.router.getTarget(sessionId)?.channelName === channel.name,
    create: (sessionId, { cron, prompt, recurring = true }) =>
      answer((controller) => {
        requireLoopSupport(channel)
        const target = loopToolTarget(channel, sessionId)
        const turn = channel.activePrompts.get(sessionId)
        // With `||`, an empty name gives way to the id too.
        const createdBy = turn?.senderName || target.senderId
        return createLoop(channel, controller, { target, cron, prompt, recurring, createdBy })
      }),
    list: (sessionId) =>
      answer((controller) => listLoops(channel, controller, loopToolTarget(channel, sessionId))),
    cancel: (sessionId, loopId) =>
      answer((controller) => cancelLoop(channel, controller, loopToolTarget(channel, sessionId), loopId)),
  }
}
