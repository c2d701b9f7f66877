import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

export interface ChatMessage {
  role: string
  content?: string | { type: string; text?: string; image_url?: { url: string } }[] | null
  tool_calls?: { id: string; function: { name: string; arguments: string } }[]
  tool_call_id?: string
}

export interface ChatRequest {
  model: string
  messages: ChatMessage[]
  tools?: { function: { name: string; description?: string; parameters?: unknown } }[]
}

/** One answer of the model. What is left out does not happen; an empty record is an empty answer. */
export interface ScriptedAnswer {
  /** A list is sent piece by piece, a text in pieces of a few words. */
  text?: string | string[]
  reasoning?: string
  toolCalls?: { name: string; arguments: Record<string, unknown> | string; id?: string }[]
  /** Milliseconds before the first piece, and between pieces. */
  delay?: number
  pieceDelay?: number
  usage?: { prompt_tokens: number; completion_tokens: number; total_tokens: number }
  /** Fail with this HTTP status instead, `text` being the message. */
  status?: number
  /** Drop the connection after the last piece, without an end. */
  breakOff?: boolean
  /** Why the answer ends there, when that isn't the model's own choice. */
  finishReason?: string
}

export type AnswerScript = (request: ChatRequest) => ScriptedAnswer | Promise<ScriptedAnswer>

export interface SeenRequest extends ChatRequest {
  authorization: string | undefined
  /** The caller hung up before the answer had ended. */
  aborted: boolean
}

export interface ModelEndpoint {
  /** To be given as base URL, with its `/v1`. */
  url: string
  /** Every chat request so far, oldest first. */
  requests: SeenRequest[]
  /** Answers of the next requests, in order; after them `fallback` answers. */
  answers: ScriptedAnswer[]
  fallback: AnswerScript
  close(): Promise<void>
}

export interface ModelEndpointOptions {
  port?: number
  models?: string[]
  answers?: ScriptedAnswer[]
  fallback?: AnswerScript
  /** When set, requests with another key get a 401. */
  apiKey?: string
}

/** An OpenAI-compatible server whose every answer is set by a script. */
export async function startModelEndpoint(options: ModelEndpointOptions = {}): Promise<ModelEndpoint> {
  const models = options.models ?? ['scripted-model']
  const endpoint: ModelEndpoint = {
    url: '',
    requests: [],
    answers: options.answers ?? [],
    fallback: options.fallback ?? (() => ({ text: 'Done.' })),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const { authorization } = request.headers
    if (options.apiKey !== undefined && authorization !== `Bearer ${options.apiKey}`)
      return fail(response, 401, 'Incorrect API key provided')
    if (request.url?.endsWith('/models'))
      return response
        .setHeader('content-type', 'application/json')
        .end(JSON.stringify({ object: 'list', data: models.map((id) => ({ id, object: 'model' })) }))
    if (!request.url?.endsWith('/chat/completions')) return fail(response, 404, 'Not found')

    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const body = JSON.parse(Buffer.concat(chunks).toString('utf8')) as ChatRequest
    const seen: SeenRequest = { ...body, authorization, aborted: false }
    response.on('close', () => (seen.aborted = !response.writableFinished))
    endpoint.requests.push(seen)
    await sendAnswer(response, endpoint.answers.shift() ?? (await endpoint.fallback(body)), body.model)
  }

  const server = createServer((request, response) => {
    handle(request, response).catch((error: unknown) => {
      if (!response.headersSent) fail(response, 500, String(error))
      else response.destroy()
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(options.port ?? 0, '127.0.0.1', resolve)
  })
  endpoint.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  return endpoint
}

function fail(response: ServerResponse, status: number, message: string) {
  response.writeHead(status, { 'content-type': 'application/json' })
  response.end(JSON.stringify({ error: { message, type: 'scripted_error' } }))
}

async function sendAnswer(response: ServerResponse, answer: ScriptedAnswer, model: string) {
  if (answer.delay) await sleep(answer.delay)
  if (answer.status) {
    const text = [answer.text ?? 'The scripted model failed'].flat().join('')
    return fail(response, answer.status, text)
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const send = (fields: object) =>
    response.write(`data: ${JSON.stringify({ object: 'chat.completion.chunk', model, ...fields })}\n\n`)

  for (const [index, delta] of answerPieces(answer).entries()) {
    if (index > 0 && answer.pieceDelay) await sleep(answer.pieceDelay)
    if (response.destroyed) return
    send({ choices: [{ index: 0, delta, finish_reason: null }] })
  }
  if (answer.breakOff) {
    // Let the pieces leave first, so that the caller sees a stream that breaks and not one that never was.
    await sleep(20)
    return response.destroy()
  }
  const finish_reason = answer.finishReason ?? (answer.toolCalls?.length ? 'tool_calls' : 'stop')
  send({ choices: [{ index: 0, delta: {}, finish_reason }] })
  const usage = answer.usage ?? { prompt_tokens: 100, completion_tokens: 20, total_tokens: 120 }
  send({ choices: [], usage })
  response.end('data: [DONE]\n\n')
}

function answerPieces(answer: ScriptedAnswer): object[] {
  const words = (text: string) => text.match(/\s*\S+(\s+$)?|\s+$/g) ?? []
  const texts = typeof answer.text === 'string' ? words(answer.text) : (answer.text ?? [])
  return [
    ...words(answer.reasoning ?? '').map((text) => ({ reasoning_content: text })),
    ...texts.map((text) => ({ content: text })),
    ...(answer.toolCalls ?? []).flatMap((call, index) => {
      const text = typeof call.arguments === 'string' ? call.arguments : JSON.stringify(call.arguments)
      const half = Math.ceil(text.length / 2)
      const id = call.id ?? `call_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8)}`
      return [
        {
          tool_calls: [
            { index, id, type: 'function', function: { name: call.name, arguments: text.slice(0, half) } },
          ],
        },
        { tool_calls: [{ index, function: { arguments: text.slice(half) } }] },
      ]
    }),
  ]
}
