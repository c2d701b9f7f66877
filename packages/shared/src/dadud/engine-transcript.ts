import { join } from 'node:path'
import { getOrvanConfigDir } from '../utils/orvan-config-dir'

/** The code of the engine's error for a session of which it has nothing. */
export const SESSION_NOT_FOUND = -32002

/** Written by the engine wherever the user's stop cut something off: as a tool's result, or as an API error. */
export const USER_INTERRUPT_TEXT = '[Request interrupted by user]'
export const API_ERROR_EVENT = 'orvan-code.api_error'

export type TranscriptToolStatus = 'completed' | 'failed' | 'cancelled'

export interface TranscriptPart {
  text?: string
  /** The text is the model's reasoning. */
  thought?: boolean
  /**
   * `trueName`: where the model knows the tool by another name than people do. `extraContent`: what the model may want to
   * get back with the call.
   */
  functionCall?: {
    id: string
    name: string
    trueName?: string
    args: Record<string, unknown>
    extraContent?: unknown
  }
  functionResponse?: {
    id: string
    name: string
    trueName?: string
    /** `hasNotRun`: the call was refused, or stopped before it began. `printed`: what a command said until it was stopped. */
    response: { output?: string; error?: string; hasNotRun?: boolean; printed?: string }
  }
  /** An image of the user's message or of a tool's result; its file lies in the session's folder of images. */
  image?: { file: string; mimeType: string }
}

/** One line of the transcript that the engine keeps of each session. */
export interface TranscriptRecord {
  sessionId: string
  type: 'user' | 'assistant' | 'tool_result' | 'system'
  subtype?: string
  /** ISO date-time. */
  timestamp: string
  uuid: string
  parentUuid?: string
  /** Of a user's message: the id that the client gave it. */
  messageId?: string
  message?: { parts: TranscriptPart[] }
  toolCallResult?: { callId: string; status: TranscriptToolStatus; resultDisplay: string }
  systemPayload?: Record<string, unknown>
  /** Written by the client, not by the engine. */
  textElements?: unknown
}

/** The id by which the app and the engine name a message: the client's own, or one that follows from the record. */
export function getMessageId(
  { sessionId, uuid, messageId }: Pick<TranscriptRecord, 'sessionId' | 'uuid' | 'messageId'>,
  part = 0,
): string {
  return messageId ?? `orvan-${sessionId}-${uuid}-${part}`
}

/** The model that the session goes on with, whatever was chosen elsewhere since. */
export function getRecordedModel(
  records: readonly { subtype?: unknown; systemPayload?: unknown }[],
): string | undefined {
  const payload = records.findLast(({ subtype }) => subtype === 'session_model')?.systemPayload
  return (payload as { modelId?: string } | undefined)?.modelId
}

/** Names a message only while a history is read, where a record has no id: at the next reading it is another. */
export function makePassingId(sessionId: string, place: string | number): string {
  return `orvan-${sessionId}-${place}`
}

/** Whether the id says for ever which message is meant. */
export function isLastingId(id: string, sessionId = ''): boolean {
  const start = `orvan-${sessionId}-`
  return !id.startsWith(start) || !/^([a-z]+-)?\d+$/.test(id.slice(start.length))
}

/** Follows from the session id alone, so that a session keeps its transcript when its working folder changes. */
export function getTranscriptPath(sessionId: string): string {
  return join(getOrvanConfigDir(), 'sessions', `${encodeURIComponent(sessionId)}.jsonl`)
}

export function getTranscriptImagesFolder(sessionId: string): string {
  return getTranscriptPath(sessionId).replace(/\.jsonl$/, '-images')
}
