import { join } from 'node:path'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { getTranscriptPath, USER_INTERRUPT_TEXT } from '@lumet/shared/dadud/engine-transcript'
import { detectImageMime } from '@lumet/shared/utils/image-mime'
import { toModelName } from '../mcp/tool-names'
import type { ChatContent, ChatMessage } from '../model/chat-types'
import { shortenFile } from '../shorten-text'
import { findMentionedSkills } from '../skills'
import { readTodos } from '../tools/todo-write'
import {
  hasTranscript,
  isInterruption,
  readImage,
  textOfRecord,
  type EngineRecord,
  type NewRecord,
} from './transcript'

export interface ChatExtras {
  skills: LoadedSkill[]
  /** Of what the client told beside each message, only what it had not told just before. */
  isBrief?: boolean
}

/**
 * What the client told the model beside a message, such as the time and the data source. It stays: a figure means little
 * without them, and endpoints can go on from their cache.
 */
export const contextRecord = (messageUuid: string, text: string): NewRecord => ({
  type: 'system',
  subtype: 'turn_context',
  parentUuid: messageUuid,
  systemPayload: { text },
})

/** Gives the context of a message, by its record's id. */
function readContexts(records: EngineRecord[], isBrief = false): (messageUuid: string) => string {
  const contexts = new Map<string | undefined, string>()
  for (const { subtype, parentUuid, systemPayload } of records)
    if (subtype === 'turn_context') contexts.set(parentUuid, String(systemPayload?.text))
  let told: string[] = []
  return (uuid) => {
    const text = contexts.get(uuid)
    if (!text || !isBrief) return text ?? ''
    const lines = text.split('\n')
    const news = lines.filter((line) => !told.includes(line))
    told = lines
    return news.join('\n')
  }
}

/** What stands in place of all that was said before it. */
export interface Compaction {
  summary: string
  /** The user's message whose turn was running, and from which record on nothing was summed up; by their ids. */
  workedOn?: string
  keptFrom?: string
}

const SUMMARY_TITLE = 'Summary of the conversation so far'

export const isSummary = ({ role, content }: ChatMessage): boolean =>
  role === 'user' && typeof content === 'string' && content.startsWith(SUMMARY_TITLE)

/** For the sake of any other, endpoints refuse the whole conversation. */
const SEEN_TYPES = /^image\/(png|jpe?g|gif|webp)$/

function imagesOf(record: EngineRecord): Exclude<ChatContent, string> {
  return (record.message?.parts ?? []).flatMap(({ image }): Exclude<ChatContent, string> => {
    const data = image && readImage(record.sessionId, image.file)
    if (!data) return []
    // Many tools call all their pictures PNG, which endpoints refuse as well.
    const mimeType = detectImageMime(data) ?? image.mimeType
    if (!SEEN_TYPES.test(mimeType))
      return [{ type: 'text', text: `[A picture of type ${mimeType}, which models can not see]` }]
    return [{ type: 'image_url', image_url: { url: `data:${mimeType};base64,${data}` } }]
  })
}

/** Of the pictures that tools made, older ones cost much and tell how things were. */
const MAX_SHOWN_RESULTS_WITH_PICTURES = 3

function findShownPictures(records: EngineRecord[]): EngineRecord[] {
  return records
    .filter(({ type, message }) => type === 'tool_result' && message?.parts.some(({ image }) => image))
    .slice(-MAX_SHOWN_RESULTS_WITH_PICTURES)
}

/** The instructions of the skills that the text calls. */
const tellSkills = (text: string, skills: LoadedSkill[]): string[] =>
  findMentionedSkills(text, skills).map(
    (skill) =>
      `<skill name="${skill.slug}" folder="${skill.path}">\n${shortenFile(skill.content.trim(), join(skill.path, 'SKILL.md'))}\n</skill>`,
  )

function userMessage(record: EngineRecord, context: string, skills: LoadedSkill[]): ChatMessage {
  const text = textOfRecord(record)
  const fullText = [text, ...tellSkills(text, skills), context].filter(Boolean).join('\n\n')
  const images = imagesOf(record)
  if (images.length === 0) return { role: 'user', content: fullText }
  return {
    role: 'user',
    content: [...(fullText ? [{ type: 'text' as const, text: fullText }] : []), ...images],
  }
}

function assistantMessage(record: EngineRecord): ChatMessage | undefined {
  const parts = record.message?.parts ?? []
  const textOf = (isThought: boolean) =>
    parts.map(({ text = '', thought = false }) => (thought === isThought ? text : '')).join('')
  const content = textOf(false)
  const calls = parts.flatMap(({ functionCall: call }) =>
    call
      ? [
          {
            id: call.id,
            type: 'function' as const,
            // Models call tools that don't exist, by names that endpoints refuse.
            function: { name: toModelName(call.name), arguments: JSON.stringify(call.args) },
            extra_content: call.extraContent,
          },
        ]
      : [],
  )
  if (!content && calls.length === 0) return undefined
  return {
    role: 'assistant',
    content: content || null,
    reasoning_content: textOf(true),
    ...(calls.length > 0 && { tool_calls: calls }),
  }
}

const responseOf = ({ message }: EngineRecord) => message?.parts[0]?.functionResponse

/** Nobody else would keep the model from inserting the same rows once more. */
const MAY_BE_DONE = 'What this call changes may be done, in part or whole: look before you repeat it.'

/** Endpoints are not told which calls failed, and what a server says may read like a result, such as a whole record. */
function tellFailure(error: string, toolName: string): string {
  const isClear = !toolName.startsWith('mcp__') || /^\W*(\w+ )?error\b/i.test(error)
  return isClear ? error : `This call failed: ${error}`
}

function textOfResult(record: EngineRecord): string {
  const { name = '', response = {} } = responseOf(record) ?? {}
  const { output, error = '', hasNotRun, printed } = response
  if (output !== undefined) return output
  // A database finishes what it was asked, though the program that asked was stopped.
  if (error !== USER_INTERRUPT_TEXT) return tellFailure(error, name)
  if (hasNotRun) return `${error} This call had not begun: nothing of it is done.`
  return `${error} ${MAY_BE_DONE}${printed ? ` Until then it printed:\n${printed}` : ''}`
}

/** As the agent sent them last and the user still sees them; empty when all are done. */
function listOpenSteps(records: EngineRecord[]): string {
  const calls = records.flatMap(({ message }) => message?.parts ?? []).map(({ functionCall }) => functionCall)
  const lists = calls.map((call) => (call?.name === 'todo_write' ? readTodos(call.args) : undefined))
  const todos = lists.findLast((list) => list !== undefined)
  const isOpen = todos?.some(({ status }) => status !== 'completed')
  return isOpen ? `\n\nThe todo list:\n${JSON.stringify(todos)}` : ''
}

/** Else the agent could not put back a text that its edits replaced. */
const tellWhereAllStands = (sessionId: string): string =>
  hasTranscript(sessionId)
    ? ` (in full, with each text that your edits replaced, it stands in ${getTranscriptPath(sessionId)}, a JSON record a line)`
    : ''

/** The summary of what was said before the last compaction, if there was one, and the records that it leaves to tell. */
function beginWithSummary(
  records: EngineRecord[],
  skills: LoadedSkill[],
  showUser: (record: EngineRecord) => ChatMessage,
): { messages: ChatMessage[]; recent: EngineRecord[] } {
  const start = records.findLastIndex((record) => record.subtype === 'compaction')
  if (start < 0) return { messages: [], recent: records }
  const { sessionId, systemPayload } = records[start]!
  const { summary, workedOn, keptFrom } = systemPayload as unknown as Compaction
  const kept = keptFrom ? records.findIndex(({ uuid }) => uuid === keptFrom) : -1
  const worked = workedOn ? records.findIndex(({ uuid }) => uuid === workedOn) : -1
  // Also what the user said meanwhile: it may take back a part of the message.
  const task = worked < 0 ? [] : records.slice(worked, kept < 0 ? start : kept)
  const asked = task.filter(({ type }) => type === 'user').map(showUser)
  const wish = asked.length > 0 ? '; go on with your work on what is said above' : ''
  const title = `${SUMMARY_TITLE}${tellWhereAllStands(sessionId)}${wish}`
  const summedUp = records.slice(
    0,
    [worked, kept, start].find((place) => place >= 0),
  )
  const said = summedUp.filter(({ type }) => type === 'user').map(textOfRecord)
  // No summary tells their instructions, by which the next answer has to go as well.
  const called = tellSkills(said.join('\n'), skills)
  const content = [
    `${title}:\n\n${summary}${listOpenSteps(records.slice(0, start))}`,
    ...(called.length > 0 ? ['The skills that the user called in it:', ...called] : []),
  ].join('\n\n')
  return {
    messages: [...asked, { role: 'user', content }],
    recent: records.slice(kept < 0 ? start + 1 : kept),
  }
}

/** The conversation as a model endpoint wants it: each tool call is followed by its result before anything else. */
export function buildChatMessages(records: EngineRecord[], { skills, isBrief }: ChatExtras): ChatMessage[] {
  const contextOf = readContexts(records, isBrief)
  const showUser = (record: EngineRecord) => userMessage(record, contextOf(record.uuid), skills)
  const { messages, recent } = beginWithSummary(records, skills, showUser)
  const openCalls = new Set<string>()
  /** What has to wait for the results of all calls that stand together. */
  let held: ChatMessage[] = []
  let place = 0

  function closeCalls() {
    for (const id of openCalls) {
      // Another engine went on with the session meanwhile, or this one ended while they ran.
      const late = recent.slice(place).find((record) => responseOf(record)?.id === id)
      const content = late ? textOfResult(late) : `No result was recorded. ${MAY_BE_DONE}`
      messages.push({ role: 'tool', tool_call_id: id, content })
    }
    openCalls.clear()
    messages.push(...held)
    held = []
  }

  const withPictures = findShownPictures(recent)
  for (const record of recent) {
    place++
    if (record.type === 'assistant') {
      closeCalls()
      const message = assistantMessage(record)
      if (message) messages.push(message)
      if (message?.role === 'assistant') for (const call of message.tool_calls ?? []) openCalls.add(call.id)
    } else if (record.type === 'tool_result') {
      const response = responseOf(record)
      if (!response || !openCalls.delete(response.id)) continue
      messages.push({ role: 'tool', tool_call_id: response.id, content: textOfResult(record) })
      // A tool's message can hold text only.
      const pictures = withPictures.includes(record) ? imagesOf(record) : []
      if (pictures.length > 0) {
        const text = `Pictures that ${response.name} gave:`
        held.push({ role: 'user', content: [{ type: 'text', text }, ...pictures] })
      }
    } else if (record.type === 'user') {
      held.push(showUser(record))
    } else if (isInterruption(record)) {
      closeCalls()
      messages.push({ role: 'user', content: USER_INTERRUPT_TEXT })
    } else if (record.subtype === 'dropped_work') {
      // A message that came between two calls was changed.
      const where = `That is cut short${tellWhereAllStands(record.sessionId)}.`
      held.push({ role: 'user', content: `${String(record.systemPayload?.text)}\n${where}` })
    }
    if (openCalls.size === 0) closeCalls()
  }
  closeCalls()
  return messages
}
