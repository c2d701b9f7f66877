import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { findWideMarkEnd } from '@lumet/core/find-wide-mark-end'
import { isRecord } from '@lumet/core/is-record'
import { keepWordsInOrder } from '@lumet/core/command-words'
import { showHidden } from '@lumet/core/show-hidden'
import { formatToolInput, type PermissionRequest } from '@lumet/shared/dadud/permission-request'

/** Appends a text to an answer of several: as a paragraph, unless the answer so far ends its line. */
export function appendFinal(soFar: string, next: string): string {
  if (!soFar) return next
  return soFar.endsWith('\n') ? soFar + next : `${soFar}\n\n${next}`
}

/** For a message that is still growing; what doesn't fit follows when it is complete. */
export function truncate(text: string, maximum: number): string {
  return text.length <= maximum ? text : `${cutText(text, maximum - 4)} ...`
}

/** Cuts between paragraphs, else lines, else words, and in the middle of a word only when there is no other place. */
export function splitText(text: string, maximum: number): string[] {
  const pieces: string[] = []
  let rest = text.trim()
  while (rest.length > maximum) {
    const end = findCut(rest, maximum)
    pieces.push(rest.slice(0, end).trimEnd())
    rest = rest.slice(end).trimStart()
  }
  return rest ? [...pieces, rest] : pieces
}

function findCut(text: string, maximum: number): number {
  const lineEnd = ['\n\n', '\n'].map((mark) => text.lastIndexOf(mark, maximum)).find((at) => at > 0)
  if (lineEnd) return lineEnd
  const end = Math.max(text.lastIndexOf(' ', maximum), findWideMarkEnd(text.slice(0, maximum)))
  return end > 0 ? end : wholeCharacters(text, maximum)
}

export function firstLines(text: string, count: number): string {
  return text.split('\n').slice(0, count).join('\n')
}

/** Until a call's own name is known, `mcp__session__SubmitPlan` is "Submit Plan". */
export function readableToolName(name: string): string {
  if (!name.startsWith('mcp__')) return name
  const tool = name.split('__').at(-1)!
  return tool.replaceAll('_', ' ').replace(/([a-z])([A-Z])/g, '$1 $2')
}

export function extractErrorMessage(error: unknown): string {
  if (typeof error === 'string') return error
  return isRecord(error) && typeof error.message === 'string' ? error.message : 'An error occurred'
}

export function formatPermissionText(request: PermissionRequest): string {
  const { toolName, command, directory, description, problem, replacesFile, change } = request
  const { toolInput = change } = request
  const lines = [
    ...(directory ? [`Folder: ${directory}`] : []),
    ...(description && description !== command ? [description] : []),
    ...(problem ? [problem] : []),
    ...(replacesFile ? ['The file exists already and will be replaced.'] : []),
    // Nobody should agree to a query, or to a file's new content, that they can't see.
    ...(toolInput ? [formatToolInput(toolInput)] : []),
  ]
  return [
    '⚡ Permission required',
    `Tool: ${showHidden(toolName)}`,
    ...(command ? [`Command: ${keepWordsInOrder(showHidden(command))}`] : []),
    ...lines.map(showHidden),
  ].join('\n')
}
