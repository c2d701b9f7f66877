import { cutText } from '@lumet/core/cut-text'
import type { ModelAnswer } from './chat-types'
import { findReason, readReason } from './request-errors'
import { readTaggedThoughts } from './tagged-thoughts'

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
  /** In place of the content. */
  refusal?: string | null
  reasoning_content?: string | null
  reasoning?: string | null
  /** Some gateways give each piece alone, in no list. */
  tool_calls?: CallPiece[] | CallPiece | null
}

interface StreamChunk {
  /** `message` stands in an answer that is not streamed. */
  choices?: { delta?: Delta; message?: Delta; finish_reason?: string | null; error?: unknown }[] | null
  usage?: { prompt_tokens?: number; completion_tokens?: number; total_tokens?: number } | null
  error?: unknown
}

export type OnText = (text: string, isThought: boolean) => void

/** Far more than any model says at once, in letters. One that repeats itself may never end. */
const MAX_ANSWER_LENGTH = 1_000_000
/** Of an answer that comes in one line, with all that stands around it. */
const MAX_LINE_LENGTH = 10 * MAX_ANSWER_LENGTH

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

async function* readEvents(body: AsyncIterable<Uint8Array>): AsyncGenerator<StreamChunk | 'end'> {
  let plain = ''
  for await (const line of readLines(body)) {
    const data = line.startsWith('data:') ? line.slice(5).trim() : ''
    if (data === '[DONE]') yield 'end'
    else if (data) yield JSON.parse(data) as StreamChunk
    else plain += line
    if (plain.length > MAX_LINE_LENGTH) throw new Error('it has no end')
  }
  // A network's sign-in, or a proxy, may say that all is well.
  if (plain.trimStart().startsWith('<'))
    yield { error: `it sent a web page in place of an answer. ${readReason(plain.trimStart())}`.trim() }
  if (!plain.trimStart().startsWith('{')) return
  // Some endpoints give the whole answer at once, or say in this way why they give none.
  const whole = JSON.parse(plain) as StreamChunk
  yield whole
  if (whole.choices) yield 'end'
}

function addText(answer: ModelAnswer, text: string, isThought: boolean, onText: OnText) {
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
  const alike = calls.filter((known) => index === undefined || known.index === index)
  let call = alike.findLast((known) => id && known.id === id) ?? alike.at(-1)
  const isNext =
    call?.name && name && (id ? id !== call.id : index === undefined || isWholeRecord(call.arguments))
  if (!call || isNext) calls.push((call = { id: '', name: '', arguments: '', index }))
  call.id ||= id ?? ''
  call.name ||= name ?? ''
  call.extraContent ??= piece.extra_content
  const text = typeof args === 'string' ? args : args ? JSON.stringify(args) : ''
  // Some say the whole call once more at its end.
  if (text !== call.arguments || !isWholeRecord(text)) call.arguments += text
}

/** Some endpoints write them as texts, or leave them out. */
const toCount = (value: unknown) => Number(value) || 0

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
  const { content, refusal, reasoning_content, reasoning, tool_calls } = choice?.delta ?? whole ?? {}
  const thought = reasoning_content || reasoning
  if (thought) onThought(thought)
  for (const { text, thinking } of typeof content === 'string' ? [{ text: content }] : (content ?? [])) {
    const thoughts = (thinking ?? []).map((part) => part.text ?? '').join('')
    if (thoughts) onThought(thoughts)
    if (text) onContent(text)
  }
  if (refusal) onContent(refusal)
  for (const piece of [tool_calls ?? []].flat()) addCallPiece(answer.toolCalls, piece)
  if (choice?.finish_reason) answer.finishReason = choice.finish_reason
  const { prompt_tokens, completion_tokens, total_tokens } = chunk.usage ?? {}
  const inputTokens = toCount(prompt_tokens)
  const outputTokens = toCount(completion_tokens)
  const totalTokens = Math.max(toCount(total_tokens), inputTokens + outputTokens)
  // Some endpoints fill in zeros where they have not counted.
  if (totalTokens > 0) answer.usage = { inputTokens, outputTokens, totalTokens }
}

/** What an endpoint says in place of an answer, or in the middle of one. */
function findFailure(chunk: StreamChunk): string | undefined {
  const error = chunk.error ?? chunk.choices?.[0]?.error
  // Beside an answer, a message may well say that all is fine.
  return findReason(chunk.choices ? error : chunk) ?? (error ? 'no reason given' : undefined)
}

/** Fills the answer as it streams in. Gives what the endpoint tells of a failure, if it does. */
export async function readAnswer(
  body: AsyncIterable<Uint8Array>,
  answer: ModelAnswer,
  onText: OnText,
  onEnd: () => void,
): Promise<{ reason: string; said: string } | undefined> {
  let room = MAX_ANSWER_LENGTH
  const add: OnText = (text, isThought) => {
    const kept = cutText(text, Math.max(room, 0))
    room -= text.length
    addText(answer, kept, isThought, onText)
  }
  const content = readTaggedThoughts(add)
  try {
    for await (const event of readEvents(body)) {
      if (event === 'end') {
        // Some gateways end an answer in this way also when they were cut off from the model.
        const isCut = answer.toolCalls.at(-1)?.arguments.trim() === ''
        answer.finishReason ??= isCut ? 'length' : 'stop'
        onEnd()
        continue
      }
      addChunk(
        answer,
        event,
        (text) => add(text, true),
        (text) => content.take(text),
      )
      const reason = findFailure(event)
      if (reason !== undefined) return { reason, said: JSON.stringify(event) }
      if (room < 0 || answer.toolCalls.some((call) => call.arguments.length > MAX_ANSWER_LENGTH)) {
        answer.finishReason = 'length'
        answer.toolCalls = []
        return undefined
      }
    }
    return undefined
  } finally {
    content.end()
  }
}
