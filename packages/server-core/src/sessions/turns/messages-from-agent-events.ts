/*
 * Turns what an agent reports into a session's next list of messages and the events that let its
 * pages follow. The functions keep no state: the caller passes in the current messages, stores the
 * list that comes back and pushes the events. A tool call is followed by its `toolUseId` from
 * start to result, and the result of a tool that runs others also ends those still open inside it.
 * Errors end whatever was running before they are appended. A few small checks sort error and
 * notice texts, so that a caller can choose how to treat them.
 */
import type { DadudBackendEvent, TypedError } from '@lumet/shared/dadud/backend-events'
import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { changeMessages } from '@lumet/shared/sessions/change-messages'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message, ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import {
  endsChildTools,
  failRunningTools,
  finishChildTools,
  isErrorResult,
  isUnfinishedChildOf,
} from '@lumet/shared/sessions/tool-result-rules'
import { formatPathsToRelative } from '@lumet/shared/utils/display-paths'

/**
 * The one variant of the backend's events with this `type`, so that each function sees just the
 * fields of its own event.
 */
export type AgentEvent<Type extends DadudBackendEvent['type']> = Extract<DadudBackendEvent, { type: Type }>

/** A session's messages after an event, and what its pages must be told to build the same ones. */
export interface MessageChange {
  messages: Message[]
  /**
   * May be empty although the messages changed, when pages need not hear of it.
   */
  events: SessionEventBody[]
}

/**
 * The event carries the id generated for the message, so both sides name it alike. The message is
 * also returned by itself, which spares the caller a search for it.
 */
export function addAssistantText(
  messages: Message[],
  event: AgentEvent<'text_complete'>,
  timestamp: number,
): MessageChange & { message: Message } {
  const { text, isIntermediate, intermediateKind, turnId, parentToolUseId } = event
  const shared = { isIntermediate, intermediateKind, turnId, parentToolUseId, timestamp }
  const message: Message = { id: generateMessageId(), role: 'assistant', content: text, ...shared }
  return {
    message,
    messages: [...messages, message],
    events: [{ type: 'text_complete', text, ...shared, messageId: message.id }],
  }
}

export interface ToolStartDetails {
  /** The input as people see it: see `prepareToolInput`. */
  input: Record<string, unknown>
  displayMeta?: ToolDisplayMeta
  timestamp: number
}

/** An agent may start a call twice: first without its input, then with it. */
export function startTool(
  messages: Message[],
  event: AgentEvent<'tool_start'>,
  { input, displayMeta, timestamp }: ToolStartDetails,
): MessageChange {
  const { toolName, toolUseId, turnId, parentToolUseId } = event
  const known = findTool(messages, toolUseId)
  // A call started again keeps the time of its first start, so the second event doesn't move it.
  const details = {
    toolName,
    toolUseId,
    toolInput: input,
    toolIntent: event.intent,
    toolDisplayName: event.displayName,
    toolDisplayMeta: displayMeta,
    turnId,
    parentToolUseId,
    timestamp: known?.timestamp ?? timestamp,
  }
  const started: SessionEventBody = { type: 'tool_start', ...details }
  if (!known) {
    const message: Message = {
      id: generateMessageId(),
      role: 'tool',
      content: `Running ${toolName}...`,
      toolStatus: 'executing',
      ...details,
    }
    return { messages: [...messages, message], events: [started] }
  }
  const bringsInput = hasKeys(input)
  // A new input replaces the old one unless it is empty; for the other fields the first known
  // value wins. So a second start fills gaps but can't erase what was there.
  const completed: Partial<Message> = {
    toolInput: bringsInput ? input : known.toolInput,
    toolIntent: known.toolIntent ?? event.intent,
    toolDisplayName: known.toolDisplayName ?? event.displayName,
    toolDisplayMeta: known.toolDisplayMeta ?? displayMeta,
    parentToolUseId: known.parentToolUseId ?? parentToolUseId,
  }
  // Pages are told only when the input goes from empty to filled: `{}` then `{path: 'a'}` is
  // pushed, a later `{path: 'b'}` just changes the message. `completed` is spread last so that the
  // earlier intent and names prevail over those of this event.
  return {
    messages: changeMessages(
      messages,
      (message) => message === known,
      () => completed,
    ),
    events: bringsInput && !hasKeys(known.toolInput) ? [{ ...started, ...completed }] : [],
  }
}

/**
 * A missing input counts as empty.
 */
function hasKeys(input: Record<string, unknown> | undefined): boolean {
  return Object.keys(input ?? {}).length > 0
}

/**
 * Returns the element of the list itself; callers replace it by comparing with `===`, so a copy
 * would match nothing.
 */
function findTool(messages: readonly Message[], toolUseId: string): Message | undefined {
  return messages.find((message) => message.role === 'tool' && message.toolUseId === toolUseId)
}

/**
 * Limits the text before the note on truncation, which comes on top of it.
 */
const MAX_PERSISTED_RESULT_CHARS = 200_000

/**
 * Paths are shortened before measuring, so both the limit and the total in the note refer to the
 * shortened text. A missing result is stored as an empty one.
 */
function resultToStore(result: string | undefined): string {
  const text = formatPathsToRelative(result ?? '')
  if (text.length <= MAX_PERSISTED_RESULT_CHARS) return text
  const kept = text.slice(0, MAX_PERSISTED_RESULT_CHARS)
  return `${kept}\n\n[Truncated for storage: ${text.length.toLocaleString()} chars total]`
}

/** Tools of sub-agents may report a result without ever having been started. */
export function finishTool(
  messages: Message[],
  event: AgentEvent<'tool_result'>,
  { displayMeta, timestamp }: { displayMeta?: ToolDisplayMeta; timestamp: number },
): MessageChange {
  const { toolUseId, turnId } = event
  const toolName = event.toolName ?? 'unknown'
  const toolResult = resultToStore(event.result)
  // The flag alone doesn't decide: a text that begins with "Error:" is a failure even when
  // `isError` is false.
  const isError = isErrorResult(toolResult, event.isError)
  const known = findTool(messages, toolUseId)
  // The parent noted at the start goes before the one this event names.
  const parentToolUseId = known?.parentToolUseId ?? event.parentToolUseId
  const outcome: Partial<Message> = {
    toolResult,
    toolStatus: isError ? 'error' : 'completed',
    isError,
    parentToolUseId,
  }
  // A known call keeps its id, time and name, and only the outcome is laid over it. For an unknown
  // one the message is made up from the result.
  const message: Message = known
    ? { ...known, ...outcome }
    : {
        id: generateMessageId(),
        role: 'tool',
        content: '',
        timestamp,
        toolName,
        toolUseId,
        toolDisplayMeta: displayMeta,
        turnId,
        ...outcome,
      }
  const finished = known ? messages.map((each) => (each === known ? message : each)) : [...messages, message]

  // Only a call that already completed can count as repeated; a failure reported twice is pushed
  // twice.
  const isRepeated =
    known?.toolStatus === 'completed' && (toolResult === '' || toolResult === known.toolResult)
  const events: SessionEventBody[] = isRepeated
    ? []
    : [
        {
          type: 'tool_result',
          toolUseId,
          toolName,
          result: toolResult,
          turnId,
          parentToolUseId,
          isError,
          timestamp: message.timestamp,
        },
      ]
  // Asks for the name from the start when the result brings none. `toolName` would be "unknown" in
  // that case, and the children would stay open.
  if (!endsChildTools(event.toolName ?? known?.toolName)) return { messages: finished, events }

  // Collected before `finishChildTools` runs, because afterwards none of them would count as
  // unfinished.
  const children = finished.filter((each) => isUnfinishedChildOf(each, toolUseId))
  // Every child gets an event of its own, with the result it has so far or an empty one.
  const childResults = children.map((child): SessionEventBody => ({
    type: 'tool_result',
    toolUseId: child.toolUseId ?? '',
    toolName: child.toolName ?? 'unknown',
    result: child.toolResult ?? '',
    turnId: child.turnId,
    parentToolUseId: toolUseId,
  }))
  return { messages: finishChildTools(finished, toolUseId), events: [...events, ...childResults] }
}

/** An agent that was told to stop reports that as an error; without such a request it is a real one. */
export function isExpectedAbort(error: string, stopRequested: boolean): boolean {
  // The match is case-sensitive. "Request aborted" is expected after a stop, and a real error
  // without one.
  return stopRequested && (error.includes('aborted') || error.includes('AbortError'))
}

/**
 * Typed errors are judged by their code, plain ones by their text in lower case. "401" needs
 * "auth" beside it, as in "HTTP 401 Unauthorized", because the number alone may stand in any
 * message.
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

/**
 * Running tools are failed first, so the error stands last in the list. No event goes out for
 * those tools: a page has to end its own when the error arrives.
 */
export function addError(messages: Message[], error: string, timestamp: number): MessageChange {
  const message: Message = { id: generateMessageId(), role: 'error', content: error, timestamp }
  return {
    messages: [...failRunningTools(messages, 'Error occurred'), message],
    events: [{ type: 'error', error, timestamp }],
  }
}

/**
 * The text joins what there is: "Failed" and "No API" give "Failed: No API", a title alone stands
 * without a colon, and with neither a general sentence is used. `actions` travel only in the event
 * and are not stored with the message.
 */
export function addTypedError(messages: Message[], error: TypedError, timestamp: number): MessageChange {
  const { code, title, message: text, actions, canRetry, details, originalError } = error
  const message: Message = {
    id: generateMessageId(),
    role: 'error',
    content: [title, text].filter(Boolean).join(': ') || 'An error occurred',
    timestamp,
    errorCode: code,
    errorTitle: title,
    errorDetails: details,
    errorOriginal: originalError,
    errorCanRetry: canRetry,
  }
  const pushed = { code, title, message: text, actions, canRetry, details, originalError }
  return {
    messages: [...failRunningTools(messages, 'Error occurred'), message],
    events: [{ type: 'typed_error', error: pushed, timestamp }],
  }
}

/** A turn that brought no answer, explained by the API's refusal (status 400) of its request. */
export function errorOfRefusedRequest(apiMessage: string): TypedError {
  // Depends on the wording of the API's message; any other refusal becomes a general invalid
  // request that shows that message as its details.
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
  }
}

/**
 * Only a text containing "Compacting", with this capital, gets a status type; others are passed on
 * without one.
 */
export function statusEvent(message: string): SessionEventBody {
  return { type: 'status', message, statusType: message.includes('Compacting') ? 'compacting' : undefined }
}

/**
 * Looks at the beginning only, so a notice that mentions "Compacted" further on is an ordinary
 * one.
 */
export function isCompactionNotice(message: string): boolean {
  return message.startsWith('Compacted')
}

/** Of the agent's notices only the end of a compaction stays in the conversation. */
export function addNotice(messages: Message[], text: string, timestamp: number): MessageChange {
  const statusType = isCompactionNotice(text) ? 'compaction_complete' : undefined
  const events: SessionEventBody[] = [{ type: 'info', message: text, statusType, timestamp }]
  // Pages still get the event, but the list goes back unchanged, so the notice is gone after a
  // reload.
  if (!statusType) return { messages, events }
  const marker: Message = { id: generateMessageId(), role: 'info', content: text, timestamp, statusType }
  return { messages: [...messages, marker], events }
}
