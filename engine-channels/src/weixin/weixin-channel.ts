/*
 * Carries direct chats between WeChat and the channel base. The poll loop hands messages to
 * receive, which makes an envelope of them, lets the preflight decide, downloads what is attached
 * and passes the result to processInbound. Answers come back through sendMessage, the prose first
 * and then the images. Both directions meet in contextTokens: inbound messages fill it, sending
 * and typing read it. connect has to come before the first answer, because it brings the token
 * from the account file.
 */
import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import { untilReached } from '../base/until-reached'
import { isTerminalTaskLifecycleType, type TaskLifecycleEvent } from '../base/task-lifecycle'
import type { ChannelBridge } from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope } from '../envelope'
import { saveInboundFile } from '../media/inbound-files'
import { errorLine } from '../text/channel-log'
import { loadAccount } from './account'
import { WeixinApiError } from './api-error'
import { MessageItemType, sendItem, type BotAccess } from './bot-api'
import { downloadAndDecrypt } from './file-store'
import { requireImageType } from './image-check'
import { takeImageMarkers } from './image-markers'
import { completeInstructions } from './instructions'
import { markdownToPlainText } from './plain-text'
import { startPollLoop } from './poll-loop'
import type { UserMessage } from './read-message'
import { sendImage } from './send-image'
import { WeixinTyping } from './typing'

const IMAGE_FALLBACK = '图片发送失败，请稍后重试'

/** Comes with each message of a user, and goes back with what is said to that user next. */
const contextTokens = new Map<string, string>()

export interface WeixinConfig extends ChannelConfig {
  /** Where the bot's API is served, unless the account file says so. */
  baseUrl?: string
  /** Where images and files are kept. Without it, only texts come and go. */
  mediaUrl?: string
}

/** A personal WeChat bot, in direct chats only. Its token is in the account file, never in the settings. */
export class WeixinChannel extends ChannelBase<WeixinConfig> {
  private abortController: AbortController | undefined
  private access: BotAccess
  /**
   * Gets functions instead of values, because connect replaces access and a new message may
   * replace the user's context token.
   */
  private readonly typing = new WeixinTyping(
    () => this.access,
    (userId) => contextTokens.get(userId),
  )

  constructor(name: string, config: WeixinConfig, bridge: ChannelBridge, options?: ChannelOptions) {
    super(name, config, bridge, options)
    this.access = { baseUrl: config.baseUrl ?? '', token: '' }
  }

  /**
   * Throws before a loop is started when the account or the address is absent. It does not wait
   * for the first poll, whose failure shows up in the log.
   */
  async connect(): Promise<void> {
    this.config.instructions = completeInstructions(this.config.instructions)
    const account = loadAccount()
    if (!account)
      throw new Error('WeChat account not configured. Run "npm run orvan channel configure-weixin" first.')
    // The account file wins over the settings. An empty address in it is not passed over by ??,
    // and ends in the error below.
    const baseUrl = account.baseUrl ?? this.config.baseUrl
    if (!baseUrl) throw new Error(`Channel "${this.name}" requires baseUrl, the address of the bot API.`)
    this.access = { baseUrl, token: account.token }
    // Kept as a local, so that the handler below asks about the signal of its own loop, even after
    // disconnect has cleared the field or a later connect has set another.
    const { signal } = (this.abortController = new AbortController())
    startPollLoop(this.access, (message) => this.receive(message), signal).catch((error: unknown) => {
      if (!signal.aborted) this.log(`Poll loop error: ${errorLine(error, 200)}`)
    })
    this.log(`Connected to WeChat (${baseUrl})`)
  }

  disconnect(): void {
    this.abortController?.abort()
    this.abortController = undefined
    this.typing.forgetAll()
  }

  /**
   * In a direct chat the user is the chat, so one id fills sender and chat. sendMessage relies on
   * this when it looks up the context token by chatId.
   */
  private receive(message: UserMessage) {
    const { fromUserId, contextToken, text, refText } = message
    if (contextToken) contextTokens.set(fromUserId, contextToken)
    const envelope: ChannelEnvelope = {
      channelName: this.name,
      senderId: fromUserId,
      senderName: fromUserId,
      chatId: fromUserId,
      text,
      isGroup: false,
      isMentioned: false,
      isReplyToBot: false,
      ...(refText && { referencedText: refText }),
    }
    // The poll loop gets no promise from here, so a failure that is not caught at this spot would
    // be an unhandled rejection.
    this.handleInboundWithMedia(envelope, message).catch((error: unknown) => {
      this.log(`Error handling message: ${errorLine(error, 200)}`)
      this.apologize(envelope)
    })
  }

  /** Downloads only what comes from somebody who may write here. */
  private async handleInboundWithMedia(
    envelope: ChannelEnvelope,
    { image, file }: Pick<UserMessage, 'image' | 'file'>,
  ) {
    if (!(await this.preflightInbound(envelope))) return
    if (image) {
      try {
        const content = await this.download(image.encryptQueryParam, image.aesKey)
        // Set before the content: if the check throws, neither field is set and the message goes
        // on without the image.
        envelope.imageMimeType = requireImageType(content)
        envelope.imageBase64 = content.toString('base64')
      } catch (error) {
        this.log(`Failed to download image: ${errorLine(error, 200)}`)
      }
    }
    if (file) {
      const { fileName } = file
      try {
        const filePath = await saveInboundFile(
          await this.download(file.encryptQueryParam, file.aesKey),
          fileName,
        )
        envelope.attachments = [{ type: 'file', filePath, mimeType: 'application/octet-stream', fileName }]
      } catch (error) {
        this.log(`Failed to download file: ${errorLine(error, 200)}`)
        envelope.text = `(User sent a file "${fileName}" but download failed)`
      }
    }
    await this.processInbound(envelope)
  }

  private download(reference: string, aesKey: string): Promise<Buffer> {
    return downloadAndDecrypt(this.mediaUrl(), reference, aesKey)
  }

  /**
   * Throws when it is asked for and not on connect, so a channel without the setting still carries
   * texts. Trailing slashes go: a base ending in /c2c// then ends in /c2c.
   */
  private mediaUrl(): string {
    const { mediaUrl } = this.config
    if (!mediaUrl) throw new Error('mediaUrl, the address of the media store, is not configured')
    return mediaUrl.replace(/\/+$/, '')
  }

  async sendMessage(chatId: string, text: string): Promise<void> {
    // Read once, so that the parts of one answer go out with the same token, even if the user
    // writes in the meantime.
    const contextToken = contextTokens.get(chatId) ?? ''
    const { text: prose, paths } = takeImageMarkers(text)
    // An answer made of image markers alone sends no empty text. If this send fails, the images
    // are not tried and the caller gets the error.
    if (prose !== '') await this.sendText(chatId, prose, contextToken)
    for (const path of paths) {
      // mediaUrl() is called inside the try, so a missing setting also ends in the fallback text
      // instead of a rejected answer.
      try {
        const workspaceFolders = [this.config.cwd]
        await sendImage(this.access, this.mediaUrl(), { to: chatId, contextToken, path, workspaceFolders })
      } catch (error) {
        this.log(`Failed to send image ${describeImageError(error)}`)
        await this.sendText(chatId, IMAGE_FALLBACK, contextToken).catch((failure: unknown) =>
          this.log(`Fallback text also failed: ${errorLine(failure, 200)}`),
        )
      }
    }
  }

  private async sendText(to: string, text: string, contextToken: string) {
    const item = { type: MessageItemType.TEXT, text_item: { text: markdownToPlainText(text) } }
    await untilReached(() => sendItem(this.access, to, contextToken, item))
  }

  override onPromptStart(chatId: string): void {
    this.typing.start(chatId)
  }

  override onPromptEnd(chatId: string): void {
    this.typing.stop(chatId)
  }

  override onTaskLifecycle({ type, chatId }: TaskLifecycleEvent): void {
    if (type === 'started') this.typing.start(chatId)
    else if (isTerminalTaskLifecycleType(type)) this.typing.stop(chatId)
  }

  private log(text: string) {
    console.error(`[Weixin:${this.name}] ${text}`)
  }
}

/**
 * Errors other than WeixinApiError have no codes: a missing media address is logged with status=0
 * ret=undefined errcode=undefined, followed by its message.
 */
function describeImageError(error: unknown): string {
  const { status, ret, errcode } = error instanceof WeixinApiError ? error : { status: 0 }
  return `(status=${status} ret=${ret} errcode=${errcode}): ${errorLine(error, 200)}`
}
