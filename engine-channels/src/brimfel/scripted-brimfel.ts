import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { ROBOT_TOPIC } from './stream-frame'

export interface Post {
  path: string
  body: Record<string, unknown>
}

/** The message stream, the open API and the chats' addresses on this machine, where a test is all the people. */
export interface ScriptedBrimfel {
  /** For the settings `streamUrl` and `apiRoot`. */
  settings: { streamUrl: string; apiRoot: string }
  /** Everything that was posted, oldest first. */
  posts: Post[]
  /** The statuses of the next answers to posts; 200 after that. */
  statuses: number[]
  /** How many connections the stream has had. */
  connections: number
  /** The ids of the frames that the robot has taken. */
  acknowledged: string[]
  /** The files that can be downloaded, by their codes. */
  files: Record<string, string>
  /** Writes to the robot, from Ann in a direct chat unless told otherwise. */
  write(message: Record<string, unknown>): void
  send(frame: object | string): void
  /** Ends the connection without a word. */
  drop(): void
  close(): Promise<void>
}

export async function startScriptedBrimfel(): Promise<ScriptedBrimfel> {
  let socket: WebSocket | undefined
  let lastId = 0
  let tokens = 0
  const brimfel: ScriptedBrimfel = {
    settings: { streamUrl: '', apiRoot: '' },
    posts: [],
    statuses: [],
    connections: 0,
    acknowledged: [],
    files: {},
    write(message) {
      const id = `m${++lastId}`
      const data = {
        msgId: id,
        conversationType: '1',
        conversationId: 'ann-chat',
        sessionWebhook: `${brimfel.settings.apiRoot}/hook`,
        senderNick: 'Ann',
        senderStaffId: 'ann',
        ...message,
      }
      brimfel.send({
        type: 'CALLBACK',
        headers: { topic: ROBOT_TOPIC, messageId: `frame-${id}` },
        data: JSON.stringify(data),
      })
    },
    send: (frame) => socket?.send(typeof frame === 'string' ? frame : JSON.stringify(frame)),
    drop: () => socket?.terminate(),
    async close() {
      stream.close()
      socket?.terminate()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const { pathname: path, searchParams } = new URL(request.url!, brimfel.settings.apiRoot)
    const reply = (content: object, status = 200) => response.writeHead(status).end(JSON.stringify(content))
    if (path === '/gettoken')
      return searchParams.get('appsecret') === 'client-secret'
        ? reply({ access_token: `token-${++tokens}`, expires_in: 7200 })
        : reply({ errcode: 40_001, errmsg: 'invalid appsecret' })
    if (path.startsWith('/files/')) {
      const file = brimfel.files[path.slice('/files/'.length)]
      return response.writeHead(file === undefined ? 404 : 200, { 'content-type': 'text/plain' }).end(file)
    }
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const body = JSON.parse(Buffer.concat(chunks).toString()) as Record<string, unknown>
    if (path.endsWith('/messageFiles/download'))
      return reply({ downloadUrl: `${brimfel.settings.apiRoot}/files/${String(body.downloadCode)}` })
    brimfel.posts.push({ path, body })
    if (path === '/expired') return reply({ errcode: 300_001, errmsg: 'no session' })
    reply({}, path.includes('/emotion/') ? 200 : (brimfel.statuses.shift() ?? 200))
  }

  const server = createServer((request, response) => {
    handle(request, response).catch(() => response.destroy())
  })
  const stream = new WebSocketServer({
    server,
    verifyClient: ({ req }: { req: IncomingMessage }) =>
      /^token-/.test(String(req.headers['x-acs-brimfel-access-token'])),
  })
  stream.on('connection', (connected) => {
    socket = connected
    brimfel.connections++
    connected.on('message', (data) => {
      const { headers } = JSON.parse((data as Buffer).toString()) as { headers: { messageId: string } }
      brimfel.acknowledged.push(headers.messageId)
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  brimfel.settings = { streamUrl: `ws://${host}/stream`, apiRoot: `http://${host}` }
  return brimfel
}
