import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createTlsServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { makeCertificate } from '../testing/certificate'

export interface SentMessage {
  path: string
  body: Record<string, unknown>
}

/** The open API and the gateway on this machine, where a test is all the people of the chats. */
export interface ScriptedQQ {
  /** For the settings `authRoot`, `apiRoot` and `domain`. */
  settings: { authRoot: string; apiRoot: string; domain: string }
  /** Every attempt to send a message, oldest first. */
  sent: SentMessage[]
  /** The statuses of the next answers to messages; 200 after that. */
  statuses: number[]
  /** What the bot sent to the gateway, but for heartbeats. */
  frames: { op: number; d: Record<string, unknown> }[]
  /** Sends an event. */
  push(type: string, data: unknown): void
  /** Sends any frame, or text that is none. */
  write(frame: object | string): void
  /** Ends the connection without a word. */
  drop(): void
  close(): Promise<void>
}

export async function startScriptedQQ(): Promise<ScriptedQQ> {
  let socket: WebSocket | undefined
  let seq = 0
  const qq: ScriptedQQ = {
    settings: { authRoot: '', apiRoot: '', domain: '0.0.1' },
    sent: [],
    statuses: [],
    frames: [],
    push: (t, d) => qq.write({ op: 0, s: ++seq, t, d }),
    write: (frame) => socket?.send(typeof frame === 'string' ? frame : JSON.stringify(frame)),
    drop: () => socket?.terminate(),
    async close() {
      gateway.close()
      socket?.terminate()
      for (const server of [api, door]) {
        server.closeAllConnections()
        await new Promise((resolve) => server.close(resolve))
      }
    },
  }

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const path = request.url!
    const reply = (content: object, status = 200) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(content))
    if (path === '/gateway') return reply({ url: `wss://127.0.0.1:${(door.address() as AddressInfo).port}/` })
    // A bot is bound as soon as its code is shown.
    if (path === '/tasks') return reply({ taskId: 'task', url: 'https://bind.example/task' })
    if (path === '/tasks/task')
      return reply({ status: 'bound', bots: [{ appId: 'app', appSecret: 'app-secret' }] })
    const body = JSON.parse(Buffer.concat(chunks).toString()) as Record<string, unknown>
    if (path === '/app/getAppAccessToken')
      return body.clientSecret === 'app-secret'
        ? reply({ access_token: 'token', expires_in: '7200' })
        : reply({}, 401)
    qq.sent.push({ path, body })
    reply({}, qq.statuses.shift() ?? 200)
  }

  const api = createServer((request, response) => {
    handle(request, response).catch(() => response.destroy())
  })
  const door = createTlsServer(makeCertificate())
  const gateway = new WebSocketServer({ server: door })
  gateway.on('connection', (connected) => {
    socket = connected
    connected.on('message', (data) => {
      const frame = JSON.parse((data as Buffer).toString()) as ScriptedQQ['frames'][number]
      if (frame.op !== 1) qq.frames.push(frame)
      if (frame.op === 2) qq.push('READY', { session_id: 'gateway-session' })
      if (frame.op === 6) qq.push('RESUMED', {})
    })
    qq.write({ op: 10, d: { heartbeat_interval: 41_250 } })
  })
  for (const server of [api, door])
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(api.address() as AddressInfo).port}`
  Object.assign(qq.settings, { authRoot: url, apiRoot: url })
  return qq
}
