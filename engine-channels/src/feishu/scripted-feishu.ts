/*
 * Runs an HTTP and WebSocket server on a local port that answers a Feishu client in place of the
 * platform. The client asks over HTTP where the socket is, connects, and gets a token; from then
 * on events go to it as binary frames and its HTTP calls change the shared `feishu` object. A test
 * fills that object with messages and files, and reads from it what the bot did. Events reach the
 * newest connection, so the client has to be connected before the test writes.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'

/**
 * Only the secret is compared by the server; the id is not looked at.
 */
export const APP = { clientId: 'cli_0123456789abcdef', clientSecret: 'app-secret' }

/** As the platform has it. */
const LONGEST_CARD_BYTES = 30 * 1024

interface Card {
  header?: { title: { content: string }; template: string }
  body: { elements: { tag: string; content?: string }[] }
}

/** The open platform on this machine, where a test is all the people. */
export interface ScriptedFeishu {
  /** For the setting `apiRoot`. */
  url: string
  /** Every request but those for tokens, such as "PATCH /im/v1/messages/m1". */
  calls: string[]
  /** All that each card has shown, by its message id: title, colour and text. */
  cards: Record<string, string[]>
  /** The reactions on people's messages. */
  reactions: string[]
  /** The messages that can be quoted and the files that can be downloaded, by id and key. */
  messages: Record<string, object>
  files: Record<string, string>
  /** Whether a card is refused. */
  refuses: (text: string) => boolean
  /** Writes to the bot, from Ann in a group in which she mentions it, unless told otherwise. */
  write(message: Record<string, unknown>): void
  send(event: object): void
  /** What the bot answered to events, oldest first. */
  answers: unknown[]
  close(): Promise<void>
}

export async function startScriptedFeishu(): Promise<ScriptedFeishu> {
  // While this is unset, `send` does nothing and raises no error, so an event sent too early is
  // lost.
  let socket: WebSocket | undefined
  // One counter for messages, events and new cards, so no two of them share a number: the first
  // `write` to a connected bot takes om_1 and event-2.
  let lastId = 0
  /** Each token ends the one before it. */
  let tokens = 0
  // The handlers look fields up here at each request, so a test may replace `refuses` halfway.
  // Removing a reaction puts a new array in `reactions`; read it from this object each time.
  const feishu: ScriptedFeishu = {
    url: '',
    calls: [],
    cards: {},
    reactions: [],
    messages: {},
    files: {},
    answers: [],
    refuses: () => false,
    // The given fields replace the defaults whole: `mentions: []` leaves no mention of the bot.
    // The sender is fixed here; an event from somebody else goes through `send`.
    write(message) {
      const event = {
        sender: { sender_type: 'user', sender_id: { open_id: 'ou_ann' } },
        message: {
          message_id: `om_${++lastId}`,
          chat_id: 'oc_team',
          chat_type: 'group',
          message_type: 'text',
          mentions: [{ key: '@_user_1', name: 'Bot', id: { open_id: 'ou_bot' } }],
          ...message,
        },
      }
      feishu.send({ schema: '2.0', header: { event_type: 'im.message.receive_v1' }, event })
    },
    send: (event) => socket?.send(encodeFrame(JSON.stringify(event), `event-${++lastId}`)),
    async close() {
      // `server.close` calls back only when all connections have ended, and `closeAllConnections`
      // does not reach those upgraded to WebSocket. Without this line a connected client would
      // keep the test waiting.
      for (const client of sockets.clients) client.terminate()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }

  function showCard(id: string, content: string): boolean {
    const { header, body } = JSON.parse(content) as Card
    const text = body.elements.map((element) => element.content ?? `<${element.tag}>`).join('|')
    // The limit counts the bytes of the whole JSON text, not its characters: a Chinese character
    // takes three in UTF-8. A refused card leaves nothing in `cards`.
    if (feishu.refuses(text) || Buffer.byteLength(content) > LONGEST_CARD_BYTES) return false
    feishu.cards[id] ??= []
    // A blue card titled "Bot" with the text "Hi" and an `hr` element becomes "blue Bot: Hi|<hr>".
    // Updates are added, so the last item is what the card shows now.
    feishu.cards[id].push(`${header?.template} ${header?.title.content}: ${text}`)
    return true
  }

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const text = Buffer.concat(chunks).toString()
    const body = (text ? JSON.parse(text) : {}) as Record<string, string>
    const reply = (data: object, status = 200) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(data))
    // `request.url` is only a path, so it needs a base to be parsed. The query is dropped here and
    // does not show in `calls`.
    const path = new URL(request.url!, feishu.url).pathname.replace('/open-apis', '')
    if (path === '/callback/ws/endpoint') {
      // The name is that of the field in the answer. It hides the global `URL` inside this block
      // only, so the line above still parses with the real one.
      const URL = `${feishu.url.replace('http', 'ws')}/events?device_id=1&service_id=1`
      const ClientConfig = { PingInterval: 120, ReconnectCount: -1, ReconnectInterval: 1, ReconnectNonce: 0 }
      return body.AppSecret === APP.clientSecret
        ? reply({ code: 0, data: { URL, ClientConfig } })
        : reply({ code: 514, msg: 'invalid secret', data: {} })
    }
    if (path.startsWith('/auth/'))
      return body.app_secret === APP.clientSecret
        ? reply({ code: 0, tenant_access_token: `tenant-token-${++tokens}`, expire: 7200 })
        : reply({ code: 10_014, msg: 'app secret invalid' })
    // Only the newest token counts: once tenant-token-2 is given out, tenant-token-1 gets a 401.
    // This stands before the push, so turned-away requests are not in `calls`.
    if (request.headers.authorization !== `Bearer tenant-token-${tokens}`) return reply({}, 401)
    feishu.calls.push(`${request.method} ${path}`)
    if (path === '/bot/v3/info') return reply({ code: 0, bot: { open_id: 'ou_bot' } })
    // "/im/v1/messages/m1/resources/k" splits into an empty text, "im", "v1" and "messages", which
    // are skipped, then the id "m1", the part "resources" and the key "k". Without an id, as when
    // a message is created, `id` is empty.
    const [, , , , id = '', part, key] = path.split('/')
    if (part === 'resources') {
      const file = feishu.files[key!]
      // Compared with undefined, so that an empty file is still found.
      return response.writeHead(file === undefined ? 404 : 200, { 'content-type': 'text/plain' }).end(file)
    }
    if (part === 'reactions') {
      if (request.method === 'POST') feishu.reactions.push(id)
      if (request.method === 'DELETE') feishu.reactions = feishu.reactions.filter((marked) => marked !== id)
      const operator = (name: string) => ({ reaction_id: `r_${name}`, operator: { operator_id: name } })
      // Every method gets the same list, in which Ann's reaction comes before the bot's, so a
      // client that wants its own has to look at the operator.
      return reply({ code: 0, data: { items: [operator('ou_ann'), operator('ou_bot')] } })
    }
    // An unknown id gives a list with null in it, since JSON has no undefined.
    if (request.method === 'GET') return reply({ code: 0, data: { items: [feishu.messages[id]] } })
    if (request.method === 'DELETE') return reply({ code: 0, data: {} })
    // With an id in the path the card is shown under that id; otherwise it gets a new one.
    const cardId = id || `om_card${++lastId}`
    return showCard(cardId, body.content!)
      ? reply({ code: 0, data: { message_id: cardId } })
      : reply({ code: 230_099, msg: 'refused' }, 400)
  }

  const server = createServer((request, response) => {
    // A body that is not JSON, for example, ends here: the connection breaks and the client need
    // not wait for an answer.
    handle(request, response).catch(() => response.destroy())
  })
  const sockets = new WebSocketServer({ server })
  sockets.on('connection', (connected) => {
    socket = connected
    connected.on('message', (data) => {
      // The answer is JSON inside a binary frame. Latin-1 turns each byte into one character, so
      // the bytes around it cannot spoil the search; frames without such JSON are passed over.
      const answer = /\{"code":.*\}/.exec((data as Buffer).toString('latin1'))?.[0]
      const content = answer && (JSON.parse(answer) as { data?: string }).data
      if (content) feishu.answers.push(JSON.parse(Buffer.from(content, 'base64').toString()))
    })
  })
  // Port 0 lets the system choose a free one, so the address is known only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  feishu.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return feishu
}

/** Events come as protocol buffers: four numbers, headers, and the event as a JSON text. */
function encodeFrame(payload: string, messageId: string): Buffer {
  const headers = { type: 'event', message_id: messageId, sum: '1', seq: '0' }
  // Each header is a small message of its own in a repeated field 5, with its name in field 1 and
  // its value in field 2.
  return Buffer.concat([
    Buffer.from([0x08, 1, 0x10, 1, 0x18, 1, 0x20, 1]),
    ...Object.entries(headers).map(([key, value]) =>
      field(5, Buffer.concat([field(1, key), field(2, value)])),
    ),
    field(8, payload),
  ])
}

/**
 * Writes a length-delimited field: tag, length, content. The tag fits in one byte up to field 15,
 * whose tag is 122; field 16 would need two.
 */
function field(number: number, content: string | Buffer): Buffer {
  const bytes = Buffer.from(content as string)
  const length: number[] = []
  // Seven bits to a byte, lowest first, with the high bit set while more follow: 300 becomes 172,
  // 2. The check for an empty `length` gives empty content its single 0.
  for (let rest = bytes.length; length.length === 0 || rest > 0; rest >>= 7)
    length.push((rest & 0x7f) | (rest > 0x7f ? 0x80 : 0))
  return Buffer.concat([Buffer.from([(number << 3) | 2, ...length]), bytes])
}
