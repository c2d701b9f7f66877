import type { ChannelBase } from '../base/channel-base'
import type { ChannelBridge } from '../bridge/channel-bridge'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { settleCancelRequested } from './cancel-turn'
import { drainCollectBuffer } from './collect-buffer'
import type { PromptState } from './prompt-state'
import { ChannelLoopSkippedError, LoopTimedOutError } from './skipped-error'
import { callHook, emitTaskCancellation, emitTaskLifecycle, lifecycleBase } from './task-events'

export interface Turn {
  sessionId: string
  state: PromptState
  /** How the log calls it, such as "loop 7". */
  label: string
  /** Sends the prompt and gives the answer. */
  ask: (bridge: ChannelBridge) => Promise<string>
  /** Brings the answer into the chat. `hasStreamed`: its text went through `onChunk` already. */
  deliver: (answer: string, hasStreamed: boolean) => Promise<void>
  /** Throws when the answer is not wanted any more. */
  checkDelivery?: () => Promise<void>
  onChunk?: (chunk: string) => void
  /** Whether the chat is told when the text so far was an intermediate remark; true when absent. */
  followsBoundaries?: boolean
}

/**
 * One turn of a session, from the prompt to the delivered answer, which is empty when the turn was stopped. Only its
 * session's queue may call this.
 */
export async function runTurn(channel: ChannelBase, turn: Turn): Promise<string> {
  const { sessionId, state, label } = turn
  const { bridge } = channel
  const { chatId } = state
  const hookMessageId = state.envelope?.messageId
  const event = lifecycleBase(sessionId, state)
  const isFromChat = state.envelope !== undefined
  const where = `${isFromChat ? '' : `in ${label} `}for session ${logId(sessionId)}`

  channel.activePrompts.set(sessionId, state)
  emitTaskLifecycle(channel, { type: 'started', ...event })
  callHook(
    channel,
    () => channel.onPromptStart(chatId, sessionId, hookMessageId),
    `onPromptStart threw ${where}`,
  )
  const text = followText(channel, turn, bridge)
  try {
    const answer = await turn.ask(bridge)
    await settleCancelRequested(state)
    if (!state.cancelled) text.release()
    if (!state.cancelled) await turn.checkDelivery?.()
    if (!state.cancelled && answer !== '') {
      state.deliveryStarted = true
      channel.answeredAt.set(sessionId, Date.now())
      await turn.deliver(answer, text.hasStreamed())
    } else {
      await settleCancelRequested(state)
    }
    if (!state.cancelled && !state.cancellationEmitted)
      emitTaskLifecycle(channel, { type: 'completed', ...event })
    return answer
  } catch (error) {
    if (!state.deliveryStarted) await settleCancelRequested(state)
    if (state.cancelled) {
      if (error instanceof ChannelLoopSkippedError || error instanceof LoopTimedOutError) throw error
      logChannel(
        channel,
        `${label} threw after cancellation for session ${logId(sessionId)}: ${errorLine(error)}`,
      )
      // Whoever stopped the turn expects no answer, and must not be told that something failed.
      if (!state.deliveryStarted) return ''
    } else if (error instanceof ChannelLoopSkippedError) {
      emitTaskCancellation(channel, state, sessionId, error.reason)
      state.cancelled = true
    } else {
      text.release()
      const phase = state.deliveryStarted ? 'delivery' : 'dadud'
      emitTaskLifecycle(channel, { type: 'failed', error: errorLine(error), phase, ...event })
    }
    throw error
  } finally {
    text.stop()
    state.stopStreaming?.()
    if (!state.clearEvicted)
      callHook(
        channel,
        () => channel.onPromptEnd(chatId, sessionId, hookMessageId),
        `onPromptEnd threw ${isFromChat ? 'in finally ' : ''}${where}`,
      )
    const isCurrent = channel.activePrompts.get(sessionId) === state
    if (isCurrent) channel.activePrompts.delete(sessionId)
    state.resolve()
    if (isCurrent)
      drainCollectBuffer(channel, sessionId, isFromChat ? 'on collect re-entry' : `after ${label}`)
  }
}

/** Hands the engine's text on to the chat, but holds it back while it is open whether the turn is cancelled. */
function followText(channel: ChannelBase, { sessionId, state, ...turn }: Turn, bridge: ChannelBridge) {
  let held: string[] = []
  let hasStreamed = false

  function release() {
    for (const chunk of held.splice(0)) {
      hasStreamed = true
      emitTaskLifecycle(channel, { type: 'text_chunk', chunk, ...lifecycleBase(sessionId, state) })
      callHook(
        channel,
        () => channel.onResponseChunk(state.chatId, chunk, sessionId),
        `onResponseChunk threw for session ${logId(sessionId)}`,
      )
      turn.onChunk?.(chunk)
    }
  }
  const onChunk = (id: string, chunk: string) => {
    if (id !== sessionId || state.cancelled) return
    held.push(chunk)
    if (!state.cancelPending) release()
  }
  const onBoundary = (id: string) => {
    if (id !== sessionId || state.cancelled || state.cancelPending) return
    held = []
    hasStreamed = false
    callHook(
      channel,
      () => channel.onResponseBoundary(state.chatId, sessionId),
      `onResponseBoundary threw for session ${logId(sessionId)}`,
    )
    state.stopStreaming?.()
  }

  bridge.on('textChunk', onChunk)
  if (turn.followsBoundaries !== false) bridge.on('responseBoundary', onBoundary)
  return {
    release,
    hasStreamed: () => hasStreamed,
    stop() {
      bridge.off('textChunk', onChunk)
      bridge.off('responseBoundary', onBoundary)
    },
  }
}
