/*
 * Connects one Telegram bot to the agent, with grammY fetching the updates. An incoming message
 * waits for the parts that belong to it, is checked against the access rules, gets its files and
 * goes on to the base class as an envelope. Outgoing text of all kinds takes one way: Markdown
 * becomes HTML, is cut into pieces and falls back to plain text where Telegram refuses the markup.
 * A group that has become a supergroup keeps its old id inside, which is translated when a message
 * is read and when a request is sent. Polling and the bot's own name exist after `connect`, but
 * sending works before it.
 */
import { errorText } from '@lumet/core/error-text'
import { hideSecrets } from '@lumet/shared/utils/hide-secrets'
import { readLimited } from '@lumet/shared/utils/read-limited'
import { AskedTexts, EDITS_COME_TOO_LATE } from '@lumet/shared/utils/telegram-edits'
import { withOrigin } from '@lumet/shared/utils/telegram-forwards'
import { MessageParts } from '@lumet/shared/utils/telegram-message-parts'
import { sendPatiently, WITHOUT_PREVIEWS } from '@lumet/shared/utils/telegram-sending'
import { nameUnread } from '@lumet/shared/utils/telegram-unread'
import { Bot, GrammyError } from 'grammy'
import type { Message } from 'grammy/types'
import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import { isTerminalTaskLifecycleType, type TaskLifecycleEvent } from '../base/task-lifecycle'
import type { ChannelBridge } from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope, ChatPlace, SessionTarget } from '../envelope'
import { fetchThrough, type Fetch } from '../media/fetch-through'
import { saveInboundFile } from '../media/inbound-files'
import { sanitizeLogText } from '../text/sanitize-text'
import { markdownToTelegramHtml } from './markdown-html'
import { buildEnvelope, isForOtherBot, joinTexts, topicOf, type TelegramBot } from './message-envelope'
import { MovedGroups } from './moved-groups'
import { findFile, type OfferedFile } from './offered-file'
import { htmlToPlainText, splitHtml } from './split-html'
import { TypingStatus } from './typing-status'

const PUBLIC_API = 'https://api.telegram.org'
const DOWNLOAD_TIMEOUT_MS = 60_000
const POLL_AGAIN_MS = 30_000

const TELEGRAM_START_MESSAGE = [
  'Orvan Code Telegram bot',
  '',
  'Send any message to chat with Orvan Code.',
  'Use /new to start a fresh conversation.',
  'Use /cancel to stop a running request.',
  'Use /help to see available commands.',
].join('\n')

const TELEGRAM_BOT_COMMANDS = [
  { command: 'start', description: 'Show quick-start help' },
  { command: 'help', description: 'Show available commands' },
  { command: 'new', description: 'Start a fresh conversation' },
  { command: 'cancel', description: 'Cancel the running request' },
  { command: 'status', description: 'Show session info' },
]

export interface TelegramConfig extends ChannelConfig {
  token: string
  /** Where the Bot API is served; the public one when absent. */
  apiRoot?: string
}

/** One Telegram bot, whose messages are fetched by long polling. */
export class TelegramChannel extends ChannelBase<TelegramConfig> {
  private readonly apiRoot: string
  private readonly fetch: Fetch
  /**
   * Replaced on each connect, so code that runs later reads the field anew or compares its bot
   * with it.
   */
  private bot: Bot
  private me: TelegramBot
  private nextPoll: NodeJS.Timeout | undefined
  private readonly movedGroups: MovedGroups
  /**
   * Shared by the handler, which joins messages as they arrive, and by `receive`, which gathers
   * what belongs to one of them.
   */
  private readonly parts = new MessageParts<Message>()
  private readonly asked = new AskedTexts()
  private readonly typing = new TypingStatus((chatId) => {
    // Takes the bot of the moment, so typing goes on after a reconnect. The status is a courtesy:
    // when it can't be sent, that is not even logged.
    this.bot.api.sendChatAction(chatId, 'typing').catch(() => {})
  })

  constructor(name: string, config: TelegramConfig, bridge: ChannelBridge, options?: ChannelOptions) {
    super(name, config, bridge, options)
    // An empty setting counts as absent. Slashes at the end go, because paths are appended with
    // one of their own.
    this.apiRoot = (config.apiRoot || PUBLIC_API).replace(/\/+$/, '')
    this.fetch = fetchThrough(this.proxy)
    this.movedGroups = new MovedGroups(name, this.config.groups)
    // Must come after `apiRoot` is set, which it reads at once. There is a bot before `connect` so
    // that kept answers can be sent without polling.
    this.bot = this.createBot()
    // Id and name are unknown until `connect` has asked for them. Until then commands are shown
    // without a mention.
    this.me = { channelName: name, id: 0, username: '' }
    this.registerCommand('start', async (envelope) => {
      await this.reply(envelope, TELEGRAM_START_MESSAGE)
      return true
    })
    this.registerCancelCommand()
  }

  async connect(): Promise<void> {
    // A bot that was stopped takes no handlers any more.
    this.bot = this.createBot()
    const { bot } = this
    // Comes first so that a wrong token makes `connect` fail before anything listens.
    const botInfo = await bot.api.getMe()
    // Given this, grammY does not ask for it a second time when polling starts.
    bot.botInfo = botInfo
    // Has to be set before polling, since mentions and commands for other bots are told apart by
    // it.
    this.me = { channelName: this.name, id: botInfo.id, username: botInfo.username ?? '' }
    try {
      await bot.api.setMyCommands(TELEGRAM_BOT_COMMANDS)
    } catch (error) {
      // The bot understands its commands without the menu, so a failure here does not stop the
      // connect.
      this.log(`Failed to register bot commands: ${this.describe(error)}`)
    }
    // Must be registered before the handlers below, as grammY runs them in this order. It changes
    // the message itself: a contact, say, gets a text here and then passes the filter for texts.
    bot.use(({ msg }, next) => {
      nameUnread(msg)
      return next()
    })
    // The library waits for each handler: one person's large file must not keep the others waiting.
    bot.on(
      [
        'message:text',
        'message:photo',
        'message:document',
        'message:voice',
        'message:video',
        'message:audio',
      ],
      ({ message }) => void this.parts.join(message, () => this.receive(message)),
    )
    bot.on('edited_message', ({ editedMessage }) => this.refuseEdit(editedMessage))
    // The notice comes in the old group, so `chat.id` is the id that settings and sessions keep,
    // and `newId` the one Telegram uses from now on.
    bot.on('message:migrate_to_chat_id', ({ message: { chat, migrate_to_chat_id: newId } }) =>
      this.movedGroups.note(String(chat.id), String(newId)),
    )
    // Without this, one failed handler ends the polling.
    bot.catch(({ error }) => this.log(`Error handling message: ${this.describe(error)}`))
    // What was written while nobody listened is old by now.
    this.poll(bot, true)
  }

  async disconnect(): Promise<void> {
    // Otherwise a poll that was put off after a conflict would start the bot again after it was
    // stopped.
    clearTimeout(this.nextPoll)
    this.typing.stopAll()
    try {
      // Stopping also confirms the last update to Telegram, a request that can fail. That must not
      // keep the caller from finishing.
      await this.bot.stop()
    } catch (error) {
      this.log(`The last update could not be confirmed: ${this.describe(error)}`)
    }
  }

  private createBot(): Bot {
    // The library's own `fetch` knows its abort signals by the name of their class, which bundling changes.
    const fetchForBot = (url: string, { signal, ...options }: RequestInit) => {
      const abort = new AbortController()
      signal?.addEventListener('abort', () => abort.abort())
      // A signal that was aborted earlier fires no event any more, so its state has to be looked
      // at as well.
      if (signal?.aborted) abort.abort()
      return this.fetch(url, { ...options, signal: abort.signal })
    }
    const bot = new Bot(this.config.token, { client: { apiRoot: this.apiRoot, fetch: fetchForBot as never } })
    // Wraps each API call of this bot. Later spreads win: a payload can override the default for
    // previews, and the translated chat id replaces the one in the payload.
    bot.api.config.use(async (call, method, payload, signal) => {
      const send = (more: object = {}) =>
        sendPatiently(method, () => call(method, { ...WITHOUT_PREVIEWS, ...payload, ...more }, signal))
      // Calls without a chat, such as `getUpdates`, get an empty string here and go out with their
      // payload as it is.
      const chatId = 'chat_id' in payload ? String(payload.chat_id) : ''
      const answer = await send(chatId ? { chat_id: this.movedGroups.toTelegramId(chatId) } : {})
      // The group has moved while nobody listened.
      const movedTo = answer.ok ? undefined : answer.parameters?.migrate_to_chat_id
      if (!movedTo) return answer
      // What it has talked about since under its new id goes on there.
      if (!this.hasConversations(String(movedTo))) this.movedGroups.note(chatId, String(movedTo))
      // Names the new id outright, since the move may not have been noted. The outcome of this
      // second try is returned as it is.
      return send({ chat_id: movedTo })
    })
    return bot
  }

  private hasConversations(chatId: string): boolean {
    // The channel's name is compared too, because the same chat id may belong to a session of
    // another channel.
    return this.router
      .getAll()
      .some(({ target }) => target.channelName === this.name && target.chatId === chatId)
  }

  /** The library goes on after failures of the network; it gives up when another program polls for the same bot. */
  private poll(bot: Bot, dropsPending: boolean) {
    bot.start({ drop_pending_updates: dropsPending }).catch((error: unknown) => {
      this.log(`Bot launch error: ${this.describe(error)}`)
      // By now a new connect may have put another bot in place. Polling with the old one as well
      // would set the two against each other.
      if (bot !== this.bot) return
      // Passes `false`, so what is written during the pause is still delivered; dropping is for
      // the first start alone.
      this.nextPoll = setTimeout(() => this.poll(bot, false), POLL_AGAIN_MS)
    })
  }

  /** Completes when what belongs to the message has come. Never fails. */
  private async receive(message: Message): Promise<void> {
    const chatId = String(message.chat.id)
    // Used for failures while reading and for those of the turn, which come after this method has
    // completed.
    const fail = (error: unknown) => {
      this.log(`Error handling message: ${this.describe(error)}`)
      this.apologize({ chatId, threadId: topicOf(message) })
    }
    try {
      const envelope = await this.read(await this.parts.gather(message))
      // Not awaited, because a turn can last long and the sender's next message, perhaps a cancel,
      // must get in meanwhile. The `try` around it no longer covers the turn, hence its own
      // `catch`.
      if (envelope) this.processInbound(envelope).catch(fail)
    } catch (error) {
      fail(error)
    }
  }

  private refuseEdit(edited: Message) {
    // Messages are remembered in `read` once they have passed the checks. An edit of a group
    // message that was not for the bot stays without a reply.
    if (!this.asked.isChangedBy(edited)) return
    this.reply({ chatId: String(edited.chat.id), threadId: topicOf(edited) }, EDITS_COME_TOO_LATE).catch(
      (error: unknown) => this.log(`An edit could not be answered: ${this.describe(error)}`),
    )
  }

  override async processInbound(envelope: ChannelEnvelope): Promise<void> {
    try {
      await super.processInbound(envelope)
    } catch (error) {
      // Started with the next token, the bot says that nothing came of the message.
      if (isRevoked(error)) this.unanswered.add(envelope)
      // Thrown on so that `receive` still logs it and tries to apologise.
      throw error
    }
  }

  /** What was sent as one, if its sender may write here. Only then is anything downloaded. */
  private async read(parts: Message[]): Promise<ChannelEnvelope | undefined> {
    // An album has its caption on one of its parts. That part stands for the whole, also for what
    // it replies to and where it was forwarded from.
    const main = parts.find(({ caption }) => caption) ?? parts[0]!
    const files = parts.map(findFile).filter((file) => file !== undefined)
    const { text, entities } = joinTexts(parts)
    // Comes before the access check, so a command such as `/who@Other_Bot` gets no reaction at
    // all, not even a refusal.
    if (isForOtherBot(text, entities, this.me)) return undefined
    // A photo without a caption goes through the checks as `(image)` rather than as an empty
    // message.
    const envelope = buildEnvelope(this.me, main, text || (files[0]?.placeholder ?? ''), entities)
    // Must happen before the check below, which would otherwise look for settings and session
    // under an id that the channel doesn't know the group by.
    envelope.chatId = this.movedGroups.toOwnId(envelope.chatId)
    envelope.text = withOrigin(envelope.text, main)
    if (!(await this.preflightInbound(envelope))) return undefined
    // Remembered after the check, so that an edit is answered just for messages that were let in.
    for (const part of parts) this.asked.add(part)
    // Until here, the placeholder stood for what is shown or named below.
    if (!text && files[0]?.type !== 'image') envelope.text = withOrigin('', main)
    // One after the other, so the attachments keep the order in which they were sent.
    for (const file of files) await this.addFile(envelope, file)
    // "Which order is this?" below a colleague's photo, which the bot was not asked about until now.
    const answered = main.reply_to_message && !text.startsWith('/') && findFile(main.reply_to_message)
    if (answered) await this.addFile(envelope, answered)
    return envelope
  }

  private async addFile(envelope: ChannelEnvelope, file: OfferedFile): Promise<void> {
    const { fileId, fileName, type, mimeType, kind, notice } = file
    try {
      // A failure here or while saving costs the message its file but not its delivery. It is
      // caught below, and the agent reads the notice if this kind of file has one.
      const content = await this.download(fileId)
      const attachment =
        type === 'image'
          ? { type, mimeType, data: content.toString('base64') }
          : { type, mimeType, fileName, filePath: await saveInboundFile(content, fileName) }
      envelope.attachments = [...(envelope.attachments ?? []), attachment]
    } catch (error) {
      this.log(`Failed to download ${kind}: ${this.describe(error)}`)
      if (notice) envelope.text += `\n\n${notice}`
    }
  }

  private async download(fileId: string): Promise<Buffer> {
    const { file_path } = await this.bot.api.getFile(fileId)
    // The token is part of this address, so an error that quotes it must go through `describe`
    // before it is logged.
    const url = `${this.apiRoot}/file/bot${this.config.token}/${file_path}`
    const response = await this.fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) })
    // `fetch` does not fail for a status such as 404. Without this, the error page would be taken
    // for the file.
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    return readLimited(response)
  }

  async sendMessage(chatId: string, text: string): Promise<void> {
    await this.send(chatId, text)
  }

  override async reply({ chatId, threadId }: ChatPlace, text: string): Promise<void> {
    await this.send(chatId, text, threadId)
  }

  override async sendResponseMessage(chatId: string, text: string, sessionId: string): Promise<void> {
    // Looked up before sending, because the turn may be over by the time a failed request returns.
    // It tells the topic and where a kept answer belongs.
    const turn = this.activePrompts.get(sessionId)
    try {
      await this.send(chatId, text, turn?.threadId)
    } catch (error) {
      // Without a turn there is no place to keep the answer for, and other errors are no matter of
      // the token. Both go to the caller.
      if (!turn || !isRevoked(error)) throw error
      this.log(`An answer waits for the next token: ${this.describe(error)}`)
      // The error ends here, so the turn counts as done and its sender gets no apology for an
      // answer that is still to come.
      this.unanswered.keepAnswer({ ...turn, channelName: this.name }, text)
    }
  }

  override addressCommand(command: string): string {
    return this.me.username ? `@${this.me.username} ${command}` : command
  }

  override async pushProactive({ chatId, threadId }: SessionTarget, text: string): Promise<void> {
    await this.send(chatId, text, threadId)
  }

  private async send(chatId: string, text: string, threadId?: string) {
    const thread = threadId ? { message_thread_id: Number(threadId) } : {}
    // Each piece waits for the one before it, so they arrive in order. An error that is thrown
    // leaves the remaining pieces unsent.
    for (const piece of splitHtml(markdownToTelegramHtml(text))) {
      try {
        await this.bot.api.sendMessage(chatId, piece, { ...thread, parse_mode: 'HTML' })
      } catch (error) {
        // Only markup that Telegram can't read is no reason to keep the text back.
        if (!(error instanceof GrammyError && error.error_code === 400)) throw error
        // Just this piece loses its markup; the next is tried as HTML again. Where the 400 had
        // another cause, such as an unknown chat, this request fails too and its error reaches the
        // caller.
        await this.bot.api.sendMessage(chatId, htmlToPlainText(piece), thread)
      }
    }
  }

  override supportsProactiveSend(): boolean {
    return true
  }

  override supportsProactiveTarget({ threadId }: SessionTarget): boolean {
    // `send` turns the thread into a number, and `'x'` would become `NaN`. No thread at all is
    // fine.
    return !threadId || /^\d+$/.test(threadId)
  }

  override onTaskLifecycle({ type, chatId, sessionId }: TaskLifecycleEvent): void {
    // Typing belongs to a chat and a session together. Events that neither start nor end a task
    // leave it as it is.
    if (type === 'started') this.typing.start(chatId, sessionId)
    else if (isTerminalTaskLifecycleType(type)) this.typing.stop(chatId, sessionId)
  }

  override onPromptEnd(chatId: string, sessionId: string): void {
    // Ends the typing with the prompt, without relying on a closing event of the task.
    this.typing.stop(chatId, sessionId)
  }

  override onSessionDied(sessionId: string): void {
    // No chat is given here, so typing is stopped by the session alone.
    this.typing.stopSession(sessionId)
    super.onSessionDied(sessionId)
  }

  private log(text: string) {
    console.error(`[Telegram:${this.name}] ${text}`)
  }

  /** The token stands in the address of every request, and so in some errors. */
  private describe(error: unknown): string {
    return sanitizeLogText(hideSecrets(errorText(error), [this.config.token]), 200)
  }
}

/** The bot has another token by now, or none. */
function isRevoked(error: unknown): boolean {
  // A failure of the network is no `GrammyError`, so a lost connection is not taken for a revoked
  // token.
  return error instanceof GrammyError && error.error_code === 401
}
