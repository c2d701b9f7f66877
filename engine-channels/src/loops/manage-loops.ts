/*
 * Creates, lists, describes and cancels a chat's loops, and words the results as text for the one
 * who asked. Whatever the asker can't have is thrown as a LoopRefusal, which callers turn into an
 * answer. The loops themselves are kept by the controller; these functions check and clean what
 * goes in and format what comes out. Callers check requireLoopSupport themselves before
 * createLoop, which does not do so.
 */
import { errorText } from '@lumet/core/error-text'
import type { ChannelBase } from '../base/channel-base'
import type { SessionTarget } from '../envelope'
import { sanitizePromptText, sanitizeSenderName, truncateCodePoints } from '../text/sanitize-text'
import type { ChannelLoop, ChannelLoopController } from './channel-loop'

const MAX_LOOP_JOBS_PER_TARGET = 10
const MAX_LOOP_PROMPT_CHARS = 4000
const LABEL_LENGTH = 60

/** Something that the asker did wrong or may not do, in words for them. */
export class LoopRefusal extends Error {}

/**
 * What was asked for, still unchecked: createLoop trims the expression and cleans the prompt and
 * the creator's name.
 */
export interface WantedLoop {
  target: SessionTarget
  cron: string
  prompt: string
  recurring: boolean
  createdBy: string
}

/** Whether the channel can run loops at all. */
export function requireLoopSupport(channel: ChannelBase): void {
  if (!channel.supportsProactiveSend())
    throw new LoopRefusal('This channel does not support proactive loop messages.')
  // The same two conditions are tested again when a loop runs, as the settings may have changed by
  // then.
  if (channel.config.sessionScope === 'single')
    throw new LoopRefusal('Loops are not supported when sessionScope is single.')
}

/**
 * All checks come before anything is stored, so a refusal for the expression, the chat or the
 * length leaves no loop behind.
 */
export async function createLoop(
  channel: ChannelBase,
  controller: ChannelLoopController,
  wanted: WantedLoop,
): Promise<string> {
  const cron = wanted.cron.trim()
  try {
    controller.validateCron(cron)
  } catch (error) {
    throw new LoopRefusal(`Invalid cron expression: ${errorText(error)}`)
  }
  if (!channel.supportsProactiveTarget(wanted.target))
    throw new LoopRefusal('This channel does not support proactive loop messages for this chat target.')
  const prompt = sanitizePromptText(wanted.prompt.trim())
  // The limit applies to the cleaned text, which is what gets stored.
  if (isLongerThan(prompt, MAX_LOOP_PROMPT_CHARS))
    throw new LoopRefusal('Loop prompt is too long; keep it under 4000 characters.')

  // The label is at most 60 characters long: a prompt of 61 is cut to 57 and gets three dots, one
  // of 60 stays whole.
  const loop = await controller.createForTarget(
    {
      channelName: channel.name,
      target: wanted.target,
      cwd: channel.config.cwd,
      cron,
      prompt,
      label: isLongerThan(prompt, LABEL_LENGTH)
        ? `${truncateCodePoints(prompt, LABEL_LENGTH - 3)}...`
        : prompt,
      recurring: wanted.recurring,
      createdBy: sanitizeSenderName(wanted.createdBy),
    },
    MAX_LOOP_JOBS_PER_TARGET,
  )
  // No loop comes back when the chat has reached the limit passed above; the controller does the
  // counting.
  if (!loop)
    throw new LoopRefusal('Too many loops for this chat. Cancel an existing loop before adding another.')
  return `Loop ${loop.id}: ${loop.cron}`
}

/**
 * Cuts the text and sees whether anything was lost. Comparing `length` with the limit directly
 * would count most emoji twice.
 */
const isLongerThan = (text: string, limit: number) => truncateCodePoints(text, limit).length < text.length

export async function listLoops(
  channel: ChannelBase,
  controller: ChannelLoopController,
  target: SessionTarget,
): Promise<string> {
  const loops = await controller.listForTarget(channel.name, target)
  return loops.length > 0 ? loops.map((loop) => formatLoopListLine(loop, controller)).join('\n') : 'No loops.'
}

/**
 * Searches only the loops of this target, so the id of another chat's loop gets the same answer as
 * one that doesn't exist.
 */
export async function findLoop(
  channel: ChannelBase,
  controller: ChannelLoopController,
  target: SessionTarget,
  loopId: string,
): Promise<ChannelLoop> {
  const loops = await controller.listForTarget(channel.name, target)
  const loop = loops.find(({ id }) => id === loopId)
  if (!loop) throw new LoopRefusal(`No loop ${loopId}.`)
  return loop
}

/** The loop stays in the lists, disabled. */
export async function cancelLoop(
  channel: ChannelBase,
  controller: ChannelLoopController,
  target: SessionTarget,
  loopId: string,
): Promise<string> {
  // The result isn't needed, but the refusal is: `disable` takes just an id, so without this line
  // a chat could cancel the loops of others.
  await findLoop(channel, controller, target, loopId)
  if (!(await controller.disable(loopId))) throw new LoopRefusal(`Failed to cancel loop ${loopId}.`)
  return `Cancelled loop ${loopId}.`
}

const lastLoopStatus = (loop: ChannelLoop) => loop.lastStatus ?? 'never'
/**
 * An expression may have no next time; the lists then say "none".
 */
const formatNextFireTime = (loop: ChannelLoop, controller: ChannelLoopController) =>
  controller.nextFireTime(loop)?.toISOString() ?? 'none'

function formatLoopListLine(loop: ChannelLoop, controller: ChannelLoopController): string {
  return [
    loop.id,
    loop.cron,
    loop.enabled ? 'enabled' : 'disabled',
    `last=${lastLoopStatus(loop)}`,
    `next=${formatNextFireTime(loop, controller)}`,
    `runs=${loop.runCount}`,
    ...(loop.label ? [loop.label] : []),
  ].join(' ')
}

/**
 * Optional lines are left out when their value is missing or empty, so a loop that has never run
 * shows no result or error.
 */
export function describeLoop(loop: ChannelLoop, controller: ChannelLoopController): string {
  return [
    `Loop ${loop.id}`,
    `Status: ${loop.enabled ? 'enabled' : 'disabled'}, last=${lastLoopStatus(loop)}`,
    `Cron: ${loop.cron}`,
    `Next: ${formatNextFireTime(loop, controller)}`,
    `Runs: ${loop.runCount}`,
    `Created by: ${loop.createdBy}`,
    `Created: ${loop.createdAt}`,
    ...(loop.lastFinishedAt ? [`Last finished: ${loop.lastFinishedAt}`] : []),
    ...(loop.lastError ? [`Last error: ${loop.lastError}`] : []),
    ...(loop.lastResultPreview ? [`Last result: ${loop.lastResultPreview}`] : []),
    `Prompt: ${loop.prompt}`,
  ].join('\n')
}
