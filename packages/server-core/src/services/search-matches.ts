import { isRecord } from '@lumet/core/is-record'
import { readTextPattern } from '@lumet/core/read-text-pattern'
import { readRecordedPrompt } from '@lumet/shared/dadud/core/prompt-blocks'
import { getMessageId, type TranscriptRecord } from '@lumet/shared/dadud/engine-transcript'

const SNIPPET_LENGTH = 150

/** A line of ripgrep's JSON output that tells of a match. */
export interface RipgrepMatch {
  path: string
  lineNumber: number
  line: string
}

/** Nothing for ripgrep's other lines, and for matches whose path or text is not UTF-8. */
export function parseRipgrepLine(text: string): RipgrepMatch | undefined {
  const record: unknown = JSON.parse(text)
  if (!isRecord(record) || record.type !== 'match' || !isRecord(record.data)) return undefined
  const { path, lines, line_number: lineNumber } = record.data
  if (!isRecord(path) || typeof path.text !== 'string') return undefined
  if (!isRecord(lines) || typeof lines.text !== 'string') return undefined
  return { path: path.text, lineNumber: Number(lineNumber), line: lines.text }
}

/** Matches the text itself, as it stands within JSON, in a line of the user's or the assistant's. */
export function buildSearchPattern(query: string): string {
  const text = readTextPattern(query, (character) => JSON.stringify(character).slice(1, -1))
  const role = '"type":"(user|assistant)"'
  return `${role}.*${text}|${text}.*${role}`
}

/** The session's own file keeps some messages that the engine's transcript has too: both give the same id. */
export function readMessage(line: string): { id: string | undefined; text: string } {
  const record: unknown = JSON.parse(line)
  if (!isRecord(record)) return { id: undefined, text: '' }
  const id = 'uuid' in record ? getMessageId(record as unknown as TranscriptRecord) : record.id
  // Thoughts and answer of one record differ in their last number alone.
  const shared = typeof id === 'string' ? id.replace(/^(orvan-.+)-\d+$/, '$1') : undefined
  return { id: shared, text: readText(record) }
}

/** What a reader sees of a stored message or of an engine's record: neither thoughts nor what the model alone is told. */
function readText(record: Record<string, unknown>): string {
  if (record.isIntermediate === true || record.isHidden === true) return ''
  if (typeof record.content === 'string') return [...namesOf(record.attachments), record.content].join('\n')
  const parts = isRecord(record.message) ? record.message.parts : record.content
  if (!Array.isArray(parts)) return ''
  const whole = parts
    .filter((part) => isRecord(part) && typeof part.text === 'string' && part.thought !== true)
    .map((part) => (part as { text: string }).text)
    .join('\n')
  if (record.type !== 'user') return whole
  const { text, isHidden } = readRecordedPrompt(whole)
  return isHidden ? '' : text
}

function namesOf(attachments: unknown): unknown[] {
  return Array.isArray(attachments)
    ? attachments.map((attachment) => isRecord(attachment) && attachment.name)
    : []
}

/** The text around the match, on one line. */
export function extractSnippet(text: string, matchStart: number, maxLength = SNIPPET_LENGTH): string {
  const start = Math.max(0, matchStart - Math.floor(maxLength / 2))
  const end = Math.min(text.length, start + maxLength)
  const slice = text.slice(start, end).replace(/[\r\n]/g, ' ')
  return `${start > 0 ? '...' : ''}${slice}${end < text.length ? '...' : ''}`
}
