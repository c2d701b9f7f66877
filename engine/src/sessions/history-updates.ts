/*
 * Turns transcript records back into the updates that a running session sends.
 * `buildHistoryUpdates` takes the records in order, and each passes through `recordUpdates`, which
 * makes none, one or several updates of it, for an assistant's record one per call or text. Tool
 * calls and results get their shape from two exported builders, joined by the call's id. Time,
 * message id and usage are added at the end, when an update's position within its record is known.
 */
import { getMessageId, type TranscriptPart } from '@lumet/shared/dadud/engine-transcript'
import { describeToolCall } from '../tools/describe-call'
import { textOfRecord, type EngineRecord } from './transcript'

export interface SessionUpdate {
  sessionUpdate: string
  _meta?: Record<string, unknown>
  [field: string]: unknown
}

const textContent = (text: string) => ({ type: 'text', text })

export function toolCallUpdate(id: string, name: string, args: Record<string, unknown>): SessionUpdate {
  const { title, kind, input } = describeToolCall(name, args)
  return {
    sessionUpdate: 'tool_call',
    toolCallId: id,
    title,
    kind,
    rawInput: input,
    _meta: { toolName: name },
  }
}

export function toolResultUpdate(id: string, name: string, isFailed: boolean, text: string): SessionUpdate {
  // The kind depends on the name alone here, as a result brings no arguments.
  return {
    sessionUpdate: 'tool_call_update',
    toolCallId: id,
    kind: describeToolCall(name, {}).kind,
    status: isFailed ? 'failed' : 'completed',
    content: [{ type: 'content', content: textContent(text) }],
    _meta: { toolName: name },
  }
}

function partUpdates(part: TranscriptPart): SessionUpdate[] {
  if (part.functionCall) {
    const { id, name, trueName = name, args } = part.functionCall
    return [toolCallUpdate(id, trueName, args)]
  }
  if (!part.text) return []
  const sessionUpdate = part.thought ? 'dadud_thought_chunk' : 'dadud_message_chunk'
  return [{ sessionUpdate, content: textContent(part.text) }]
}

function recordUpdates(record: EngineRecord): SessionUpdate[] {
  if (record.type === 'user')
    return [{ sessionUpdate: 'user_message_chunk', content: textContent(textOfRecord(record)) }]
  if (record.type === 'assistant') return (record.message?.parts ?? []).flatMap(partUpdates)
  const call = record.message?.parts[0]?.functionResponse
  // System records end here too, and so does a result without `toolCallResult`, from which status
  // and text are taken.
  if (record.type !== 'tool_result' || !call || !record.toolCallResult) return []
  const { status, resultDisplay } = record.toolCallResult
  // Whatever isn't `completed` is told as failed, a cancelled call too.
  return [toolResultUpdate(call.id, call.trueName ?? call.name, status !== 'completed', resultDisplay)]
}

/**
 * The session as the updates that its turns once sent. Readers lay them over the transcript itself, so texts are the
 * transcript's, and each update has a moment of its own. Slash commands they take from the transcript alone.
 */
export function buildHistoryUpdates(records: EngineRecord[]): SessionUpdate[] {
  // What was counted before says nothing of the context as it is.
  const compaction = records.findLastIndex(({ subtype }) => subtype === 'compaction')
  // Without a compaction its index is -1, so the usage of all records counts.
  return records.flatMap((record, place) => {
    const start = Date.parse(record.timestamp)
    const updates = recordUpdates(record)
    // Updates of one record are a millisecond apart: three from a record of time 1000 get 1000,
    // 1001 and 1002. Usage goes with the last alone, so that it is told once per record.
    return updates.map((update, index) => ({
      ...update,
      _meta: {
        ...update._meta,
        timestamp: start + index,
        messageId: getMessageId(record, index),
        ...(record.usage && place > compaction && index === updates.length - 1 && { usage: record.usage }),
      },
    }))
  })
}
