/*
 * Turns an event from outside into an unattended turn whose answer is pushed to a configured chat.
 * The channel and the target are checked first, so a task that is refused never gets a session.
 * The session is then resolved under a thread id of its own, and `runUnattended` queues the turn
 * there, behind whatever that session already has to do.
 */
import type { ChannelBase } from '../base/channel-base'
import type { SessionTarget } from '../envelope'
import { logId } from '../text/channel-log'
import { runUnattended } from '../turns/run-unattended'
import { buildChannelWebhookPrompt, resolveChannelWebhookTarget, type WebhookTask } from './webhook-task'

function resolveWebhookTaskTarget(channel: ChannelBase, task: WebhookTask): SessionTarget {
  const { name, config } = channel
  if (!channel.supportsProactiveSend())
    throw new Error('Channel does not support proactive webhook messages.')
  if (task.channelName !== name) throw new Error(`Webhook task belongs to ${task.channelName}, not ${name}.`)
  // Nobody is present during the turn who could approve a step.
  if (config.approvalMode !== 'yolo') throw new Error('Webhook tasks require unattended approval mode.')
  if (config.sessionScope === 'single')
    throw new Error('Webhook tasks are not supported when sessionScope is single.')
  const target = resolveChannelWebhookTarget(name, config.webhooks, task.source, task.targetRef)
  if (!channel.supportsProactiveTarget(target))
    throw new Error('Channel does not support proactive webhook messages for this chat target.')
  return target
}

/** Lets the agent look into an event, and gives the answer that the chat got. */
export async function runWebhookTask(
  channel: ChannelBase,
  task: WebhookTask,
  options: { timeoutMs?: number } = {},
): Promise<string> {
  const target = resolveWebhookTaskTarget(channel, task)
  const { senderId, threadId } = target
  // What strangers send stays out of a conversation that people share.
  const routingThreadId = `webhook:${task.source}${threadId ? `:${threadId}` : ''}`
  // Source "ci" with thread "7" is routed as "webhook:ci:7", and without a thread as "webhook:ci".
  // `target` keeps its real thread, which is where the answer goes.
  const sessionId = await channel.router.resolve(target, channel.config.cwd, routingThreadId)
  const id = `webhook:${task.source}:${task.eventType}`
  // Without `timeoutMs` the engine may take as long as it likes; with it, a late answer rejects
  // with `LoopTimedOutError`.
  return runUnattended(channel, sessionId, {
    id,
    kind: 'webhook task',
    label: `webhook ${logId(id)}`,
    target,
    senderName: senderId,
    prompt: buildChannelWebhookPrompt(task, target),
    followsBoundaries: false,
    ...options,
  })
}
