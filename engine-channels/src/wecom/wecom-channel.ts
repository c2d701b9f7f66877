/*
 * Joins the connection of a bot to the shared channel base. A frame becomes an envelope, is
 * checked for duplicates, passes the preflight, gets its attachments and goes to `processInbound`;
 * answers leave through `sendMessage`, text before images. Downloaded files are remembered by
 * message id, and the lifetimes decide when they are removed, since a message may be buffered and
 * joined into a later turn. A cut line is waited for only between `connect` and `disconnect`.
 */
import { isRecord } from '@lumet/core/is-record'
import type { WSClient, WsFrame } from '@wecom/aibot-node-sdk'
import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import type { ChannelBridge } from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope, EnvelopeAttachment } from '../envelope'
import { SeenMessages } from '../inbound/seen-messages'
import { MessageLifetimes } from '../media/message-lifetimes'
import { errorLine } from '../text/channel-log'
import { fieldsOf, textOf } from '../text/read-fields'
import { sanitizeLogText } from '../text/sanitize-text'
import { WeComConnection } from './connection'
import { downloadAttachment } from './inbound-media'
import { collectInboundMediaRefs, extractText, getExplicitMention } from './message-body'
import { parseOutboundMediaMarkers, readOutboundMedia } from './outbound-media'
import { formatSdkError } from './sdk-errors'
import { splitMarkdownChunks } from './split-markdown'
import { parseWeComConfig, type WeComSettings } from './wecom-settings'

/** So long, whatever is to be sent waits for a line that was cut. */
const LONGEST_CUT_MS = 15 * 60_000
const LOOK_AGAIN_MS = 1000

export interface WeComConfig extends ChannelConfig, WeComSettings {}

/** One WeCom smart bot. */
export class WeComChannel extends ChannelBase<WeComConfig> {
  private readonly wecom: WeComSettings
  private readonly connection: WeComConnection
  private isOpen = false
  /** Those that the agent has got. */
  private readonly seenMessages = new SeenMessages()
  /**
   * Ids from their arrival to the end of their handling. They are kept apart from the seen ones,
   * so a message that was dropped on the way can be accepted when it is delivered again.
   */
  private readonly inFlightMessages = new Set<string>()
  private readonly attachmentDirsByMessage = new Map<string, string[]>()
  private readonly lifetimes = new MessageLifetimes((messageId) => this.removeAttachmentDirs(messageId))

  constructor(name: string, config: WeComConfig, bridge: ChannelBridge, options?: ChannelOptions) {
    super(name, config, bridge, options)
    // Throws on unusable settings, before a connection is made from them.
    this.wecom = parseWeComConfig(name, config)
    this.connection = new WeComConnection({
      settings: this.wecom,
      log: this.log,
      onMessage: (frame, isCurrent) => {
        // Nobody awaits this promise. Without the catch, a failure would be an unhandled
        // rejection, which ends a Node process by default.
        this.onMessage(frame, isCurrent).catch((error: unknown) => {
          const id = sanitizeLogText(textOf(fieldsOf(frame.body).msgid) || '(no id)', 100)
          this.log(`message handling failed for ${id}: ${errorLine(error, 200)}`)
        })
      },
    })
  }

  /**
   * An arrow function, because the connection gets it without its object. Fields are initialized
   * right after `super` returns, so it exists when the constructor hands it over.
   */
  private readonly log = (text: string) => console.error(`[WeCom:${this.name}] ${text}`)

  connect(): Promise<void> {
    // Set before the connection stands, so that whatever is sent meanwhile waits instead of
    // failing.
    this.isOpen = true
    return this.connection.connect()
  }

  disconnect(): void {
    this.isOpen = false
    // After a new `connect`, a message with an old id counts as new.
    this.seenMessages.clear()
    this.inFlightMessages.clear()
    for (const messageId of [...this.attachmentDirsByMessage.keys()]) this.removeAttachmentDirs(messageId)
    this.connection.disconnect()
    this.log('Disconnected.')
  }

  private async onMessage({ body }: WsFrame<unknown>, isCurrent: () => boolean) {
    if (!isRecord(body)) return this.log('dropping message with unrecognized payload structure.')
    this.logDebugPayload('WeCom', body)
    const rawId = textOf(body.msgid)
    const shownId = sanitizeLogText(rawId || '(no id)', 100)
    const drop = (why: string) => this.log(`dropping message ${shownId}: ${why}.`)
    // A message without an id still needs a key for its files. The made-up id is different each
    // time, so such messages are not checked for duplicates.
    const envelope = this.buildEnvelope(body, rawId || `synthetic-${randomUUID()}`)
    if (!envelope.senderId) return drop('missing senderId')
    if (!envelope.chatId) return drop('missing chatId')
    if (rawId) {
      // There is no await between this look and the `add` below, so two frames with the same id
      // can't both get through.
      const state = this.inFlightMessages.has(rawId)
        ? 'in flight'
        : this.seenMessages.has(rawId)
          ? 'seen'
          : ''
      if (state) return this.log(`dropping duplicate message ${shownId} (already ${state}).`)
      this.inFlightMessages.add(rawId)
    }
    try {
      if (!(await this.preflightInbound(envelope))) return drop('preflight rejected')
      // Holds the message while its files are fetched and processed. If it is dropped in between,
      // the end of this hold lets the files go.
      await this.lifetimes.during(envelope.messageId, async () => {
        await this.attachMedia(envelope, body, isCurrent)
        // Dropped before the id is marked as seen, so the same message is accepted if it comes
        // again over the new connection.
        if (!isCurrent()) return drop('connection changed during attachment download')
        // Marked before processing, not after: once the agent may have got the message, a second
        // delivery must not run it again, even if this turn fails.
        if (rawId) this.seenMessages.add(rawId)
        try {
          await this.processInbound(envelope)
        } catch (error) {
          this.log(`message ${shownId} failed after processing started; dedup entry retained.`)
          this.apologize(envelope)
          // Passed on to the handler in the constructor, which logs the cause; the line above
          // tells only that the id stays marked.
          throw error
        }
      })
    } finally {
      // Reached on each way out of the `try`, so rejected and failed messages leave the set in
      // flight, too.
      this.arrivals.pass(envelope)
      if (rawId) this.inFlightMessages.delete(rawId)
    }
  }

  private buildEnvelope(body: Record<string, unknown>, messageId: string): ChannelEnvelope {
    const from = fieldsOf(body.from)
    const senderId = textOf(from.userid)
    const isGroup = body.chattype === 'group'
    const quote = isRecord(body.quote) ? body.quote : undefined
    const referencedText = quote && extractText(quote)
    return {
      channelName: this.name,
      senderId,
      senderName: textOf(from.name) || senderId || 'Unknown',
      chatId: textOf(body.chatid) || (isGroup ? '' : senderId),
      // In a group, the mention stands before a command, too.
      text: extractText(body).replace(/^@\S+\s+(?=\/)/, ''),
      messageId,
      isGroup,
      // Of a group, the platform hands over only what mentions the bot, mostly without saying so.
      isMentioned: !isGroup || getExplicitMention(body, this.wecom.botId) !== false,
      isReplyToBot: fieldsOf(quote?.from).userid === this.wecom.botId,
      ...(referencedText && { referencedText }),
    }
  }

  private async attachMedia(
    envelope: ChannelEnvelope,
    body: Record<string, unknown>,
    isCurrent: () => boolean,
  ) {
    const attachments = await this.downloadAttachments(body, envelope.messageId!, isCurrent)
    const first = attachments[0]
    if (!first) return
    envelope.attachments = attachments
    if (envelope.text) return
    // Stands in for a missing text: an image and a file together give "(image)", a lone a.pdf
    // gives "(file: a.pdf)".
    const hasImage = attachments.some(({ type }) => type === 'image')
    envelope.text = hasImage ? '(image)' : `(file: ${first.fileName || 'file'})`
  }

  /** One after the other. What can't be had is left out. */
  private async downloadAttachments(
    body: Record<string, unknown>,
    messageId: string,
    isCurrent: () => boolean,
  ): Promise<EnvelopeAttachment[]> {
    const attachments: EnvelopeAttachment[] = []
    for (const reference of collectInboundMediaRefs(body)) {
      // What was fetched so far is returned, but `attachMedia` is followed by the same check,
      // which drops the whole message.
      if (!isCurrent()) break
      try {
        const attachment = await downloadAttachment(reference)
        attachments.push(attachment)
        // Noted after each download and not at the end, so the files of a message that is dropped
        // later are removed as well.
        if (attachment.filePath) this.rememberAttachmentDir(dirname(attachment.filePath), messageId)
      } catch (error) {
        this.log(`skipping ${reference.kind} attachment: ${errorLine(error, 160)}.`)
      }
    }
    return attachments
  }

  /**
   * The folder is later removed with all that is in it, so it must belong to this message alone.
   */
  private rememberAttachmentDir(folder: string, messageId: string) {
    const folders = this.attachmentDirsByMessage.get(messageId) ?? []
    this.attachmentDirsByMessage.set(messageId, [...folders, folder])
  }

  private removeAttachmentDirs(messageId: string) {
    const folders = this.attachmentDirsByMessage.get(messageId) ?? []
    this.attachmentDirsByMessage.delete(messageId)
    // Not awaited, and failures are ignored, so that cleaning up neither delays nor breaks a turn.
    for (const folder of folders) rm(folder, { recursive: true, force: true }).catch(() => {})
  }

  override processInbound(envelope: ChannelEnvelope): Promise<void> {
    // When called from `onMessage`, this is a second hold on the same id within the first. It also
    // covers calls that come from elsewhere.
    return this.lifetimes.during(envelope.messageId, () => super.processInbound(envelope))
  }

  override onPromptBuffered(_chatId: string, _sessionId: string, messageId?: string): void {
    // Processing of a buffered message returns before a turn has used it. This keeps its files
    // beyond that point.
    this.lifetimes.buffer(messageId)
  }

  override onPromptBufferDrained(_chatId: string, _sessionId: string, messageIds: string[]): void {
    // These messages now go into a turn together, and their files have to last until it ends.
    this.lifetimes.drain(messageIds)
  }

  override onPromptBufferDropped(_chatId: string, _sessionId: string, messageIds: string[]): void {
    this.lifetimes.drop(messageIds)
  }

  /** The platform's client, which the library connects again by itself. */
  private async waitForClient(): Promise<WSClient> {
    // Looks at once and then every second, so a standing connection costs no pause. With `ref:
    // false`, the waiting alone doesn't keep the process running.
    for (const end = Date.now() + LONGEST_CUT_MS; ; await sleep(LOOK_AGAIN_MS, undefined, { ref: false })) {
      const { client, isAccepted } = this.connection
      if (client && isAccepted) return client
      // A `disconnect` during the wait is noticed at the next look and ends it early.
      if (!this.isOpen || Date.now() > end)
        throw new Error(`[WeCom:${this.name}] No active SDK client, cannot send.`)
    }
  }

  async sendMessage(chatId: string, text: string): Promise<void> {
    const client = await this.waitForClient()
    const { text: markdown, images } = parseOutboundMediaMarkers(text)
    const chunks = splitMarkdownChunks(markdown)
    // An empty text is logged and not treated as a failure.
    if (chunks.length === 0 && images.length === 0)
      return this.log(`sendMessage produced empty payload for chatId=${sanitizeLogText(chatId, 100)}.`)
    // Strictly in order. The first piece that fails ends the whole call: earlier pieces have been
    // delivered, later ones and the images are not sent.
    for (const content of chunks) {
      try {
        await client.sendMessage(chatId, { msgtype: 'markdown', markdown: { content } })
      } catch (error) {
        // The library throws the platform's answer as it came.
        throw new Error(`WeCom send failed: ${formatSdkError(error)}`, { cause: error })
      }
    }
    // A failed image doesn't throw, as the text has gone out by then. The others are still tried,
    // and the reasons are gathered for one summary line.
    const notes: string[] = []
    for (const path of images) {
      try {
        const { content, name } = await readOutboundMedia(path, this.config.cwd)
        const { media_id } = await client.uploadMedia(content, { type: 'image', filename: name })
        await client.sendMediaMessage(chatId, 'image', media_id)
      } catch (error) {
        const reason = formatSdkError(error)
        notes.push(`image: ${reason}`)
        this.log(`media send failed for image: ${reason}`)
      }
    }
    if (notes.length > 0)
      this.log(
        `${notes.length} media send(s) failed (markdown text may already be delivered): ${notes.join('; ')}`,
      )
  }

  override supportsProactiveSend(): boolean {
    return true
  }
}
