/**
 * A speech service on this machine that hears one word in each piece of audio. It speaks all three protocols, and
 * notes what it was sent.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'

/**
 * Shared by both socket protocols: a task line names its command in `header.action`, an event line
 * in `type`, with base64 sound in `audio`. HTTP bodies are kept under this type too, though they
 * need not have any of these fields.
 */
interface Message {
  header?: { action: string }
  type?: string
  audio?: string
}

export interface SpeechService {
  baseUrl: string
  /** Addresses and keys of the connections and requests. */
  readonly callers: { url: string; key: string | undefined }[]
  /** Text messages and request bodies. */
  readonly received: Message[]
  /** Bytes of audio in all. */
  audioBytes: number
  /** Answers the next requests in place of the service. */
  refusal: { status: number; body: string } | undefined
  /** Breaks all lines. */
  hangUp(): void
  close(): void
}

/**
 * Listens on a free loopback port, which `baseUrl` holds by the time the promise resolves. HTTP
 * requests get one fixed transcript, while upgraded connections go to `serveEvents` or
 * `serveTask`. All of them use the same `service` object, so a test can set `refusal` or read the
 * counts at any moment.
 */
export async function startSpeechService(): Promise<SpeechService> {
  const lines = new WebSocketServer({ noServer: true })
  const server = createServer((request, response) => void answer(request, response))
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    service.callers.push({ url: request.url!, key: request.headers.authorization })
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    service.received.push(parse(Buffer.concat(chunks)))
    // The caller and body are noted before this, so refused requests are recorded as well. The
    // refusal stays in force until the test clears it.
    if (service.refusal) {
      response.writeHead(service.refusal.status).end(service.refusal.body)
      return
    }
    response.setHeader('content-type', 'application/json')
    response.end(JSON.stringify({ choices: [{ message: { content: ' A whole recording. ' } }] }))
  }
  server.on('upgrade', (request, socket, head) => {
    service.callers.push({ url: request.url!, key: request.headers.authorization })
    lines.handleUpgrade(request, socket, head, (line) => {
      if (request.url!.includes('realtime')) serveEvents(line, service)
      else serveTask(line, service)
    })
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  // `terminate` cuts the socket without a closing handshake, so a client sees a lost connection
  // and no orderly end.
  const hangUp = () => lines.clients.forEach((line) => line.terminate())
  const service: SpeechService = {
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/compatible-mode/v1`,
    callers: [],
    received: [],
    audioBytes: 0,
    refusal: undefined,
    hangUp,
    // `closeAllConnections` leaves upgraded sockets alone, which is why the lines are broken
    // separately.
    close() {
      hangUp()
      server.close()
      server.closeAllConnections()
    },
  }
  return service
}

/**
 * Binary frames are audio, text frames are commands. Frame 1 gives `word 1` as an open sentence,
 * frame 2 gives `word 2` with `sentence_end` true, and a heartbeat follows each.
 */
function serveTask(line: WebSocket, service: SpeechService): void {
  let count = 0
  const tell = (event: string, fields: object = {}, payload: object = {}) =>
    line.send(JSON.stringify({ header: { event, ...fields }, payload }))
  const hear = (text: string, isEnd: boolean) =>
    tell('result-generated', {}, { output: { sentence: { text, sentence_end: isEnd } } })
  line.on('message', (data, isBinary) => {
    if (isBinary) {
      service.audioBytes += (data as Buffer).length
      count++
      // Every second word ends a sentence.
      hear(`word ${count}`, count % 2 === 0)
      tell('result-generated', {}, { output: { sentence: { text: 'beat', heartbeat: true } } })
      return
    }
    const message = parse(data as Buffer)
    service.received.push(message)
    if (message.header!.action === 'run-task') {
      // Comes ahead of the reply, so a client that gives up on unreadable text never gets to
      // `task-started`.
      line.send('no JSON')
      if (service.refusal) {
        tell('task-failed', { error_code: service.refusal.status, error_message: service.refusal.body })
      } else tell('task-started')
    } else tell('task-finished')
  })
}

/**
 * Here audio comes as base64 inside JSON, and the server speaks first. The count belongs to one
 * connection, so each new line starts again at `word 1`.
 */
function serveEvents(line: WebSocket, service: SpeechService): void {
  let count = 0
  const tell = (type: string, fields: object = {}) => line.send(JSON.stringify({ type, ...fields }))
  const hear = (kind: string, fields: object) =>
    tell(`conversation.item.input_audio_transcription.${kind}`, fields)
  tell('session.created')
  line.on('message', (data) => {
    const message = parse(data as Buffer)
    // Audio is only counted, which leaves just the control messages in `received`.
    if (message.type !== 'input_audio_buffer.append') service.received.push(message)
    if (message.type === 'session.update') {
      if (service.refusal) tell('error', { error: { message: service.refusal.body } })
      else tell('session.updated')
    } else if (message.type === 'input_audio_buffer.append') {
      // Counts decoded bytes, the same unit as for binary frames: four base64 characters without
      // padding add 3.
      service.audioBytes += Buffer.from(message.audio!, 'base64').length
      hear('text', { text: `word ${++count}`, stash: ' and' })
      if (count % 2 === 0) hear('completed', { transcript: `word ${count}` })
    } else if (message.type === 'session.finish') tell('session.finished')
  })
}

const parse = (data: Buffer) => JSON.parse(data.toString()) as Message
