import { OpenMessages } from '@lumet/shared/utils/open-messages'
import type { ChannelBase } from '../base/channel-base'
import { isSessionTarget, type ChannelEnvelope, type ChatPlace, type SessionTarget } from '../envelope'
import { errorLine, logChannel } from '../text/channel-log'
import { quoteQuestion } from './name-question'

const KILLED =
  'The bot was stopped before it could answer. Please send it again, and have the bot see first what of it is done already.'

interface OpenPlace extends SessionTarget {
  /** What the platform would not take from this bot any more. Without it, the answer was never finished. */
  answer?: string
  /** What a group has asked. */
  question?: string
}

/** What people have written and got no answer to yet. The disk says where that was, for the next start. */
export class UnansweredMessages {
  private readonly places = new Map<ChannelEnvelope, OpenPlace>()
  private readonly stored: OpenMessages<OpenPlace>

  constructor(path: string) {
    this.stored = new OpenMessages(path)
  }

  add(envelope: ChannelEnvelope): void {
    const { channelName, senderId, chatId, threadId, isGroup } = envelope
    const place = {
      channelName,
      senderId,
      chatId,
      ...(threadId && { threadId }),
      isGroup,
      question: questionIn(envelope),
    }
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
  async endOld(tell: (place: SessionTarget, text: string) => Promise<void>): Promise<void> {
    const old = this.stored.takeOld()
    const places = old.filter((place) => isSessionTarget(place))
    for (const place of places) if (place.answer) await tell(place, place.answer)
    const told = tellEachChat(
      places.filter(({ answer }) => !answer),
      KILLED,
    )
    for (const { place, text } of told) await tell(place, text)
    for (const place of old) this.stored.remove(place)
  }
}

/** Whoever had their answer in a group must not send their order again, nor somebody else take theirs for done. */
export const questionIn = (envelope: ChannelEnvelope): string | undefined =>
  envelope.isGroup ? quoteQuestion(envelope) : undefined

/** What each chat is told, once, with all that was asked there. */
export function tellEachChat<Place extends ChatPlace & { question?: string }>(
  places: Place[],
  text: string,
): { place: Place; text: string }[] {
  const chats = new Map<string, Place[]>()
  for (const place of places) {
    const key = JSON.stringify([place.chatId, place.threadId])
    chats.set(key, [...(chats.get(key) ?? []), place])
  }
  return [...chats.values()].map((all) => ({
    place: all[0]!,
    text: [...all.flatMap(({ question }) => (question ? [`> ${question}`] : [])), text].join('\n\n'),
  }))
}

/** For a channel that has just been connected. Never fails. */
export function tellOfKilledTurns(channel: ChannelBase): Promise<void> {
  return channel.unanswered.endOld(async (place, text) => {
    const isPushed = channel.supportsProactiveSend() && channel.supportsProactiveTarget(place)
    try {
      await (isPushed ? channel.pushProactive(place, text) : channel.reply(place, text))
    } catch (error) {
      logChannel(channel, `a chat could not get its answer, or hear that none will come: ${errorLine(error)}`)
    }
  })
}
