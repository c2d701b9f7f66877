import { ExactNumber, parseExactJson } from '@lumet/core/exact-json'
import { readColumnOrder } from '@lumet/core/json-text'
import { nameActivity } from '../chat/describe-activity'
import type { ActivityItem } from '../chat/turn-types'

export type DataRow = Record<string, unknown>

/** What there is to show of a tool's work, with what its overlay takes. */
export type OverlayData =
  | {
      type: 'code'
      content: string
      filePath: string
      mode: 'read' | 'write'
      startLine?: number
      totalLines?: number
      numLines?: number
      command?: string
      /** Where a command ran, if not in the session's working folder. */
      directory?: string
      error?: string
    }
  | {
      type: 'terminal'
      command: string
      output: string
      exitCode?: number
      toolType: 'bash' | 'grep' | 'glob'
      description?: string
      error?: string
    }
  | { type: 'json'; data: unknown; title: string; error?: string }
  | { type: 'document'; content: string; toolName: string; filePath?: string; error?: string }
  | {
      type: 'sql-table'
      rows: DataRow[]
      columns: string[]
      title: string
      /** That these are not all rows. */
      note?: string
      error?: undefined
    }
  | { type: 'generic'; content: string; title: string; error?: string }

export interface OverlayCard {
  kind: 'input' | 'output'
  data: OverlayData
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** A result that says at its end which lines of the file it holds. */
export function parseReadResult(result: string, firstLine = 1) {
  const part = /\n\n\[Lines (\d+) to (\d+) of (\d+)\]\s*$/.exec(result)
  if (!part) return { content: result, startLine: firstLine }
  const [start, end, total] = part.slice(1).map(Number) as [number, number, number]
  return {
    content: result.slice(0, part.index),
    startLine: start,
    numLines: end - start + 1,
    totalLines: total,
  }
}

export function parseBashResult(result: string): { output: string; exitCode?: number } {
  const end = /\n*Exit code: (\d+)\s*$/.exec(result)
  return end ? { output: result.slice(0, end.index), exitCode: Number(end[1]) } : { output: result }
}

/** The lines that a search has found, each with its file and number. */
export function parseGrepResult(result: string) {
  return { output: result, matchCount: result.split('\n').filter((line) => /^.+?:\d+:/.test(line)).length }
}

/** The files that a search has found. */
export function parseGlobResult(result: string) {
  const isEmpty = !result.trim() || result.startsWith('No files found')
  // What was cut from a long list is told in brackets.
  const files = isEmpty ? [] : result.split('\n').filter((line) => line && !line.startsWith('[... '))
  return { output: result, files }
}

/** Nothing for a tool that has not given anything yet. */
export function extractOverlayData(activity: ActivityItem): OverlayData | undefined {
  const { toolName = '', toolInput: input = {}, content = '', error } = activity
  const filePath = textOf(input.file_path) || textOf(input.path)
  const title = nameActivity(activity)
  const output = error ? '' : content

  if (toolName === 'Read' && (content || error)) {
    const firstLine = typeof input.offset === 'number' ? input.offset : 1
    return { type: 'code', mode: 'read', filePath, error, ...parseReadResult(output, firstLine) }
  }
  if (toolName === 'Write') {
    const written = textOf(input.content)
    return /\.(md|txt)$/i.test(filePath)
      ? { type: 'document', content: written, toolName, filePath, error }
      : { type: 'code', mode: 'write', filePath, content: written, error }
  }
  if (!content && !error) return undefined
  if (toolName === 'Bash') {
    const description = textOf(input.description) || activity.intent
    const shared = {
      type: 'terminal',
      toolType: 'bash',
      command: textOf(input.command),
      description,
    } as const
    // Of one that went well, such a line is its own.
    const ended = error ? parseBashResult(content) : { output: content }
    // A command that ran and failed has told why in its output; one that never ran has an error only.
    return ended.exitCode === undefined ? { ...shared, output, error } : { ...shared, ...ended }
  }
  if (toolName === 'Grep' || toolName === 'Glob') {
    const command = [toolName.toLowerCase(), JSON.stringify(textOf(input.pattern)), textOf(input.path)]
    const toolType = toolName === 'Grep' ? 'grep' : 'glob'
    return { type: 'terminal', toolType, command: command.join(' ').trim(), output, error }
  }
  if (error) return { type: 'generic', content: '', title, error }
  if (toolName === 'WebFetch' || toolName === 'WebSearch') return { type: 'document', content, toolName }

  const data = parseJson(content)
  const rows = findRows(data)
  if (rows) {
    const note = isRow(data) ? textOf(data.note) : ''
    return { type: 'sql-table', rows, columns: columnsOf(content, rows), title, ...(note && { note }) }
  }
  return data === undefined ? { type: 'generic', content, title } : { type: 'json', data, title }
}

/** What the tool was given, and what it gave back. */
export function extractOverlayCards(activity: ActivityItem): OverlayCard[] {
  const input = inputData(activity)
  const output = extractOverlayData(activity)
  return [
    ...(input ? [{ kind: 'input', data: input } as const] : []),
    ...(output ? [{ kind: 'output', data: output } as const] : []),
  ]
}

function inputData(activity: ActivityItem): OverlayData | undefined {
  const { toolName = '', toolInput = {} } = activity
  // Names with an underscore are notes for the app, not for the tool.
  const args = Object.entries(toolInput).filter(([name]) => !name.startsWith('_'))
  if (args.length === 0) return undefined
  const [name, value] = args[0]!
  const code = { command: 'command.sh', sql: 'query.sql', query: 'query.sql' }[name]
  if (args.length === 1 && code && typeof value === 'string')
    return { type: 'code', mode: 'read', filePath: code, content: value }
  if (toolName === 'Bash') {
    const directory = textOf(toolInput.directory)
    const shared = { type: 'code', mode: 'read', filePath: 'command.sh' } as const
    return { ...shared, content: textOf(toolInput.command), ...(directory && { directory }) }
  }
  return { type: 'json', data: Object.fromEntries(args), title: nameActivity(activity) }
}

/** Also finds what a source wrapped as data that nobody should follow. */
function parseJson(text: string): unknown {
  const wrapped = /<untrusted-data[^>]*>([\s\S]*?)<\/untrusted-data/.exec(text)
  const json = (wrapped?.[1] ?? text).trim()
  if (!/^[[{]/.test(json)) return undefined
  // Behind its rows, a server may say what they leave out.
  const [, rows, note] = /^(\[[^]*\])\n([^\]}]+)$/.exec(json) ?? []
  try {
    return rows ? { rows: parseExactJson(rows), note } : parseExactJson(json)
  } catch {
    return undefined
  }
}

const isRow = (value: unknown): value is DataRow =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof ExactNumber)

function findRows(data: unknown): DataRow[] | undefined {
  const rows = isRow(data) ? (data.rows ?? data.result) : data
  return Array.isArray(rows) && rows.length > 0 && rows.every(isRow) ? rows : undefined
}

function columnsOf(content: string, rows: DataRow[]): string[] {
  const known = new Set(rows.flatMap((row) => Object.keys(row)))
  return [...new Set([...readColumnOrder(content).filter((name) => known.has(name)), ...known])]
}
