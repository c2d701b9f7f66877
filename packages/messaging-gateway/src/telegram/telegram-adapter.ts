/*
 * Runs one Telegram bot by long polling: updates become the gateway's messages and button presses,
 * and the gateway's answers become Bot API calls. `initialize` installs the API transformer and
 * the middlewares, asks for the bot's identity, starts the runner and then replays what an earlier
 * run left open. An update passes the bookkeeping of open updates, the joining of message parts
 * and the order by chat before `receive` or `receivePress` hands it on. `stopPolling` is the
 * common way out for a poll that failed and a token that was revoked.
 */
import { run, sequentialize, type RunnerHandle } from '@grammyjs/runner'
import { errorText } from '@lumet/core/error-text'
import { failAfter } from '@lumet/core/time-limit'
import { hideSecrets } from '@lumet/shared/utils/hide-secrets'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { AskedTexts, EDITS_COME_TOO_LATE } from '@lumet/shared/utils/telegram-edits'
import { withOrigin } from '@lumet/shared/utils/telegram-forwards'
import { MessageParts } from '@lumet/shared/utils/telegram-message-parts'
import { nameUnread } from '@lumet/shared/utils/telegram-unread'
import { sendPatiently, WITHOUT_PREVIEWS } from '@lumet/shared/utils/telegram-sending'
import { removeOldTemporaries } from '@lumet/shared/utils/old-temporaries'
import { Bot, GrammyError, InputFile, type Api, type Context } from 'grammy'
import type { CallbackQuery, Message, Update } from 'grammy/types'
import { rm } from 'node:fs/promises'
import {
  MOVES,
  type AdapterCapabilities,
  type ButtonPress,
  type IncomingAttachment,
  type IncomingMessage,
  type InlineButton,
  type MessagingAdapter,
  type SentMessage,
} from '../messaging-adapter'
import { SILENT_LOGGER, type MessagingLogger } from '../messaging-logger'
import { botApiFetch } from './bot-api-fetch'
import { PUBLIC_API } from './bot-token'
import { describeError } from './describe-error'
import { downloadFile, FILE_PREFIX, findOfferedFile, MAX_ATTACHMENT_BYTES } from './telegram-files'

const START_TIMEOUT_MS = 10_000
/** Longer than the platform holds a poll open. */
const CALL_TIMEOUT_S = 60
const POLL_AGAIN_MS = 3000
const TAKEN_OVER = 'Another program uses this bot. Connect again to take it back.'
/**
 * Shaped like a refusal from the Bot API, so that the transformer can return it in place of
 * Telegram's own answer.
 */
const DISCONNECTED = { ok: false, error_code: 403, description: 'The chat was disconnected' } as const
/**
 * Matches the command as a whole word at the start, in any case: `/stop`, ` /Stop now` and
 * `/stop@name` match, `/stopped` doesn't.
 */
const STOP = /^\s*\/stop\b/i

export interface TelegramOptions {
  token: string
  apiRoot?: string
  logger?: MessagingLogger
  /** Where messages are kept until their session has them. */
  openUpdatesPath?: string
  /** Polling has ended by itself, and nothing comes in any more. */
  onStopped?: (reason: string) => void
}

/** One Telegram bot, whose messages are fetched by long polling. */
export class TelegramAdapter implements MessagingAdapter {
  readonly platform = 'telegram'
  readonly capabilities: AdapterCapabilities = {
    messageEditing: true,
    inlineButtons: true,
    maxButtons: 10,
    maxMessageLength: 4096,
    markdown: 'v2',
    webhookSupport: false,
  }
  private token = ''
  private apiRoot = PUBLIC_API
  private log: MessagingLogger = SILENT_LOGGER
  private bot: Bot | undefined
  private polling: RunnerHandle | undefined
  /**
   * `poll` puts the real function here. Until then a 401 shows only as the failed call itself.
   */
  private stopPolling: (error: unknown) => void = () => {}
  /**
   * Aborted by `destroy` and not renewed. It is handed to `sendPatiently`, and it tells `listen`
   * whether a failed update is still to be done.
   */
  private readonly end = new AbortController()
  private messageHandler: ((message: IncomingMessage) => Promise<void>) | undefined
  /**
   * Until `onMessage` brings the real check, no chat counts as known: no update is kept and no
   * file is fetched.
   */
  private isKnown: (channelId: string) => boolean = () => false
  /** By chat: the last message that stopped its session. */
  private readonly stops = new Map<number, number>()
  /** By chat. Telegram counts up what is written there, whoever writes. */
  private readonly newest = new Map<string, number>()
  private readonly parts = new MessageParts<Message>()
  private readonly asked = new AskedTexts()
  private buttonHandler: ((press: ButtonPress) => Promise<void>) | undefined

  /** Gives the bot's user name. Handlers must be there before: what was written meanwhile comes at once. */
  async initialize(options: TelegramOptions): Promise<string | undefined> {
    const { token, apiRoot, logger, openUpdatesPath, onStopped } = options
    if (!token) throw new Error('Telegram bot token is required')
    this.token = token
    this.apiRoot = apiRoot ?? PUBLIC_API
    this.log = logger ?? SILENT_LOGGER
    const bot = new Bot(token, {
      client: { apiRoot: this.apiRoot, fetch: botApiFetch as never, timeoutSeconds: CALL_TIMEOUT_S },
    })
    this.bot = bot
    // Wraps the API calls of this bot. `isKnown` is asked once up front and again whenever `send`
    // runs. A chat that wasn't known from the start still gets its answer, while one that lost its
    // session in between gets the made-up 403. The payload is spread last, so a call's own options
    // win over the defaults.
    bot.api.config.use(async (call, method, payload, signal) => {
      const chatId = 'chat_id' in payload ? String(payload.chat_id) : ''
      const wasKnown = this.isKnown(chatId)
      const send = async () =>
        // The app may have disconnected the chat while Telegram was out of reach.
        wasKnown && !this.isKnown(chatId)
          ? DISCONNECTED
          : call(method, { ...WITHOUT_PREVIEWS, ...payload }, signal)
      const answer = await sendPatiently(method, send, this.end.signal)
      // The token was revoked. The poll under way may hear of it much later, and answers would be lost until then.
      if (!answer.ok && answer.error_code === 401)
        this.stopPolling(new GrammyError(`Call to '${method}' failed!`, answer, method, payload))
      return answer
    })
    const openUpdates = new OpenMessages<Update>(openUpdatesPath)
    this.listen(bot, openUpdates)
    this.log.info('[telegram] initializing')
    void removeOldTemporaries(FILE_PREFIX)
    // With `drop_pending_updates: false`, what was written while the app was off stays in
    // Telegram's queue for the first poll. A failure is only logged, as there may be no webhook at
    // all.
    try {
      // Long polling is refused while a webhook stands.
      await startStep('deleteWebhook', bot.api.deleteWebhook({ drop_pending_updates: false }))
      this.log.info('[telegram] deleteWebhook ok')
    } catch (error) {
      this.log.warn('[telegram] deleteWebhook failed (non-fatal):', this.describe(error))
    }
    // Unlike the step before, this one must succeed: the bot can't handle updates without
    // `botInfo`, and a wrong token shows here. The error is made anew from its text, with the
    // token hidden.
    try {
      // The client's own `init` would try for ever.
      bot.botInfo = await startStep('bot.init', bot.api.getMe())
    } catch (error) {
      this.log.error('[telegram] bot.init failed:', this.describe(error))
      throw new Error(this.hide(errorText(error)))
    }
    const { username } = bot.botInfo
    this.log.info('[telegram] bot.init ok', { username })
    // `destroy` may have run while `getMe` was under way. A poll begun now would have nobody to
    // stop it.
    if (this.bot !== bot) return username
    this.poll(bot, onStopped)
    // Old updates take the same middlewares as polled ones, but aren't awaited, so `initialize`
    // doesn't wait for their handlers. `handleUpdate` called directly bypasses `bot.catch`, so
    // errors are caught here.
    for (const update of openUpdates.takeOld()) {
      bot
        .handleUpdate(update)
        .catch((error: unknown) => this.log.error('[telegram] update handler failed:', this.describe(error)))
    }
    return username
  }

  /**
   * The order matters. `end` is aborted first, so that a kept update whose handler fails from now
   * on stays on disk for the next start. `polling` is cleared before the runner stops, so that
   * `stopPolling` sees a mismatch and doesn't report a wanted end to `onStopped`.
   */
  async destroy(): Promise<void> {
    this.end.abort()
    const { polling } = this
    this.polling = undefined
    this.bot = undefined
    if (polling?.isRunning()) await polling.stop()
  }

  /**
   * Says that the runner is at work, not that Telegram can be reached: while it retries after a
   * network failure, this stays true.
   */
  isConnected(): boolean {
    return this.polling?.isRunning() ?? false
  }

  onMessage(
    handler: (message: IncomingMessage) => Promise<void>,
    isKnown: (channelId: string) => boolean,
  ): void {
    this.messageHandler = handler
    this.isKnown = isKnown
  }

  onButtonPress(handler: (press: ButtonPress) => Promise<void>): void {
    this.buttonHandler = handler
  }

  async sendText(channelId: string, text: string): Promise<SentMessage> {
    return this.toSent(channelId, await this.getApi().sendMessage(channelId, text))
  }

  async editMessage(channelId: string, messageId: string, text: string): Promise<void> {
    await this.getApi().editMessageText(channelId, Number(messageId), text)
  }

  /**
   * Compares with the highest id noted for the chat: with 12 noted, message 12 is the newest and
   * 11 isn't. Where nothing is noted, the comparison is with 0.
   */
  isNewest(channelId: string, messageId: string): boolean {
    return Number(messageId) >= (this.newest.get(channelId) ?? 0)
  }

  async deleteMessage(channelId: string, messageId: string): Promise<void> {
    await this.bot?.api.deleteMessage(channelId, Number(messageId)).catch(() => {})
  }

  /**
   * Puts each button in a row of its own. Its id travels as `callback_data`, for which Telegram
   * allows 64 bytes, and comes back as `buttonId` in `receivePress`.
   */
  async sendButtons(channelId: string, text: string, buttons: InlineButton[]): Promise<SentMessage> {
    const keyboard = buttons.map(({ id, label }) => [{ text: label, callback_data: id }])
    const options = { reply_markup: { inline_keyboard: keyboard } }
    return this.toSent(channelId, await this.getApi().sendMessage(channelId, text, options))
  }

  async sendTyping(channelId: string): Promise<void> {
    await this.bot?.api.sendChatAction(channelId, 'typing').catch(() => {})
  }

  async sendFile(
    channelId: string,
    bytes: Uint8Array,
    fileName: string,
    caption?: string,
  ): Promise<SentMessage> {
    const file = new InputFile(bytes, fileName)
    return this.toSent(channelId, await this.getApi().sendDocument(channelId, file, { caption }))
  }

  /**
   * An empty keyboard takes the buttons away and leaves the text as it was.
   */
  async clearButtons(channelId: string, messageId: string): Promise<void> {
    const options = { reply_markup: { inline_keyboard: [] } }
    await this.bot?.api.editMessageReplyMarkup(channelId, Number(messageId), options).catch(() => {})
  }

  /**
   * Sending and editing go through here and throw when there is no bot. `deleteMessage`,
   * `sendTyping` and `clearButtons` use `this.bot?.api` and swallow errors instead.
   */
  private getApi(): Api {
    if (!this.bot) throw new Error('Telegram adapter not initialized')
    return this.bot.api
  }

  /**
   * Called for messages that come in and for those sent. `Math.max` is needed because calls may
   * finish out of order: after 12, a late 11 leaves 12 standing. Chats that aren't known get no
   * entry, so strangers can't make the map grow.
   */
  private noteNewest(channelId: string, messageId: number): void {
    // Anybody can write to a bot.
    if (!this.isKnown(channelId)) return void this.newest.delete(channelId)
    this.newest.set(channelId, Math.max(messageId, this.newest.get(channelId) ?? 0))
  }

  private toSent(channelId: string, { message_id }: { message_id: number }): SentMessage {
    this.noteNewest(channelId, message_id)
    return { platform: 'telegram', channelId, messageId: String(message_id) }
  }

  /**
   * The order of the middlewares matters. Updates are kept before joining and ordering can hold
   * them up, so that those which wait are on disk too. Parts are joined ahead of `sequentialize`,
   * because a part that queued behind its own first message would reach `gather` too late.
   */
  private listen(bot: Bot, openUpdates: OpenMessages<Update>): void {
    bot.use(({ msg }, next) => {
      nameUnread(msg)
      return next()
    })
    bot.use(async ({ update, message }, next) => {
      if (message) this.noteNewest(String(message.chat.id), message.message_id)
      // Of others, nothing is kept, and a command would come as a surprise later.
      if (!message || message.text?.startsWith('/') || !this.isKnown(String(message.chat.id))) {
        // Its chat may have left its session since.
        openUpdates.remove(update)
        return next()
      }
      // Kept from here until the handler ends. A failure while the app runs counts as done as
      // well, or the same update could fail again at the next start.
      openUpdates.add(update)
      let isDone = true
      try {
        await next()
      } catch (error) {
        // What the end of the app cuts short is still to be done.
        isDone = !this.end.signal.aborted
        throw error
      } finally {
        if (isDone) openUpdates.remove(update)
      }
    })
    bot.use(({ message }, next) => this.parts.join(message, next))
    // What one person writes comes in order, though a photo takes longer than a text: it is meant for the session that the
    // chat had then. Other commands and buttons never wait.
    bot.use(
      sequentialize(({ message, editedMessage, callbackQuery, chat }: Context) => {
        // Texts, files, commands that `MOVES` matches, edits and presses that begin with `bind:`
        // get the chat's id as their key and run one after another. Other updates get `undefined`
        // and run at once, so a command outside `MOVES` overtakes a photo that is still
        // downloading.
        const isInOrder = message
          ? !message.text?.startsWith('/') || MOVES.test(message.text)
          : editedMessage !== undefined || callbackQuery?.data?.startsWith('bind:')
        return isInOrder ? String(chat?.id) : undefined
      }),
    )
    bot.on('message', ({ message }) => this.receive(message))
    // Edits wait in the chat's order, so a text that is still queued reaches `asked` before its
    // edit is compared with it.
    bot.on('edited_message', async ({ editedMessage }) => {
      if (this.asked.isChangedBy(editedMessage))
        await this.sendText(String(editedMessage.chat.id), EDITS_COME_TOO_LATE)
    })
    bot.on('callback_query:data', ({ callbackQuery }) => this.receivePress(callbackQuery))
    bot.catch(({ error }) => this.log.error('[telegram] update handler failed:', this.describe(error)))
  }

  /**
   * Network trouble is retried without end, every 3 seconds. What the runner does give up on, such
   * as a 409, rejects its task and ends in `stopPolling`.
   */
  private poll(bot: Bot, onStopped?: (reason: string) => void): void {
    const runner = { silent: true, retryInterval: POLL_AGAIN_MS, maxRetryTime: Infinity }
    const polling = run(bot, { runner })
    this.polling = polling
    this.log.info('[telegram] polling started')
    this.stopPolling = (error) => {
      this.log.error('[telegram] polling stopped with error:', this.describe(error))
      if (this.polling !== polling) return
      // When a 401 came from an ordinary call, the runner is still polling and has to be stopped
      // here.
      if (polling.isRunning()) void polling.stop()
      // Whoever polls last has the bot: to go on trying would only take it from each other.
      const isTaken = error instanceof GrammyError && error.error_code === 409
      onStopped?.(isTaken ? TAKEN_OVER : this.hide(errorText(error)))
    }
    polling.task()?.catch(this.stopPolling)
  }

  /**
   * Makes one handler call out of a message and its parts. Messages with neither a text nor a
   * supported file end here without a reply. An error from the handler goes up to `listen`, which
   * decides whether the update stays open.
   */
  private async receive(message: Message): Promise<void> {
    const handle = this.messageHandler
    const type = findOfferedFile(message)?.type
    if (!handle || (!type && message.text === undefined)) return
    if (!this.isPrivate(message.chat, `message:${type ?? 'text'}`)) return
    const { chat, message_id, from, text, date } = message
    if (this.isKnown(String(chat.id))) this.asked.add(message)
    // Noted before the first `await`, so that messages whose files are still loading see it. After
    // a `/stop` with id 12, a photo with id 11 is refused below and one with id 13 goes through.
    if (STOP.test(text ?? '')) this.stops.set(chat.id, message_id)
    const parts = await this.parts.gather(message)
    // A command's text is all its own.
    const { reply_to_message: answered, quote } = text?.startsWith('/') ? {} : message
    // Asked anew, since the chat may have been disconnected during `gather`.
    const isKnown = this.isKnown(String(chat.id))
    // For a chat that isn't known, nothing is downloaded. Files that failed are left out, as
    // `fetchFile` has told the sender already.
    const fetchFiles = async (messages: Message[]) => {
      const files = isKnown ? await Promise.all(messages.map((each) => this.fetchFile(each))) : []
      return files.filter((file) => file !== undefined)
    }
    const own = await fetchFiles(parts)
    // If one of three pictures fails, the other two still go on. If not one arrives, the message
    // is dropped.
    if (type && isKnown && own.length === 0) return
    // The text of an answer says something also without the file that it speaks of.
    const files = [...own, ...(await fetchFiles(answered ? [answered] : []))]
    // Its file took longer than the user's patience, or it waited behind one.
    if (message_id < (this.stops.get(chat.id) ?? 0) && !text?.startsWith('/')) {
      // The handler won't get these files, so nobody else would delete them.
      for (const { localPath } of files) if (localPath) await rm(localPath, { force: true })
      return void (await this.sendText(
        String(chat.id),
        'You said stop before this had arrived. Not forwarded.',
      ))
    }
    // With a file, the text is the first caption found among the parts; without one, the parts'
    // texts are joined by line breaks. Telegram counts `date` in seconds and the gateway in
    // milliseconds, so 5 becomes 5000.
    await handle({
      platform: 'telegram',
      channelId: String(chat.id),
      messageId: String(message_id),
      senderId: String(from?.id ?? ''),
      senderName: from?.first_name,
      text: withOrigin(
        type
          ? (parts.find(({ caption }) => caption)?.caption ?? '')
          : parts.map((part) => part.text).join('\n'),
        message,
      ),
      // Of a long message, people mark what they mean.
      referencedText: quote?.text ?? answered?.text ?? answered?.caption,
      ...(files.length > 0 && { attachments: files }),
      timestamp: date * 1000,
    })
  }

  /** Tells the sender when the file can't be had. */
  private async fetchFile(message: Message): Promise<IncomingAttachment | undefined> {
    const { chat } = message
    const offered = findOfferedFile(message)
    if (!offered) return undefined
    const reply = (text: string) => this.sendText(String(chat.id), text).catch(() => {})
    // Telegram may leave the size out. It then counts as 0 and passes here, and the limit that
    // `downloadFile` gives to `readLimited` has to hold.
    const { type, fileId, fileSize = 0 } = offered
    if (fileSize > MAX_ATTACHMENT_BYTES) {
      this.log.warn('[telegram] attachment too large, dropping', { type, fileSize })
      await reply(`Attachment too large (>${MAX_ATTACHMENT_BYTES / 1024 / 1024}MB). Not forwarded.`)
      return undefined
    }
    // A failure doesn't go up to `receive`, which then goes on without this file. The log gets the
    // error through `describe`, as the download address holds the token.
    try {
      const { file_path: path } = await this.getApi().getFile(fileId)
      if (!path) throw new Error(`getFile returned no file_path for ${fileId}`)
      return await downloadFile(offered, path, `${this.apiRoot}/file/bot${this.token}/${path}`)
    } catch (error) {
      this.log.error('[telegram] attachment download failed:', this.describe(error))
      await reply('Failed to download your attachment. Please try again.')
      return undefined
    }
  }

  /**
   * The press is answered before its chat is checked, so a button in a group stops waiting too,
   * though its press goes no further. Without a message there is no chat to hand on, and the press
   * is dropped.
   */
  private async receivePress({ id, message, from, data = '' }: CallbackQuery): Promise<void> {
    if (!this.buttonHandler) return
    // Or the button would seem to be at work.
    await this.bot?.api.answerCallbackQuery(id).catch(() => {})
    if (!message || !this.isPrivate(message.chat, 'callback_query:data')) return
    await this.buttonHandler({
      platform: 'telegram',
      channelId: String(message.chat.id),
      messageId: String(message.message_id),
      senderId: String(from.id),
      buttonId: data,
    })
  }

  /** In a group, anybody could drive the agent. */
  private isPrivate({ type, id }: Message['chat'], handler: string): boolean {
    if (type === 'private') return true
    const meta = { event: 'telegram_non_private_dropped', handler, chatType: type, chatId: id }
    this.log.info('[telegram] ignored non-private chat update', meta)
    return false
  }

  private describe(error: unknown): object {
    return describeError(error, this.token)
  }

  private hide(text: string): string {
    return hideSecrets(text, [this.token])
  }
}

/**
 * Ends the wait, not the call: no signal is passed on, so the request may still finish after the
 * timeout.
 */
function startStep<T>(name: string, call: Promise<T>): Promise<T> {
  return failAfter(call, START_TIMEOUT_MS, () => new Error(`${name} timed out after ${START_TIMEOUT_MS}ms`))
}
