import { setTimeout as wait } from 'node:timers/promises'
import { cutText } from '@lumet/core/cut-text'
import type { TranscriptPart } from '@lumet/shared/dadud/engine-transcript'
import { isRecord } from '@lumet/core/is-record'
import { CREDIT_USED_UP } from '@lumet/shared/dadud/errors/model-failures'
import { hideSecrets } from '@lumet/shared/utils/hide-secrets'
import { describeFetchError, fetchUrl } from '../http-fetch'
import { withFewerPictures } from './fewer-pictures'
import type { ModelEntry } from './model-entries'
import { readTaggedThoughts } from './tagged-thoughts'
import { fitMessages, isUnusual, learnFromRefusal } from './unusual-endpoints'

export type ChatContent =
  string | ({ type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } })[]

export type ChatMessage =
  | { role: 'system' | 'user'; content: ChatContent }
  | { role: 'assistant'; content: string | null; reasoning_content?: string; tool_calls?: ChatToolCall[] }
  | { role: 'tool'; tool_call_id: string; content: string }

export interface ChatToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
  extra_content?: unknown
}

export interface ChatTool {
  type: 'function'
  function: { name: string; description: string; parameters: object }
}

export interface TokenCounts {
  inputTokens: number
  outputTokens: number
  totalTokens: number
}

/** Filled while the answer streams in, so that what came before a stop or a failure is at hand. */
export interface ModelAnswer {
  /** Stretches of text and of reasoning, in the order in which they came. */
  parts: TranscriptPart[]
  toolCalls: { id: string; name: string; arguments: string; index?: number; extraContent?: unknown }[]
  usage?: TokenCounts
  finishReason?: string
}

interface CallPiece {
  index?: number | null
  id?: string
  /** Some endpoints give the arguments as an object. */
  function?: { name?: string | null; arguments?: string | object | null } | null
  extra_content?: unknown
}

interface Delta {
  /** Some endpoints give a list, the reasoning among it. */
  content?: string | { text?: string; thinking?: { text?: string }[] }[] | null
  reasoning_content?: string | null
  reasoning?: string | null
  tool_calls?: CallPiece[] | null
}

interface StreamChunk {
  /** `message` stands in an answer that is not streamed. */
  choices?: { delta?: Delta; message?: Delta; finish_reason?: string | null; error?: unknown }[] | null
  usage?: { prompt_tokens?: number; completion_tokens?: number; total_tokens?: number } | null
  error?: unknown
}

export interface ModelRequest {
  model: ModelEntry
  messages: ChatMessage[]
  tools: ChatTool[]
  signal: AbortSignal
  onText: (text: string, isThought: boolean) => void
}

/** Endpoints say in many forms what went wrong. */
function findReason(answer: unknown): string | undefined {
  if (typeof answer === 'string') return answer || undefined
  if (Array.isArray(answer)) return findReason(answer[0])
  if (!isRecord(answer)) return undefined
  const { error, message, msg } = answer
  return findReason(error) ?? findReason(message) ?? findReason(msg)
}

function readReason(body: string): string {
  try {
    return findReason(JSON.parse(body)) ?? body.slice(0, 500)
  } catch {
    return body.startsWith('<') ? '' : body.slice(0, 500)
  }
}

/** Far more than any model says at once, in letters. One that repeats itself may never end. */
const MAX_ANSWER_LENGTH = 1_000_000
/** Of an answer that comes in one line, with all that stands around it. */
const MAX_LINE_LENGTH = 10 * MAX_ANSWER_LENGTH
const MAX_REFUSAL_LENGTH = 100_000

async function* readLines(body: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const bytes of body) {
    const [first = '', ...lines] = decoder.decode(bytes, { stream: true }).split('\n')
    rest += first
    if (rest.length > MAX_LINE_LENGTH) throw new Error('it has a line without an end')
    if (lines.length === 0) continue
    yield rest
    rest = lines.pop()!
    yield* lines
  }
  yield rest
}

/** Also what an endpoint says against a request may never end. */
async function readRefusal(response: Response, signal: AbortSignal): Promise<Response> {
  const decoder = new TextDecoder()
  let text = ''
  try {
    for await (const bytes of response.body ?? []) {
      text += decoder.decode(bytes, { stream: true })
      if (text.length > MAX_REFUSAL_LENGTH) break
    }
  } catch {
    signal.throwIfAborted()
  }
  return new Response(text || null, response)
}

async function* readEvents(body: AsyncIterable<Uint8Array>): AsyncGenerator<StreamChunk | 'end'> {
  let plain = ''
  for await (const line of readLines(body)) {
    const data = line.startsWith('data:') ? line.slice(5).trim() : ''
    if (data === '[DONE]') yield 'end'
    else if (data) yield JSON.parse(data) as StreamChunk
    else plain += line
    if (plain.length > MAX_LINE_LENGTH) throw new Error('it has no end')
  }
  if (!plain.trimStart().startsWith('{')) return
  // Some endpoints give the whole answer at once, or say in this way why they give none.
  const whole = JSON.parse(plain) as StreamChunk
  yield whole
  if (whole.choices) yield 'end'
}

function addText(answer: ModelAnswer, text: string, isThought: boolean, onText: ModelRequest['onText']) {
  let last = answer.parts.at(-1)
  if (!last || Boolean(last.thought) !== isThought) {
    // Models like to begin with empty lines; alone, they would show as an empty message.
    text = text.trimStart()
    if (text === '') return
    last = { text: '', ...(isThought && { thought: true }) }
    answer.parts.push(last)
  }
  last.text += text
  onText(text, isThought)
}

function isWholeRecord(json: string): boolean {
  try {
    return json.trimEnd().endsWith('}') && Boolean(JSON.parse(json))
  } catch {
    return false
  }
}

/** Some endpoints number all calls alike, or none, and some name the tool in each piece. */
function addCallPiece(calls: ModelAnswer['toolCalls'], piece: CallPiece) {
  const { id } = piece
  const index = piece.index ?? undefined
  const { name, arguments: args } = piece.function ?? {}
  let call = calls.findLast((known) => index === undefined || known.index === index)
  const isNext =
    call?.name && name && (id ? id !== call.id : index === undefined || isWholeRecord(call.arguments))
  if (!call || isNext) calls.push((call = { id: '', name: '', arguments: '', index }))
  call.id ||= id ?? ''
  call.name ||= name ?? ''
  call.arguments += typeof args === 'string' ? args : args ? JSON.stringify(args) : ''
  call.extraContent ??= piece.extra_content
}

function addChunk(
  answer: ModelAnswer,
  chunk: StreamChunk,
  onThought: (text: string) => void,
  onContent: (text: string) => void,
) {
  const [choice] = chunk.choices ?? []
  const isFirst = answer.parts.length + answer.toolCalls.length === 0
  // Some endpoints repeat the whole answer after its last piece.
  const whole = isFirst ? choice?.message : undefined
  const { content, reasoning_content, reasoning, tool_calls } = choice?.delta ?? whole ?? {}
  const thought = reasoning_content || reasoning
  if (thought) onThought(thought)
  for (const { text, thinking } of typeof content === 'string' ? [{ text: content }] : (content ?? [])) {
    const thoughts = (thinking ?? []).map((part) => part.text ?? '').join('')
    if (thoughts) onThought(thoughts)
    if (text) onContent(text)
  }
  for (const piece of tool_calls ?? []) addCallPiece(answer.toolCalls, piece)
  if (choice?.finish_reason) answer.finishReason = choice.finish_reason
  if (chunk.usage) {
    const { prompt_tokens = 0, completion_tokens = 0, total_tokens } = chunk.usage
    answer.usage = {
      inputTokens: prompt_tokens,
      outputTokens: completion_tokens,
      totalTokens: total_tokens ?? prompt_tokens + completion_tokens,
    }
  }
}

/** A connection that was kept from the last request may end just when it is used again. */
const IS_HANG_UP = /EPIPE|ECONNRESET|other side closed/

async function postMessages(request: ModelRequest, messages: ChatMessage[]): Promise<Response> {
  const { model, tools, signal } = request
  let response: Response
  try {
    response = await fetchUrl(`${model.baseUrl}/chat/completions`, {
      method: 'POST',
      signal,
      headers: {
        'content-type': 'application/json',
        ...(model.apiKey && { authorization: `Bearer ${model.apiKey}` }),
      },
      body: JSON.stringify(
        {
          ...model.extraBody,
          model: model.endpointModel,
          messages: fitMessages(messages, model.id),
          ...(tools.length > 0 && { tools }),
          stream: true,
          ...(!isUnusual(model.id, 'givesNoCounts') && { stream_options: { include_usage: true } }),
        },
        // Half a character, as a cut text may end in, makes strict endpoints refuse the whole conversation.
        (_key, value: unknown) =>
          typeof value === 'string' ? (value as unknown as { toWellFormed(): string }).toWellFormed() : value,
      ),
    })
  } catch (error) {
    signal.throwIfAborted()
    const reason = describeFetchError(error)
    const text = `The model endpoint ${model.baseUrl} can't be reached: ${reason}`
    throw IS_HANG_UP.test(reason) ? new EndpointBusy(text) : new Error(text)
  }
  return response.ok ? response : readRefusal(response, signal)
}

const IS_TOO_LONG = new RegExp(
  [
    'context.{0,9}(length|window|limit|size)',
    '(prompt|input|request).{0,20}too (long|large)',
    'exceeds?.{0,40}tokens',
    '(input|prompt|model) length',
    'prompt exceeds',
    'model token limit',
    'reduce the length',
  ].join('|'),
  'i',
)

/** The conversation does not fit into the model's context any more. */
export class ChatTooLong extends Error {}

/** The same request may well be answered a little later. */
class EndpointBusy extends Error {
  constructor(
    message: string,
    readonly wishedMs = 0,
  ) {
    super(message)
  }
}

/** How long an endpoint that is busy is left alone before it is asked again. */
const PAUSES_MS = [1000, 5000, 20_000]
/** Most limits count by the minute. */
const LONGEST_WISH_MS = 60_000
const BUSY_STATUSES = [429, 502, 503, 529]
const IS_BUSY = /\b(429|503|529)\b|rate.?limit|too many requests|overloaded|throttl/i
/** No summary helps against these, unless a single request is above them. */
const IS_LIMIT_OF_TIME = /^(?!.*request too large).*(per.(second|minute|hour|day)|rate.?limit)/is

/** Of a failed request: by the status, if the endpoint gave one, and by all that it said. */
function toError(text: string, said: string, { status = 200, wishedMs = 0 } = {}): Error {
  if (status === 413 || (IS_TOO_LONG.test(said) && !IS_LIMIT_OF_TIME.test(said)))
    return new ChatTooLong(`${text}\nSend /compact to sum up the conversation and go on.`)
  const isBusy = BUSY_STATUSES.includes(status) || (status === 200 && IS_BUSY.test(said))
  const isPassing = wishedMs ? wishedMs <= LONGEST_WISH_MS : !CREDIT_USED_UP.test(said)
  return isBusy && isPassing ? new EndpointBusy(text, wishedMs) : new Error(text)
}

/** What stands between may leave the connection open after the answer's end. One that ends by itself is used again. */
const CLOSING_MS = 1000

/** As some endpoints end an answer that they could not finish. */
const BROKEN_ENDS = /error|insufficient|abort/

/** Asks the model and streams its answer into `answer`. Fails with a text that a user can act on. */
export async function streamAnswer(request: ModelRequest, answer: ModelAnswer): Promise<void> {
  // Long work shall not end because the endpoint is busy for a moment.
  for (const pause of PAUSES_MS) {
    try {
      return await streamOnce(request, answer)
    } catch (error) {
      // What was said already stands in the chat.
      if (!(error instanceof EndpointBusy) || answer.parts.length > 0) throw error
      Object.assign(answer, { toolCalls: [], finishReason: undefined })
      await wait(Math.max(pause, error.wishedMs), undefined, { signal: request.signal })
    }
  }
  return streamOnce(request, answer)
}

async function streamOnce(asked: ModelRequest, answer: ModelAnswer): Promise<void> {
  const { model, messages, signal, onText } = asked
  const hangUp = new AbortController()
  const request = { ...asked, signal: AbortSignal.any([signal, hangUp.signal]) }
  // Some endpoints repeat the key in their error texts, which reach logs and screens.
  const withoutKey = (text: string) => hideSecrets(text, model.apiKey ? [model.apiKey] : [])
  let response = await postMessages(request, messages)
  for (let changes = 0; !response.ok && changes < 3; changes++) {
    if (!learnFromRefusal(model.id, await response.clone().text())) break
    await response.body?.cancel()
    response = await postMessages(request, messages)
  }
  // One picture must not end a whole conversation with a model that takes text alone, or less at once.
  if ([400, 404, 413, 415, 422].includes(response.status)) {
    for (const fewer of withFewerPictures(messages)) {
      const next = await postMessages(request, fewer)
      const refused = next.ok ? response : next
      if (next.ok) response = next
      await refused.body?.cancel()
      if (next.ok) break
    }
  }
  if (!response.ok || !response.body) {
    const { status, headers } = response
    const body = await response.text()
    const reason = withoutKey(readReason(body))
    const wishedMs = Number(headers.get('retry-after')) * 1000 || 0
    const text = `The model endpoint answered ${status}${reason && `: ${reason}`}`
    throw toError(text, body, { status, wishedMs })
  }
  let room = MAX_ANSWER_LENGTH
  const add = (text: string, isThought: boolean) => {
    const kept = cutText(text, Math.max(room, 0))
    room -= text.length
    addText(answer, kept, isThought, onText)
  }
  const isEndless = () =>
    room < 0 || answer.toolCalls.some((call) => call.arguments.length > MAX_ANSWER_LENGTH)
  const content = readTaggedThoughts(add)
  let failure: string | undefined
  let failed: unknown
  try {
    for await (const event of readEvents(response.body)) {
      if (event === 'end') {
        answer.finishReason ??= 'stop'
        setTimeout(() => hangUp.abort(), CLOSING_MS).unref()
        continue
      }
      addChunk(
        answer,
        event,
        (text) => add(text, true),
        (text) => content.take(text),
      )
      const [choice] = event.choices ?? []
      const error = event.error ?? choice?.error
      // Beside an answer, a message may well say that all is fine.
      failure = findReason(event.choices ? error : event) ?? (error ? 'no reason given' : undefined)
      failed = event
      if (failure !== undefined) break
      if (isEndless()) {
        answer.finishReason = 'length'
        answer.toolCalls = []
        break
      }
    }
  } catch (error) {
    signal.throwIfAborted()
    // After its end, only counts may still come.
    if (!answer.finishReason) throw new Error(`The model's answer broke off: ${describeFetchError(error)}`)
  } finally {
    content.end()
  }
  signal.throwIfAborted()
  if (failure !== undefined)
    throw toError(`The model endpoint failed: ${withoutKey(failure)}`, JSON.stringify(failed))
  const { finishReason } = answer
  if (!finishReason) throw new Error("The model's answer broke off before its end")
  if (BROKEN_ENDS.test(finishReason)) throw new Error(`The model's answer broke off: ${finishReason}`)
  answer.toolCalls = answer.toolCalls.filter((call) => call.name !== '')
}
