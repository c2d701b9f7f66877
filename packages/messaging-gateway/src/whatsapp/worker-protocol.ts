import { isRecord } from '@lumet/core/is-record'

// What the WhatsApp worker and the app say to each other: one JSON object a line, over the worker's standard streams.

export type PairingMode = 'qr' | 'code'

export type WhatsAppWorkerCommand =
  | {
      type: 'start'
      authStateDir: string
      pairingMode: PairingMode
      /** Whether the account's chat with itself counts, so that one phone is enough. */
      selfChatMode: boolean
      /** Where messages are kept until the app has taken them. */
      openMessagesPath?: string
      /** Put before every text that is sent. */
      responsePrefix?: string
    }
  | { id: string; type: 'send_text'; channelId: string; text: string }
  | {
      id: string
      type: 'send_file'
      channelId: string
      dataBase64: string
      filename: string
      caption?: string
    }
  | { type: 'submit_pairing_phone'; phoneNumber: string }
  /** The message need not be reported again. */
  | { type: 'taken'; messageId: string }
  | { type: 'shutdown' }

export type WhatsAppWorkerEvent =
  | { type: 'ready'; buildId?: string; gitSha?: string; libraryVersion?: string }
  | { type: 'qr'; qr: string }
  | { type: 'pairing_code'; code: string }
  | { type: 'connected'; jid?: string; name?: string }
  | { type: 'disconnected'; loggedOut: boolean; reason?: string }
  | {
      type: 'incoming'
      channelId: string
      /** WhatsApp has two ids for a chat, and changes from one to the other at some moment. */
      otherChannelId?: string
      messageId: string
      senderId: string
      senderName: string
      text: string
      /** Of the message that this one answers. */
      referencedText?: string
      timestamp: number
    }
  | { type: 'send_result'; id: string; ok: boolean; messageId?: string; error?: string }
  | { type: 'error'; message: string }
  | { type: 'unavailable'; reason: string; message: string }

export function encodeMessage(message: WhatsAppWorkerCommand | WhatsAppWorkerEvent): string {
  return `${JSON.stringify(message)}\n`
}

/**
 * Gives a function that takes the stream piece by piece and hands on each message. A line that is broken, or longer
 * than the limit, costs only itself.
 */
export function createFrameReader<Message extends { type: string }>(
  onMessage: (message: Message) => void,
  maxLineLength = Infinity,
): (piece: string) => void {
  let line = ''
  let isTooLong = false
  return (piece) => {
    for (const [i, part] of piece.split('\n').entries()) {
      if (i > 0) {
        const message = parseLine(line)
        line = ''
        isTooLong = false
        if (message) onMessage(message as Message)
      }
      if (!isTooLong) line += part
      if (line.length <= maxLineLength) continue
      line = ''
      isTooLong = true
    }
  }
}

function parseLine(line: string): { type: string } | undefined {
  if (!line.trim()) return undefined
  try {
    const value: unknown = JSON.parse(line)
    return isRecord(value) && typeof value.type === 'string' ? (value as { type: string }) : undefined
  } catch {
    return undefined
  }
}
