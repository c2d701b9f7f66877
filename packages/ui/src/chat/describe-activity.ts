import { attachmentName } from '@lumet/core/attachment-name'
import { withoutBoldMarks } from '@lumet/core/without-bold-marks'
import type { ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { getI18n } from 'react-i18next'
import type { ActivityItem } from './turn-types'

/** "informative" tells steps in words; "detailed" shows commands, and every name and argument of a source's tool. */
export type DisplayMode = 'informative' | 'detailed'

export interface ActivityDescription {
  /** What was used. */
  title?: string
  /** What for, or on what. */
  detail?: string
}

export function describeActivity(activity: ActivityItem, mode: DisplayMode): ActivityDescription {
  if (activity.type === 'intermediate') return { detail: plainLine(activity.content ?? '') }
  const { toolName = '', toolInput = {}, toolDisplayMeta: meta, displayName, intent } = activity
  // The app's own tools come from a server, too, but go by names that people know.
  const isOfSource = meta?.category === 'source' || (!meta && toolName.startsWith('mcp__'))
  if (!isOfSource) {
    const command = mode === 'detailed' ? firstArgument(toolInput, COMMANDS) : undefined
    return {
      title: nameOf(meta) ?? displayName ?? asWords(toolName),
      detail:
        pathOf(toolInput) ??
        (mode === 'informative' ? nameChosenTools(activity) : undefined) ??
        describeUse(toolInput, command ?? intent ?? firstArgument(toolInput, TELLING) ?? ''),
    }
  }
  const [, source = toolName, ownName = toolName] = splitToolName(toolName)
  const title = nameOf(meta) ?? source
  if (mode === 'informative') {
    return { title, detail: plainLine(intent ?? displayName ?? asWords(ownName)) }
  }
  const args = Object.entries(toolInput).filter(([name]) => !name.startsWith('_'))
  const call = `${ownName}(${args.map(([name, value]) => `${name}: ${JSON.stringify(value)}`).join(', ')})`
  return { title, detail: [intent ?? displayName, call].filter(Boolean).join(' · ') }
}

/** The server's own name for it stands in the language that the server had then. */
function nameOf(meta: ToolDisplayMeta | undefined): string | undefined {
  const i18n = getI18n()
  return meta?.text && i18n?.exists(meta.text.key)
    ? i18n.t(meta.text.key as string, meta.text)
    : meta?.displayName
}

/** How the step ended when that is no failure, but the user's own will for instance: the part of a text's key that says so. */
export function getHarmlessEnd({ status, error = '' }: ActivityItem) {
  if (status !== 'error') return undefined
  if (/^(Error: )?The user did not allow this\./.test(error)) return 'notAllowed'
  if (/^(Error: )?The user did not answer\.$/.test(error)) return 'notAnswered'
  // The app sends the agent to its guide, and then it tries again.
  if (/^(Error: )?You must read the (browser tools guide|source guide|skill instruction files) /.test(error))
    return 'guideFirst'
  return /^(Error: )?(Interrupted$|\[?Request interrupted by user)/.test(error) ? 'stopped' : undefined
}

/** The step as the heading of what it was given and gave back. */
export function nameActivity(activity: ActivityItem): string {
  const { toolName = '', displayName } = activity
  if (displayName || !toolName.startsWith('mcp__')) return displayName || asWords(toolName)
  const { title, detail } = describeActivity({ ...activity, intent: undefined }, 'informative')
  return `${title} · ${detail}`
}

/** The last part is the tool's own name, which may hold `__`, too. */
const splitToolName = (toolName: string) => /^(mcp)__(.+?)__(.+)$/.exec(toolName)?.slice(1) ?? [toolName]

/** For people: tools of servers come as `mcp__server__their_own_name`. */
export function nameTool(toolName: string, sourceName?: string): string {
  const [prefix, source, ownName] = splitToolName(toolName)
  if (prefix !== 'mcp' || !ownName) return asWords(toolName)
  return source === 'session' ? asWords(ownName) : `${sourceName ?? source} · ${asWords(ownName)}`
}

/** `execute_select_sql` as one would write it. */
function asWords(toolName: string): string {
  const words = toolName.replace(/[_-]+/g, ' ').replace(/\b(sql|csv|ddl)\b/g, (word) => word.toUpperCase())
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** The agent gets tools by a search for "select:mcp__server__one,another". */
function nameChosenTools({ toolName, toolInput }: ActivityItem): string | undefined {
  const names = toolName === 'tool_search' && /^select:(.+)/.exec(String(toolInput?.query))?.[1]
  return names
    ? names
        .split(',')
        .map((name) => asWords(name.trim().split('__').at(-1)!))
        .join(', ')
    : undefined
}

/** File tools are best known by their file, the last parts of its path that is. */
function pathOf({ file_path, path, pattern }: Record<string, unknown>): string | undefined {
  const file = file_path ?? (pattern === undefined ? path : undefined)
  return typeof file === 'string' && file
    ? file.split(/[\\/]/).slice(-2).map(attachmentName).join('/')
    : undefined
}

/** The arguments that say what was really done. */
const COMMANDS = ['command', 'pattern', 'query', 'sql', 'url']
const TELLING = ['description', ...COMMANDS, 'prompt', 'table_name', 'domain']

function firstArgument(input: Record<string, unknown>, names: string[]): string | undefined {
  const name = names.find((each) => typeof input[each] === 'string' && input[each] !== '')
  return name && (input[name] as string)
}

/** An argument stands as it was given. Only what was written for people has marks of Markdown. */
function describeUse(input: Record<string, unknown>, text: string): string {
  const isArgument = Object.entries(input).some(
    ([name, value]) => !name.startsWith('_') && typeof value === 'string' && value.startsWith(text),
  )
  return isArgument ? firstLine(text) : plainLine(text)
}

/** That says something. */
function firstLine(text: string): string {
  const lines = text.slice(0, 1000).split('\n')
  return (lines.find((each) => /[\p{L}\p{N}]/u.test(each)) ?? lines[0] ?? '').trim()
}

/** Without the marks of Markdown. */
function plainLine(text: string): string {
  return withoutBoldMarks(firstLine(text))
    .replace(/^\s*(#{1,6}\s+|>\s*|[-*+]\s+)/, '')
    .replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
    .replace(/(__|`)(.+?)\1/g, '$2')
    .trim()
}
