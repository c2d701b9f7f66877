import type { DadudBackendEvent } from '../dadud/backend-events'
import { isParentTaskTool } from '../dadud/backend/turns/tool-names'
import { changeMessages } from './change-messages'
import type { Message } from './message-types'

// The server and every page build tool messages from the same events, by these rules.

/** Not every agent marks its failures. */
export function isErrorResult(result: string, isError?: boolean): boolean {
  return isError === true || /^\s*(\[ERROR\]|Error:|error:)/.test(result)
}

/** The engine reports an output too long to return as an error, although it saved it whole. */
export function isSavedOutput(result: string): boolean {
  return result.includes('Output has been saved to') || result.includes('Full output saved to')
}

function isUnfinishedTool(message: Message): boolean {
  return message.role === 'tool' && message.toolStatus !== 'completed' && message.toolStatus !== 'error'
}

function isRunningTool(message: Message): boolean {
  return isUnfinishedTool(message) && message.toolResult === undefined
}

/** One that goes on after its turn, until its own completion is reported. */
function isBackgroundTask(message: Message): boolean {
  return message.isBackground === true && message.taskId !== undefined
}

const finished = (message: Message): Partial<Message> => ({
  toolStatus: 'completed',
  toolResult: message.toolResult ?? '',
})

/** Whether a tool's result also ends the calls that were made inside it. */
export function endsChildTools(toolName: string | undefined): boolean {
  return toolName !== undefined && (isParentTaskTool(toolName) || toolName === 'TaskOutput')
}

export function isUnfinishedChildOf(message: Message, parentToolUseId: string): boolean {
  return message.parentToolUseId === parentToolUseId && isUnfinishedTool(message)
}

export function finishChildTools(messages: Message[], parentToolUseId: string): Message[] {
  return changeMessages(messages, (message) => isUnfinishedChildOf(message, parentToolUseId), finished)
}

/** After a turn that ended well. */
export function finishTools(messages: Message[]): Message[] {
  return changeMessages(
    messages,
    (message) => isUnfinishedTool(message) && !isBackgroundTask(message),
    finished,
  )
}

/** After a turn that failed or was stopped; `reason` stands in place of the result. */
export function failRunningTools(messages: Message[], reason: 'Error occurred' | 'Interrupted'): Message[] {
  return changeMessages(messages, isRunningTool, () => ({
    toolStatus: 'error',
    toolResult: reason,
    isError: true,
  }))
}

/** For a session read from disk: what ran when its process ended, background tasks included, runs no more. */
export function endToolsOfLostProcess(messages: Message[]): Message[] {
  return changeMessages(failRunningTools(messages, 'Interrupted'), isUnfinishedTool, finished)
}

export type BackgroundEvent = Extract<
  DadudBackendEvent,
  { type: 'task_backgrounded' | 'shell_backgrounded' | 'task_progress' | 'task_completed' }
>

export function applyBackgroundEvent(messages: Message[], event: BackgroundEvent): Message[] {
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
