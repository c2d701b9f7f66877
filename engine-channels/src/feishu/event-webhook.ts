/*
 * Runs an HTTP server that takes posted events and answers with what the dispatcher returns. A
 * request passes through answer in a fixed order: method, size, JSON, address check, dispatcher.
 * The address check is answered here after its token was compared, and other bodies go on to the
 * dispatcher together with the request's headers. Each refusal has its own status, and what fails
 * outside these steps is logged by startEventWebhook.
 */
import { isSameSecret } from '@lumet/shared/utils/same-secret'
import { AESCipher, type EventDispatcher } from '@larksuiteoapi/node-sdk'
import { isRecord } from '@lumet/core/is-record'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { errorLine } from '../text/channel-log'
import { textOf } from '../text/read-fields'

const MAX_BODY_BYTES = 1024 * 1024

export interface WebhookOptions {
  host: string
  port: number
  verificationToken: string
  encryptKey: string
  /** Checks that the platform signed an event. */
  dispatcher: EventDispatcher
  log: (text: string) => void
}

/** Takes the events that the platform posts. */
export async function startEventWebhook(options: WebhookOptions): Promise<Server> {
  const server = createServer((request, response) => {
    answer(options, request, response).catch((error: unknown) => {
      options.log(`Webhook request error: ${errorLine(error, 200)}`)
      // Once the headers are out, a second writeHead would throw, so the failure is just logged.
      if (!response.headersSent) reply(response, 400, 'Bad Request')
    })
  })
  await new Promise<void>((resolve, reject) => {
    // The listener stays after the start. A later error then meets a settled promise and changes
    // nothing, whereas an error event without a listener would be thrown.
    server.on('error', reject)
    server.listen(options.port, options.host, resolve)
  })
  return server
}

const reply = (response: ServerResponse, status: number, text: string) => response.writeHead(status).end(text)
/**
 * A handler that returns nothing gives undefined, which JSON.stringify would not turn into text;
 * the empty object stands in for it.
 */
const replyJson = (response: ServerResponse, content: unknown) =>
  response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(content ?? {}))

async function answer(options: WebhookOptions, request: IncomingMessage, response: ServerResponse) {
  if (request.method !== 'POST') return reply(response, 200, 'OK')
  const pieces: Buffer[] = []
  let size = 0
  // Leaving the loop early would normally destroy the request and its socket with it, and the 413
  // could not be sent.
  for await (const piece of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += piece.length
    // Counted while reading, so a large body is not gathered first. Exactly 1048576 bytes still
    // pass.
    if (size > MAX_BODY_BYTES) {
      // The rest of the body is not read. The connection is dropped once the answer has been
      // handed over.
      response.on('finish', () => request.destroy())
      return reply(response, 413, 'Payload Too Large')
    }
    pieces.push(piece)
  }
  let body: Record<string, unknown>
  try {
    const content: unknown = JSON.parse(Buffer.concat(pieces).toString())
    // JSON such as null is valid but has no fields to read, so it ends as a 400 too.
    if (!isRecord(content)) throw new Error('not a record')
    body = content
  } catch (error) {
    options.log(`Webhook JSON parse error: ${errorLine(error, 200)}`)
    return reply(response, 400, 'Bad Request')
  }
  const challenge = readChallenge(body, options.encryptKey)
  if (challenge) {
    if (!isSameSecret(textOf(challenge.token), options.verificationToken))
      return reply(response, 403, 'Forbidden')
    return replyJson(response, { challenge: challenge.challenge })
  }
  try {
    // The signature is made of the body alone.
    const signed = Object.defineProperty({ ...body }, 'headers', { value: request.headers })
    // The headers property is not enumerable: the dispatcher can read it, but JSON.stringify of
    // the object leaves it out.
    replyJson(response, await options.dispatcher.invoke(signed))
  } catch (error) {
    options.log(`Webhook dispatch error: ${errorLine(error, 200)}`)
    reply(response, 500, 'Internal Server Error')
  }
}

/** With one of these, the platform makes sure that the address is the bot's. */
function readChallenge(
  body: Record<string, unknown>,
  encryptKey: string,
): Record<string, unknown> | undefined {
  let plain: unknown = body
  if (typeof body.encrypt === 'string')
    try {
      plain = JSON.parse(new AESCipher(encryptKey).decrypt(body.encrypt))
    } catch {
      // What can't be decrypted or parsed is no address check. It goes on to the dispatcher like
      // an event.
      return undefined
    }
  return isRecord(plain) && plain.type === 'url_verification' ? plain : undefined
}
