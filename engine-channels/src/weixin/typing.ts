import { getConfig, sendTyping, TypingStatus, type BotAccess } from './bot-api'

/** Users' tickets for showing them that the bot types. They last. */
const typingTickets = new Map<string, string>()

/** Shows users that the bot types while it works for them. */
export class WeixinTyping {
  private readonly activeTypingChats = new Set<string>()
  /** Changes when the channel is disconnected: what was asked for before no longer counts. */
  private connection = {}

  constructor(
    private readonly access: () => BotAccess,
    private readonly contextTokenOf: (userId: string) => string | undefined,
  ) {}

  start(chatId: string): void {
    if (this.activeTypingChats.has(chatId)) return
    this.activeTypingChats.add(chatId)
    const { connection } = this
    void this.setTyping(chatId, true).then((isShown) => {
      if (connection !== this.connection) return
      if (!isShown) this.activeTypingChats.delete(chatId)
      // The turn was over before the sign came on.
      else if (!this.activeTypingChats.has(chatId)) void this.setTyping(chatId, false)
    })
  }

  stop(chatId: string): void {
    if (this.activeTypingChats.delete(chatId)) void this.setTyping(chatId, false)
  }

  forgetAll(): void {
    this.connection = {}
    this.activeTypingChats.clear()
  }

  /** Gives whether the platform took it. A missing sign is no reason to complain. */
  private async setTyping(userId: string, isTyping: boolean): Promise<boolean> {
    try {
      const ticket = typingTickets.get(userId) ?? (await this.fetchTicket(userId))
      if (!ticket) return false
      const status = isTyping ? TypingStatus.TYPING : TypingStatus.CANCEL
      await sendTyping(this.access(), { ilink_user_id: userId, typing_ticket: ticket, status })
      return true
    } catch {
      return false
    }
  }

  private async fetchTicket(userId: string): Promise<string | undefined> {
    const { typing_ticket } = await getConfig(this.access(), userId, this.contextTokenOf(userId))
    if (typing_ticket) typingTickets.set(userId, typing_ticket)
    return typing_ticket
  }
}
