/*
 * Turns what the agent's backend reports into the events that sessions store and push to their
 * clients. Most functions are pure mappings that pick fields by name, so a new field of a backend
 * event reaches clients only once it is added here. Events that become messages get an id and a
 * time from one helper, while status events get neither. Notices with a translation key carry both
 * a finished sentence and the key with its values. A few predicates beside them sort errors and
 * notices by their wording, so they depend on the exact texts of the engine and the API.
 */
import { cutText } from '@lumet/core/cut-text'
import { getProviderMetadata } from '@lumet/shared/config/connections/provider-metadata'
import { setupI18n } from '@lumet/shared/i18n/setup'
import type { DadudBackendEvent, TypedError } from '@lumet/shared/dadud/backend-events'
import { parseModelFailure } from '@lumet/shared/dadud/errors/parse-error'
import type { EventOf, SessionEventBody, WindowText } from '@lumet/shared/protocol/session-events'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { formatPathsToRelative } from '@lumet/shared/utils/display-paths'
import { monotonic } from '../message-clock'

/**
 * Picks the one member of the backend's union that has this type, so each translator sees just the
 * fields of its own event.
 */
export type AgentEvent<Type extends DadudBackendEvent['type']> = Extract<DadudBackendEvent, { type: Type }>

/** Under which id and time the message of an event stands, in the session as on every page. */
export function nameMessage(): { messageId: string; timestamp: number } {
  return { messageId: generateMessageId(), timestamp: monotonic() }
}

export function toTextEvent(event: AgentEvent<'text_complete'>): EventOf<'text_complete'> {
  const { type, text, isIntermediate, intermediateKind, turnId, parentToolUseId } = event
  const { messageId, timestamp } = nameMessage()
  // An id that the backend has already given wins, so that the text keeps it; the time is new in
  // either case.
  const origin = { turnId, parentToolUseId, messageId: event.messageId ?? messageId, timestamp }
  return { type, text, isIntermediate, intermediateKind, ...origin }
}

/** `toolInput` is the input as people see it: see `prepareToolInput`. */
export function toToolStartEvent(
  event: AgentEvent<'tool_start'>,
  toolInput: Record<string, unknown>,
  toolDisplayMeta?: ToolDisplayMeta,
): EventOf<'tool_start'> {
  const { type, toolName, toolUseId, intent, displayName, turnId, parentToolUseId } = event
  return {
    type,
    toolName,
    toolUseId,
    toolInput,
    toolIntent: intent,
    toolDisplayName: displayName,
    toolDisplayMeta,
    turnId,
    parentToolUseId,
    ...nameMessage(),
  }
}

/**
 * Counted in UTF-16 units, as string length is. The note about the cut comes on top, so a stored
 * result can be a little longer than this.
 */
const MAX_PERSISTED_RESULT_CHARS = 200_000

export function toToolResultEvent(
  event: AgentEvent<'tool_result'>,
  toolDisplayMeta?: ToolDisplayMeta,
): EventOf<'tool_result'> {
  const { type, toolUseId, toolName, isError, turnId, parentToolUseId } = event
  const result = resultToStore(event.result)
  const fields = { type, toolUseId, toolName, toolDisplayMeta, result, isError, turnId, parentToolUseId }
  return { ...fields, ...nameMessage() }
}

/**
 * A missing result is stored as an empty string. Paths are shortened before measuring, so both the
 * limit and the count in the note refer to the shortened text. Exactly 200,000 characters stay
 * whole; 200,001 are cut and get the note.
 */
function resultToStore(result: string | undefined): string {
  const text = formatPathsToRelative(result ?? '')
  if (text.length <= MAX_PERSISTED_RESULT_CHARS) return text
  const kept = cutText(text, MAX_PERSISTED_RESULT_CHARS)
  return `${kept}\n\n[Truncated for storage: ${text.length.toLocaleString()} chars total]`
}

/**
 * Plain text that parseModelFailure recognises goes through here again as the parsed failure and
 * ends as a typed error. Other text stays a plain error with its words unchanged.
 */
export function toErrorEvent(error: string | TypedError): EventOf<'error' | 'typed_error'> {
  if (typeof error === 'string') {
    const failure = parseModelFailure(error)
    return failure ? toErrorEvent(failure) : { type: 'error', error, ...nameMessage() }
  }
  const { code, title, message, actions, canRetry, details, originalError, providerInfo } = error
  // Copied field by field, so anything else that hangs on the error object stays on the server.
  const pushed = { code, title, message, actions, canRetry, details, originalError, providerInfo }
  return { type: 'typed_error', error: pushed, ...nameMessage() }
}

/** An agent that was told to stop reports that as an error; without such a request it is a real one. */
export function isExpectedAbort(error: string, stopRequested: boolean): boolean {
  // The comparison minds case: "Request aborted" matches, "Aborted" does not.
  return stopRequested && (error.includes('aborted') || error.includes('AbortError'))
}

/**
 * Typed errors are judged by their code alone, plain ones by their wording. The number 401 could
 * stand in any text, so it counts only together with "auth", which "HTTP 401 Unauthorized"
 * contains once it is in lower case.
 */
export function isAuthenticationError(error: string | TypedError): boolean {
  if (typeof error !== 'string') return ['invalid_api_key', 'expired_oauth_token'].includes(error.code)
  const text = error.toLowerCase()
  return (
    text.includes('token is expired') ||
    text.includes('please try signing in again') ||
    (text.includes('401') && text.includes('auth'))
  )
}

/** A turn that brought no answer, explained by the API's refusal (status 400) of its request. */
export function errorOfRefusedRequest(apiMessage: string): TypedError {
  // The API's wording is the only sign of an oversized picture; it decides the code, the title and
  // the details together.
  const isImageError = apiMessage.includes('image exceeds')
  return {
    code: isImageError ? 'image_too_large' : 'invalid_request',
    title: isImageError ? 'Image Too Large' : 'Invalid Request',
    message: apiMessage,
    actions: [],
    canRetry: false,
    details: isImageError
      ? [
          'An image in the conversation exceeds the 5 MB API limit.',
          'This session cannot recover — the image is embedded in the history.',
          'Please start a new session to continue.',
        ]
      : [apiMessage],
    providerInfo: getProviderMetadata('orvan'),
  }
}

/** In the server's language for the file, and for each window to say it in its own. */
function say(text: WindowText): { message: string; text: WindowText } {
  // The same object serves as the values for the translation and as what windows receive, so both
  // fill in the same names.
  return { message: setupI18n().t(text.key, text), text }
}

/**
 * The backend's own sentence is replaced only for a compaction, which also gets a statusType.
 * Other statuses pass on as they came, without a key to translate.
 */
export function toStatusEvent(message: string): SessionEventBody {
  return message.includes('Compacting')
    ? { type: 'status', ...say({ key: 'chat.contextUsage.compacting' }), statusType: 'compacting' }
    : { type: 'status', message }
}

/**
 * Names are joined into one value, so "CRM" and "Wiki" fill a single place in the sentence as
 * "CRM, Wiki".
 */
export function toWaitingEvent(servers: string[]): SessionEventBody {
  const text = { key: 'chat.waitsForServer', name: servers.join(', ') }
  return { type: 'status', ...say(text), statusType: 'waiting' }
}

/** The chosen model was taken out of the settings. */
export function toOtherModelEvent(model: string, other: string): SessionEventBody {
  const { message, text } = say({ key: 'chat.otherModelAnswers', model, other })
  // toInfoEvent supplies the type, id and time; the text and the level are then laid over it.
  return { ...toInfoEvent(message), text, level: 'warning' }
}

/** What was asked before it was changed came from elsewhere. */
export function toMovedDataEvent(
  name: string,
  key: 'chat.dataSourceMoved' | 'chat.dataSourceMovedBefore' = 'chat.dataSourceMoved',
): EventOf<'info'> {
  const { message, text } = say({ key, name })
  return { ...toInfoEvent(message), text, level: 'warning' }
}

/**
 * Only the finished form counts: "Compacted 3 messages" matches, while "Compacting" belongs to the
 * status that comes before it.
 */
export function isCompactionNotice(message: string): boolean {
  return message.startsWith('Compacted')
}

export function toInfoEvent(message: string): EventOf<'info'> {
  const statusType = isCompactionNotice(message) ? 'compaction_complete' : undefined
  return { type: 'info', message, statusType, ...nameMessage() }
}
