import type { Message } from '@lumet/shared/sessions/message-types'
import type { ChatMessage, ChatRequest } from '../../tests/model-endpoint/model-endpoint'

/**
 * Every text has one of its own: Q a question, F a file, P a picture, A an answer, C a call, R its result, S a summary.
 */
const MARK = /(?<![A-Za-z0-9])[QFPACRS]\d+z/g

export const findMarks = (text: string): string[] => text.match(MARK) ?? []

/** A file is named with its path. */
export const withoutRepeatedNames = (marks: string[]): string[] =>
  marks.filter((mark, i) => !/^[FP]/.test(mark) || mark !== marks[i - 1])

export const textOf = ({ content }: ChatMessage): string =>
  typeof content === 'string' ? content : (content ?? []).map((part) => part.text ?? '').join('\n')

/** What the app and the engine add, which may quote what was said. A summary is made of single lines of it. */
const ASIDES = [
  /<lumet_dadud_context>[^]*?<\/lumet_dadud_context>/g,
  /<system-reminder>[^]*?<\/system-reminder>/g,
  /The user took back what was said from here on.*(\n- .*)*/g,
  /Before they saw your plan, the user also wrote.*/g,
  /The data source was changed or replaced.*/g,
  // By a command that the user stopped: the window shows only that it was.
  /Until then it printed:\n[^]*/g,
]

export const withoutAsides = (text: string): string =>
  ASIDES.reduce((rest, aside) => rest.replace(aside, ''), text)

/** The name of the one that a turn is told. */
export const readDataSource = (message: ChatMessage): string | undefined =>
  /<data_source>"?(\w+)/.exec(message.role === 'user' ? textOf(message) : '')?.[1]

export const tellsOfOtherData = (message: ChatMessage): boolean =>
  textOf(message).includes('The data source was changed or replaced')

const SPEAKERS: Record<string, string> = {
  ...{ Q: 'user', F: 'user', P: 'user', A: 'assistant', C: 'assistant', R: 'tool' },
}

const readPicture = (url: string): string => Buffer.from(url.split(',')[1]!, 'base64').toString('latin1')

function marksOf(message: ChatMessage): string[] {
  const content = Array.isArray(message.content) ? message.content : []
  const pictures = content.flatMap(({ image_url }) => findMarks(image_url ? readPicture(image_url.url) : ''))
  const calls = (message.tool_calls ?? []).map((call) => call.function.arguments)
  const said = [withoutAsides(textOf(message)), ...calls].flatMap(findMarks)
  // A picture is named before it follows.
  return withoutRepeatedNames([...said.filter((mark) => !pictures.includes(mark)), ...pictures])
}

export interface Known {
  marks: string[]
  /** Those that a summary or a look back tells, maybe again. */
  retold: Set<string>
  problems: string[]
}

/** What the model reads, with each summary replaced by what it was made of. */
export function readRequest({ messages }: ChatRequest, summaries: ReadonlyMap<string, string[]>): Known {
  const known: Known = { marks: [], retold: new Set(), problems: [] }
  const { marks, retold, problems } = known
  for (const message of messages) {
    const found = marksOf(message)
    const isLookBack = /<(branch_seed_context|conversation_recovery|session_transfer_summary)>/.test(
      textOf(message),
    )
    for (const mark of found) {
      const told = summaries.get(mark)
      marks.push(...(told ?? [mark]))
      if (told || isLookBack) for (const each of told ?? [mark]) retold.add(each)
      else if (SPEAKERS[mark[0]!] !== message.role) problems.push(`${mark} is said by the ${message.role}`)
    }
  }
  problems.push(...findLooseCalls(messages))
  const twice = marks.filter((mark, i) => marks.indexOf(mark) !== i && !retold.has(mark))
  if (twice.length > 0) problems.push(`has twice ${twice.join(' ')}`)
  return known
}

/** Each call has its own result, and only one. */
function findLooseCalls(messages: ChatMessage[]): string[] {
  const calls = messages.flatMap((message) => message.tool_calls ?? [])
  const results = messages.filter(({ role }) => role === 'tool')
  const loose = results.filter((result) => !calls.some(({ id }) => id === result.tool_call_id))
  return [
    ...loose.map((result) => `No call has the result ${textOf(result).slice(0, 80)}`),
    ...calls.flatMap(({ id, function: { arguments: given } }) => {
      const own = results.filter((result) => result.tool_call_id === id)
      if (own.length !== 1) return `The call ${given} has ${own.length} results`
      const [mark] = findMarks(textOf(own[0]!))
      return mark && !given.includes(` ${mark.slice(1, -1)} #`) ? `${mark} is the result of another call` : []
    }),
  ]
}

/** What a window shows. Of its parent's work, a branch is told only what was said. */
export function readShown(messages: readonly Message[], branchFromMessageId?: string): string[] {
  const point = messages.findIndex(({ id }) => id === branchFromMessageId)
  return messages.flatMap((message, index) => {
    const { role, content, attachments = [], isIntermediate, toolInput = {}, toolResult = '' } = message
    if (message.isQueued || (index <= point && (role === 'tool' || isIntermediate))) return []
    if (role === 'user') return findMarks([...attachments.map(({ name }) => name), content].join(' '))
    if (role === 'assistant') return findMarks(content)
    return role === 'tool' ? [...findMarks(JSON.stringify(toolInput)), ...findMarks(toolResult)] : []
  })
}
