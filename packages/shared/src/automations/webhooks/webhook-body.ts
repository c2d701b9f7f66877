/*
 * Turns the body of a webhook action into the text to send, with the event's variables filled in,
 * and names the content type that goes with it. The format decides when the variables go in:
 * before the encoding for form fields, and inside the parsed value for JSON where that can be
 * parsed.
 */
import { isRecord } from '@lumet/core/is-record'
import type { WebhookAction } from '../automations-schema'
import { fillIn, type EventVariables } from './webhook-variables'

export function buildWebhookBody(
  { body, bodyFormat = 'json' }: WebhookAction,
  event: EventVariables,
): { body: string; contentType?: string } {
  if (bodyFormat === 'json') {
    return { body: buildJson(body, event), contentType: 'application/json' }
  }
  // No content type is given here, so the caller sets none of its own.
  if (bodyFormat === 'raw') return { body: fillIn(toText(body), event) }
  const contentType = 'application/x-www-form-urlencoded'
  if (!isRecord(body)) return { body: fillIn(toText(body), event), contentType }
  // Filled in before `URLSearchParams` encodes, so an `&` in a variable stays within its field.
  const fields = Object.entries(body).map(([name, value]) => [name, fillIn(toText(value), event)])
  return { body: new URLSearchParams(fields).toString(), contentType }
}

function toText(value: unknown): string {
  if (typeof value === 'string') return value
  return value === null || value === undefined ? '' : JSON.stringify(value)
}

/** The variables go into the texts of the value, so that a quote in one of them breaks nothing. */
function buildJson(body: unknown, event: EventVariables): string {
  if (typeof body !== 'string') return JSON.stringify(fillInTexts(body, event))
  // Without a variable the text goes out exactly as written, spacing included.
  if (!body.includes('$')) return body
  try {
    return JSON.stringify(fillInTexts(JSON.parse(body), event))
  } catch {
    // It is JSON only when the variables are in.
    return fillIn(body, event)
  }
}

function fillInTexts(value: unknown, event: EventVariables): unknown {
  if (typeof value === 'string') return fillIn(value, event)
  if (Array.isArray(value)) return value.map((item) => fillInTexts(item, event))
  if (!isRecord(value)) return value
  // Names are filled in as well. If two become the same, the later one wins.
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [fillIn(name, event), fillInTexts(item, event)]),
  )
}
