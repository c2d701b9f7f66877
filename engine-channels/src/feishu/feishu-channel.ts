/*
 * Connects one bot to the engine. Events come in through the socket or the webhook to one
 * dispatcher; onMessage reads a message and drops repeats, and receive adds quote and media and
 * passes it to the base class. The base class calls back through the onPrompt and onResponse
 * methods, which find the message's context by its id and the running card by its session. A
 * context must be stored before the turn starts, as onPromptStart makes no card without one.
 * Contexts, cards and folders are cleared when a turn ends, when its message is let go, or on
 * disconnect.
 */
import { EventDispatcher, LoggerLevel, type Logger } from '@larksuiteoapi/node-sdk'
import { errorText } from '@lumet/core/error-text'
import { rm } from 'node:fs/promises'
import type { Server } from 'node:http'
import { dirname } from 'node:path'
import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import type { TaskLifecycleEvent } from '../base/task-lifecycle'
import type { ChannelBridge } from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope, EnvelopeAttachment, SessionTarget } from '../envelope'
import { fetchThrough } from '../media/fetch-through'
import { SeenMessages } from '../inbound/seen-messages'
import { saveInboundFile } from '../media/inbound-files'
import { MessageLifetimes } from '../media/message-lifetimes'
import { errorLine, logId } from '../text/channel-log'
import { fieldsOf, textOf } from '../text/read-fields'
import { sanitizeLogText } from '../text/sanitize-text'
import { questionOf } from '../turns/name-question'
import type { Folding } from './card-content'
import { CardMessages } from './card-messages'
import { openEventStream } from './event-stream'
import { startEventWebhook } from './event-webhook'
import { mentionOf, questionTitle, readMessageEvent, type InboundMessage } from './inbound-event'
import { extractQuotedText, quoteBlock } from './message-content'
import { FeishuOpenApi, type FeishuApp } from './open-api'
import { ReplyCard, type ReplyContext } from './reply-card'

/**
 * Counted from the moment a message is let go, so its files outlive the turn by a minute.
 */
const FILES_KEPT_MS = 60_000
/** Marks a message that the agent works on. */
const WORKING = 'OnIt'
const APOLOGY = '处理消息时出错，请重试。'

export interface FeishuConfig extends ChannelConfig, FeishuApp, Folding {
  /** When set, the platform posts its events there; otherwise they come over a socket. */
  webhookPort?: number
  /** "127.0.0.1" when absent. */
  webhookHost?: string
  /**
   * This and encryptKey are needed just with webhookPort; connectWebhook refuses to start when one
   * is missing.
   */
  verificationToken?: string
  encryptKey?: string
}

/** One Feishu app with a bot. */
export class FeishuChannel extends ChannelBase<FeishuConfig> {
  override readonly hidesFailures = true
  private readonly log = (text: string) => console.error(`[Feishu:${this.name}] ${text}`)
  private readonly api: FeishuOpenApi
  private readonly cards: CardMessages
  /**
   * Counts the calls of disconnect. connect compares it to learn whether one came while it was
   * waiting.
   */
  private stops = 0
  private closeStream: (() => void) | undefined
  private httpServer: Server | undefined
  private readonly seenMessages = new SeenMessages()
  /**
   * By message id: stored once a message is admitted, and removed when its turn ends or the
   * message is let go.
   */
  private readonly contexts = new Map<string, ReplyContext>()
  /**
   * By message id: the directory of a downloaded file, kept until removeFolder deletes it.
   */
  private readonly folders = new Map<string, string>()
  private readonly lifetimes = new MessageLifetimes((messageId) => this.forget(messageId))
  /** The messages that are marked, or soon will be. */
  private readonly marks = new Map<string, Promise<void>>()
  /** The card of each session's running turn. */
  private readonly replies = new Map<string, ReplyCard>()

  constructor(name: string, config: FeishuConfig, bridge: ChannelBridge, options?: ChannelOptions) {
    super(name, config, bridge, options)
    if (!config.clientId || !config.clientSecret)
      throw new Error(`Channel "${name}" requires clientId (appId) and clientSecret (appSecret) for Feishu.`)
    this.api = new FeishuOpenApi(config, this.log, fetchThrough(this.proxy))
    this.cards = new CardMessages(this.api, config)
  }

  async connect(): Promise<void> {
    // Read before the first await. If it is 0 here and disconnect makes it 1 meanwhile, the check
    // below notices.
    const { stops } = this
    const { webhookPort } = this.config
    if (webhookPort) await this.connectWebhook(webhookPort)
    else await this.connectWebSocket()
    await this.api.fetchBotInfo()
    if (stops !== this.stops) {
      // The earlier disconnect could not close what was opened after it, so it is done once more.
      this.disconnect()
      throw new Error('The channel was stopped while it connected.')
    }
    this.log(webhookPort ? `Connected via webhook on port ${webhookPort}.` : 'Connected via WebSocket.')
  }

  private async connectWebSocket() {
    if (!(await this.api.getTenantAccessToken()))
      throw new Error(`Channel "${this.name}" failed to authenticate Feishu credentials.`)
    // Connecting again ends the old stream first, or events would come in over both.
    this.closeStream?.()
    this.closeStream = await openEventStream(this.config, this.createDispatcher(), this.createLogger())
  }

  private async connectWebhook(port: number) {
    const { webhookHost: host = '127.0.0.1', verificationToken, encryptKey } = this.config
    const refuse = (why: string) => new Error(`Channel "${this.name}" webhook mode requires ${why}`)
    if (!verificationToken) throw refuse('verificationToken for request authentication.')
    if (!encryptKey)
      throw refuse(
        'encryptKey for HMAC request authentication. Without it, the Lark SDK skips signature verification and any client can forge events.',
      )
    const dispatcher = this.createDispatcher({ verificationToken, encryptKey })
    const { log } = this
    // The token is needed twice: the server compares it for the address check, and the dispatcher
    // has it for events.
    this.httpServer = await startEventWebhook({ host, port, verificationToken, encryptKey, dispatcher, log })
  }

  disconnect(): void {
    // Raised first, so that a connect that still waits gives up afterwards.
    this.stops++
    // Cards are abandoned before the map is emptied, since nothing leads to them later.
    for (const reply of this.replies.values()) reply.abandon()
    this.replies.clear()
    this.contexts.clear()
    this.seenMessages.clear()
    // Goes over a copy of the keys, because removeFolder takes them out of the map. Files are
    // deleted at once here, without the minute of grace.
    for (const messageId of [...this.folders.keys()]) this.removeFolder(messageId)
    this.closeStream?.()
    this.closeStream = undefined
    // Open connections would keep the server from closing, so they are ended first.
    this.httpServer?.closeAllConnections()
    this.httpServer?.close()
    this.httpServer = undefined
    this.log('Disconnected.')
  }

  private createLogger(): Logger {
    // The library gives a list of values.
    const write = (...values: unknown[]) =>
      this.log(`SDK: ${sanitizeLogText(values.flat().map(errorText).join(' '), 200)}`)
    return { error: write, warn: write, info() {}, debug() {}, trace() {} }
  }

  private createDispatcher(secrets: { verificationToken?: string; encryptKey?: string } = {}) {
    const settings = { ...secrets, logger: this.createLogger(), loggerLevel: LoggerLevel.warn }
    return new EventDispatcher(settings).register({
      'im.message.receive_v1': (data: unknown) => {
        this.logDebugPayload('Feishu', data)
        // Not waited for. The platform gets its answer at once, while the turn may run for long;
        // failures are handled inside onMessage.
        this.onMessage(data)
        return {}
      },
      'card.action.trigger': (data: unknown) => {
        this.logDebugPayload('Feishu', data)
        // The toast appears for the person who pressed, and just when the press stopped the turn.
        return this.onCardAction(data) ? { toast: { type: 'info', content: '已停止' } } : {}
      },
    })
  }

  private onMessage(data: unknown) {
    let message: InboundMessage | undefined
    try {
      message = readMessageEvent(data, this.api.botOpenId)
    } catch (error) {
      return this.log(`Failed to parse message: ${errorLine(error, 200)}`)
    }
    // A message that can't be parsed is not remembered, as its id is not known. One with empty
    // text is remembered, but starts nothing.
    if (!message || !this.seenMessages.add(message.messageId) || message.text === '') return
    const { messageId } = message
    this.receive(message).catch((error: unknown) => {
      // Should it come again, it is handled anew.
      this.seenMessages.delete(messageId)
      this.log(`Error handling message: ${errorLine(error, 200)}`)
    })
  }

  private async receive(message: InboundMessage) {
    const { messageId, chatId, senderId, threadId, parentId, text, writtenAt } = message
    const envelope: ChannelEnvelope = {
      channelName: this.name,
      senderId,
      senderName: senderId,
      chatId,
      text,
      messageId,
      writtenAt,
      ...(threadId && { threadId }),
      isGroup: message.isGroup,
      isMentioned: message.isMentioned,
      isReplyToBot: false,
    }
    // Comes before the admission check, because a reply to the bot sets isReplyToBot, which can
    // stand in for a mention in a group.
    if (parentId) await this.addQuote(envelope, parentId)
    // A message that is turned away ends here, before a context is stored or a file is downloaded.
    // Its id stays remembered.
    if (!(await this.preflightInbound(envelope))) return
    const context = {
      messageId,
      chatId,
      senderId,
      question: questionTitle(text),
      mention: mentionOf(senderId),
    }
    // Has to be in place before processInbound, since onPromptStart looks it up and apologize
    // stays silent without it.
    this.contexts.set(messageId, context)
    await this.lifetimes.during(messageId, async () => {
      try {
        await this.attachMedia(envelope, message)
        await this.processInbound(envelope)
      } catch (error) {
        this.arrivals.pass(envelope)
        this.apologize(envelope)
        // Thrown on after the apology, so that onMessage logs it and forgets the id.
        throw error
      }
    })
  }

  /** Once there was a turn, its card tells that it failed. */
  override apologize({ chatId, messageId = '' }: ChannelEnvelope): void {
    if (this.contexts.has(messageId)) void this.cards.send(chatId, APOLOGY)
  }

  private async addQuote(envelope: ChannelEnvelope, parentId: string) {
    const parent = await this.api.fetchMessage(parentId)
    // A parent that can't be fetched leaves the envelope as it was, and the message goes on
    // without a quote.
    if (!parent) return
    const { sender_type, id } = fieldsOf(parent.sender)
    // The test for undefined matters while the bot's own id is not known: two missing ids would
    // otherwise count as equal.
    envelope.isReplyToBot = sender_type === 'app' || (id !== undefined && id === this.api.botOpenId)
    try {
      const quoted = extractQuotedText(textOf(parent.msg_type), textOf(fieldsOf(parent.body).content))
      // The channel and the engine know their commands by the first character.
      if (quoted && !envelope.text.trimStart().startsWith('/')) {
        // Taken before the quote is put in front, so the question holds what the sender wrote and
        // not the quoted text.
        envelope.question = questionOf(envelope)
        envelope.text = quoteBlock(quoted) + envelope.text
      }
    } catch (error) {
      this.log(`fetchMessageContent error: ${errorLine(error, 200)}`)
    }
  }

  private async attachMedia(envelope: ChannelEnvelope, message: InboundMessage) {
    const { messageId, imageKeys = [], fileKey, fileName } = message
    const attachments: EnvelopeAttachment[] = []
    for (const imageKey of imageKeys) {
      const image = await this.api.downloadMedia(messageId, imageKey, 'image')
      // A picture that can't be downloaded is left out, and the others still go along.
      if (!image) continue
      // An answer typed as, say, application/octet-stream is passed on as image/jpeg, so the
      // attachment has an image type in any case.
      const mimeType = image.mimeType.startsWith('image/') ? image.mimeType : 'image/jpeg'
      attachments.push({ type: 'image', data: image.content.toString('base64'), mimeType })
    }
    // Needs both the key and the name; with one of them missing, nothing is downloaded.
    const file = fileKey && fileName && (await this.api.downloadMedia(messageId, fileKey, 'file'))
    if (file) {
      const safeName = makeSafeName(fileName)
      const filePath = await saveInboundFile(file.content, safeName)
      // removeFolder later deletes this whole directory, so it must hold nothing but this
      // message's file.
      this.folders.set(messageId, dirname(filePath))
      attachments.push({ type: 'file', filePath, mimeType: file.mimeType, fileName: safeName })
    }
    if (attachments.length > 0) envelope.attachments = attachments
  }

  private forget(messageId: string) {
    this.contexts.delete(messageId)
    // The timer is unref'd, so a folder waiting for removal does not keep the process alive.
    if (this.folders.has(messageId)) setTimeout(() => this.removeFolder(messageId), FILES_KEPT_MS).unref()
  }

  private removeFolder(messageId: string) {
    const folder = this.folders.get(messageId)
    // Taken out of the map before the deletion, so a second call, from the timer or from
    // disconnect, finds nothing to do.
    this.folders.delete(messageId)
    if (folder) rm(folder, { recursive: true, force: true }).catch(() => {})
  }

  override processInbound(envelope: ChannelEnvelope): Promise<void> {
    // For messages that come through receive this lies inside the lifetime that is already held
    // there. Other callers of processInbound get one here.
    return this.lifetimes.during(envelope.messageId, () => super.processInbound(envelope))
  }

  /**
   * This and the next two methods pass the ids of waiting messages to lifetimes, which calls
   * forget for those it lets go.
   */
  override onPromptBuffered(_chatId: string, _sessionId: string, messageId?: string): void {
    this.lifetimes.buffer(messageId)
  }

  override onPromptBufferDrained(_chatId: string, _sessionId: string, messageIds: string[]): void {
    this.lifetimes.drain(messageIds)
  }

  override onPromptBufferDropped(_chatId: string, _sessionId: string, messageIds: string[]): void {
    this.lifetimes.drop(messageIds)
  }

  /** Scheduled turns answer no message, and get no card. */
  override onPromptStart(_chatId: string, sessionId: string, messageId = ''): void {
    const context = this.contexts.get(messageId)
    if (!context) return
    // The promise is kept, so that onPromptEnd can wait for the mark before it removes it.
    this.marks.set(messageId, this.api.addReaction(messageId, WORKING))
    // With blockStreaming "on" there is no card for the turn. The methods below then find none,
    // and onResponseComplete sends the text as a message.
    if (this.config.blockStreaming !== 'on')
      this.replies.set(sessionId, new ReplyCard(this.cards, context, this.log))
  }

  override onResponseChunk(_chatId: string, chunk: string, sessionId: string): void {
    this.replies.get(sessionId)?.addText(chunk)
  }

  override onResponseBoundary(_chatId: string, sessionId: string): void {
    this.replies.get(sessionId)?.startAnew()
  }

  override onTaskLifecycle({ type, sessionId }: TaskLifecycleEvent): void {
    this.replies.get(sessionId)?.setTerminalStatus(type)
  }

  override async onResponseComplete(chatId: string, text: string, sessionId: string): Promise<void> {
    const reply = this.replies.get(sessionId)
    if (reply) await reply.complete(text)
    else await this.sendMessage(chatId, text)
  }

  override async onPromptEnd(_chatId: string, sessionId: string, messageId = ''): Promise<void> {
    this.contexts.delete(messageId)
    // A short turn may end while the mark is still being set. Removing it at once would come too
    // early and leave it standing.
    void this.marks.get(messageId)?.then(() => this.api.removeReaction(messageId, WORKING))
    this.marks.delete(messageId)
    const reply = this.replies.get(sessionId)
    // The session may hold the card of another message by now. That card belongs to its own turn
    // and is left alone.
    if (reply?.context.messageId !== messageId) return
    // Removed before the wait, so a turn that starts in this session meanwhile can store its card
    // without losing it here.
    this.replies.delete(sessionId)
    await reply.end()
  }

  /** True when the press of the button stops the turn. */
  private onCardAction(data: unknown): boolean {
    const { action, context, open_message_id, operator } = fieldsOf(data)
    if (fieldsOf(fieldsOf(action).value).action !== 'stop') return false
    // The card's id may be in the context or at the top of the event. The context comes first.
    const cardId = textOf(fieldsOf(context).open_message_id) || textOf(open_message_id)
    // An empty id is ruled out, or it could match a card that has no id of its own yet.
    const found = [...this.replies].find(([, reply]) => cardId !== '' && reply.cardId === cardId)
    if (!found) {
      this.log(`Stop: no card session for messageId=${logId(cardId)}`)
      return false
    }
    const [sessionId, reply] = found
    const operatorId = textOf(fieldsOf(operator).open_id)
    const { senderId } = reply.context
    // Stopping is up to the person who asked. An event without an operator is refused as well,
    // even if the context had an empty sender.
    if (!operatorId || operatorId !== senderId) {
      this.log(`Stop rejected: operator=${logId(operatorId || 'n/a')} sender=${logId(senderId || 'n/a')}`)
      return false
    }
    // The card gets the cancellation as a function to call, and its answer decides whether the
    // toast is shown.
    return reply.stop(() => this.requestActivePromptCancellation(sessionId, 'cancel_command'))
  }

  /**
   * A failure is logged but not thrown, so the caller can't tell from the result whether the text
   * arrived. pushProactive rejects instead.
   */
  async sendMessage(chatId: string, text: string): Promise<void> {
    await this.cards.send(chatId, text)
  }

  override supportsProactiveSend(): boolean {
    return true
  }

  override async pushProactive({ chatId }: SessionTarget, text: string): Promise<void> {
    await this.cards.send(chatId, text, { mustArrive: true })
  }
}

function makeSafeName(name: string): string {
  // Keeps what follows the last slash, so a name can't lead out of its folder: "../a.txt" gives
  // "a.txt".
  const last = name.split('/').at(-1)!.replaceAll('\0', '')
  // Characters other than ASCII letters, digits, "_", "." and "-" become "_", and dots at the
  // start become a single one: ".env" gives "_env".
  const safe = last.replace(/[^\w.-]/g, '_').replace(/^\.+/, '_')
  // A name that ends in a slash, or is just dots like "..", has nothing to keep and is named after
  // the current time.
  return last === '' || last === '.' || last === '..' ? `feishu_file_${Date.now()}` : safe
}
