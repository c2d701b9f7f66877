import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { makeCertificate } from '../testing/certificate'

interface Frame {
  cmd: string
  headers: { req_id: string }
  body: Record<string, unknown>
}

/** The platform on this machine, where a test is all the people. It can be reached encrypted only. */
export interface ScriptedWeCom {
  /** For the setting `wsUrl`. */
  url: string
  /** What the bot sent into chats, oldest first. */
  sent: Record<string, unknown>[]
  /** The content of each file that it uploaded. */
  uploads: string[]
  /** How many connections were accepted. */
  connections: number
  /** Answers to the next messages; they are taken after that. */
  refusals: { errcode: number; errmsg: string }[]
  /** Writes to the bot, from Ann in a direct chat unless told otherwise. */
  write(message: Record<string, unknown>): void
  send(frame: object | string): void
  /** Another connection of the bot takes over. */
  kick(): void
  drop(): void
  close(): Promise<void>
}

export async function startScriptedWeCom(): Promise<ScriptedWeCom> {
  let socket: WebSocket | undefined
  let lastId = 0
  const wecom: ScriptedWeCom = {
    url: '',
    sent: [],
    uploads: [],
    connections: 0,
    refusals: [],
    write: (message) =>
      wecom.send({
        cmd: 'aibot_msg_callback',
        headers: { req_id: 'callback' },
        body: {
          msgid: `m${++lastId}`,
          chattype: 'single',
          from: { userid: 'ann' },
          msgtype: 'text',
          ...message,
        },
      }),
    send: (frame) => socket?.send(typeof frame === 'string' ? frame : JSON.stringify(frame)),
    kick: () =>
      wecom.send({
        cmd: 'aibot_event_callback',
        headers: { req_id: 'event' },
        body: { msgtype: 'event', event: { eventtype: 'disconnected_event' } },
      }),
    drop: () => socket?.terminate(),
    async close() {
      for (const client of sockets.clients) client.terminate()
      await new Promise((resolve) => server.close(resolve))
    },
  }

  function answer({ cmd, headers, body }: Frame, from: WebSocket): object {
    const taken = { headers, errcode: 0, errmsg: 'ok' }
    if (cmd === 'aibot_subscribe') {
      if (body.secret !== 'bot-secret') return { headers, errcode: 40_001, errmsg: 'invalid secret' }
      wecom.connections++
      socket = from
    }
    if (cmd === 'aibot_send_msg') {
      const refusal = wecom.refusals.shift()
      if (refusal) return { headers, ...refusal }
      wecom.sent.push(body)
    }
    if (cmd === 'aibot_upload_media_chunk')
      wecom.uploads.push(Buffer.from(String(body.base64_data), 'base64').toString())
    return { ...taken, body: { upload_id: 'upload', media_id: 'media' } }
  }

  const server = createServer(makeCertificate())
  const sockets = new WebSocketServer({ server })
  sockets.on('connection', (connected) => {
    connected.on('message', (data) =>
      connected.send(JSON.stringify(answer(JSON.parse((data as Buffer).toString()) as Frame, connected))),
    )
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  wecom.url = `wss://127.0.0.1:${(server.address() as AddressInfo).port}`
  return wecom
}
