import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { utf16IndexToByteOffset, utf8ByteLength, type MessageTextElement } from '@lumet/core/text-elements'
import {
  closeSync,
  existsSync,
  fsyncSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import {
  resolveEngineSkillMentions,
  resolveFileMentions,
  resolveSourceMentions,
} from '../../../mentions/bracket-mentions'
import type { Message } from '../../../sessions/message-types'
import { ifDriveCan } from '../../../utils/json-files'
import type { ChatOptions } from '../../core/agent-types'
import { readRecordedPrompt } from '../../core/prompt-blocks'
import { getTranscriptPath } from '../../engine-transcript'
import { asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'
import { extractOrvanRecordText, parseTranscriptLine } from './transcript-records'

/** The user's messages and slash commands: the records that can carry text elements. */
function isPatchableOrvanUserRecord(record: LooseRecord, engineSessionId: string): boolean {
  if (record.sessionId !== engineSessionId) return false
  if (record.type === 'user') return true
  return (
    record.type === 'system' &&
    record.subtype === 'slash_command' &&
    asRecord(record.systemPayload).phase === 'invocation'
  )
}

function getOrvanTranscriptPatchContent(record: LooseRecord): string {
  return record.type === 'user'
    ? extractOrvanRecordText(record)
    : (asText(asRecord(record.systemPayload).rawCommand) ?? '')
}

/**
 * The engine knows nothing of the spans that a message shows as badges, so they are written onto its own record of
 * the message, where a rebuilt history finds them again.
 */
export function persistOrvanTranscriptTextElements(
  engineSessionId: string,
  workingFolder: string,
  { messageId, textElements: elements }: ChatOptions,
  debug: (text: string) => void,
): void {
  const path = getTranscriptPath(engineSessionId)
  if (!elements?.length || !existsSync(path)) return
  try {
    // The engine may add a line while this goes on; then it starts again with the new text.
    for (let tries = 0; tries < 3; tries++) {
      const text = readFileSync(path, 'utf8')
      const patched = patchTranscript(text, engineSessionId, workingFolder, elements, messageId)
      if (patched === undefined) return
      if (!replaceUnlessGrown(path, patched, utf8ByteLength(text))) continue
      debug(`Wrote ${elements.length} text element(s) into Orvan transcript ${path}`)
      return
    }
  } catch (error) {
    debug(`Failed to write Orvan transcript text elements: ${errorText(error)}`)
  }
}

/**
 * The whole transcript with the elements on the message's record, or without an id on the last one of the user; nothing
 * when there is nothing to change.
 */
function patchTranscript(
  transcript: string,
  engineSessionId: string,
  workingFolder: string,
  elements: MessageTextElement[],
  messageId: string | undefined,
): string | undefined {
  const lines = transcript.split(/\r?\n/)
  const findLast = (isMeant: (record: LooseRecord) => boolean): number =>
    lines.findLastIndex((line) => {
      const record = parseTranscriptLine(line)
      return record && isPatchableOrvanUserRecord(record, engineSessionId) && isMeant(record)
    })
  // What was said in the middle of the turn stands behind the message.
  const index = findLast((record) => messageId === undefined || record.messageId === messageId)
  if (index < 0) return undefined
  const record = parseTranscriptLine(lines[index]!)!
  const content = getOrvanTranscriptPatchContent(record)
  const textElements = buildOrvanTranscriptTextElements(content, elements, workingFolder)
  if (!textElements || JSON.stringify(textElements) === JSON.stringify(record.textElements)) return undefined
  lines[index] = JSON.stringify({ ...record, textElements })
  return lines.join('\n')
}

function replaceUnlessGrown(path: string, text: string, oldSize: number): boolean {
  const temporary = `${path}.lumet-text-elements-${process.pid}-${Date.now()}.tmp`
  try {
    const file = openSync(temporary, 'w', statSync(path).mode & 0o777)
    try {
      writeFileSync(file, text)
      ifDriveCan(() => fsyncSync(file))
    } finally {
      closeSync(file)
    }
    if (statSync(path).size !== oldSize) return false
    renameSync(temporary, path)
    return true
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** Finds the elements in a prompt as the engine recorded it, with their places there. */
function buildOrvanTranscriptTextElements(
  content: string,
  elements: MessageTextElement[],
  workingFolder: string,
): MessageTextElement[] | undefined {
  const placed: MessageTextElement[] = []
  for (const element of elements) {
    for (const placeholder of recordedPlaceholders(element, workingFolder)) {
      const index = findNonOverlappingPlaceholderStart(content, placeholder, placed)
      if (index < 0) continue
      placed.push(placeElement(element, content, placeholder, index))
      break
    }
  }
  return placed.length ? placed.sort((a, b) => a.byte_range.start - b.byte_range.start) : undefined
}

/** What stands for the element in the recorded prompt, whose mentions were rewritten for the engine. */
function recordedPlaceholders({ type, placeholder }: MessageTextElement, workingFolder: string): string[] {
  const whole = resolveFileMentions(
    resolveSourceMentions(resolveEngineSkillMentions(placeholder)),
    workingFolder,
  )
  const rewritten = whole.trim()
  // A badge names its skill with the qualifier, also where the text has none.
  const unqualified = type === 'skill' ? rewritten.replace(/^@.*:/, '@') : rewritten
  return [...new Set([whole, rewritten, unqualified])].filter((text) => text.trim())
}

function findNonOverlappingPlaceholderStart(
  content: string,
  placeholder: string,
  placed: MessageTextElement[],
): number {
  // What the system put in front may quote the same words.
  let index = readRecordedPrompt(content).start
  while ((index = content.indexOf(placeholder, index)) >= 0) {
    const start = utf16IndexToByteOffset(content, index)
    const end = start + utf8ByteLength(placeholder)
    if (!placed.some(({ byte_range }) => start < byte_range.end && byte_range.start < end)) return index
    index += placeholder.length
  }
  return -1
}

function placeElement(
  element: MessageTextElement,
  content: string,
  placeholder: string,
  index: number,
): MessageTextElement {
  const { type, label, target, metadata } = element
  const start = utf16IndexToByteOffset(content, index)
  const skill = type === 'skill' ? orvanSkillNameFromTextElement(element) : undefined
  return {
    type,
    byte_range: { start, end: start + utf8ByteLength(placeholder) },
    placeholder,
    ...((label || skill) && { label: label || skill }),
    ...((skill || target) && { target: skill || target }),
    ...(metadata && { metadata }),
  }
}

function orvanSkillNameFromTextElement(
  element: Pick<MessageTextElement, 'target' | 'label' | 'placeholder'>,
): string | undefined {
  const text = [element.target, element.label, element.placeholder].map((part) => part?.trim()).find(Boolean)
  if (!text) return undefined
  const inner = /^\[skill:([^\]]+)\]$/.exec(text)?.[1]?.trim() ?? text
  const name = inner.replace(/^\.agents:/, '').trim()
  return name.slice(name.lastIndexOf(':') + 1).trim() || name
}

interface StoredTextElements {
  /** Of the message, where its record has one. */
  messageId?: string
  content: string
  textElements: MessageTextElement[]
}

/** The elements stored in a transcript, placed in the texts that the user wrote. */
export function readOrvanTranscriptTextElements(
  records: LooseRecord[],
  engineSessionId: string,
): StoredTextElements[] {
  return records.flatMap((record) => {
    if (!isPatchableOrvanUserRecord(record, engineSessionId)) return []
    const stored = toOrvanTranscriptTextElements(record.textElements)
    const recorded = getOrvanTranscriptPatchContent(record)
    if (!stored || !recorded) return []
    const { text: content, start } = readRecordedPrompt(recorded)
    const cut = utf8ByteLength(recorded.slice(0, start))
    const textElements = stored
      .filter(({ byte_range }) => byte_range.start >= cut)
      .map((element) => ({
        ...element,
        byte_range: { start: element.byte_range.start - cut, end: element.byte_range.end - cut },
      }))
    return textElements.length ? [{ messageId: asText(record.messageId), content, textElements }] : []
  })
}

const ELEMENT_TYPES = ['source', 'skill', 'context', 'slash_command', 'file', 'folder']

/** Leaves out what is no text element: the file belongs to another program. */
function toOrvanTranscriptTextElements(value: unknown): MessageTextElement[] | undefined {
  const elements = asRecords(value).flatMap((entry) => {
    const range = asRecord(entry.byte_range)
    const start = toOffset(range.start)
    const end = toOffset(range.end)
    const placeholder = asText(entry.placeholder)
    if (
      !ELEMENT_TYPES.includes(entry.type as string) ||
      start === undefined ||
      end === undefined ||
      !placeholder
    ) {
      return []
    }
    const label = asText(entry.label)
    const target = asText(entry.target)
    return [
      {
        type: entry.type as MessageTextElement['type'],
        byte_range: { start, end },
        placeholder,
        ...(label && { label }),
        ...(target && { target }),
        ...(isRecord(entry.metadata) && { metadata: entry.metadata }),
      },
    ]
  })
  return elements.length ? elements : undefined
}

function toOffset(value: unknown): number | undefined {
  const offset = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof offset === 'number' && Number.isFinite(offset) && offset >= 0 ? offset : undefined
}

/** Each record's elements go to its message; without an id, to the first that has the same text and none of its own. */
export function applyOrvanTranscriptTextElements(
  messages: Message[],
  stored: StoredTextElements[],
): Message[] {
  const remaining = [...stored]
  return messages.map((message) => {
    if (message.role !== 'user' || message.textElements?.length) return message
    const index = remaining.findIndex(({ messageId, content }) =>
      messageId ? messageId === message.id : content === message.content,
    )
    if (index < 0) return message
    return { ...message, textElements: remaining.splice(index, 1)[0]!.textElements }
  })
}
