import { OpenMessages } from '@lumet/shared/utils/open-messages'
import type { ChannelBase } from '../base/channel-base'
import { isSessionTarget, type ChannelEnvelope, type SessionTarget } from '../envelope'
import { errorLine, logChannel } from '../text/channel-log'

const KILLED = 'The bot was stopped before it could answer your last message. Please send it again.'

/** What people have written and got no answer to yet. The disk says where that was, for the next start. */
export class UnansweredMessages {
  private readonly places = new Map<ChannelEnvelope, SessionTarget>()
  private readonly stored: OpenMessages<SessionTarget>

  constructor(path: string) {
    this.stored = new OpenMessages(path)
  }

  add(envelope: ChannelEnvelope): void {
    const { channelName, senderId, chatId, threadId, isGroup } = envelope
    const place = { channelName, senderId, chatId, ...(threadId && { threadId }), isGroup }
    this.places.set(envelope, place)
    this.stored.add(place)
  }

  remove(envelope: ChannelEnvelope): void {
    this.stored.remove(this.places.get(envelope))
    this.places.delete(envelope)
  }

  all(): ChannelEnvelope[] {
    return [...this.places.keys()]
  }

  /** Gives each chat to `tell` in which a killed program has left somebody without an answer. */
  async endOld(tell: (place: SessionTarget) => Promise<void>): Promise<void> {
    const old = this.stored.takeOld()
    for (const place of onePerChat(old.filter(isSessionTarget))) await tell(place)
    for (const place of old) this.stored.remove(place)
  }
}

export function onePerChat<Place extends Pick<SessionTarget, 'chatId' | 'threadId'>>(
  places: Place[],
): Place[] {
  return [...new Map(places.map((place) => [JSON.stringify([place.chatId, place.threadId]), place])).values()]
}

/** For a channel that has just been connected. Never fails. */
export function tellOfKilledTurns(channel: ChannelBase): Promise<void> {
  return channel.unanswered.endOld(async (place) => {
    const isPushed = channel.supportsProactiveSend() && channel.supportsProactiveTarget(place)
    try {
      await (isPushed ? channel.pushProactive(place, KILLED) : channel.reply(place, KILLED))
    } catch (error) {
      logChannel(channel, `a chat could not be told that its answer will not come: ${errorLine(error)}`)
    }
  })
}
