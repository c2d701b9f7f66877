import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'

/** The commands that move a chat to another session, or out of all: what is written before them is not meant for that. */
export const MOVES = /^\s*\/(new|bind|unbind|pair)\b/i

/** One message that somebody wrote to the bot. */
export interface IncomingMessage {
  platform: MessagingPlatform
  /** The chat's id. */
  channelId: string
  messageId: string
  /** Empty when the platform gives none. */
  senderId: string
  senderName?: string
  /** Of a message with a file, its caption. */
  text: string
  /** Of the message that this one answers. "Cancel this one" means the order in there, not the last that was spoken of. */
  referencedText?: string
  attachments?: IncomingAttachment[]
  timestamp: number
}

/** How the ids begin that messages of the chat get in sessions, which take letters, digits, "_" and "-". */
export const idStartOf = ({ platform, channelId }: Pick<IncomingMessage, 'platform' | 'channelId'>): string =>
  `${platform}-${channelId}-`.replace(/[^\w-]/g, '_')

export const isFromMessenger = (messageId = ''): boolean => /^(telegram|whatsapp)-/.test(messageId)

export interface IncomingAttachment {
  type: 'photo' | 'document' | 'voice' | 'video' | 'audio'
  fileId: string
  fileName?: string
  mimeType?: string
  fileSize?: number
  /** A copy that was downloaded. The gateway deletes it once the message is handled. */
  localPath?: string
}

export interface ButtonPress {
  platform: MessagingPlatform
  channelId: string
  /** The message that carries the button. */
  messageId: string
  senderId: string
  /** The `id` of the pressed `InlineButton`. Anybody can forge one. */
  buttonId: string
}

export interface InlineButton {
  id: string
  label: string
}

export interface SentMessage {
  platform: MessagingPlatform
  channelId: string
  messageId: string
}

export interface AdapterCapabilities {
  messageEditing: boolean
  inlineButtons: boolean
  maxButtons: number
  /** In UTF-16 code units. */
  maxMessageLength: number
  /** The platform's markup dialect, for the log. */
  markdown: string
  webhookSupport: boolean
}

/**
 * Joins one workspace to one account on a platform. It reports one-to-one chats only, and each message as it arrives:
 * a turn that one message started may wait for a button that is pressed later.
 */
export interface MessagingAdapter {
  readonly platform: MessagingPlatform
  readonly capabilities: AdapterCapabilities
  destroy(): Promise<void>
  isConnected(): boolean
  /**
   * A later handler replaces the earlier one. What a handler fails with is logged. Files are fetched only for chats that
   * are known: anybody can write to a bot.
   */
  onMessage(
    handler: (message: IncomingMessage) => Promise<void>,
    isKnown: (channelId: string) => boolean,
  ): void
  onButtonPress(handler: (press: ButtonPress) => Promise<void>): void
  sendText(channelId: string, text: string): Promise<SentMessage>
  /** An error that holds "429" or "Too Many Requests" says that the platform wants fewer edits. */
  editMessage(channelId: string, messageId: string, text: string): Promise<void>
  /** False once anything stands below the message. */
  isNewest?(channelId: string, messageId: string): boolean
  /** Never fails. */
  deleteMessage?(channelId: string, messageId: string): Promise<void>
  sendButtons(channelId: string, text: string, buttons: InlineButton[]): Promise<SentMessage>
  /** Never fails. */
  sendTyping(channelId: string): Promise<void>
  sendFile(channelId: string, bytes: Uint8Array, fileName: string, caption?: string): Promise<SentMessage>
  /** Never fails. */
  clearButtons?(channelId: string, messageId: string): Promise<void>
}
