import { setTimeout as wait } from 'node:timers/promises'
import { hideSecrets } from '@lumet/shared/utils/hide-secrets'
import { describeFetchError, fetchUrl } from '../http-fetch'
import type { ChatMessage, ChatTool, ModelAnswer } from './chat-types'
import { withFewerPictures } from './fewer-pictures'
import type { ModelEntry } from './model-entries'
import { readAnswer, type OnText } from './read-answer'
import { ChatTooLong, EndpointBusy, readReason, toError } from './request-errors'
import { fitMessages, isUnusual, learnFromRefusal } from './unusual-endpoints'

export interface ModelRequest {
  model: ModelEntry
  messages: ChatMessage[]
  tools: ChatTool[]
  signal: AbortSignal
  onText: OnText
}

const MAX_REFUSAL_LENGTH = 100_000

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

const IS_HANG_UP = /EPIPE|ECONNRESET|other side closed/
/** Later, the model may have been at work, which costs. */
const HANG_UP_MS = 2000

/** A connection that was kept from the last request may end just when it is used again. A new one tells more. */
async function postOnce(url: string, init: RequestInit): Promise<Response> {
  const start = Date.now()
  try {
    return await fetchUrl(url, init)
  } catch (error) {
    const isKeptOne = Date.now() - start < HANG_UP_MS && IS_HANG_UP.test(describeFetchError(error))
    if (!isKeptOne || init.signal?.aborted) throw error
    return fetchUrl(url, init)
  }
}

/** Some endpoints repeat the key in their error texts, which reach logs and screens, and so does a refused header. */
const withoutKey = (text: string, { apiKey = '', baseUrl }: ModelEntry) =>
  hideSecrets(text, [apiKey, URL.parse(baseUrl)?.password ?? ''])

async function postMessages(request: ModelRequest, messages: ChatMessage[]): Promise<Response> {
  const { model, tools, signal } = request
  let response: Response
  try {
    response = await postOnce(`${model.baseUrl}/chat/completions`, {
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
    const text = `The model endpoint ${model.baseUrl} can't be reached: ${describeFetchError(error)}`
    throw new Error(withoutKey(text, model))
  }
  return response.ok ? response : readRefusal(response, signal)
}

/** Some servers of models that take text alone call a picture a failure of their own. */
const IS_ABOUT_PICTURES = /image|\bvision|multimodal/i

/** Some endpoints refuse what suits the others, and take the same in another form. */
async function postInSomeForm(request: ModelRequest): Promise<Response> {
  const { model, messages } = request
  let response = await postMessages(request, messages)
  for (let changes = 0; !response.ok && changes < 3; changes++) {
    if (!learnFromRefusal(model.id, await response.clone().text())) break
    response = await postMessages(request, messages)
  }
  if (response.ok) return response
  const { status } = response
  const said = await response.clone().text()
  const isFailure = [500, 501].includes(status) && IS_ABOUT_PICTURES.test(said)
  if (!isFailure && ![400, 404, 413, 415, 422].includes(status)) return response
  // What was said before the newest picture can be summed up, and the user asks about that picture. In the midst of the
  // first answer since, the picture itself is too much: an agent would look at it again and again.
  const isTooLong = status !== 413 && toError('', said) instanceof ChatTooLong
  const hasAnswered = messages.some((message) => message.role === 'assistant' && !message.tool_calls)
  const keepsNewest = isTooLong && hasAnswered
  // One picture must not end a whole conversation with a model that takes text alone, or less at once.
  for (const fewer of withFewerPictures(messages).slice(0, keepsNewest ? -1 : undefined)) {
    const next = await postMessages(request, fewer)
    if (next.ok) return next
  }
  return response
}

/** How long an endpoint that is busy is left alone before it is asked again. */
const PAUSES_MS = [1000, 5000, 20_000]

/** What stands between may leave the connection open after the answer's end. One that ends by itself is used again. */
const CLOSING_MS = 1000

/** As some endpoints end an answer that they could not finish. */
const BROKEN_ENDS = /error|insufficient|abort/

/** Asked anew for each try, since the user may choose another one meanwhile. */
type AnswerRequest = Omit<ModelRequest, 'model'> & { chooseModel: () => ModelEntry }

/** Until then, or until another model is chosen, which need not wait for this one. */
async function waitForModel(
  { id }: ModelEntry,
  ms: number,
  { signal, chooseModel }: AnswerRequest,
): Promise<void> {
  for (const end = Date.now() + ms; Date.now() < end && chooseModel().id === id;) {
    await wait(Math.min(end - Date.now(), 1000), undefined, { signal })
  }
}

/** Asks the model and streams its answer into `answer`. Fails with a text that a user can act on. */
export async function streamAnswer(request: AnswerRequest, answer: ModelAnswer): Promise<void> {
  // Long work shall not end because the endpoint is busy for a moment.
  for (const pause of PAUSES_MS) {
    const model = request.chooseModel()
    try {
      return await streamOnce({ ...request, model }, answer)
    } catch (error) {
      // What was said already stands in the chat.
      if (!(error instanceof EndpointBusy) || answer.parts.length > 0) throw error
      Object.assign(answer, { toolCalls: [], finishReason: undefined })
      await waitForModel(model, Math.max(pause, error.wishedMs), request)
    }
  }
  return streamOnce({ ...request, model: request.chooseModel() }, answer)
}

async function streamOnce(asked: ModelRequest, answer: ModelAnswer): Promise<void> {
  const { model, signal, onText } = asked
  const hangUp = new AbortController()
  const request = { ...asked, signal: AbortSignal.any([signal, hangUp.signal]) }
  const response = await postInSomeForm(request)
  if (!response.ok || !response.body) {
    const { status, headers } = response
    const body = await response.text()
    const reason = withoutKey(readReason(body), model)
    const wishedMs = Number(headers.get('retry-after')) * 1000 || 0
    const text = `The model endpoint answered ${status}${reason && `: ${reason}`}`
    throw toError(text, body, { status, wishedMs })
  }
  const hangUpSoon = () => void setTimeout(() => hangUp.abort(), CLOSING_MS).unref()
  const failure = await readAnswer(response.body, answer, onText, hangUpSoon).catch((error: unknown) => {
    signal.throwIfAborted()
    // After its end, only counts may still come.
    if (!answer.finishReason) throw new Error(`The model's answer broke off: ${describeFetchError(error)}`)
    return undefined
  })
  signal.throwIfAborted()
  if (failure && answer.parts.length === 0 && IS_ABOUT_PICTURES.test(failure.reason)) {
    const plainest = withFewerPictures(asked.messages).at(-1)
    if (plainest) return streamOnce({ ...asked, messages: plainest }, answer)
  }
  if (failure) throw toError(`The model endpoint failed: ${withoutKey(failure.reason, model)}`, failure.said)
  const { finishReason } = answer
  if (!finishReason) throw new Error("The model's answer broke off before its end")
  if (BROKEN_ENDS.test(finishReason)) throw new Error(`The model's answer broke off: ${finishReason}`)
  answer.toolCalls = answer.toolCalls.filter((call) => call.name !== '')
  const isEmpty = answer.toolCalls.length === 0 && answer.parts.every((part) => part.thought)
  // Else the work would end here as if it were done.
  if (isEmpty && /call/.test(finishReason))
    throw new Error("The model's answer broke off: the call in which it ends did not arrive")
}
