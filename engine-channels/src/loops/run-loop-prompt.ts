/*
 * Runs the prompt of one loop in the session of its chat, without anybody present. It first checks
 * that the channel can still send to the chat and that the owner may still write there, then finds
 * the session, builds the prompt with a heading and the due time, and leaves the turn to
 * runUnattended. Any failed check rejects, so the caller learns that the loop did not run.
 */
import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSession } from '../base/shared-sessions'
import type { ChannelEnvelope } from '../envelope'
import { logId } from '../text/channel-log'
import { sanitizePromptText, sanitizeQuotedText, sanitizeSenderName } from '../text/sanitize-text'
import { runUnattended } from '../turns/run-unattended'
import type { ChannelLoop } from './channel-loop'
import { lastFireTime } from './cron-times'

/**
 * These are spread last into the call of runUnattended. The scheduler's `shouldContinue` turns
 * false once it has been stopped.
 */
export interface LoopRunOptions {
  timeoutMs?: number
  shouldContinue?: () => boolean | Promise<boolean>
}

/** Whether the loop's owner could still write in its chat: settings and lists change. */
function isStoredLoopTargetAuthorized(channel: ChannelBase, { target, createdBy }: ChannelLoop): boolean {
  // The gates judge messages, so one is made up as if the owner wrote it now. It counts as a
  // mention and a reply, or a group that demands these would refuse each loop.
  const envelope: ChannelEnvelope = {
    ...target,
    isGroup: target.isGroup === true,
    senderName: createdBy,
    text: '',
    isMentioned: true,
    isReplyToBot: true,
  }
  return (
    channel.groupGate.check(envelope).allowed &&
    channel.dmGate.check(envelope).allowed &&
    channel.gate.isAllowed(target.senderId) &&
    isAuthorizedForSharedSession(channel, envelope)
  )
}

/**
 * Disables the loop before throwing in two cases: single session scope, and an owner who has lost
 * access. After the other failures it stays enabled.
 */
async function requireRunnable(channel: ChannelBase, loop: ChannelLoop) {
  if (!channel.supportsProactiveSend()) throw new Error('Channel does not support proactive loop messages.')
  if (channel.config.sessionScope === 'single') {
    await channel.loopController?.disable(loop.id)
    throw new Error('Loop messages are not supported with single session scope.')
  }
  if (loop.channelName !== channel.name)
    throw new Error(`Loop ${loop.id} belongs to ${loop.channelName}, not ${channel.name}.`)
  if (!channel.supportsProactiveTarget(loop.target))
    throw new Error('Channel does not support proactive loop messages for this chat target.')
  if (!isStoredLoopTargetAuthorized(channel, loop)) {
    await channel.loopController?.disable(loop.id)
    throw new Error(`Loop ${loop.id} target is no longer authorized.`)
  }
}

/** Runs a loop that is due, and gives the answer that the chat got. */
export async function runLoopPrompt(
  channel: ChannelBase,
  loop: ChannelLoop,
  options: LoopRunOptions = {},
): Promise<string> {
  await requireRunnable(channel, loop)
  const sessionId = await channel.router.resolve(loop.target, loop.cwd)
  // An empty label gives way to the id, as a missing one does.
  const title = sanitizeQuotedText(loop.label || loop.id, 80)
  const creator = sanitizeSenderName(loop.createdBy || 'unknown')
  const due = lastFireTime(loop.cron, new Date())
  return runUnattended(channel, sessionId, {
    id: loop.id,
    kind: 'loop',
    label: `loop ${logId(loop.id)}`,
    target: loop.target,
    senderName: loop.createdBy,
    prompt: [
      `[Loop "${title}" created by ${creator}] Scheduled task running unattended: no one is present to answer questions, and your final response is delivered to this chat automatically — do whatever work the task requires, then put the result in your final response instead of trying to deliver it to this chat yourself.`,
      sanitizePromptText(loop.prompt),
      // What was due in the evening may run in the morning, when the computer is on again.
      ...(due ? [`This was due at ${due.toString()}: "today" and the like mean that day.`] : []),
    ].join('\n\n'),
    followsBoundaries: true,
    ...options,
  })
}
