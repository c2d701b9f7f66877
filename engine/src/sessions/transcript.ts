import { randomUUID } from 'node:crypto'
import {
  closeSync,
  fstatSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import {
  API_ERROR_EVENT,
  getMessageId,
  getTranscriptImagesFolder,
  getTranscriptPath,
  USER_INTERRUPT_TEXT,
  type TranscriptRecord,
} from '@lumet/shared/dadud/engine-transcript'
import { isHandoverTool } from '@lumet/shared/dadud/session-tools'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { isMissingFileError, readTextIfPresent } from '@lumet/shared/utils/stored-json'
import type { TokenCounts } from '../model/chat-types'
import { droppedWorkRecords } from './dropped-work'

/** A line as the engine itself writes it. */
export type EngineRecord = TranscriptRecord & { usage?: TokenCounts }
export type NewRecord = Omit<EngineRecord, 'sessionId' | 'timestamp' | 'uuid'> &
  Partial<Pick<EngineRecord, 'timestamp' | 'uuid'>>

export function parseTranscript(text: string): EngineRecord[] {
  return text.split('\n').flatMap((line): EngineRecord[] => {
    try {
      const record = JSON.parse(line) as EngineRecord | null
      return record && typeof record === 'object' && typeof record.timestamp === 'string' ? [record] : []
    } catch {
      // An empty line, or one that a kill cut off.
      return []
    }
  })
}

/** A session's records, in a file or, for sessions that nobody will ever resume, in memory alone. */
export interface Transcript {
  readonly records: EngineRecord[]
  append: (record: NewRecord) => EngineRecord
  /** The last turn was cut off when the client died, and now goes on. */
  takeBackInterruption: () => void
}

/** How many moments a record needs, when each of its parts is shown as a message of its own. */
const momentsOf = (record: EngineRecord) => Math.max(record.message?.parts.length ?? 1, 1)

function createTranscript(
  sessionId: string,
  records: EngineRecord[],
  write: (line: string) => void,
  rewrite: (records: EngineRecord[]) => void = () => {},
): Transcript {
  return {
    records,
    append(fields) {
      const last = records.at(-1)
      // No two messages share a moment: readers tell them apart by it.
      const earliest = last ? Date.parse(last.timestamp) + momentsOf(last) : 0
      const timestamp = new Date(Math.max(Date.now(), earliest)).toISOString()
      const record: EngineRecord = { sessionId, timestamp, uuid: randomUUID(), ...fields }
      write(JSON.stringify(record))
      records.push(record)
      return record
    },
    takeBackInterruption() {
      const end = records.findLastIndex((record) => !isInterruption(record) && !isSetting(record)) + 1
      const settings = records.slice(end).filter(isSetting)
      if (end + settings.length === records.length) return
      records.splice(end, Infinity, ...settings)
      rewrite(records)
    },
  }
}

export function openMemoryTranscript(sessionId: string): Transcript {
  return createTranscript(sessionId, [], () => {})
}

/** Reads the file anew, since the client may have replaced it after the last turn. */
export function openFileTranscript(sessionId: string): Transcript {
  const path = getTranscriptPath(sessionId)
  const records = parseTranscript(readTextIfPresent(path) ?? '')
  return createTranscript(
    sessionId,
    records,
    (line) => {
      // Another engine may have deleted the session in the middle of this turn: nothing of it is to come back.
      if (records.length > 0 && !hasTranscript(sessionId)) throw new Error('The session was deleted')
      appendLine(path, line)
    },
    (kept) => writeRecords(path, kept),
  )
}

function writeRecords(path: string, records: EngineRecord[]): void {
  atomicWriteFileSync(path, records.map((record) => `${JSON.stringify(record)}\n`).join(''))
}

function appendLine(path: string, line: string) {
  mkdirSync(dirname(path), { recursive: true })
  const file = openSync(path, 'a+', 0o600)
  try {
    const { size } = fstatSync(file)
    const end = Buffer.alloc(1)
    if (size > 0) readSync(file, end, 0, 1, size - 1)
    // After a kill in the middle of a line, the next one must not be glued to its rest.
    const separator = size > 0 && end[0] !== 10 ? '\n' : ''
    try {
      // Raises also when the disk takes a part of the line only.
      writeFileSync(file, `${separator}${line}\n`)
    } catch (error) {
      ftruncateSync(file, size)
      throw error
    }
  } finally {
    closeSync(file)
  }
}

/** Raises when that can't be told now: whoever hears that a session is gone begins it afresh. */
export function hasTranscript(sessionId: string): boolean {
  try {
    statSync(getTranscriptPath(sessionId))
    return true
  } catch (error) {
    if (isMissingFileError(error)) return false
    throw error
  }
}

export function deleteTranscript(sessionId: string): void {
  rmSync(getTranscriptPath(sessionId), { force: true })
  rmSync(getTranscriptImagesFolder(sessionId), { recursive: true, force: true })
}

/** Images lie beside the transcript, which is read whole again and again. */
export function saveImage(
  sessionId: string,
  base64: string,
  mimeType: string,
): { file: string; mimeType: string } {
  const folder = getTranscriptImagesFolder(sessionId)
  mkdirSync(folder, { recursive: true })
  const file = randomUUID()
  writeFileSync(join(folder, file), Buffer.from(base64, 'base64'), { mode: 0o600 })
  return { file, mimeType }
}

export function readImage(sessionId: string, file: string): string | undefined {
  try {
    return readFileSync(join(getTranscriptImagesFolder(sessionId), file), 'base64')
  } catch {
    return undefined
  }
}

/** What a client counts as one turn of the user: a message, or a slash command. */
export function isUserTurn(record: EngineRecord): boolean {
  const { type, subtype, systemPayload } = record
  return type === 'user' || (subtype === 'slash_command' && systemPayload?.phase === 'invocation')
}

/** What the session is called, where it works and which model answers is no part of the conversation. */
function isSetting({ subtype = '' }: EngineRecord): boolean {
  return ['session_title', 'session_place', 'session_model'].includes(subtype)
}

/** Forgets the turn that the message began, and all after it. One that never got here leaves nothing to forget. */
export function rewindTranscript(sessionId: string, messageId: string): void {
  const { records } = openFileTranscript(sessionId)
  const target = records.findIndex((record) => isUserTurn(record) && getMessageId(record) === messageId)
  if (target < 0) return
  const staysAnyway = (record: EngineRecord) => isSetting(record) || record.subtype === 'dropped_call'
  const rest = records.filter((record, index) => index < target || staysAnyway(record))
  const kept = createTranscript(sessionId, rest, () => {})
  for (const record of droppedWorkRecords(records.slice(target))) kept.append(record)
  // All at once: after a kill in between, the same work would be done again.
  writeRecords(getTranscriptPath(sessionId), kept.records)
}

export function interruptionRecord(): NewRecord {
  return {
    type: 'system',
    subtype: 'ui_telemetry',
    systemPayload: { uiEvent: { 'event.name': API_ERROR_EVENT, error_message: USER_INTERRUPT_TEXT } },
  }
}

export function isInterruption(record: EngineRecord): boolean {
  const event = record.systemPayload?.uiEvent as Record<string, unknown> | undefined
  return event?.error_message === USER_INTERRUPT_TEXT
}

/** The agent has done its part, and the app ended the turn so that the user can answer. */
export function isHandover({ message, toolCallResult }: EngineRecord): boolean {
  const name = message?.parts.find((part) => part.functionResponse)?.functionResponse?.name
  return toolCallResult?.status === 'completed' && isHandoverTool(name ?? '')
}

export function textOfRecord(record: EngineRecord): string {
  return (record.message?.parts ?? [])
    .map((part) => part.text ?? '')
    .filter((text) => text !== '')
    .join('\n\n')
}
