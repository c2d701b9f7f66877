/*
 * Asks the group's gate, then the direct chat's, then the sender's, and the first refusal ends it.
 * What is let in gets a usable time, the mark without which processInbound throws, and its place
 * in the arrival order. The result is a plain boolean, except for a sender who needs pairing: then
 * it is a promise of false, whether or not the notice went out.
 */
import type { ChannelBase } from '../base/channel-base'
import type { ChannelEnvelope } from '../envelope'
import { recordPendingGroupHistory } from '../history/group-history'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { writtenBefore } from '../text/written-before'

/** Whether a message may come in. Only whoever could be let in hears of a refusal. */
export function preflightInbound(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
): boolean | Promise<boolean> {
  const { chatId, senderId, senderName } = envelope
  const refuse = (reason: string) => {
    logChannel(channel, `refused a message (${reason}) of ${logId(senderId)} in chat ${logId(chatId)}`)
    return false
  }

  const group = channel.groupGate.check(envelope)
  if (!group.allowed) {
    // A missing mention is not logged as a refusal: the message is handed to the group's history,
    // as context for a later one.
    if (group.reason !== 'mention_required') return refuse(`group_${group.reason}`)
    recordPendingGroupHistory(channel, envelope)
    return false
  }
  const direct = channel.dmGate.check(envelope)
  if (!direct.allowed) return refuse(`dm_${direct.reason}`)

  const sender = channel.gate.check(senderId, senderName)
  if (sender.allowed) {
    // A platform's clock may go a little differently, and many tell whole seconds only.
    if (!envelope.writtenAt || !writtenBefore(envelope.writtenAt)) envelope.writtenAt = Date.now()
    channel.markPreflighted(envelope)
    channel.arrivals.add(envelope)
    return true
  }
  if (sender.pairingCode === undefined) return refuse('sender_denied')
  refuse('sender_pairing_required')
  return channel.onPairingRequired(chatId, sender.pairingCode).then(
    () => false,
    (error: unknown) => {
      console.error(`[Channel:${channel.name}] pairing notification failed: ${errorLine(error, 200)}`)
      return false
    },
  )
}
