import type { WhatsAppWorkerEvent } from '@lumet/messaging-gateway/whatsapp/worker-protocol'
import {
  areJidsSameUser,
  isLidUser,
  isPnUser,
  jidNormalizedUser,
  normalizeMessageContent,
  type WAMessage,
  type WAMessageContent,
} from 'baileys'
import { isFromApp } from './own-message-id'

export type IncomingEvent = Extract<WhatsAppWorkerEvent, { type: 'incoming' }>

/** The linked account, under both names that WhatsApp has for it. */
export interface OwnAccount {
  id?: string
  lid?: string
}

/** Groups, broadcasts and channels: there, anybody could drive the agent. */
export function isOneToOne(jid: string): boolean {
  return Boolean(isPnUser(jid) || isLidUser(jid))
}

/** Only texts come to the app. Whoever sends more must not wait for an answer to it, nor get a guess. */
const FILES = [
  ['imageMessage', 'a picture'],
  ['videoMessage', 'a video'],
  ['audioMessage', 'a voice message'],
  ['documentMessage', 'a file'],
  ['ptvMessage', 'a video message'],
  ['locationMessage', 'a location'],
  ['liveLocationMessage', 'a location'],
  ['contactMessage', 'a contact'],
  ['contactsArrayMessage', 'contacts'],
] as const

function read(content: WAMessageContent | undefined): {
  written?: string | null
  file?: string
  text: string
} {
  const written =
    content?.conversation ||
    content?.extendedTextMessage?.text ||
    content?.imageMessage?.caption ||
    content?.videoMessage?.caption ||
    content?.documentMessage?.caption
  const file = FILES.find(([kind]) => content?.[kind])?.[1]
  // A command's text is all its own.
  const notice =
    file && !written?.startsWith('/') ? `(Sent with ${file}, which can't be read from WhatsApp.)` : ''
  return { written, file, text: [written, notice].filter(Boolean).join('\n\n') }
}

/** What a message says to the app; nothing when it is not for a session. */
export function readIncoming(
  { key, message, messageTimestamp, pushName }: WAMessage,
  own: OwnAccount,
  selfChatMode: boolean,
): IncomingEvent | undefined {
  const { remoteJid, id, fromMe } = key
  if (!remoteJid || !id || !isOneToOne(remoteJid)) return undefined
  const ownNames = [own.id, own.lid].filter((jid) => jid !== undefined)
  const isSelfChat = ownNames.some((jid) => areJidsSameUser(jid, remoteJid))
  // What the user writes to others is none of the agent's business, and two workspaces must not answer each other.
  if (fromMe && (!selfChatMode || !isSelfChat || isFromApp(id))) return undefined
  const arrived = normalizeMessageContent(message)
  // The agent would go on with "plus two" where the chat now says "plus three".
  const edited = normalizeMessageContent(arrived?.protocolMessage?.editedMessage ?? undefined)
  const content = edited ?? arrived
  const { written, file, text } = read(content)
  // The pictures of an album come one by one, and would each get an answer.
  const isOfAlbum = message?.associatedChildMessage ?? message?.messageContextInfo?.messageAssociation
  if (!written && (!file || isOfAlbum)) return undefined
  const context = content?.extendedTextMessage?.contextInfo
  const answered = written?.startsWith('/') ? undefined : context?.quotedMessage
  const { text: referencedText } = read(normalizeMessageContent(answered))
  const otherName = isSelfChat ? ownNames.find((jid) => !areJidsSameUser(jid, remoteJid)) : key.remoteJidAlt
  const said = edited ? `(Changes an earlier message, which now says:)\n\n${text}` : text
  return {
    type: 'incoming',
    channelId: remoteJid,
    ...(otherName && { otherChannelId: jidNormalizedUser(otherName) }),
    messageId: id,
    senderId: remoteJid,
    senderName: pushName ?? '',
    // "I am ill tomorrow" is not said by whoever forwards it, nor is a command.
    text: context?.isForwarded ? `Forwarded, written by somebody else:\n\n${said}` : said,
    ...(referencedText && { referencedText }),
    timestamp: Number(messageTimestamp ?? 0) * 1000,
  }
}
