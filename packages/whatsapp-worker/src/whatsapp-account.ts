import type {
  WhatsAppWorkerCommand,
  WhatsAppWorkerEvent,
} from '@lumet/messaging-gateway/whatsapp/worker-protocol'
import { ifDriveCan } from '@lumet/shared/utils/json-files'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import {
  DisconnectReason,
  fetchLatestWaWebVersion,
  makeWASocket,
  useMultiFileAuthState,
  type AnyMessageContent,
  type ConnectionState,
  type WAMessage,
  type WASocket,
} from 'baileys'
import { chmodSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { isOneToOne, readIncoming, type IncomingEvent } from './incoming-messages'
import { createMessageId } from './own-message-id'
import { findProxyAgent } from './whatsapp-proxy'

type Command<Type extends WhatsAppWorkerCommand['type']> = Extract<WhatsAppWorkerCommand, { type: Type }>
type SendCommand = Command<'send_text'> | Command<'send_file'>

const FIRST_WAIT_MS = 1000
const MAX_WAIT_MS = 60_000
const MAX_REMEMBERED_IDS = 1000
/** Far more than go out in the minute before a dead line is noticed. */
const MAX_UNCONFIRMED = 50
const VERSION_TIMEOUT_MS = 5000

const SILENT = {
  level: 'silent',
  child: () => SILENT,
  trace() {},
  debug() {},
  info() {},
  warn() {},
  error() {},
}

/** One linked account. Connects again by itself, until the link is revoked or another program takes it over. */
export class WhatsAppAccount {
  private socket: WASocket | undefined
  private waitMs = FIRST_WAIT_MS
  private nextTry: NodeJS.Timeout | undefined
  private isClosed = false
  private wasOnline = false
  private isLinking = false
  private lastSave: Promise<void> = Promise.resolve()
  /** Of messages that were sent or taken, so that none comes in twice. */
  private readonly knownIds = new Set<string>()
  /** By message id: what WhatsApp has not confirmed yet. Up to a minute passes before a dead line is noticed. */
  private readonly unconfirmed = new Map<string, SendCommand>()
  private sentAgain: Promise<void> = Promise.resolve()
  /** WhatsApp knows these as delivered, and the app may end before its session has them. */
  private readonly openMessages: OpenMessages<IncomingEvent>

  constructor(
    private readonly options: Command<'start'>,
    private readonly report: (event: WhatsAppWorkerEvent) => void,
  ) {
    this.openMessages = new OpenMessages(options.openMessagesPath)
  }

  async connect(): Promise<void> {
    for (const event of this.openMessages.takeOld()) this.hand(event)
    const { authStateDir } = this.options
    await mkdir(authStateDir, { recursive: true, mode: 0o700 })
    ifDriveCan(() => chmodSync(authStateDir, 0o700))
    const { state, saveCreds } = await useMultiFileAuthState(authStateDir)
    // WhatsApp refuses clients that are too old; without an answer, the library's own version is tried.
    const { version } = await fetchLatestWaWebVersion({ signal: AbortSignal.timeout(VERSION_TIMEOUT_MS) })
    if (this.isClosed) return
    const agent = findProxyAgent()
    const socket = makeWASocket({
      auth: state,
      version,
      agent,
      fetchAgent: agent,
      logger: SILENT,
      emitOwnEvents: false,
      markOnlineOnConnect: false,
      syncFullHistory: false,
      shouldSyncHistoryMessage: () => false,
      shouldIgnoreJid: (jid) => jid.includes('@') && !isOneToOne(jid),
    })
    this.socket = socket
    socket.ws.on('CB:ack,class:message', ({ attrs }: { attrs: { id: string } }) =>
      this.unconfirmed.delete(attrs.id),
    )
    socket.ev.on('creds.update', () => {
      // A login in the folder means that the account is linked.
      if (state.creds.account) this.lastSave = saveCreds().catch(this.fail)
    })
    socket.ev.on('connection.update', (update) => this.takeUpdate(socket, update))
    socket.ev.on('messages.upsert', ({ messages }) => {
      for (const message of messages) this.takeMessage(message)
    })
  }

  async requestPairingCode(phoneNumber: string): Promise<void> {
    if (!this.socket) throw new Error('WhatsApp is not connected')
    this.report({ type: 'pairing_code', code: await this.socket.requestPairingCode(phoneNumber) })
  }

  /** Gives the message's id. */
  async send(command: SendCommand): Promise<string> {
    // What waited for the line must not overtake what was lost with the last one.
    await this.sentAgain
    if (!this.socket) throw new Error('WhatsApp is not connected')
    const messageId = createMessageId(this.socket.user?.id)
    this.unconfirmed.set(messageId, command)
    const [oldest] = this.unconfirmed.keys()
    if (this.unconfirmed.size > MAX_UNCONFIRMED) this.unconfirmed.delete(oldest!)
    try {
      await this.socket.sendMessage(command.channelId, this.buildContent(command), { messageId })
    } catch (error) {
      // Over a dead line this takes a minute, in which the message may have gone out again and been confirmed.
      if (this.unconfirmed.delete(messageId)) throw error
    }
    return messageId
  }

  /** Keeps the login. */
  async close(): Promise<void> {
    this.isClosed = true
    clearTimeout(this.nextTry)
    await this.socket?.end(undefined)
    await this.lastSave
  }

  private buildContent(command: SendCommand): AnyMessageContent {
    const { responsePrefix = '' } = this.options
    if (command.type === 'send_text') return { text: responsePrefix + command.text }
    const { dataBase64, filename: fileName, caption } = command
    const mimetype = fileName.endsWith('.md') ? 'text/markdown' : 'application/octet-stream'
    return { document: Buffer.from(dataBase64, 'base64'), fileName, caption, mimetype }
  }

  private takeMessage(message: WAMessage): void {
    const event = readIncoming(message, this.socket?.user ?? {}, this.options.selfChatMode)
    if (!event || this.knownIds.has(event.messageId)) return
    // A command would come as a surprise later.
    if (!event.text.startsWith('/')) this.openMessages.add(event)
    this.hand(event)
  }

  private hand(event: IncomingEvent): void {
    this.remember(event.messageId)
    this.report(event)
  }

  /** The app has the message. */
  forget(messageId: string): void {
    this.openMessages.remove(this.openMessages.find((event) => event.messageId === messageId))
  }

  private remember(messageId: string): void {
    this.knownIds.add(messageId)
    const [oldest] = this.knownIds
    if (this.knownIds.size > MAX_REMEMBERED_IDS) this.knownIds.delete(oldest!)
  }

  private takeUpdate(socket: WASocket, { connection, lastDisconnect, qr }: Partial<ConnectionState>): void {
    if (socket !== this.socket || this.isClosed) return
    if (qr) this.isLinking = true
    if (qr && this.options.pairingMode === 'qr') this.report({ type: 'qr', qr })
    if (connection === 'open') {
      this.waitMs = FIRST_WAIT_MS
      this.wasOnline = true
      this.isLinking = false
      this.report({ type: 'connected', jid: socket.user?.id, name: socket.user?.name })
      this.sentAgain = this.sendAgain(socket)
    }
    if (connection === 'close') void this.takeClose(lastDisconnect?.error).catch(this.fail)
  }

  /** One after the other, since one with an address or a file takes longer. Under its old id, what did arrive is shown once. */
  private async sendAgain(socket: WASocket): Promise<void> {
    for (const [messageId, command] of [...this.unconfirmed])
      await socket.sendMessage(command.channelId, this.buildContent(command), { messageId }).catch(this.fail)
  }

  private async takeClose(error: (Error & { output?: { statusCode: number } }) | undefined): Promise<void> {
    this.socket = undefined
    const code = error?.output?.statusCode
    const reason = error?.message
    // Asked for by WhatsApp right after an account was linked.
    if (code === DisconnectReason.restartRequired) return this.connectAgain()
    if (code === DisconnectReason.loggedOut) {
      await this.lastSave
      await rm(this.options.authStateDir, { recursive: true, force: true })
      return this.report({ type: 'disconnected', loggedOut: true, reason })
    }
    if (code === DisconnectReason.connectionReplaced) {
      const message = 'Another program uses this WhatsApp link. Connect again to take it back.'
      return this.report({ type: 'unavailable', reason: 'connection_replaced', message })
    }
    if (this.wasOnline) this.report({ type: 'disconnected', loggedOut: false, reason })
    // Codes to scan run out after a while; the next connection brings new ones.
    else if (!this.isLinking)
      this.report({ type: 'error', message: reason ?? 'WhatsApp could not be reached' })
    this.wasOnline = false
    this.connectLater()
  }

  private connectLater(): void {
    this.nextTry = setTimeout(() => void this.connectAgain(), this.waitMs)
    this.waitMs = Math.min(this.waitMs * 2, MAX_WAIT_MS)
  }

  private async connectAgain(): Promise<void> {
    try {
      await this.connect()
    } catch (error) {
      this.fail(error)
      if (!this.isClosed) this.connectLater()
    }
  }

  private readonly fail = (error: unknown): void =>
    this.report({ type: 'error', message: error instanceof Error ? error.message : String(error) })
}
