import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { existsSync, readFileSync } from 'node:fs'
import { getTranscriptPath } from '../../engine-transcript'
import { asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'

/** The engine may be writing the last line, and a crash may have cut off any: such lines are left out. */
export function parseTranscriptLine(line: string): LooseRecord | undefined {
  try {
    const record: unknown = JSON.parse(line)
    return isRecord(record) ? record : undefined
  } catch {
    return undefined
  }
}

/** The lines that the engine wrote of a session; none when there is no transcript or it can't be read. */
export function readTranscriptRecords(engineSessionId: string, debug: (text: string) => void): LooseRecord[] {
  const path = getTranscriptPath(engineSessionId)
  if (!existsSync(path)) return []
  try {
    return readFileSync(path, 'utf8')
      .split('\n')
      .map(parseTranscriptLine)
      .filter((record) => record !== undefined)
  } catch (error) {
    debug(`Failed to read Orvan transcript from ${path}: ${errorText(error)}`)
    return []
  }
}

/** What the model had in place of the conversation at that time, if it had been compacted. */
export function readSummary(
  engineSessionId: string,
  time: number,
  debug: (text: string) => void,
): { text: string; time: number } | undefined {
  const last = readTranscriptRecords(engineSessionId, debug).findLast(
    (record) => record.subtype === 'compaction' && recordTime(record) <= time,
  )
  const text = asText(asRecord(last?.systemPayload).summary)
  return text ? { text, time: recordTime(last!) } : undefined
}

export function messageParts(record: LooseRecord): LooseRecord[] {
  return asRecords(asRecord(record.message).parts)
}

export function extractOrvanRecordText(record: LooseRecord): string {
  return messageParts(record)
    .map((part) => asText(part.text))
    .filter((text) => text !== undefined)
    .join('\n\n')
}

export function recordTime(record: LooseRecord): number {
  const { timestamp } = record
  const time = typeof timestamp === 'number' ? timestamp : Date.parse(asText(timestamp) ?? '')
  return Number.isFinite(time) ? time : Date.now()
}
