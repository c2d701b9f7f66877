import { errorText } from '@lumet/core/error-text'
import type { ChannelBase } from '../base/channel-base'
import { isSharedSession, mayAllowTools } from '../base/shared-sessions'
import type { ChannelEnvelope, ChatPlace } from '../envelope'
import { logChannel, logId } from '../text/channel-log'
import { senderLabel } from './prompt-text'

/** A message that begins with "!" is a command for the shell, which asks nobody. Gives nothing for any other. */
export function readShellLine(channel: ChannelBase, envelope: ChannelEnvelope): string | undefined {
  const text = envelope.text.trimStart()
  if (!text.startsWith('!')) return undefined
  if (!mayAllowTools(channel, envelope.senderId)) return undefined
  return text.slice(1).trim()
}

/** True when the line was refused, which the chat is told. */
export async function refuseShellLine(channel: ChannelBase, envelope: ChannelEnvelope): Promise<boolean> {
  const { isGroup, chatId, senderId } = envelope
  if (!envelope.text.trimStart().startsWith('!')) return false
  if (!isGroup && !isSharedSession(channel, envelope)) return false
  logChannel(
    channel,
    `blocked ! shell command from ${senderLabel(envelope)} (sender ${logId(senderId)}) in chat ${logId(chatId)}`,
  )
  await channel.reply(
    envelope,
    `Shell commands (\`!\`) are disabled in ${isGroup ? 'group chats' : 'shared sessions'}.`,
  )
  return true
}

/** True when the bridge can run commands, and this one was. */
export async function runShellLine(
  channel: ChannelBase,
  sessionId: string,
  place: ChatPlace,
  command: string,
): Promise<boolean> {
  const { bridge } = channel
  if (command === '' || !bridge.shellCommand) return false
  let reply: string
  try {
    const { output, exitCode } = await bridge.shellCommand(sessionId, command)
    reply = `$ ${command}\n${output === '' ? '(no output)' : fence(output)}${exitCode ? `\nExit code: ${exitCode}` : ''}`
  } catch (error) {
    reply = `Shell command failed: ${errorText(error)}`
  }
  await channel.reply(place, reply)
  return true
}

/** Longer than any fence within the text. */
function fence(text: string): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(({ length }) => length))
  const mark = '`'.repeat(longest + 1)
  return `${mark}\n${text}\n${mark}`
}
