/*
 * Carries out the slash commands that people write in a chat and sends the answers through the
 * adapter the message came from. `handleCommand` looks the first word up in a table and reports
 * whether it was a command; `handle` answers whatever else arrives in a chat without a session.
 * Commands that need a session are wrapped by `forBoundChats`, which looks at the binding store
 * for each message. `/new`, `/bind` and `/pair` all end in the private `bind`, which moves the
 * chat. The only state kept here is the list each chat was last offered, so that a number in
 * `/bind 2` means what the user saw.
 */
import { cutText } from '@lumet/core/cut-text'
import { errorText } from '@lumet/core/error-text'
import { toHalfWidth } from '@lumet/core/half-width'
import type { BindingStore } from '../bindings/binding-store'
import type { IncomingMessage, MessagingAdapter } from '../messaging-adapter'
import type { MessagingLogger } from '../messaging-logger'
import type { ChatSession, ListedSession, MessagingSessions } from '../messaging-sessions'
import type { PairingConsumer } from '../pairing/pairing-codes'

const RECENT_SESSIONS = 10
const MAX_LABEL_LENGTH = 30
/**
 * Counted in UTF-8 bytes, as Telegram counts the data of a button. The prefix `bind:` takes 5 of
 * them, which leaves 59 for the session id.
 */
const MAX_BUTTON_ID_BYTES = 64

const UNBOUND_NOTICE = `No session bound to this chat.

/pair <code> — redeem a pairing code from the app
/help — show all commands`

/** A drive may be away, too, or the session's file locked. */
export const DELETED_NOTICE = `The session of this chat was deleted, or can't be reached now.

/new [name] — start a new session
/bind [session] — switch to another session`

const HELP = `/pair <code> — connect this chat to a session, with a code from the app
/new [name] — start a new session
/bind [session] — switch to another session
/status — show what this chat is connected to
/stop — stop the running answer
/unbind — disconnect this chat
/help — show this list`

type Command = (adapter: MessagingAdapter, message: IncomingMessage) => Promise<unknown>

/**
 * The slash commands of the chats of one workspace. A chat gets its first session by a pairing code only; the other
 * commands move it on from there.
 */
export class Commands {
  /** What each chat was shown last, whose numbers it may answer with. A new session would move them all. */
  private readonly offered = new Map<string, ListedSession[]>()

  constructor(
    private readonly sessions: MessagingSessions,
    private readonly bindings: BindingStore,
    private readonly workspaceId: string,
    private readonly pairing: PairingConsumer | undefined,
    private readonly log: MessagingLogger,
  ) {}

  /**
   * `/unbind` and `/stop` aren't wrapped because they have their own words for a chat without a
   * session, and `/pair` and `/help` must work there.
   */
  private readonly commands: Record<string, Command> = {
    '/new': this.forBoundChats((adapter, message) => this.handleNew(adapter, message)),
    '/bind': this.forBoundChats((adapter, message) => this.handleBind(adapter, message)),
    '/pair': (adapter, message) => this.handlePair(adapter, message),
    '/unbind': (adapter, message) => this.handleUnbind(adapter, message),
    '/help': (adapter, { channelId }) => adapter.sendText(channelId, HELP),
    '/status': this.forBoundChats((adapter, message) => this.handleStatus(adapter, message)),
    '/stop': (adapter, message) => this.handleStop(adapter, message),
  }

  /** False when the message is no chat command. */
  async handleCommand(adapter: MessagingAdapter, message: IncomingMessage): Promise<boolean> {
    const text = message.text.trim()
    if (!text.startsWith('/')) return false
    // Case doesn't matter: "/New Sales" gives `/new`. The argument is taken from the full text
    // later, with its case kept.
    const word = text.split(/\s/, 1)[0]!.toLowerCase()
    const { platform, channelId, senderId } = message
    const ids = { workspaceId: this.workspaceId, platform, channelId, senderId }
    this.log.info('handling chat command', { event: 'command_received', ...ids, command: word })
    // Own keys only, so nothing inherited from `Object.prototype` is taken for a command. An
    // unknown word such as `/compact` gives false, which leaves the message to the caller.
    const command = Object.hasOwn(this.commands, word) ? this.commands[word] : undefined
    await command?.(adapter, message)
    return command !== undefined
  }

  /** Answers what else is written in a chat without a session. */
  async handle(adapter: MessagingAdapter, message: IncomingMessage): Promise<void> {
    // Without a word boundary, "/pair123456" gets here as well. `handleCommand` doesn't know that
    // word, but `getArgument` strips only the slash and the letters and so still finds 123456.
    if (/^\s*\/pair/i.test(message.text)) return this.handlePair(adapter, message)
    // There, the account is the user's own: whoever just writes means them, and would get the notice in their name.
    if (adapter.platform === 'whatsapp' && !message.text.trim().startsWith('/')) return
    await adapter.sendText(message.channelId, UNBOUND_NOTICE)
  }

  private forBoundChats(command: Command): Command {
    // The binding is looked up when the message comes, not when the table is built, so a chat that
    // was paired a moment ago gets through.
    return (adapter, message) =>
      this.bindings.findByChannel(adapter.platform, message.channelId)
        ? command(adapter, message)
        : adapter.sendText(message.channelId, UNBOUND_NOTICE)
  }

  private async handleNew(adapter: MessagingAdapter, message: IncomingMessage): Promise<void> {
    const { workspaceId } = this
    const { platform, channelId } = message
    try {
      // A bare `/new` has an empty argument, which is passed on as no name at all.
      const session = await this.sessions.createSession(workspaceId, getArgument(message) || undefined)
      // Binds before it says so. When the binding can't be stored this raises, and the chat reads
      // of a failure instead of a connection that doesn't exist.
      this.bind(message, session.id)
      const text = `Created "${session.name || session.id}" — you're connected. Just type to start.`
      await adapter.sendText(channelId, text)
      const ids = { workspaceId, sessionId: session.id, platform, channelId }
      this.log.info('session created and bound from chat', { event: 'session_created_from_chat', ...ids })
    } catch (error) {
      const meta = { event: 'session_create_failed', workspaceId, platform, channelId, error }
      this.log.error('failed to create session from chat', meta)
      await adapter.sendText(channelId, `Failed to create session: ${errorText(error) || 'Unknown error'}`)
    }
  }

  private async handleBind(adapter: MessagingAdapter, message: IncomingMessage): Promise<void> {
    const { workspaceId } = this
    const { platform, channelId } = message
    const argument = getArgument(message)
    // The platform is part of the key because two platforms may use the same channel id.
    const chat = `${platform} ${channelId}`
    const recent = await this.getRecentSessions()
    if (!argument) {
      // Only a bare `/bind` replaces the remembered list. `/bind 2` leaves it alone, so a second
      // try with another number still refers to the same list.
      this.offered.set(chat, recent)
      return this.offerSessions(adapter, channelId, recent)
    }
    // A chat that was offered nothing since the program started is measured against the current
    // list.
    const session = this.resolveBindTarget(argument, this.offered.get(chat) ?? recent)
    if (!session) return void (await adapter.sendText(channelId, `Session not found: ${argument}`))
    this.bind(message, session.id)
    const ids = { workspaceId, sessionId: session.id, platform, channelId, bindArg: argument }
    this.log.info('chat bound to existing session', { event: 'chat_bound', ...ids })
    await adapter.sendText(channelId, `Bound to "${session.name || session.id}"`)
  }

  private async offerSessions(
    adapter: MessagingAdapter,
    channelId: string,
    recent: ListedSession[],
  ): Promise<void> {
    const { inlineButtons, maxButtons } = adapter.capabilities
    if (recent.length === 0) {
      await adapter.sendText(channelId, 'No sessions found. Use /new to create one.')
    } else if (inlineButtons) {
      // Names are compared within all recent sessions, not only those that fit on buttons. The
      // start time is added after the cut, so a long name can't push it out.
      const buttons = recent.slice(0, maxButtons).map((session) => ({
        id: `bind:${session.id}`,
        label: cutText(nameOf(session), MAX_LABEL_LENGTH) + describeStart(session, recent),
      }))
      // The platform would refuse them all for one.
      const fitting = buttons.filter(({ id }) => Buffer.byteLength(id) <= MAX_BUTTON_ID_BYTES)
      // Sessions whose id is too long for a button are written out as a command to type, with the
      // prefix taken off again.
      const others = buttons.filter((button) => !fitting.includes(button))
      const lines = others.map(({ id, label }) => `${label}: /bind ${id.slice('bind:'.length)}`)
      await adapter.sendButtons(channelId, ['Recent sessions:', ...lines].join('\n'), fitting)
    } else {
      // Counts from 1 in the order of `recent`, the same list that `handleBind` remembered, and
      // `resolveBindTarget` subtracts the 1 again.
      const lines = recent.map(
        (session, i) =>
          `${i + 1}. ${nameOf(session)}${describeStart(session, recent)} (${shorten(session.id)})`,
      )
      const hint = 'Use /bind <number> to connect, or /bind <session-id> if you already know it.'
      await adapter.sendText(channelId, ['Recent sessions:', ...lines, '', hint].join('\n'))
    }
  }

  /** The newest first. */
  private async getRecentSessions(): Promise<ListedSession[]> {
    const sessions = await this.sessions.listSessions(this.workspaceId)
    // `filter` makes a new array, so the sort doesn't reorder the one that `listSessions` gave.
    // Sessions without a last message count as 0 and come last.
    return sessions
      .filter(({ isArchived, hidden }) => !isArchived && !hidden)
      .sort((a, b) => (b.lastMessageAt ?? 0) - (a.lastMessageAt ?? 0))
      .slice(0, RECENT_SESSIONS)
  }

  private resolveBindTarget(argument: string, shown: ListedSession[]): ChatSession | undefined {
    const number = toHalfWidth(argument)
    // A number outside the list, such as 0 or 3 of two, picks nothing, and the argument is then
    // tried as a session id. A picked session is looked up again by its id, because it may be gone
    // since it was shown.
    const picked = /^[0-9]+$/.test(number) ? shown[Number(number) - 1] : undefined
    return this.sessions.findSession(this.workspaceId, picked?.id ?? argument)
  }

  private async handlePair(adapter: MessagingAdapter, message: IncomingMessage): Promise<void> {
    const { platform, channelId } = message
    await adapter.sendText(channelId, this.pair(platform, message))
  }

  /** Gives the answer. */
  private pair(platform: IncomingMessage['platform'], message: IncomingMessage): string {
    const { workspaceId, pairing } = this
    const { channelId, senderId } = message
    if (!pairing) return 'Pairing is not available in this build.'
    // Comes before the code is looked at, so a sender over the limit gets the same answer for a
    // right code as for a wrong one.
    if (!pairing.canConsume(platform, senderId)) {
      const meta = { event: 'pairing_consume_rate_limited', workspaceId, platform, channelId, senderId }
      this.log.warn('pairing consume rate limit hit', meta)
      return '⏳ Too many pairing attempts. Try again in a minute.'
    }
    // Takes full-width digits and codes with a gap: "１２３ 456" becomes 123456.
    const code = toHalfWidth(getArgument(message)).replace(/\s/g, '')
    if (!/^[0-9]{6}$/.test(code)) {
      return 'Usage: /pair <6-digit code>\n\nGenerate a code from the session menu in the Orvan Code app.'
    }
    const entry = pairing.consume(platform, code)
    if (!entry) return 'Invalid or expired pairing code.'
    // The session may have been deleted after the code was made. The code has been handed to
    // `consume` by then.
    const session = this.sessions.findSession(workspaceId, entry.sessionId)
    if (!session) return 'Session no longer exists.'
    this.bind(message, session.id)
    const ids = { workspaceId, sessionId: session.id, platform, channelId }
    this.log.info('pairing code redeemed', { event: 'pairing_redeemed', ...ids })
    return `✅ Paired with "${session.name || session.id}". You can start chatting now.`
  }

  private async handleUnbind(adapter: MessagingAdapter, { channelId }: IncomingMessage): Promise<void> {
    const wasBound = this.bindings.unbind(adapter.platform, channelId)
    const text = wasBound ? 'Disconnected from session.' : 'No session is bound to this chat.'
    await adapter.sendText(channelId, text)
  }

  private async handleStatus(adapter: MessagingAdapter, { channelId }: IncomingMessage): Promise<void> {
    // Can't be undefined: `forBoundChats` found the binding in the same synchronous run, and
    // nothing is awaited before this line.
    const { sessionId, config } = this.bindings.findByChannel(adapter.platform, channelId)!
    // Until they have been listed once, sessions have no names.
    await this.sessions.listSessions(this.workspaceId).catch(() => {})
    // The name is only a convenience, so a failed listing is ignored; it is this lookup that
    // decides whether the session counts as deleted.
    const session = this.sessions.findSession(this.workspaceId, sessionId)
    if (!session) return void (await adapter.sendText(channelId, DELETED_NOTICE))
    const lines = [
      `Bound to "${session.name || shorten(sessionId)}"`,
      `Approval: ${config.approvalChannel}`,
      `Response mode: ${config.responseMode}`,
    ]
    await adapter.sendText(channelId, lines.join('\n'))
  }

  private async handleStop(adapter: MessagingAdapter, { channelId }: IncomingMessage): Promise<void> {
    const binding = this.bindings.findByChannel(adapter.platform, channelId)
    if (!binding) return void (await adapter.sendText(channelId, 'No session bound.'))
    // A refusal to cancel isn't treated as an error; the chat is told that there was nothing to
    // stop.
    const isStopped = await this.sessions.cancelProcessing(binding.sessionId).then(
      () => true,
      () => false,
    )
    await adapter.sendText(channelId, isStopped ? 'Stopped.' : 'Nothing to stop.')
  }

  /**
   * Adapters report one-to-one chats only, so the sender's name serves as the name of the chat.
   */
  private bind({ platform, channelId, senderName }: IncomingMessage, sessionId: string): void {
    const { workspaceId } = this
    this.bindings.bind({ workspaceId, sessionId, platform, channelId, channelName: senderName })
  }
}

const nameOf = ({ id, name }: ListedSession): string => name || shorten(id)

/** For those of the same name: each morning's "Deliveries of today" is another one. */
function describeStart(session: ListedSession, shown: ListedSession[]): string {
  // The session itself is among those shown, so a count of 1 means that its name is unique.
  const isAlone = shown.filter((other) => nameOf(other) === nameOf(session)).length === 1
  if (isAlone || !session.createdAt) return ''
  const format = {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  } as const
  // Local time on a 24-hour clock, for example " (Jan 6, 06:00)" with its leading space, ready to
  // be put behind the name.
  return ` (${new Date(session.createdAt).toLocaleString('en', format)})`
}

/**
 * "/bind  Orders " gives "Orders", and a bare command gives an empty string.
 */
function getArgument({ text }: IncomingMessage): string {
  return text.trim().replace(/^\/[a-z]+\s*/i, '')
}

function shorten(sessionId: string): string {
  return sessionId.slice(0, 8)
}
