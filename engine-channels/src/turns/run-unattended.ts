import type { ChannelBase } from '../base/channel-base'
import type { ChannelBridge } from '../bridge/channel-bridge'
import type { SessionTarget } from '../envelope'
import { readSessionContext } from '../inbound/session-context'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { createPromptState, type PromptState } from './prompt-state'
import { runTurn } from './run-turn'
import { ChannelLoopSkippedError, LoopTimedOutError } from './skipped-error'
import { emitTaskCancellation } from './task-events'
import { generationOf, queueTurn } from './turn-queue'
import { waitAtMost } from '@lumet/core/time-limit'

const LOOP_CANCEL_GRACE_MS = 5000

/** A turn that nobody wrote and nobody waits for. */
export interface UnattendedTask {
  id: string
  /** What the log and the errors call its kind. */
  kind: 'loop' | 'webhook task'
  /** How the log calls this one. */
  label: string
  target: SessionTarget
  senderName: string
  prompt: string
  timeoutMs?: number
  followsBoundaries: boolean
  /** False once the answer is not wanted any more. */
  shouldContinue?: () => boolean | Promise<boolean>
}

/** Runs the task after all that is queued for the session, sends its answer to the chat, and gives it. */
export async function runUnattended(
  channel: ChannelBase,
  sessionId: string,
  task: UnattendedTask,
): Promise<string> {
  const { kind, label, target } = task
  const needsContext = !channel.instructedSessions.has(sessionId)
  const generation = generationOf(channel, sessionId)

  function requireFresh() {
    if (generationOf(channel, sessionId) === generation) return
    const reason = 'session was cleared before it ran'
    logChannel(channel, `dropped ${label} for session ${logId(sessionId)}: ${reason}`)
    throw new ChannelLoopSkippedError(`${kind} dropped because ${reason}`)
  }
  async function requireWanted(when: string) {
    if (task.shouldContinue && !(await task.shouldContinue()))
      throw new ChannelLoopSkippedError(`${kind} dropped ${when}`)
  }

  return queueTurn(channel, sessionId, async () => {
    requireFresh()
    await requireWanted('because it is no longer enabled')
    let prompt = task.prompt
    if (needsContext) {
      const context = await readSessionContext(channel, sessionId, target, `${label} `)
      prompt = [...context.pieces, prompt].join('\n\n')
      requireFresh()
      if (context.isComplete) channel.instructedSessions.add(sessionId)
    }
    const { chatId, threadId, isGroup, senderId } = target
    const { senderName } = task
    const state = createPromptState({ chatId, threadId, isGroup, messageId: task.id, senderId, senderName })
    state.isLoop = kind === 'loop'
    const answer = await runTurn(channel, {
      sessionId,
      state,
      label,
      followsBoundaries: task.followsBoundaries,
      ask: (bridge) => runLoopBridgePrompt(channel, bridge, sessionId, prompt, state, task),
      checkDelivery: () => requireWanted('before delivery'),
      deliver: (text) => channel.pushProactive(target, text),
    })
    if (state.cancelled && !state.deliveryStarted)
      throw new ChannelLoopSkippedError(`${kind} cancelled before delivery`, 'cancel_command')
    return answer
  })
}

/** The engine's answer, unless that takes too long: then the turn is cancelled. */
async function runLoopBridgePrompt(
  channel: ChannelBase,
  bridge: ChannelBridge,
  sessionId: string,
  prompt: string,
  state: PromptState,
  { label, timeoutMs }: UnattendedTask,
): Promise<string> {
  const answer = bridge.prompt(sessionId, prompt, {})
  if (timeoutMs === undefined) return answer
  // It may fail when nobody waits for it any more.
  answer.catch(() => {})
  const inTime = await waitAtMost(answer, timeoutMs)
  if (inTime !== undefined) return inTime
  state.cancelled = true
  await cancelTimedOutLoopPrompt(channel, bridge, sessionId, label)
  emitTaskCancellation(channel, state, sessionId, 'timeout')
  throw new LoopTimedOutError()
}

/** A session whose engine doesn't even confirm that is given up: its chat gets another. */
async function cancelTimedOutLoopPrompt(
  channel: ChannelBase,
  bridge: ChannelBridge,
  sessionId: string,
  label: string,
) {
  try {
    if (
      await waitAtMost(
        bridge.cancelSession(sessionId).then(() => true),
        LOOP_CANCEL_GRACE_MS,
      )
    )
      return
    channel.router.removeSessionId(sessionId)
    channel.instructedSessions.delete(sessionId)
    logChannel(channel, `retired timed out ${label} session ${logId(sessionId)} after cancel did not settle`)
  } catch (error) {
    logChannel(
      channel,
      `cancelSession failed for timed out ${label} in session ${logId(sessionId)}: ${errorLine(error)}`,
    )
  }
}
