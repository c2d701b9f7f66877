/*
 * Rebuilds the conversation from transcript records in one forward pass that changes a shared
 * Reading. User and assistant records append messages, and a function call appends a tool message
 * that is still executing. A later tool result or telemetry event completes that same object,
 * found by its id or by its name and input. The records must therefore come in the order of the
 * conversation, or a result would add a second message instead of completing the first. Tools
 * still open after the pass are closed, unless the turn is running.
 */
import { ORVAN_RESPONSE_INTERRUPTED_MESSAGE } from '../../../sessions/interruption-note'
import type { Message } from '../../../sessions/message-types'
import { readRecordedPrompt } from '../../core/prompt-blocks'
import { API_ERROR_EVENT, getMessageId, makePassingId, type TranscriptRecord } from '../../engine-transcript'
import { normalizeOrvanAssistantText } from '../turns/assistant-text'
import { asRecord, asText, type LooseRecord } from '../lenient-record'
import { displayNameForTool, isParentTaskTool, normalizeToolName } from '../turns/tool-names'
import {
  isInterruptionTold,
  isToolFailureStatus,
  isUserInterruptStatus,
  isUserInterruptText,
} from '../turns/tool-outcome'
import { extractOrvanRecordText, messageParts, recordTime } from './transcript-records'

const ORVAN_TOOL_RESULT_MISSING_MESSAGE = 'Tool result was not recorded.'

const TOOL_CALL_EVENT = 'orvan-code.tool_call'

/** What one reading of a transcript has found so far. */
interface Reading {
  engineSessionId: string
  messages: Message[]
  /**
   * Holds the same objects as messages, so a change made through this map shows in the returned
   * list.
   */
  toolsById: Map<string, Message>
  /** The task that last started a sub-agent of each type. */
  taskBySubagentType: Map<string, string>
  /**
   * The parent of last resort for telemetry; it stays set after the task has completed.
   */
  lastTaskId: string | undefined
  /** The last thing that the user said was a command, which is read elsewhere. */
  isInCommand: boolean
  /**
   * Message ids and made-up tool ids draw on the same numbers: a first call without an id gets
   * tool id 1, and its message then becomes transcript-2.
   */
  counter: number
}

/**
 * The conversation as the engine's transcript tells it. Tools without a result have failed, unless the session's
 * turn is still running.
 */
export function loadOrvanTranscriptTelemetryMessages(
  records: LooseRecord[],
  engineSessionId: string,
  isTurnRunning: boolean,
): Message[] {
  const reading: Reading = {
    engineSessionId,
    messages: [],
    toolsById: new Map(),
    taskBySubagentType: new Map(),
    lastTaskId: undefined,
    isInCommand: false,
    counter: 0,
  }
  for (const record of records) {
    if (record.sessionId === engineSessionId) readRecord(reading, record)
  }
  if (!isTurnRunning) {
    // Open tasks end as completed, while the other open tools end as errors below. During a
    // running turn both keep executing, since their results may still come.
    completeOpenTasks(reading)
    for (const tool of reading.toolsById.values()) {
      if (tool.toolStatus !== 'executing' || isParentTaskTool(tool.toolName!)) continue
      Object.assign(tool, {
        toolStatus: 'error',
        toolResult: ORVAN_TOOL_RESULT_MISSING_MESSAGE,
        isError: true,
      })
    }
  }
  return reading.messages
}

function readRecord(reading: Reading, record: LooseRecord): void {
  const time = recordTime(record)
  // Other records leave the flag as it is, so an interruption after a command stays untold here
  // until the next record of type user.
  if (record.type === 'user' || record.subtype === 'slash_command')
    reading.isInCommand = record.type !== 'user'
  if (record.type === 'user') {
    // Stands before the check for parts, so that a user record without any still closes the open
    // tasks.
    completeOpenTasks(reading)
    if (messageParts(record).length === 0) return
    const { text, isHidden } = readRecordedPrompt(extractOrvanRecordText(record))
    const id = idOfRecord(record, 0)
    addMessage(reading, { id, role: 'user', content: text, timestamp: time, ...(isHidden && { isHidden }) })
  } else if (record.type === 'assistant') {
    // The part number counts the messages made from this record so far, not its parts. A text, a
    // call and another text get 0, 1 and 2, but a part that yields no message doesn't advance it.
    const start = reading.messages.length
    for (const part of messageParts(record)) {
      readAssistantPart(reading, part, time, idOfRecord(record, reading.messages.length - start))
    }
  } else if (record.type === 'tool_result') {
    readToolResult(reading, record, time)
  } else if (record.type === 'system' && record.subtype === 'ui_telemetry') {
    readTelemetry(reading, record, time)
  }
}

/** As the engine names the message that it makes of this part of the record. */
function idOfRecord(record: LooseRecord, part: number): string | undefined {
  return asText(record.uuid) && getMessageId(record as unknown as TranscriptRecord, part)
}

/**
 * Registers each message that has a toolUseId, so that a later result can find it; a repeated id
 * then points to the newest message.
 */
function addMessage(reading: Reading, { id, ...fields }: Omit<Message, 'id'> & { id?: string }): Message {
  const message: Message = { id: id ?? nextMessageId(reading), ...fields }
  reading.messages.push(message)
  if (message.toolUseId) reading.toolsById.set(message.toolUseId, message)
  return message
}

function nextMessageId(reading: Reading): string {
  return makePassingId(reading.engineSessionId, `transcript-${++reading.counter}`)
}

/** Tasks have no result of their own when the user goes on. */
function completeOpenTasks({ messages }: Reading): void {
  for (const message of messages) {
    if (message.toolStatus !== 'executing' || !isParentTaskTool(message.toolName!)) continue
    Object.assign(message, { toolStatus: 'completed', toolResult: message.toolResult || 'Completed' })
  }
}

function addInterruption(reading: Reading, timestamp: number): void {
  // Of a stopped command, the app alone tells.
  if (reading.isInCommand || isInterruptionTold(reading.messages)) return
  addMessage(reading, { role: 'info', content: ORVAN_RESPONSE_INTERRUPTED_MESSAGE, timestamp })
}

function readAssistantPart(
  reading: Reading,
  part: LooseRecord,
  timestamp: number,
  id: string | undefined,
): void {
  const text = asText(part.text)
  if (text && part.thought === true) {
    addMessage(reading, {
      id,
      role: 'assistant',
      content: text,
      timestamp,
      isIntermediate: true,
      intermediateKind: 'thought',
    })
  } else if (text) {
    addMessage(reading, { id, role: 'assistant', content: normalizeOrvanAssistantText(text), timestamp })
  }

  // Read whether or not the part had text, so one part can give both a text message and a tool
  // message.
  const call = asRecord(part.functionCall)
  const callName = asText(call.trueName) ?? asText(call.name)
  if (!callName) return
  const toolName = normalizeToolName(callName)
  const toolInput = asRecord(call.args)
  const toolUseId = asText(call.id) ?? `orvan-transcript-tool-${++reading.counter}`
  // The record's id is not used here, since a text of the same part may have taken it; toolUseId
  // is what ties the call to its result.
  addMessage(reading, {
    role: 'tool',
    content: `Running ${toolName}...`,
    timestamp,
    toolName,
    toolUseId,
    toolInput,
    toolStatus: 'executing',
    toolIntent: asText(toolInput.description),
    toolDisplayName: displayNameForTool(toolName),
  })
  if (!isParentTaskTool(toolName)) return
  reading.lastTaskId = toolUseId
  const subagentType = asText(toolInput.subagent_type)
  // A second task of the same type replaces the first, so telemetry that names the type goes to
  // the latest one.
  if (subagentType) reading.taskBySubagentType.set(subagentType, toolUseId)
}

function readToolResult(reading: Reading, record: LooseRecord, timestamp: number): void {
  const result = extractOrvanTranscriptToolResult(record)
  if (!result) return
  const { isInterrupted, isError, text, callId, toolName } = result
  // An interruption has the status of an error but a text of its own. Empty text falls through to
  // "Tool failed" or "Tool completed".
  const outcome = {
    toolResult: isInterrupted ? 'Interrupted' : text || (isError ? 'Tool failed' : 'Tool completed'),
    toolStatus: isError ? ('error' as const) : ('completed' as const),
  }
  const tool = callId === undefined ? undefined : reading.toolsById.get(callId)
  if (tool) {
    // Overwrites what telemetry may have put there, such as "Completed (120 bytes)", with the real
    // text. isError is written even when false, to clear one that telemetry set.
    Object.assign(tool, outcome, { isError })
  } else {
    addMessage(reading, {
      role: 'tool',
      content: '',
      timestamp,
      toolName,
      toolUseId: callId ?? `orvan-transcript-tool-${++reading.counter}`,
      toolDisplayName: displayNameForTool(toolName),
      ...outcome,
      ...(isError && { isError }),
    })
  }
  if (isInterrupted) addInterruption(reading, timestamp)
}

function extractOrvanTranscriptToolResult(record: LooseRecord) {
  // Takes the first part with a filled functionResponse; a record without one gives no result and
  // changes nothing.
  const answer = messageParts(record)
    .map((part) => asRecord(part.functionResponse))
    .find((candidate) => Object.keys(candidate).length > 0)
  if (!answer) return undefined
  const response = asRecord(answer.response)
  const { status, resultDisplay, callId } = asRecord(record.toolCallResult)
  const error = asText(response.error)
  // A string in resultDisplay wins even when empty, and anything else there gives way to the
  // output and then to the error.
  const text = typeof resultDisplay === 'string' ? resultDisplay : (asText(response.output) ?? error)
  // The error is tested on its own because text may come from resultDisplay and not mention the
  // interruption.
  const isInterrupted =
    isUserInterruptText(text) || isUserInterruptText(error) || isUserInterruptStatus(status)
  return {
    text,
    isInterrupted,
    isError: isInterrupted || isToolFailureStatus(status) || error !== undefined,
    callId: asText(answer.id) ?? asText(callId),
    toolName: normalizeToolName(asText(answer.trueName) ?? asText(answer.name)),
  }
}

function readTelemetry(reading: Reading, record: LooseRecord, timestamp: number): void {
  const event = asRecord(asRecord(record.systemPayload).uiEvent)
  // An API error matters here only as a sign that the user interrupted; others leave no message.
  if (event['event.name'] === API_ERROR_EVENT) {
    if (isUserInterruptText(event.error_message) || isUserInterruptText(event.error_type)) {
      addInterruption(reading, timestamp)
    }
    return
  }
  if (event['event.name'] !== TOOL_CALL_EVENT) return

  const toolName = normalizeToolName(asText(event.function_name))
  const toolInput = asRecord(event.function_args)
  const isError = event.success === false || event.status === 'error'
  const size = typeof event.content_length === 'number' ? ` (${event.content_length} bytes)` : ''
  const outcome = {
    toolResult: isError ? (asText(event.error) ?? 'Tool failed') : `Completed${size}`,
    toolStatus: isError ? ('error' as const) : ('completed' as const),
    ...(isError && { isError }),
  }
  const inputText = JSON.stringify(toolInput)
  // The event is matched by tool name and input, not by a call id. Inputs are compared as JSON
  // text, so the order of keys counts, and of two equal open calls the later one is completed
  // first. An event that matches no open call becomes a message of its own below.
  const running = reading.messages.findLast(
    (message) =>
      message.toolStatus === 'executing' &&
      message.toolName === toolName &&
      JSON.stringify(message.toolInput ?? {}) === inputText,
  )
  if (running) {
    Object.assign(running, outcome)
    return
  }
  addMessage(reading, {
    role: 'tool',
    content: '',
    timestamp,
    toolName,
    toolUseId: asText(record.uuid) ?? `orvan-transcript-tool-${nextMessageId(reading)}`,
    toolInput,
    toolDisplayName: displayNameForTool(toolName),
    parentToolUseId: findTelemetryParent(reading, event),
    ...outcome,
  })
}

function findTelemetryParent(
  { taskBySubagentType, lastTaskId }: Reading,
  event: LooseRecord,
): string | undefined {
  // A prompt id such as "…#analyst-7f3a#…" names the sub-agent.
  const nameInPromptId = /#([^#]+?)-[^#]+#/.exec(asText(event.prompt_id) ?? '')?.[1]
  // The sub-agent's own name goes first. A name for which no task was started is dropped, which
  // gives the one from the prompt id its turn.
  const named = [asText(event.subagent_name), nameInPromptId]
    .map((name) => name && taskBySubagentType.get(name))
    .find(Boolean)
  if (named) return named
  // With tasks of a single type, the latest of that type is the parent, even if a task without a
  // type came after it. With several types or none it is the last task started, or nothing if
  // there was none.
  const [onlyTask, ...others] = taskBySubagentType.values()
  return onlyTask && !others.length ? onlyTask : lastTaskId
}
