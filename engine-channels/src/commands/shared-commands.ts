/*
 * Binds the command names to the functions that carry them out. Most commands only compute a text,
 * which a common wrapper sends as the reply. The memory commands are registered directly, because
 * they hand the envelope on and reply from here only with hints on usage. Every handler gives true
 * once it is done.
 */
import type { ChannelBase } from '../base/channel-base'
import type { ChannelEnvelope } from '../envelope'
import { handleLoopCommand } from '../loops/loop-command'
import { handleChannelMemoryIntent } from '../memory/handle-memory-intent'
import { clearSession } from './clear-session'
import { answerPermission } from './permission-commands'
import { describeHelp, describeStatus, describeWho } from './session-reports'

type Answer = (envelope: ChannelEnvelope, args: string) => string | Promise<string>

/** The commands that every channel answers itself. The help lists them in this order. */
export function registerSharedCommands(channel: ChannelBase): void {
  // Registers one answer under several names, so aliases can't drift apart. The handler waits for
  // the reply to be sent, and an error in the answer reaches whoever called the command.
  function register(names: string[], answer: Answer) {
    for (const name of names)
      channel.registerCommand(name, async (envelope, args) => {
        await channel.reply(envelope, await answer(envelope, args))
        return true
      })
  }

  register(['clear', 'reset', 'new'], (envelope, args) => clearSession(channel, envelope, args))
  // The decision is both the command's name and the argument passed on. "as const" keeps the three
  // words as literal types, which answerPermission requires.
  for (const decision of ['approve', 'approve-always', 'deny'] as const)
    register([decision], (envelope, args) => answerPermission(channel, envelope, args, decision))
  registerMemoryCommands(channel)
  register(['who'], (envelope) => describeWho(channel, envelope))
  register(['help'], (envelope) => describeHelp(channel, envelope))
  register(['status'], (envelope) => describeStatus(channel, envelope))
  register(['loop'], (envelope, args) => handleLoopCommand(channel, envelope, args))
}

function registerMemoryCommands(channel: ChannelBase) {
  channel.registerCommand('remember-channel', async (envelope, args) => {
    const text = args.trim()
    // Spaces alone count as no text and get the usage line, so nothing blank is remembered.
    if (text) await handleChannelMemoryIntent(channel, envelope, { kind: 'remember', text })
    else await channel.reply(envelope, 'Usage: /remember-channel <text>')
    return true
  })
  channel.registerCommand('channel-memory', async (envelope) => {
    await handleChannelMemoryIntent(channel, envelope, { kind: 'list' })
    return true
  })
  channel.registerCommand('forget-channel', async (envelope, args) => {
    // Case and outer spaces don't matter, but the word must stand alone: " Confirm " clears the
    // memory, "confirm please" only brings the hint.
    if (args.trim().toLowerCase() === 'confirm')
      await handleChannelMemoryIntent(
        channel,
        envelope,
        { kind: 'clear_confirm' },
        { skipPendingClear: true },
      )
    else
      await channel.reply(
        envelope,
        'This clears channel memory for this chat. Re-send with "confirm" (e.g. /forget-channel confirm) to proceed.',
      )
    return true
  })
}
