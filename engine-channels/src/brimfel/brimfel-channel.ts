/*
 * Connects one robot's message stream to the shared channel logic and posts the answers back. A
 * frame passes from the StreamClient through onDownStream and onMessage to answer, which hands an
 * envelope to processInbound. Answers leave through sendMessage or sendResponseMessage, and post
 * sends them to the webhook remembered for the chat, so a message must have come from there first.
 * pushProactive goes through the API and needs no webhook. Reactions mark messages during a turn,
 * and a lost connection is replaced by the connection manager or, without it, by the client
 * itself.
 */
import { isRecord } from '@lumet/core/is-record'
import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import { untilReached } from '../base/until-reached'
import { isTerminalTaskLifecycleType, type TaskLifecycleEvent } from '../base/task-lifecycle'
import type { ChannelBridge } from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope, SessionTarget } from '../envelope'
import { SeenMessages } from '../inbound/seen-messages'
import { saveInboundFile } from '../media/inbound-files'
import { errorLine, logId } from '../text/channel-log'
import { textOf } from '../text/read-fields'
import { sanitizeLogText, sanitizeSenderName } from '../text/sanitize-text'
import { BrimfelConnectionManager } from './connection-manager'
import { BrimfelOpenApi, describeRefusal, type BrimfelAccess } from './open-api'
import { Reactions } from './reactions'
import { readRobotMessage, type Media, type RobotMessage } from './robot-message'
import { CHUNK_LIMIT, extractTitle, splitChunks, splitTextChunks } from './split-text'
import { StreamClient } from './stream-client'
import { readFrame, ROBOT_TOPIC } from './stream-frame'

const POST_TIMEOUT_MS = 15_000
/** Begins the id of a direct chat that the platform gives none. */
const DIRECT = 'direct:'

export interface BrimfelConfig extends ChannelConfig, BrimfelAccess {
  /** Where the message stream is served, as "wss://…". */
  streamUrl: string
  /** Whether an answer in a group mentions who asked; it is plain text then. */
  atSender?: boolean
  /** Whether the connection is watched, and replaced before it is lost; true when absent. */
  useConnectionManager?: boolean
}

interface BrimfelEnvelope extends ChannelEnvelope {
  /** The staff id that the answer mentions. The first part of the answer does, and leaves an empty one. */
  mention?: string
}

/** One Brimfel robot. Messages come by a stream, and answers go to an address that comes with each message. */
export class BrimfelChannel extends ChannelBase<BrimfelConfig> {
  /**
   * Stands before api because fields are initialised in this order and api takes the function at
   * once; reactions in turn needs api.
   */
  private readonly log = (text: string) => console.error(`[Brimfel:${this.name}] ${text}`)
  private readonly api = new BrimfelOpenApi(this.config, this.log)
  private readonly connectionManager: BrimfelConnectionManager | undefined
  /** Without the manager. */
  private client: StreamClient | undefined
  /**
   * Ids of the messages taken in. They stop a repeated delivery, and tell startReaction which ids
   * belong to messages that came by the stream.
   */
  private readonly seenMessages = new SeenMessages()
  /** Where answers are posted, by chat. */
  private readonly webhooks = new Map<string, string>()
  private readonly reactions = new Reactions(this.api)

  constructor(name: string, config: BrimfelConfig, bridge: ChannelBridge, options?: ChannelOptions) {
    super(name, config, bridge, options)
    const { clientId, clientSecret, useConnectionManager = true } = config
    if (!clientId || !clientSecret)
      throw new Error(`Channel "${name}" requires clientId and clientSecret for Brimfel.`)
    // The default applies only to an absent setting. null is refused here, and so is the string
    // 'false', which would otherwise count as true.
    if (typeof useConnectionManager !== 'boolean')
      throw new Error(`Channel "${name}" useConnectionManager must be a boolean.`)
    if (useConnectionManager)
      this.connectionManager = new BrimfelConnectionManager(() => this.createClient(false), this.log)
  }

  async connect(): Promise<void> {
    if (this.connectionManager) {
      await this.connectionManager.start()
    } else {
      // An earlier client is closed first, so a second connect() doesn't leave two streams that
      // both deliver.
      this.client?.disconnect()
      this.client = this.createClient(true)
      await this.client.connect()
    }
    this.log('Connected via stream.')
  }

  disconnect(): void {
    this.reactions.forgetAll()
    this.connectionManager?.stop()
    this.client?.disconnect()
    this.log('Disconnected.')
  }

  /**
   * Each callback passes its client along, so the manager knows which connection is meant. Without
   * the manager those reports go nowhere, and the client has to keep itself alive.
   */
  private createClient(keepsItselfAlive: boolean): StreamClient {
    return new StreamClient({
      streamUrl: this.config.streamUrl,
      getToken: () => this.api.getToken(),
      onFrame: (client, raw) => this.onDownStream(client, raw),
      onPong: (client) => this.connectionManager?.noteActivity(client),
      onClosed: (client) => this.connectionManager?.requestReconnect(client, 'socket closed'),
      keepsItselfAlive,
    })
  }

  private onDownStream(client: StreamClient, raw: Buffer) {
    // Whatever arrives shows that the connection lives, so it counts even if the frame can't be
    // read.
    this.connectionManager?.noteActivity(client)
    const frame = readFrame(raw, this.log)
    if (!frame) return
    const { type, topic, messageId, data } = frame
    if (type === 'SYSTEM' && topic === 'disconnect')
      return this.connectionManager?.requestReconnect(client, 'SYSTEM disconnect')
    // Whatever becomes of it, the platform need not send it again.
    if (messageId) client.acknowledge(messageId)
    if (type === 'CALLBACK' && topic === ROBOT_TOPIC) this.onMessage(data, messageId)
  }

  /**
   * Takes a message up to the start of its turn and doesn't wait for the turn, so later frames can
   * be handled meanwhile. A message without a webhook, or a group message without a conversation
   * id, is logged and dropped.
   */
  private onMessage(data: unknown, frameId: string) {
    this.logDebugPayload('Brimfel', data)
    let message: RobotMessage
    try {
      message = readRobotMessage(data, frameId)
    } catch (error) {
      return this.log(`Failed to parse message: ${errorLine(error, 200)}`)
    }
    const { id, isGroup, conversationId, sessionWebhook, senderNick, senderStaffId, senderId } = message
    // The id is recorded before the checks below, so a second copy of a message that they drop
    // isn't logged again.
    if (!this.seenMessages.add(id)) return
    if (!sessionWebhook) return this.log('No sessionWebhook in message, skipping.')
    if (isGroup && !conversationId) {
      const sender = sanitizeSenderName(senderNick || senderStaffId || 'unknown')
      return this.log(`Group message has no conversationId, skipping (msgId=${logId(id)}, sender=${sender})`)
    }
    const sender = [
      `senderNick=${sanitizeLogText(senderNick, 80)}`,
      `senderStaffId=${sanitizeLogText(senderStaffId, 80)}`,
      `senderId=${sanitizeLogText(senderId, 80)}`,
    ].join(' ')
    this.log(
      `message msgId=${sanitizeLogText(id, 80)} conversationId=${sanitizeLogText(conversationId, 120)} isGroup=${isGroup} isMentioned=${message.isMentioned} ${sender}`,
    )
    const envelope = this.buildEnvelope(message)
    // Set before answer starts, since the answers look the webhook up by this chat id. A newer
    // message in the same chat replaces it.
    this.webhooks.set(envelope.chatId, sessionWebhook)
    this.answer(envelope, message).catch((error: unknown) => {
      this.log(`Error handling message: ${errorLine(error, 200)}`)
      this.apologize(envelope)
    })
  }

  /**
   * The staff id goes before the other sender id, and '||' passes over empty strings too. A
   * message from staff id 'ann' without a conversation id thus gets the chat id 'direct:ann',
   * which isConversationId can tell from one that the platform gave.
   */
  private buildEnvelope(message: RobotMessage): ChannelEnvelope {
    const { id, isGroup, isMentioned, isReplyToBot, senderNick, conversationId, quotedText, text } = message
    const senderId = message.senderStaffId || message.senderId
    return {
      channelName: this.name,
      senderId,
      senderName: senderNick || senderId || 'Unknown',
      // The address of the answers would do as an id, but it changes, and must not get into the log.
      chatId: conversationId || `${DIRECT}${senderId}`,
      text,
      isGroup,
      isMentioned,
      isReplyToBot,
      ...(quotedText && { referencedText: quotedText }),
      messageId: id,
    }
  }

  /** Completes with the turn. Only what comes from somebody who may write here is downloaded. */
  private async answer(envelope: BrimfelEnvelope, { media, placeholder, senderStaffId }: RobotMessage) {
    if (!(await this.preflightInbound(envelope))) return
    // Has to be set before processInbound, because sendResponseMessage reads it from the envelope
    // of the active prompt. Where it stays absent, the answer goes out as markdown.
    if (this.config.atSender === true && envelope.isGroup && senderStaffId) envelope.mention = senderStaffId
    if (media) await this.attachMedia(envelope, media, placeholder)
    await this.processInbound(envelope)
  }

  /** Without the media, the message goes on with what stands for them. */
  private async attachMedia(envelope: ChannelEnvelope, media: Media, placeholder: string) {
    const { downloadCode, kind } = media
    try {
      const { content, mimeType } = await this.api.downloadMedia(downloadCode)
      if (kind === 'image') {
        const type = mimeType.startsWith('image/') ? mimeType : 'image/jpeg'
        envelope.attachments = [{ type: kind, data: content.toString('base64'), mimeType: type }]
        return
      }
      const fileName = media.fileName || `brimfel_${kind}_${Date.now()}`
      const filePath = await saveInboundFile(content, fileName)
      envelope.attachments = [{ type: kind, filePath, mimeType, fileName }]
      // Once the file is attached, the placeholder is no longer needed, but it goes only if it is
      // the whole text. When the download or the saving fails, this line isn't reached and the
      // agent still reads the placeholder.
      if (envelope.text === placeholder) envelope.text = ''
    } catch (error) {
      this.log(`Failed to download ${kind}: ${errorLine(error, 200)}`)
    }
  }

  async sendMessage(chatId: string, text: string): Promise<void> {
    const title = extractTitle(text)
    const messages = splitChunks(text).map((chunk, index) => ({
      msgtype: 'markdown',
      markdown: { title: index === 0 ? title : `${title} (cont.)`, text: chunk },
    }))
    await this.post(chatId, messages)
  }

  /**
   * An undefined mention means an ordinary markdown answer. An empty one means that an earlier
   * part has already mentioned the asker, so this part stays plain text but gets no prefix.
   */
  override async sendResponseMessage(chatId: string, text: string, sessionId: string): Promise<void> {
    const question: BrimfelEnvelope | undefined = this.activePrompts.get(sessionId)?.envelope
    if (question?.mention === undefined) return this.sendMessage(chatId, text)
    const staffId = question.mention
    // Used up before the first await, so a part sent in the meantime doesn't mention the asker
    // again.
    question.mention = ''
    const prefix = staffId ? `@${staffId}\n\n` : ''
    const messages = splitTextChunks(text, CHUNK_LIMIT - prefix.length).map((chunk, index) => ({
      msgtype: 'text',
      text: { content: index === 0 ? prefix + chunk : chunk },
      ...(staffId && index === 0 && { at: { atUserIds: [staffId] } }),
    }))
    await this.post(chatId, messages)
  }

  /** One after the other. A refused one doesn't stop the rest. */
  private async post(chatId: string, messages: object[]) {
    const webhook = this.webhooks.get(chatId)
    if (!webhook) return this.log(`No webhook for chatId ${logId(chatId)}, cannot send.`)
    for (const message of messages) {
      // The signal is made inside the callback, so each call of it starts with a full 15 seconds.
      // An error thrown here, unlike a refusal, ends the loop and reaches the caller.
      const response = await untilReached(() =>
        fetch(webhook, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify(message),
          signal: AbortSignal.timeout(POST_TIMEOUT_MS),
        }),
      )
      if (!response.ok) this.log(`sendMessage failed: ${await describeRefusal(response)}`)
      else await this.logDelivery(response, 'at' in message)
    }
  }

  /** Some refusals come with the status of a success. */
  private async logDelivery(response: Response, isMention: boolean) {
    // A body that isn't JSON leaves all three fields undefined, so no refusal is logged for it.
    const answer: unknown = await response.json().catch(() => undefined)
    const { errcode, errmsg, code } = isRecord(answer) ? answer : {}
    if (typeof errcode === 'number' && errcode !== 0)
      this.log(`sendMessage failed: errcode=${errcode} ${sanitizeLogText(textOf(errmsg), 200)}`.trim())
    if (!isMention || process.env.ORVAN_CHANNEL_DEBUG_MENTIONS !== '1') return
    // errcode goes before code, and 0 counts as known: an errcode of 0 is logged as code=0, and a
    // reply with neither as code=unknown.
    const known = [errcode, code].find((value) => typeof value === 'number' || typeof value === 'string')
    this.log(
      `mention delivery status=${response.status} code=${sanitizeLogText(String(known ?? 'unknown'), 80)}`,
    )
  }

  override supportsProactiveSend(): boolean {
    return true
  }

  /** Direct chats can only be answered. */
  override supportsProactiveTarget({ isGroup, threadId, chatId }: SessionTarget): boolean {
    return isGroup === true && !threadId && isConversationId(chatId)
  }

  /**
   * Unlike post, this stops at the first chunk that fails and throws, so the caller learns of it,
   * but the chunks before it have already gone out. If the second of three fails, the log says
   * chunk 2/3. Blank text sends nothing.
   */
  override async pushProactive({ chatId }: SessionTarget, text: string): Promise<void> {
    if (text.trim() === '') return
    const title = extractTitle(text)
    const chunks = splitChunks(text)
    for (const [index, chunk] of chunks.entries()) {
      try {
        await this.api.sendToGroup(chatId, index === 0 ? title : `${title} (cont.)`, chunk)
      } catch (error) {
        const reason = errorLine(error, 300)
        this.log(`proactive send failed (chunk ${index + 1}/${chunks.length}): ${reason}`)
        throw new Error(`Brimfel proactive send failed: ${reason}`, { cause: error })
      }
    }
  }

  override onPromptStart(chatId: string, sessionId: string, messageId?: string): void {
    this.startReaction(chatId, sessionId, messageId)
  }

  override onPromptEnd(chatId: string, _sessionId: string, messageId?: string): void {
    this.stopReaction(chatId, messageId)
  }

  /**
   * Works beside onPromptStart and onPromptEnd, so start or stop can be called more than once for
   * the same message.
   */
  override onTaskLifecycle({ type, chatId, sessionId, messageId }: TaskLifecycleEvent): void {
    if (type === 'started') this.startReaction(chatId, sessionId, messageId)
    if (isTerminalTaskLifecycleType(type)) this.stopReaction(chatId, messageId)
  }

  override onSessionDied(sessionId: string): void {
    this.reactions.stopSession(sessionId)
    super.onSessionDied(sessionId)
  }

  /** Scheduled turns have an id too, but no message to mark. */
  private startReaction(conversationId: string, sessionId: string, messageId: string | undefined) {
    // An id passes only if onMessage has recorded it, and a chat with an id made up here is left
    // out, since the API call needs a real conversation id.
    if (messageId !== undefined && isConversationId(conversationId) && this.seenMessages.has(messageId))
      this.reactions.start({ conversationId, messageId, sessionId })
  }

  private stopReaction(conversationId: string, messageId: string | undefined) {
    if (messageId !== undefined) this.reactions.stop({ conversationId, messageId })
  }
}

/**
 * 'team' passes, while an empty id and 'direct:ann' don't.
 */
function isConversationId(chatId: string): boolean {
  return chatId !== '' && !chatId.startsWith(DIRECT)
}
