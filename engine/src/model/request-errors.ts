import { isRecord } from '@lumet/core/is-record'
import { CREDIT_USED_UP } from '@lumet/shared/dadud/errors/model-failures'

/** Reaches the user only where a summary of what was said before is no help. */
export class ChatTooLong extends Error {}

/** The same request may well be answered a little later. */
export class EndpointBusy extends Error {
  constructor(
    message: string,
    readonly wishedMs = 0,
  ) {
    super(message)
  }
}

/** Endpoints say in many forms what went wrong. */
export function findReason(answer: unknown): string | undefined {
  if (typeof answer === 'string') return answer || undefined
  if (Array.isArray(answer)) return findReason(answer[0])
  if (!isRecord(answer)) return undefined
  const { error, message, msg } = answer
  return findReason(error) ?? findReason(message) ?? findReason(msg)
}

export function readReason(body: string): string {
  try {
    return findReason(JSON.parse(body)) ?? body.slice(0, 500)
  } catch {
    // Of a page that a gateway sends, the title says it all.
    return body.startsWith('<') ? (/<title>([^<]{1,200})/i.exec(body)?.[1] ?? '').trim() : body.slice(0, 500)
  }
}

const TOO_LONG = [
  /context.{0,9}(length|window|limit|size)/i,
  /(prompt|input|request).{0,20}too (long|large)/i,
  /exceeds?.{0,40}tokens/i,
  /(input|prompt|model) length/i,
  /prompt exceeds/i,
  /model token limit/i,
  /reduce the length/i,
]
const LIMIT_OF_TIME = /per.(second|minute|hour|day)|rate.?limit/i

/** No summary helps against a limit of time, unless this one request is above it. */
function isTooLong(said: string): boolean {
  const isOverLimitOfTime = LIMIT_OF_TIME.test(said) && !/request too large/i.test(said)
  return !isOverLimitOfTime && TOO_LONG.some((words) => words.test(said))
}

/** Most limits count by the minute. */
const LONGEST_WISH_MS = 60_000
const BUSY_STATUSES = [429, 502, 503, 529]
const BUSY = /\b(429|503|529)\b|rate.?limit|too many requests|overloaded|throttl/i

/** Of a failed request: by the status, if the endpoint gave one, and by all that it said. */
export function toError(text: string, said: string, { status = 200, wishedMs = 0 } = {}): Error {
  if (status === 413 || isTooLong(said))
    return new ChatTooLong(`${text}\nIt does not fit into the model's context.`)
  const isBusy = BUSY_STATUSES.includes(status) || (status === 200 && BUSY.test(said))
  const isPassing = wishedMs ? wishedMs <= LONGEST_WISH_MS : !CREDIT_USED_UP.test(said)
  return isBusy && isPassing ? new EndpointBusy(text, wishedMs) : new Error(text)
}
