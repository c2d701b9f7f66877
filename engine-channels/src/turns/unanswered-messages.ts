import { OpenMessages } from '@lumet/shared/utils/open-messages'
import type { ChannelBase } from '../base/channel-base'
import { isSessionTarget, type ChannelEnvelope, type SessionTarget } from '../envelope'
import { errorLine, logChannel } from '../text/channel-log'

const KILLED = 'The bot was stopped before it could answer your last message. Please send it again.'

interface OpenPlace extends SessionTarget {
  /** What the platform would not take from this bot any more. Without it, the answer was never finished. */
  answer?: string
}

/** What people have written and got no answer to yet. The disk says where that was, for the next start. */
export class UnansweredMessages {
  private readonly places = new Map<ChannelEnvelope, SessionTarget>()
  private readonly stored: OpenMessages<OpenPlace>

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

  /** For the next start, which may have another token. */
  keepAnswer({ channelName, senderId, chatId, threadId, isGroup }: SessionTarget, answer: string): void {
    this.stored.add({ channelName, senderId, chatId, ...(threadId && { threadId }), isGroup, answer })
  }

  /** Gives each answer that was kept to `tell`, and each chat in which a killed program has left somebody without one. */
  async endOld(tell: (place: SessionTarget, answer?: string) => Promise<void>): Promise<void> {
    const old = this.stored.takeOld()
    const places = old.filter((place) => isSessionTarget(place))
    for (const place of places) if (place.answer) await tell(place, place.answer)
    for (const place of onePerChat(places.filter(({ answer }) => !answer))) await tell(place)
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
  return channel.unanswered.endOld(async (place, text = KILLED) => {
    const isPushed = channel.supportsProactiveSend() && channel.supportsProactiveTarget(place)
    try {
      await (isPushed ? channel.pushProactive(place, text) : channel.reply(place, text))
    } catch (error) {
      logChannel(channel, `a chat could not get its answer, or hear that none will come: ${errorLine(error)}`)
    }
  })
}
