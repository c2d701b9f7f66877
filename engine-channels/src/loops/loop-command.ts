import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSession } from '../base/shared-sessions'
import type { ChannelEnvelope, SessionTarget } from '../envelope'
import type { ChannelLoopController } from './channel-loop'
import {
  cancelLoop,
  createLoop,
  describeLoop,
  findLoop,
  listLoops,
  LoopRefusal,
  requireLoopSupport,
} from './manage-loops'

/** Chinese keyboards and phones write curly quotes. */
const LOOP_ADD_RE = /^["“”]([^"“”]+)["“”]\s+([\s\S]+)$/
const ADD_USAGE = 'Usage: /loop add "<cron>" <prompt>'
const USAGE = `${ADD_USAGE} | /loop list | /loop inspect <id> | /loop cancel <id>`

function loopTargetFromEnvelope(channel: ChannelBase, envelope: ChannelEnvelope): SessionTarget {
  const { senderId, chatId, threadId, isGroup } = envelope
  return { channelName: channel.name, senderId, chatId, ...(threadId && { threadId }), isGroup }
}

/** Gives what to tell the chat. */
export async function handleLoopCommand(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  args: string,
): Promise<string> {
  const { loopController } = channel
  if (!loopController) return 'Loops are not available.'
  if (!isAuthorizedForSharedSession(channel, envelope))
    return 'Only authorized members can use loops in this shared session.'
  const [subcommand = '', ...words] = args.trim().split(/\s+/)
  try {
    return await runSubcommand(channel, loopController, envelope, subcommand.toLowerCase(), words)
  } catch (error) {
    if (error instanceof LoopRefusal) return error.message
    throw error
  }
}

async function runSubcommand(
  channel: ChannelBase,
  controller: ChannelLoopController,
  envelope: ChannelEnvelope,
  subcommand: string,
  words: string[],
): Promise<string> {
  const target = loopTargetFromEnvelope(channel, envelope)
  if (subcommand === 'add') return handleLoopAdd(channel, controller, envelope, words.join(' '))
  if (subcommand === 'list') return listLoops(channel, controller, target)
  if (subcommand !== 'inspect' && subcommand !== 'cancel') return USAGE
  const [loopId] = words
  if (!loopId) return `Usage: /loop ${subcommand} <id>`
  return subcommand === 'cancel'
    ? cancelLoop(channel, controller, target, loopId)
    : describeLoop(await findLoop(channel, controller, target, loopId), controller)
}

async function handleLoopAdd(
  channel: ChannelBase,
  controller: ChannelLoopController,
  envelope: ChannelEnvelope,
  rest: string,
): Promise<string> {
  requireLoopSupport(channel)
  const [, cron = '', prompt = ''] = LOOP_ADD_RE.exec(rest) ?? []
  if (cron.trim() === '' || prompt.trim() === '') return ADD_USAGE
  const target = loopTargetFromEnvelope(channel, envelope)
  const createdBy = envelope.senderName || envelope.senderId
  return createLoop(channel, controller, { target, cron, prompt, recurring: true, createdBy })
}
