import { WEBHOOK_VARIABLE_PREFIX } from '../../mcp/blocked-env'
import { hideSecrets } from '../../utils/hide-secrets'
import { replaceReferences } from '../matching/expand-variables'

/**
 * A webhook is filled in only when it is sent, since it may name secrets of the user's environment, which are stored
 * nowhere. The variables of its event are none. Without an event, references to one stay as they are written.
 */
export type EventVariables = ReadonlyMap<string, string> | undefined

type Encode = (value: string) => string

export function fillIn(text: string, event: EventVariables, encode: Encode = (value) => value): string {
  return replaceReferences(text, (name, written) =>
    name.startsWith(WEBHOOK_VARIABLE_PREFIX)
      ? (process.env[name] ?? '')
      : event
        ? encode(event.get(name) ?? '')
        : written,
  )
}

/** The address as it may be shown and stored. */
export function describeUrl(url: string, event: EventVariables): string {
  return replaceReferences(url, (name, written) =>
    event && !name.startsWith(WEBHOOK_VARIABLE_PREFIX) ? encodeURIComponent(event.get(name) ?? '') : written,
  )
}

/** For answers and errors, which may repeat what was sent. */
export function hideWebhookSecrets(text: string, sent: string[] = []): string {
  const names = Object.keys(process.env).filter((name) => name.startsWith(WEBHOOK_VARIABLE_PREFIX))
  return hideSecrets(text, [...sent, ...names.map((name) => process.env[name] ?? '')])
}
