/** Media of a message that the platform's channel has downloaded. */
export interface EnvelopeAttachment {
  type: 'image' | 'file' | 'audio' | 'video'
  /** The content in Base64; only images travel this way. */
  data?: string
  mimeType?: string
  /** A local copy that the agent can open. */
  filePath?: string
  fileName?: string
}

/**
 * One message from a chat. A channel makes a new envelope for each message: each is admitted once. Fields of a
 * channel's own stay on it, and on its copies.
 */
export interface ChannelEnvelope {
  channelName: string
  senderId: string
  /** May be empty. */
  senderName: string
  /** Where replies go: a group or a direct conversation. */
  chatId: string
  /** A topic within the chat. */
  threadId?: string
  /** Comes back with the hooks about its turn, so that the channel can mark or answer this very message. */
  messageId?: string
  /** In milliseconds; when it came in, where the platform doesn't tell. */
  writtenAt?: number
  /** Without the mention of the bot; a caption or a placeholder for media. */
  text: string
  isGroup: boolean
  isMentioned: boolean
  /** Counts as a mention. */
  isReplyToBot: boolean
  /** The message that this one quotes or answers. */
  referencedText?: string
  /** One image in Base64. */
  imageBase64?: string
  imageMimeType?: string
  attachments?: EnvelopeAttachment[]
  /** The same for pictures that were sent together, each of which is a message. */
  albumId?: string
  /** The text says already who wrote it. */
  alreadyPrefixed?: boolean
  /** What people would recognize as theirs, where the text is written for the agent. */
  question?: string
}

/** A chat, or a topic within it. */
export type ChatPlace = Pick<ChannelEnvelope, 'chatId' | 'threadId'>

/** Where the output of a session goes. */
export interface SessionTarget {
  channelName: string
  senderId: string
  chatId: string
  threadId?: string
  isGroup?: boolean
}

/** For targets that come out of a file. */
export function isSessionTarget(value: unknown): value is SessionTarget {
  if (typeof value !== 'object' || value === null) return false
  const { channelName, senderId, chatId, threadId, isGroup } = value as Record<string, unknown>
  return (
    [channelName, senderId, chatId].every((id) => typeof id === 'string') &&
    (threadId === undefined || typeof threadId === 'string') &&
    (isGroup === undefined || typeof isGroup === 'boolean')
  )
}
