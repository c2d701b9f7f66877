/** Said to an edit: the figure of May would stand under a question that now says June. */
export const EDITS_COME_TOO_LATE = 'I answer what you wrote first. Please send the change as a new message.'

const MAX_KEPT = 1000

/** A message as the Bot API gives it. */
interface TelegramMessage {
  message_id: number
  chat: { id: number }
  text?: string
  caption?: string
}

const keyOf = ({ chat, message_id }: TelegramMessage) => `${chat.id} ${message_id}`
const textOf = ({ text, caption }: TelegramMessage) => text ?? caption ?? ''

/** The newest questions, as they were written. Telegram also reports edits that change nothing a bot can see. */
export class AskedTexts {
  private readonly texts = new Map<string, string>()

  add(message: TelegramMessage): void {
    this.texts.set(keyOf(message), textOf(message))
    const [oldest] = this.texts.keys()
    if (this.texts.size > MAX_KEPT) this.texts.delete(oldest!)
  }

  /** Whether the edit changes a question; false for what was never one. */
  isChangedBy(edited: TelegramMessage): boolean {
    const asked = this.texts.get(keyOf(edited))
    if (asked === undefined || asked === textOf(edited)) return false
    this.add(edited)
    return true
  }
}
