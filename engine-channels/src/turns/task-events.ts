import type { ChannelBase } from '../base/channel-base'
import type { CancelReason, TaskLifecycleEvent } from '../base/task-lifecycle'
import { errorLine, logChannel, logId } from '../text/channel-log'
import type { PromptState } from './prompt-state'

export function lifecycleBase(sessionId: string, { chatId, messageId }: PromptState) {
  return { chatId, sessionId, ...(messageId !== undefined && { messageId }) }
}

/** Tells the platform's channel, whose failure is its own affair. */
export function emitTaskLifecycle(channel: ChannelBase, event: TaskLifecycleEvent): void {
  callHook(
    channel,
    () => channel.onTaskLifecycle(event),
    `onTaskLifecycle threw for ${event.type} session ${logId(event.sessionId)}`,
    true,
  )
}

/** Calls what a platform's channel does about a turn; when it fails, `problem` begins the line in the log. */
export function callHook(
  channel: ChannelBase,
  hook: () => void | Promise<void>,
  problem: string,
  withStack = false,
): void {
  const log = (error: unknown) => {
    const stack = withStack && error instanceof Error && error.stack
    logChannel(channel, `${problem}: ${errorLine(error)}${stack ? ` | ${errorLine(stack)}` : ''}`)
  }
  try {
    void Promise.resolve(hook()).catch(log)
  } catch (error) {
    log(error)
  }
}

/** Once for each turn. */
export function emitTaskCancellation(
  channel: ChannelBase,
  state: PromptState,
  sessionId: string,
  reason: CancelReason,
): void {
  if (state.cancellationEmitted) return
  state.cancellationEmitted = true
  emitTaskLifecycle(channel, { type: 'cancelled', reason, ...lifecycleBase(sessionId, state) })
}
