/*
 * Turns the engine's raw session updates into backend events. Text goes out at once as deltas and
 * is also gathered in the turn, since only what comes next tells whether an answer was commentary
 * or final. `mapSessionUpdate` has to get a turn's updates in the order of their arrival, and
 * `completePendingText` has to follow the last one, or the end of the text is never completed.
 * What must be remembered in between sits in the `TurnMapping`, which the helpers change in place.
 */
import { randomUUID } from 'node:crypto'
import type { DadudBackendEvent } from '../../backend-events'
import { normalizeOrvanAssistantText } from './assistant-text'
import { asRecord, asText, type LooseRecord } from '../lenient-record'
import { extractUsage } from './token-usage'
import { displayNameForTool, isParentTaskTool, normalizeToolName } from './tool-names'
import { formatToolResult, planTodos, resolveOrvanParentToolUseId } from './tool-updates'

/** Text that arrived since the last one was completed. */
interface PendingText {
  text: string
  messageId?: string
  parentToolUseId?: string
}

/** What one turn has to remember between the engine's updates. */
export interface TurnMapping {
  readonly turnId: string
  isSlashCommand: boolean
  hasCompacted: boolean
  answer: PendingText
  thought: PendingText
  /**
   * A call stays in here after its result, so a later update of it still finds the name and the
   * input.
   */
  readonly tools: Map<string, { name: string; input: LooseRecord }>
  /** Running tasks, whose sub-agents' updates arrive among the others. */
  readonly activeTasks: Set<string>
  /** An update in the middle of a text makes two messages of it, and only the first can have its id. */
  readonly namedTexts: Set<string>
}

// Not counted: a branch keeps its parent's calls, and after a restart a new one would be taken for one of them.
const makeCallId = (kind: 'plan' | 'tool'): string => `orvan-${kind}-${randomUUID()}`

export function createTurnMapping(turnId: string, isSlashCommand = false): TurnMapping {
  return {
    turnId,
    isSlashCommand,
    hasCompacted: false,
    answer: { text: '' },
    thought: { text: '' },
    tools: new Map(),
    activeTasks: new Set(),
    namedTexts: new Set(),
  }
}

/** The events that one `session/update` of a running turn makes. */
export function mapSessionUpdate(
  turn: TurnMapping,
  update: LooseRecord,
  contextWindow?: number,
): DadudBackendEvent[] {
  return [...captureUsage(update, contextWindow), ...mapKind(turn, update)]
}

function mapKind(turn: TurnMapping, update: LooseRecord): DadudBackendEvent[] {
  switch (update.sessionUpdate) {
    case 'dadud_message_chunk':
      // Both chunk cases complete the other kind first, so at most one of the two texts is pending
      // at a time, and the events keep the order in which things were said.
      return [...flushThoughtText(turn), ...appendText(turn, 'answer', update)]
    case 'dadud_thought_chunk':
      return [...flushAssistantText(turn, true), ...appendText(turn, 'thought', update)]
    case 'tool_call':
      return [...flushPendingTextAsIntermediate(turn), startTool(turn, update)]
    case 'tool_call_update':
      return [...flushPendingTextAsIntermediate(turn), finishTool(turn, update)]
    case 'plan':
      return [...flushPendingTextAsIntermediate(turn), ...showPlan(turn, update)]
    case 'server_wait_update':
      // Leaves the pending text open, so an answer that goes on after the wait stays one message.
      return [{ type: 'waiting', servers: [asText(update.server) ?? ''] }]
    case 'compaction_update': {
      turn.hasCompacted = true
      const event: DadudBackendEvent =
        update.status === 'completed'
          ? { type: 'info', message: 'Compacted' }
          : { type: 'status', message: 'Compacting' }
      return [...flushPendingTextAsIntermediate(turn), event]
    }
    default:
      return []
  }
}

/** What comes next begins a message of its own. */
function flushPendingTextAsIntermediate(turn: TurnMapping): DadudBackendEvent[] {
  return [...flushThoughtText(turn), ...flushAssistantText(turn, true)]
}

/** Completes what is left at the turn's end; answer text is then the final answer. */
export function completePendingText(turn: TurnMapping): DadudBackendEvent[] {
  return [...flushThoughtText(turn), ...flushAssistantText(turn, false)]
}

function captureUsage(update: LooseRecord, contextWindow?: number): DadudBackendEvent[] {
  const reading = extractUsage(update)
  if (!reading) return []
  const usage = { inputTokens: reading.contextTokens, ...(contextWindow !== undefined && { contextWindow }) }
  return [{ type: 'usage_update', usage }]
}

function appendText(turn: TurnMapping, kind: 'answer' | 'thought', update: LooseRecord): DadudBackendEvent[] {
  const content = asRecord(update.content)
  const text = content.type === 'text' ? asText(content.text) : undefined
  if (text === undefined) return []
  const parentToolUseId = resolveOrvanParentToolUseId({ update, activeParentToolUseIds: turn.activeTasks })
  const isOtherSpeaker = turn[kind].text !== '' && turn[kind].parentToolUseId !== parentToolUseId
  const completed = !isOtherSpeaker
    ? []
    : kind === 'thought'
      ? flushThoughtText(turn)
      : flushAssistantText(turn, true)
  // Read after the flush above, which has emptied the pending text: a new speaker must not inherit
  // the old one's id or words. Within one text the first id holds.
  const messageId = turn[kind].messageId ?? asText(asRecord(update._meta).messageId)
  turn[kind] = { text: turn[kind].text + text, messageId, parentToolUseId }
  // Carries just the new piece, and for an answer no kind: whether it is commentary shows only
  // when something follows or the turn ends.
  const delta: DadudBackendEvent = {
    type: 'text_delta',
    text,
    ...(kind === 'thought' && { intermediateKind: kind }),
    turnId: turn.turnId,
    ...parent(parentToolUseId),
  }
  return [...completed, delta]
}

function flushThoughtText(turn: TurnMapping): DadudBackendEvent[] {
  const { text, messageId, parentToolUseId } = turn.thought
  // Emptied before anything is returned, so a second flush gives nothing and no text is completed
  // twice.
  turn.thought = { text: '' }
  if (text === '') return []
  const kind = { isIntermediate: true, intermediateKind: 'thought' } as const
  const origin = { ...name(turn, messageId), turnId: turn.turnId, ...parent(parentToolUseId) }
  return [{ type: 'text_complete', text, ...kind, ...origin }]
}

function flushAssistantText(turn: TurnMapping, isCommentary: boolean): DadudBackendEvent[] {
  const { text, messageId, parentToolUseId } = turn.answer
  turn.answer = { text: '' }
  if (text === '') return []
  const kind = isCommentary ? ({ isIntermediate: true, intermediateKind: 'commentary' } as const) : {}
  // Normalized only here, as a whole, since JSON can't be recognized in pieces; the deltas went
  // out as they came.
  return [
    {
      type: 'text_complete',
      text: normalizeOrvanAssistantText(text, { forceJsonFence: turn.isSlashCommand }),
      ...kind,
      ...name(turn, messageId),
      turnId: turn.turnId,
      ...parent(parentToolUseId),
    },
  ]
}

/**
 * Gives an id to the first text that asks for it. If a tool call splits message `m1`, the part
 * before it gets `m1` and the part after it no id, so two messages of a turn never share one.
 */
function name({ namedTexts }: TurnMapping, messageId: string | undefined): { messageId?: string } {
  if (messageId === undefined || namedTexts.has(messageId)) return {}
  namedTexts.add(messageId)
  return { messageId }
}

function toolUseIdOf(update: LooseRecord): string {
  // An update without an id gets a new one, so such a result can't be matched with its start.
  return asText(update.toolCallId) ?? makeCallId('tool')
}

function startTool(turn: TurnMapping, update: LooseRecord): DadudBackendEvent {
  const toolUseId = toolUseIdOf(update)
  const kind = asText(update.kind)
  const intent = asText(update.title)
  const input = asRecord(update.rawInput)
  const toolName = normalizeToolName(asText(asRecord(update._meta).toolName) ?? intent, kind)
  const parentToolUseId = resolveOrvanParentToolUseId({
    update,
    toolUseId,
    activeParentToolUseIds: turn.activeTasks,
  })
  turn.tools.set(toolUseId, { name: toolName, input })
  // Entered only after the task's own parent is resolved. From here on, updates that name no
  // parent can fall to this task: after call 1 of a task, the text B is `by 1`.
  if (isParentTaskTool(toolName)) turn.activeTasks.add(toolUseId)
  return {
    type: 'tool_start',
    toolName,
    toolUseId,
    input,
    // The title of some tools is only their name.
    ...(intent !== undefined && !toolName.endsWith(intent) && { intent }),
    displayName: displayNameForTool(toolName, kind),
    turnId: turn.turnId,
    ...parent(parentToolUseId),
  }
}

/** Any update of a call counts as its result. */
function finishTool(turn: TurnMapping, update: LooseRecord): DadudBackendEvent {
  const toolUseId = toolUseIdOf(update)
  const started = turn.tools.get(toolUseId)
  const toolName =
    started?.name ?? normalizeToolName(asText(asRecord(update._meta).toolName), asText(update.kind))
  const parentToolUseId = resolveOrvanParentToolUseId({
    update,
    toolUseId,
    activeParentToolUseIds: turn.activeTasks,
  })
  // The parent is resolved above, while the task still counts as running; text after this no
  // longer belongs to it. For a call that is no task this does nothing.
  turn.activeTasks.delete(toolUseId)
  return {
    type: 'tool_result',
    toolUseId,
    toolName,
    result: formatToolResult(update),
    isError: update.status === 'failed',
    ...(started && { input: started.input }),
    turnId: turn.turnId,
    ...parent(parentToolUseId),
  }
}

/** A plan is shown as a call of the tool that keeps the to-do list. */
function showPlan({ turnId }: TurnMapping, update: LooseRecord): DadudBackendEvent[] {
  // Both events share this, so the result has the id of its start. Nothing goes into `tools` or
  // `activeTasks`, as the call is over at once.
  const call = {
    toolName: 'TodoWrite',
    toolUseId: makeCallId('plan'),
    input: { todos: planTodos(update) },
    turnId,
  }
  return [
    { type: 'tool_start', ...call, displayName: 'Todo List Updated' },
    { type: 'tool_result', ...call, result: 'Todo list updated', isError: false },
  ]
}

function parent(parentToolUseId: string | undefined): { parentToolUseId?: string } {
  // The key is left out instead of being set to undefined, so that `in` tells whether there is a
  // parent.
  return parentToolUseId === undefined ? {} : { parentToolUseId }
}
