/*
 * Folds tool events into a session's message list, keeping one message for a call from its start
 * to its result. Starts, results and background events find their message by `toolUseId`; only the
 * completion of a background task goes by `taskId`. When a turn ends or a process is lost, the
 * remaining calls are closed according to their status and whether they have a result. `completed`
 * and `error` count as ended, any other status as unfinished.
 */
import type { DadudBackendEvent } from '../dadud/backend-events'
import { isParentTaskTool } from '../dadud/backend/turns/tool-names'
import type { EventOf } from '../protocol/session-events'
import { changeMessages } from './change-messages'
import { generateMessageId } from './message-ids'
import type { Message } from './message-types'

/** A call may start twice, the second time with its input, or after its own result. */
export function foldToolStart(messages: Message[], event: EventOf<'tool_start'>): Message[] {
  const { toolUseId, toolName, toolInput, toolIntent, toolDisplayName, toolDisplayMeta } = event
  // The generated id and time serve only a new message; a known one keeps its own.
  const { turnId, parentToolUseId, messageId = generateMessageId(), timestamp = Date.now() } = event
  const known = findTool(messages, toolUseId)
  if (!known) {
    const message: Message = {
      id: messageId,
      role: 'tool',
      content: `Running ${toolName}...`,
      timestamp,
      toolName,
      toolUseId,
      toolInput,
      toolStatus: 'executing',
      toolIntent,
      toolDisplayName,
      toolDisplayMeta,
      turnId,
      parentToolUseId,
    }
    return [...messages, message]
  }
  // An empty object counts as no input, so a repeated start with `{}` does not erase arguments
  // that arrived earlier.
  const hasInput = Object.keys(toolInput ?? {}).length > 0
  // Status, result and content are left alone, so a start that comes after its result does not set
  // the call back to `executing`. The name is taken from the event, since a result that came first
  // may have stored `unknown`; the other details only fill gaps.
  const completed: Message = {
    ...known,
    toolName,
    toolInput: hasInput ? toolInput : known.toolInput,
    toolIntent: known.toolIntent ?? toolIntent,
    toolDisplayName: known.toolDisplayName ?? toolDisplayName,
    toolDisplayMeta: known.toolDisplayMeta ?? toolDisplayMeta,
    turnId: known.turnId ?? turnId,
    parentToolUseId: known.parentToolUseId ?? parentToolUseId,
  }
  return replaceMessage(messages, known, completed)
}

/** Tools of sub-agents may report a result without ever having been started. */
export function foldToolResult(messages: Message[], event: EventOf<'tool_result'>): Message[] {
  const { toolUseId, toolName, toolDisplayMeta, turnId, parentToolUseId, result } = event
  const { messageId = generateMessageId(), timestamp = Date.now() } = event
  const known = findTool(messages, toolUseId)
  // A result such as "Error: too long. Full output saved to x" has failed by its text but is a
  // saved output, so it ends as `completed` with `errorCode` `response_too_large` and `isError`
  // false.
  const hasFailed = isErrorResult(result, event.isError)
  const isTooLong = hasFailed && isSavedOutput(result)
  const isError = hasFailed && !isTooLong
  // With `||`, an empty result does not erase one that the message already has.
  const outcome: Partial<Message> = {
    toolResult: result || known?.toolResult || '',
    toolStatus: isError ? 'error' : 'completed',
    isError,
    errorCode: isTooLong ? 'response_too_large' : undefined,
  }
  // It runs on; its end is reported apart.
  if (known?.toolStatus === 'backgrounded') outcome.toolStatus = 'backgrounded'
  const finished: Message[] = known
    ? replaceMessage(messages, known, {
        ...known,
        ...outcome,
        parentToolUseId: known.parentToolUseId ?? parentToolUseId,
      })
    : [
        ...messages,
        {
          id: messageId,
          role: 'tool',
          content: '',
          timestamp,
          toolName: toolName ?? 'unknown',
          toolUseId,
          toolDisplayMeta,
          turnId,
          parentToolUseId,
          ...outcome,
        },
      ]
  // The event may lack the tool's name, so the stored one serves as well. Only calls directly
  // inside this one are ended, not those nested deeper.
  return endsChildTools(toolName ?? known?.toolName) ? finishChildTools(finished, toolUseId) : finished
}

/**
 * Searches from the end, so the latest message wins if an id occurs twice.
 */
function findTool(messages: readonly Message[], toolUseId: string): Message | undefined {
  return messages.findLast((message) => message.role === 'tool' && message.toolUseId === toolUseId)
}

/**
 * Compares by identity: `old` must be an element of this very array, or nothing is replaced.
 */
function replaceMessage(messages: Message[], old: Message, message: Message): Message[] {
  return messages.map((each) => (each === old ? message : each))
}

/** Not every agent marks its failures. */
function isErrorResult(result: string, isError?: boolean): boolean {
  // The text is judged even when `isError` is false, but only by how it begins: "Error: x" counts,
  // "No Error: x" does not.
  return isError === true || /^\s*(\[ERROR\]|Error:|error:)/.test(result)
}

/** The engine reports an output too long to return as an error, although it saved it whole. */
function isSavedOutput(result: string): boolean {
  return result.includes('Output has been saved to') || result.includes('Full output saved to')
}

/**
 * A tool message without a status counts as unfinished.
 */
function isUnfinishedTool(message: Message): boolean {
  return message.role === 'tool' && message.toolStatus !== 'completed' && message.toolStatus !== 'error'
}

function isRunningTool(message: Message): boolean {
  // An empty string is a result too, so a backgrounded call that has already answered is
  // unfinished but not running.
  return isUnfinishedTool(message) && message.toolResult === undefined
}

/** One that goes on after its turn, until its own completion is reported. */
function isBackgroundTask(message: Message): boolean {
  return message.isBackground === true && message.taskId !== undefined
}

/**
 * Keeps a result that is already there; otherwise sets an empty one, after which the call no
 * longer counts as running.
 */
const finished = (message: Message): Partial<Message> => ({
  toolStatus: 'completed',
  toolResult: message.toolResult ?? '',
})

/** Whether a tool's result also ends the calls that were made inside it. */
function endsChildTools(toolName: string | undefined): boolean {
  return toolName !== undefined && (isParentTaskTool(toolName) || toolName === 'TaskOutput')
}

function finishChildTools(messages: Message[], parentToolUseId: string): Message[] {
  return changeMessages(
    messages,
    (message) => message.parentToolUseId === parentToolUseId && isUnfinishedTool(message),
    finished,
  )
}

/** After a turn that ended well. */
export function finishTools(messages: Message[]): Message[] {
  // Background tasks are passed over here, so that `task_completed` can still end them.
  return changeMessages(
    messages,
    (message) => isUnfinishedTool(message) && !isBackgroundTask(message),
    finished,
  )
}

/** After a turn that failed or was stopped; `reason` stands in place of the result. */
export function failRunningTools(messages: Message[], reason: 'Error occurred' | 'Interrupted'): Message[] {
  // Calls that already have a result are left as they are, whatever their status.
  return changeMessages(messages, isRunningTool, () => ({
    toolStatus: 'error',
    toolResult: reason,
    isError: true,
  }))
}

/** For a session read from disk: what ran when its process ended, background tasks included, runs no more. */
export function endToolsOfLostProcess(messages: Message[]): Message[] {
  // The order matters. The first pass marks calls without a result as errors, so the second finds
  // only those that have one, such as a backgrounded task, and completes them with it. The other
  // way round, nothing would be left to mark as interrupted.
  return changeMessages(failRunningTools(messages, 'Interrupted'), isUnfinishedTool, finished)
}

export type BackgroundEvent = Extract<
  DadudBackendEvent,
  { type: 'task_backgrounded' | 'shell_backgrounded' | 'task_progress' | 'task_completed' }
>

export function applyBackgroundEvent(messages: Message[], event: BackgroundEvent): Message[] {
  // An event that carries no `toolUseId` matches no message.
  const isCalled = (message: Message): boolean =>
    message.role === 'tool' && 'toolUseId' in event && message.toolUseId === event.toolUseId
  switch (event.type) {
    case 'task_backgrounded':
      return changeMessages(messages, isCalled, () => ({
        toolStatus: 'backgrounded',
        taskId: event.taskId,
        isBackground: true,
      }))
    case 'shell_backgrounded':
      return changeMessages(messages, isCalled, () => ({
        toolStatus: 'backgrounded',
        shellId: event.shellId,
        isBackground: true,
      }))
    case 'task_progress':
      return changeMessages(messages, isCalled, () => ({ elapsedSeconds: event.elapsedSeconds }))
    case 'task_completed':
      // The `taskId` comes from an earlier `task_backgrounded`; without that, no message matches
      // and nothing changes. Any status but `failed` counts as completed. A failed task with an
      // empty summary gets `error` and "Background task failed".
      return changeMessages(
        messages,
        (message) => message.role === 'tool' && message.taskId === event.taskId,
        () => ({
          toolStatus: event.status === 'failed' ? 'error' : 'completed',
          toolResult: event.summary || `Background task ${event.status}`,
        }),
      )
  }
}
