import type { ChannelBase } from '../base/channel-base'
import type { CancelReason } from '../base/task-lifecycle'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { dropCollectBuffer } from './collect-buffer'
import type { PromptState } from './prompt-state'
import { emitTaskCancellation } from './task-events'
import { waitAtMost } from '@lumet/core/time-limit'

export const CLEAR_CANCEL_TIMEOUT_MS = 3000

/** True when the engine took the request. */
async function askToCancel(channel: ChannelBase, sessionId: string, why: string): Promise<boolean> {
  try {
    await channel.bridge.cancelSession(sessionId)
    return true
  } catch (error) {
    logChannel(channel, `cancelSession failed for session=${logId(sessionId)} (${why}): ${errorLine(error)}`)
    return false
  }
}

/** True when the running turn ends without its answer; false when that is already on its way, or the engine refuses. */
export async function requestActivePromptCancellation(
  channel: ChannelBase,
  sessionId: string,
  reason: CancelReason = 'cancel_command',
): Promise<boolean> {
  const state = channel.activePrompts.get(sessionId)
  if (!state) return askToCancel(channel, sessionId, reason)
  if (state.deliveryStarted) return false
  if (!state.cancelRequested) {
    state.cancelPending = true
    state.cancelRequested = askToCancel(channel, sessionId, reason).then((isAccepted) => {
      state.cancelPending = false
      if (!isAccepted) state.cancelRequested = undefined
      return isAccepted
    })
  }
  const isAccepted = await state.cancelRequested
  const hasEnded = channel.activePrompts.get(sessionId) !== state
  if (!isAccepted || state.deliveryStarted || (hasEnded && !state.cancelled)) return false
  state.cancelled = true
  state.stopStreaming?.()
  dropCollectBuffer(channel, sessionId)
  emitTaskCancellation(channel, state, sessionId, reason)
  return true
}

/** Learns whether a cancellation under way succeeds, so that no answer slips out behind it. */
export async function settleCancelRequested(state: PromptState): Promise<void> {
  if (!state.cancelRequested || state.cancelled) return
  if (await waitAtMost(state.cancelRequested, CLEAR_CANCEL_TIMEOUT_MS)) state.cancelled = true
}

/** Ends the turn's part in the chat at once, and asks the engine to end the rest. */
export function abandonTurn(
  channel: ChannelBase,
  state: PromptState,
  sessionId: string,
  reason: 'steer' | 'clear' | 'stop',
): void {
  state.cancelled = true
  state.stopStreaming?.()
  void askToCancel(channel, sessionId, reason === 'clear' ? 'clear/await' : reason)
  emitTaskCancellation(channel, state, sessionId, reason)
}

/** True when the turn has ended in time. */
export async function cancelAndAwaitActive(
  channel: ChannelBase,
  state: PromptState,
  sessionId: string,
): Promise<boolean> {
  abandonTurn(channel, state, sessionId, 'clear')
  return (
    (await waitAtMost(
      state.done.then(() => true),
      CLEAR_CANCEL_TIMEOUT_MS,
    )) ?? false
  )
}
