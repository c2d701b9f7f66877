/*
 * Turns the slash commands recorded in a transcript into chat messages, in one pass over the
 * records. An invocation is only remembered under its uuid; the result with printable output is
 * what adds the pair, the typed command first and the joined output behind it. A command without
 * such a result therefore leaves no message.
 */
import type { Message } from '../../../sessions/message-types'
import { getMessageId, makePassingId, type TranscriptRecord } from '../../engine-transcript'
import { jsonBlock, normalizeOrvanAssistantText } from '../turns/assistant-text'
import { asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'
import { recordTime } from './transcript-records'

/** A message of the user and one of the assistant for each slash command that gave a result. */
export function loadSlashCommandInvocationMessages(
  records: LooseRecord[],
  engineSessionId: string,
): Message[] {
  const messages: Message[] = []
  const invocations = new Map<unknown, { record: LooseRecord; rawCommand: string; time: number }>()
  const answered = new Set<unknown>()
  const add = (record: LooseRecord, role: 'user' | 'assistant', content: string, timestamp: number) => {
    // The suffix is the place in the list, so a first pair whose records have no uuid gets slash-1
    // and slash-2.
    const id = record.uuid
      ? getMessageId(record as unknown as TranscriptRecord)
      : makePassingId(engineSessionId, `slash-${messages.length + 1}`)
    messages.push({ id, role, content, timestamp })
  }

  for (const record of records) {
    if (record.type !== 'system' || record.subtype !== 'slash_command') continue
    const payload = asRecord(record.systemPayload)
    const rawCommand = asText(payload.rawCommand)?.trim()
    if (!rawCommand) continue
    const time = recordTime(record)
    if (payload.phase === 'invocation' && record.uuid) {
      invocations.set(record.uuid, { record, rawCommand, time })
    }
    if (payload.phase !== 'result') continue

    const output = asRecords(payload.outputHistoryItems)
      .map(formatOrvanSlashOutputHistoryItem)
      .filter((text) => text?.trim())
    // Without a parentUuid the command and its time are the key: two results of "/stats" at 1000
    // share "/stats:1000", and the first one wins.
    const key = asText(record.parentUuid) ?? `${rawCommand}:${time}`
    // An empty result is skipped before its key is marked, so a later one with text can still
    // answer.
    if (!output.length || answered.has(key)) continue
    answered.add(key)
    const invocation = invocations.get(key) ?? { record: {}, rawCommand, time }
    add(invocation.record, 'user', invocation.rawCommand, invocation.time)
    add(record, 'assistant', output.join('\n\n'), time)
  }
  return messages
}

function formatOrvanSlashOutputHistoryItem(item: LooseRecord): string | undefined {
  const text = asText(item.text)
  if (text?.trim()) return normalizeOrvanAssistantText(text, { forceJsonFence: true })
  if (item.type !== 'doctor') return undefined
  return jsonBlock({ checks: Array.isArray(item.checks) ? item.checks : [], summary: asRecord(item.summary) })
}
