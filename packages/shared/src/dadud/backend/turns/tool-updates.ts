/*
 * Reads plan entries, result texts and parent tasks from tool updates whose fields may be missing
 * or of another type. Nothing is remembered between calls, so the caller has to supply the ids of
 * the tasks that are running. Where an update says too little, a default or undefined takes the
 * place of the value.
 */
import { asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'

export type PlanStatus = 'pending' | 'in_progress' | 'completed'

export interface TodoItem {
  content: string
  status: PlanStatus
  activeForm: string
}

const PLAN_STATUS: Record<string, PlanStatus> = {
  completed: 'completed',
  complete: 'completed',
  done: 'completed',
  in_progress: 'in_progress',
  'in-progress': 'in_progress',
  running: 'in_progress',
}

function mapPlanStatus(status: unknown): PlanStatus {
  // The own-key check keeps a status like `constructor` from matching an inherited property; it
  // becomes `pending`, as does any unknown word.
  return typeof status === 'string' && Object.hasOwn(PLAN_STATUS, status) ? PLAN_STATUS[status]! : 'pending'
}

export function planTodos(update: LooseRecord): TodoItem[] {
  return asRecords(update.entries)
    .map((entry) => ({ content: asText(entry.content) ?? '', status: mapPlanStatus(entry.status) }))
    .filter((todo) => todo.content !== '')
    .map((todo) => ({ ...todo, activeForm: todo.content }))
}

/**
 * Undefined marks an item of unknown type, which `formatToolResult` drops.
 */
function formatContentItem(item: LooseRecord): string | undefined {
  if (item.type === 'diff') return `Updated ${asText(item.path) ?? 'file'}`
  if (item.type === 'terminal') return JSON.stringify(item)
  if (item.type !== 'content') return undefined
  const content = asRecord(item.content)
  return content.type === 'text' && typeof content.text === 'string' ? content.text : JSON.stringify(content)
}

/** A tool call's result as one text. */
export function formatToolResult(update: LooseRecord): string {
  const parts = asRecords(update.content)
    .map(formatContentItem)
    .filter((part) => part !== undefined)
  // Content outranks `rawOutput`, and even one empty text counts as content, so the result may be
  // an empty string.
  if (parts.length > 0) return parts.join('\n\n')
  const { rawOutput, status } = update
  if (rawOutput !== undefined) return typeof rawOutput === 'string' ? rawOutput : JSON.stringify(rawOutput)
  return status === 'failed' ? 'Tool failed' : 'Tool completed'
}

const PARENT_FIELDS = ['parentToolCallId', 'parentToolUseId', 'parent_tool_use_id']

function extractOrvanParentToolUseId(update: LooseRecord): string | undefined {
  return [update, asRecord(update._meta)]
    .flatMap((record) => PARENT_FIELDS.map((field) => asText(record[field])))
    .find((id) => id !== undefined)
}

/** An update without a named parent belongs to the one task that runs; with several, nobody can say. */
export function resolveOrvanParentToolUseId(from: {
  update: LooseRecord
  toolUseId?: string
  activeParentToolUseIds?: ReadonlySet<string>
}): string | undefined {
  const named = extractOrvanParentToolUseId(from.update)
  // A call can't be its own parent, so an update that names its own id is treated as if it named
  // none.
  if (named !== undefined && named !== from.toolUseId) return named
  // With only task A running, call B gets A; with A and C running it gets undefined, and so does A
  // itself.
  const [onlyTask, ...others] = from.activeParentToolUseIds ?? []
  return others.length === 0 && onlyTask !== from.toolUseId ? onlyTask : undefined
}
