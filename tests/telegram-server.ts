import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

const ANN = { id: 7, is_bot: false, first_name: 'Ann', last_name: 'Lee' }
const ANNS_CHAT = { id: 7, type: 'private', first_name: 'Ann' }
const BOT = { id: 99, is_bot: true, first_name: 'Helper', username: 'Helper_Bot' }

export interface SentMessage {
  chat_id: string
  text: string
  parse_mode?: string
  message_thread_id?: number
  reply_markup?: { inline_keyboard: { text: string; callback_data: string }[][] }
}

/** The Bot API on this machine, where a test is all the people of the chats. */
export interface TelegramServer {
  /** For the setting `apiRoot`. */
  url: string
  /** Every message that the bot has sent, oldest first. */
  sent: SentMessage[]
  /** What the chats show: the text of each message by its id, as it was last edited. */
  shown: Map<number, string>
  /** The methods that were called, but for polling. */
  calls: string[]
  /** The files that can be downloaded, by their ids. */
  files: Record<string, Buffer>
  /** Whether a message is refused, as malformed markup is. */
  refuses: (message: SentMessage) => boolean
  /** Milliseconds before each call is answered, but for polling. */
  delay: number
  /** Answers a call in the server's place, when it gives true. */
  intercept: (method: string, response: ServerResponse) => boolean
  /** Presses a button of the newest message that has any, or sends what a forged button would. */
  press(labelOrData: string, message?: Record<string, unknown>): void
  /** Writes to the bot, from Ann in a direct chat unless told otherwise. */
  write(message: Record<string, unknown> & { text?: string }): void
  /** Edits the newest message that was written to the bot. */
  edit(text: string): void
  /** How many updates the bot has not taken yet. */
  waiting(): number
  /** Completes when the bot has begun to listen, which drops what was written before. */
  listening(): Promise<void>
  close(): Promise<void>
}

export async function startTelegramServer(token = '1:token'): Promise<TelegramServer> {
  let updates: { update_id: number; message?: object; edited_message?: object; callback_query?: object }[] =
    []
  let newest = {}
  let lastId = 0
  const telegram: TelegramServer = {
    url: '',
    sent: [],
    calls: [],
    shown: new Map(),
    files: {},
    refuses: () => false,
    delay: 0,
    intercept: () => false,
    press(labelOrData, message) {
      const id = ++lastId
      const keyboard = telegram.sent.findLast(({ reply_markup }) => reply_markup)?.reply_markup
      const button = keyboard?.inline_keyboard.flat().find(({ text }) => text === labelOrData)
      updates.push({
        update_id: id,
        callback_query: {
          id: String(id),
          from: ANN,
          chat_instance: '1',
          message: { message_id: id, date: 0, chat: ANNS_CHAT, ...message },
          data: button?.callback_data ?? labelOrData,
        },
      })
    },
    write(message) {
      const id = ++lastId
      const usual = { message_id: id, date: 0, from: ANN, chat: ANNS_CHAT }
      newest = { ...usual, ...message }
      updates.push({ update_id: id, message: newest })
    },
    edit: (text) => updates.push({ update_id: ++lastId, edited_message: { ...newest, text } }),
    waiting: () => updates.length,
    async listening() {
      while (!telegram.calls.includes('deleteWebhook')) await sleep(5)
    },
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }

  async function answer(method: string, body: Record<string, unknown>, isGone: () => boolean) {
    if (method === 'getUpdates') {
      const offset = Number(body.offset ?? 0)
      updates = updates.filter(({ update_id }) => update_id >= offset)
      const waitUntil = Date.now() + Math.min(Number(body.timeout ?? 0) * 1000, 2000)
      while (updates.length === 0 && Date.now() < waitUntil && !isGone()) await sleep(5)
      return updates
    }
    telegram.calls.push(method)
    if (telegram.delay) await sleep(telegram.delay)
    if (method === 'getMe') return BOT
    if (method === 'deleteWebhook' && body.drop_pending_updates) updates = []
    if (method === 'getFile') return { file_id: body.file_id, file_path: `files/${String(body.file_id)}` }
    if (method === 'sendMessage') {
      const message = body as unknown as SentMessage
      if (telegram.refuses(message)) throw new Error("Bad Request: can't parse entities")
      telegram.sent.push(message)
      telegram.shown.set(++lastId, message.text)
      return { message_id: lastId, date: 0, chat: { id: Number(message.chat_id) }, text: message.text }
    }
    if (method === 'editMessageText') telegram.shown.set(Number(body.message_id), String(body.text))
    if (method === 'deleteMessage') telegram.shown.delete(Number(body.message_id))
    if (method === 'sendDocument') return { message_id: ++lastId, date: 0 }
    return true
  }

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const [, prefix, ...rest] = request.url!.split('/')
    if (prefix === 'file') {
      const file = telegram.files[rest.at(-1)!]
      return response.writeHead(file && rest[0] === `bot${token}` ? 200 : 404).end(file)
    }
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const text = Buffer.concat(chunks).toString()
    // An upload is no JSON.
    const body = (text.startsWith('{') ? JSON.parse(text) : {}) as Record<string, unknown>
    const reply = (status: number, content: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(content))
    if (prefix !== `bot${token}`)
      return reply(401, { ok: false, error_code: 401, description: 'Unauthorized' })
    if (telegram.intercept(rest[0]!, response)) return undefined
    try {
      reply(200, { ok: true, result: await answer(rest[0]!, body, () => response.destroyed) })
    } catch (error) {
      reply(400, { ok: false, error_code: 400, description: (error as Error).message })
    }
  }

  const server = createServer((request, response) => {
    handle(request, response).catch(() => response.destroy())
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  telegram.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return telegram
}
