import { setTimeout as wait } from 'node:timers/promises'

/** The parts of one question come within moments of each other. */
const QUIET_MS = 600
/** Telegram's apps cut a longer text than 4096 letters into several, in the second half of that room. */
const SHORTEST_CUT_TEXT = 2048
/** After a sleep, what was written in hours comes at once. */
const FARTHEST_APART_S = 60

/** A message as the Bot API gives it. */
interface TelegramMessage {
  message_id: number
  date: number
  chat: { id: number }
  from?: { id: number }
  /** Who writes in the name of a channel has one account with all others who do. */
  sender_chat?: { id: number }
  text?: string
  media_group_id?: string
}

interface Question<Message> {
  messages: Message[]
  handled: Promise<void>
  /** Ends when all its parts are there, and all that came before. */
  gathered?: Promise<unknown>
}

/** The same for all parts. Commands never wait. */
function idOf(message: TelegramMessage): string {
  const { media_group_id, text } = message
  return media_group_id ?? (text && !text.startsWith('/') ? idOfText(message) : '')
}

async function waitForRest({ messages }: Question<unknown>): Promise<void> {
  for (let count = 0; count < messages.length;) {
    count = messages.length
    await wait(QUIET_MS)
  }
}

const idOfText = ({ chat, from, sender_chat }: TelegramMessage) =>
  `text of ${(sender_chat ?? from)?.id} in ${chat.id}`

/**
 * Pictures that are sent together come as a message each, of which one has the caption, and a long text comes in pieces:
 * they are one question.
 */
export class MessageParts<Message extends TelegramMessage> {
  private readonly open = new Map<string, Question<Message>>()
  /** By their first messages. */
  private readonly questions = new WeakMap<Message, Question<Message>>()

  /** Handles a question's first message. The others are only done when that is. */
  join(message: Message | undefined, handle: () => Promise<void>): Promise<void> {
    if (!message) return handle()
    const id = idOf(message)
    // What follows a command is meant for itself: that may have led the chat to another session.
    if (message.text?.startsWith('/')) this.open.delete(idOfText(message))
    const known = id && this.open.get(id)
    if (known && message.date - known.messages.at(-1)!.date <= FARTHEST_APART_S) {
      // After a crash, Telegram may bring again what the disk has kept.
      if (!known.messages.some(({ message_id }) => message_id === message.message_id))
        known.messages.push(message)
      return known.handled
    }
    if (!id || (message.text?.length ?? Infinity) < SHORTEST_CUT_TEXT) return handle()
    const question: Question<Message> = { messages: [message], handled: Promise.resolve() }
    this.open.set(id, question)
    this.questions.set(message, question)
    question.handled = handle().finally(() => this.close(id, question))
    return question.handled
  }

  /** All that belongs to the message, itself first. What its sender wrote before has been given by then. */
  async gather(message: Message): Promise<Message[]> {
    const question = this.questions.get(message)
    const isCommand = message.text?.startsWith('/')
    const before = [...this.open.values()].flatMap(({ messages: [first], gathered }) =>
      gathered && !isCommand && idOfText(first!) === idOfText(message) ? gathered : [],
    )
    if (!question) {
      await Promise.all(before)
      return [message]
    }
    await (question.gathered = Promise.all([waitForRest(question), ...before]))
    // One that comes later stands for itself.
    this.close(idOf(message), question)
    return question.messages
  }

  private close(id: string, question: Question<Message>): void {
    if (this.open.get(id) === question) this.open.delete(id)
  }
}
