/*
 * Rebuilds a conversation from session updates, taken in their order, into one shared Build. Text
 * chunks grow the last message while their fields agree; a tool call appends an executing message,
 * which its update later completes through toolsById. The tasks open at each moment are handed to
 * the lookup of parents, so a call has to come before whatever runs under it. System text is cut
 * from the user's messages at the very end, when their chunks have been joined.
 */
import { ORVAN_RESPONSE_INTERRUPTED_MESSAGE } from '../../../sessions/interruption-note'
import type { Message } from '../../../sessions/message-types'
import { readRecordedPrompt } from '../../core/prompt-blocks'
import { makePassingId } from '../../engine-transcript'
import { normalizeOrvanAssistantText } from '../turns/assistant-text'
import { asNumber, asRecord, asText, type LooseRecord } from '../lenient-record'
import { displayNameForTool, isParentTaskTool, normalizeToolName } from '../turns/tool-names'
import {
  isInterruptionTold,
  isToolFailureStatus,
  isUserInterruptStatus,
  isUserInterruptText,
} from '../turns/tool-outcome'
import { formatToolResult, planTodos, resolveOrvanParentToolUseId } from '../turns/tool-updates'

interface Build {
  engineSessionId: string
  messages: Message[]
  toolsById: Map<string, Message>
  /**
   * A task's id is here from its call until its update has been read.
   */
  activeTaskIds: Set<string>
  counter: number
}

/**
 * appendText compares each of these fields to decide whether a chunk goes on; one added here has
 * to be added there too, or chunks that differ in it would be joined.
 */
type TextFields = Pick<
  Message,
  'role' | 'timestamp' | 'isIntermediate' | 'intermediateKind' | 'parentToolUseId'
>

/** The conversation as the session updates tell it that the engine once sent, or sends again. */
export function buildHistoryMessages(engineSessionId: string, updates: LooseRecord[]): Message[] {
  const build: Build = {
    engineSessionId,
    messages: [],
    toolsById: new Map(),
    activeTaskIds: new Set(),
    counter: 0,
  }
  // Updates without a time get the start time plus 1, 2 and so on. As no two of these are equal,
  // text chunks among them stay separate messages.
  let clock = Date.now()
  for (const update of updates) {
    const timestamp = asNumber(asRecord(update._meta).timestamp) ?? asNumber(update.timestamp) ?? ++clock
    readUpdate(build, update, timestamp)
  }
  return build.messages.map(withoutSystemBlocks)
}

function withoutSystemBlocks(message: Message): Message {
  if (message.role !== 'user') return message
  const { text, isHidden } = readRecordedPrompt(message.content)
  return { ...message, content: text, ...(isHidden && { isHidden }) }
}

function readUpdate(build: Build, update: LooseRecord, timestamp: number): void {
  // Serves the text chunks only; the tool handlers ask again with the tool's own id.
  const parentToolUseId = resolveOrvanParentToolUseId({ update, activeParentToolUseIds: build.activeTaskIds })
  switch (update.sessionUpdate) {
    case 'user_message_chunk':
      return appendText(build, update, { role: 'user', timestamp })
    case 'dadud_message_chunk':
      return appendText(build, update, { role: 'assistant', timestamp, parentToolUseId })
    case 'dadud_thought_chunk':
      return appendText(build, update, {
        role: 'assistant',
        timestamp,
        isIntermediate: true,
        intermediateKind: 'thought',
        parentToolUseId,
      })
    case 'tool_call':
      return addToolCall(build, update, timestamp)
    case 'tool_call_update':
      return addToolResult(build, update, timestamp)
    case 'plan':
      return addPlan(build, update, timestamp)
  }
}

function addMessage(build: Build, update: LooseRecord, fields: Omit<Message, 'id'>): void {
  const given = asText(asRecord(update._meta).messageId)
  const message: Message = { id: given ?? makePassingId(build.engineSessionId, ++build.counter), ...fields }
  build.messages.push(message)
  if (message.toolUseId) build.toolsById.set(message.toolUseId, message)
}

/** Chunks of one moment are one message. */
function appendText(build: Build, update: LooseRecord, fields: TextFields): void {
  const content = asRecord(update.content)
  const text = content.type === 'text' ? (asText(content.text) ?? '') : ''
  // A message of pictures alone is one all the same.
  if (!text && fields.role !== 'user') return
  const normalize = (whole: string) =>
    fields.role === 'assistant' ? normalizeOrvanAssistantText(whole) : whole
  // Two chunks "Hel" and "lo" with the same time and role become "Hello", while a thought at that
  // time starts a new message. Text already marked as commentary no longer matches a plain chunk,
  // so an answer after a tool stays apart from it.
  const last = build.messages.at(-1)
  const isContinued =
    last &&
    !last.toolUseId &&
    (['role', 'timestamp', 'isIntermediate', 'intermediateKind', 'parentToolUseId'] as const).every(
      (field) => last[field] === fields[field],
    )
  // The joined text is normalized as a whole, since one chunk may hold only half of what has to be
  // recognized. The earlier part goes through again with each chunk.
  if (isContinued) last.content = normalize(last.content + text)
  else addMessage(build, update, { ...fields, content: normalize(text) })
}

/** An answer that goes on with a tool was a comment on the way. */
function markCommentary({ messages }: Build): void {
  const last = messages.at(-1)
  // Thoughts are already intermediate and so keep their own kind.
  if (last?.role !== 'assistant' || last.toolUseId || last.isIntermediate) return
  Object.assign(last, { isIntermediate: true, intermediateKind: 'commentary' })
}

function toolUseIdOf(build: Build, update: LooseRecord): string {
  // A made-up id is new each time, so an update without a toolCallId completes no earlier call but
  // adds a message of its own.
  return asText(update.toolCallId) ?? `orvan-history-tool-${++build.counter}`
}

function addToolCall(build: Build, update: LooseRecord, timestamp: number): void {
  markCommentary(build)
  const toolUseId = toolUseIdOf(build, update)
  const kind = asText(update.kind)
  const title = asText(update.title)
  const toolName = normalizeToolName(asText(asRecord(update._meta).toolName) ?? title, kind)
  addMessage(build, update, {
    role: 'tool',
    content: `Running ${toolName}...`,
    timestamp,
    toolName,
    toolUseId,
    toolInput: asRecord(update.rawInput),
    toolStatus: 'executing',
    // A call without words of its own is titled by the tool.
    toolIntent: title === toolName ? undefined : title,
    toolDisplayName: displayNameForTool(toolName, kind),
    parentToolUseId: resolveOrvanParentToolUseId({
      update,
      toolUseId,
      activeParentToolUseIds: build.activeTaskIds,
    }),
  })
  // Added only after the parent was resolved above, so that the task isn't offered as its own
  // parent.
  if (isParentTaskTool(toolName)) build.activeTaskIds.add(toolUseId)
}

function addToolResult(build: Build, update: LooseRecord, timestamp: number): void {
  markCommentary(build)
  const toolUseId = toolUseIdOf(build, update)
  const tool = build.toolsById.get(toolUseId)
  const toolName = normalizeToolName(
    asText(asRecord(update._meta).toolName) ?? tool?.toolName,
    asText(update.kind),
  )
  const parentToolUseId = resolveOrvanParentToolUseId({
    update,
    toolUseId,
    activeParentToolUseIds: build.activeTaskIds,
  })
  const result = formatToolResult(update)
  const isInterrupted = isUserInterruptText(result) || isUserInterruptStatus(update.status)
  const isError = isInterrupted || isToolFailureStatus(update.status)
  const outcome = {
    toolResult: isInterrupted ? 'Interrupted' : result,
    toolStatus: isError ? ('error' as const) : ('completed' as const),
    isError,
  }
  if (tool) {
    // The call's own name and parent stay; those of the update only fill gaps.
    Object.assign(tool, outcome, {
      toolName: tool.toolName || toolName,
      parentToolUseId: tool.parentToolUseId ?? parentToolUseId,
    })
  } else {
    addMessage(build, update, {
      role: 'tool',
      content: '',
      timestamp,
      toolName,
      toolUseId,
      parentToolUseId,
      ...outcome,
    })
  }
  // From here on, later text and tools are no longer offered this task as a parent.
  build.activeTaskIds.delete(toolUseId)
  if (isInterrupted && !isInterruptionTold(build.messages)) {
    // The empty update makes the note take a passing id; with the real one it could get the same
    // messageId as the tool message just added.
    addMessage(build, {}, { role: 'info', content: ORVAN_RESPONSE_INTERRUPTED_MESSAGE, timestamp })
  }
}

/**
 * A plan comes with its outcome, so its message is completed at once, and a later plan adds
 * another message rather than changing this one.
 */
function addPlan(build: Build, update: LooseRecord, timestamp: number): void {
  markCommentary(build)
  addMessage(build, update, {
    role: 'tool',
    content: 'Todo list updated',
    timestamp,
    toolName: 'TodoWrite',
    toolUseId: `orvan-history-plan-${build.counter + 1}`,
    toolInput: { todos: planTodos(update) },
    toolResult: 'Todo list updated',
    toolStatus: 'completed',
    toolDisplayName: 'Todo List Updated',
  })
}
