import { asSearched } from '@lumet/core/plain-signs'
import type { AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import { compareNames } from '@lumet/shared/i18n/compare-names'
import { getPathBasename, shortenHome } from '@/lib/composer/folder-paths'
import type { InlineTrigger } from '../inline-menu/use-inline-trigger'

export interface SlashCommand {
  type: 'command'
  id: string
  label: string
  description: string
  source: 'orvan' | 'orvan-skill'
  /** Takes the place of what was typed from the slash on. */
  insertText: string
}

export interface SlashFolderItem {
  type: 'folder'
  /** The folder's path. */
  id: string
  label: string
  description: string
}

export type SlashItem = SlashCommand | SlashFolderItem

export interface SlashSection {
  id: string
  labelKey: string
  items: SlashItem[]
}

/** Offered until the engine has said what it knows. */
const FALLBACK_ORVAN_COMMANDS: AvailableSlashCommand[] = [
  { name: 'status', description: 'Show version info' },
  { name: 'tasks', description: 'List background tasks' },
  { name: 'bug', description: 'Submit a bug report' },
  { name: 'clear', description: 'Clear conversation history' },
  { name: 'compress', description: 'Compress conversation context' },
  { name: 'context', description: 'Show context window usage' },
  { name: 'docs', description: 'Open Orvan Code documentation' },
  { name: 'doctor', description: 'Run installation and environment diagnostics' },
  { name: 'export', description: 'Export current session history' },
  { name: 'stats', description: 'Show current session information' },
  { name: 'help', description: 'Display available commands' },
]

/** They don't run well from here, and the app has its own controls for them. */
const HIDDEN_ORVAN_SLASH_NAMES = ['model', 'skills']

/** The engine's commands and then its skills; of equal names the first one stays. */
export function createOrvanSlashSections(
  availableCommands: AvailableSlashCommand[],
  availableSkills: string[],
  /** By their commands. */
  skillNames: ReadonlyMap<string, string> = new Map(),
): SlashSection[] {
  const used = new Set(['', ...HIDDEN_ORVAN_SLASH_NAMES])
  const items = [
    ...(availableCommands.length > 0 ? availableCommands : FALLBACK_ORVAN_COMMANDS).map((command) =>
      toItem('orvan', command.name, describeCommand(command)),
    ),
    ...availableSkills.map((name) => toItem('orvan-skill', name, skillNames.get(name) ?? 'Orvan Code skill')),
  ].filter(({ label }) => {
    const name = label.slice(1)
    return !used.has(name) && used.add(name)
  })
  return items.length > 0 ? [{ id: 'orvan-commands', labelKey: 'commands.title', items }] : []
}

function toItem(source: SlashCommand['source'], rawName: string, description: string): SlashCommand {
  const name = rawName.trim().replace(/^\/+/, '')
  return {
    type: 'command',
    id: `${source}:${name}`,
    label: `/${name}`,
    description,
    source,
    insertText: `/${name} `,
  }
}

function describeCommand({ description, input }: AvailableSlashCommand): string {
  const hint = typeof input?.hint === 'string' ? input.hint.trim() : ''
  return description?.trim() || hint || 'Orvan Code command'
}

export function createFolderSection(folders: string[], homeDir?: string): SlashSection[] {
  const items = folders
    .map((path): SlashFolderItem => {
      const label = getPathBasename(path) || path
      return { type: 'folder', id: path, label, description: shortenHome(path, homeDir) }
    })
    .sort((a, b) => compareNames(a.label, b.label))
  return items.length > 0 ? [{ id: 'folders', labelKey: 'commands.recentFolders', items }] : []
}

interface InlineSlashOptions {
  availableCommands: AvailableSlashCommand[]
  availableSkills: string[]
  /** By their commands. */
  skillNames?: ReadonlyMap<string, string>
  recentFolders: string[]
  homeDir?: string
}

/** What the "/" menu of a text field offers: commands and skills, then folders. */
export function createInlineSlashSections(options: InlineSlashOptions): SlashSection[] {
  const { availableCommands, availableSkills, skillNames, recentFolders, homeDir } = options
  return [
    ...createOrvanSlashSections(availableCommands, availableSkills, skillNames),
    ...createFolderSection(recentFolders, homeDir),
  ]
}

export function filterSlashSections(sections: SlashSection[], filter: string): SlashSection[] {
  const wanted = asSearched(filter)
  const matches = ({ label, id, description }: SlashItem) =>
    [label, id, description].some((text) => asSearched(text).includes(wanted))
  return sections
    .map((section) => ({ ...section, items: section.items.filter(matches) }))
    .filter(({ items }) => items.length > 0)
}

/** The row that Enter picks first: a command that is typed out whole goes before others that merely mention it. */
export function findFirstPick(items: SlashItem[], filter: string): number {
  return Math.max(
    0,
    items.findIndex(({ label }) => label.toLowerCase() === `/${filter.toLowerCase()}`),
  )
}

/** The first slash of the caret's line that begins a word. */
export function findSlashTrigger(text: string, cursor: number): InlineTrigger | undefined {
  const lineStart = text.lastIndexOf('\n', cursor - 1) + 1
  const match = /(?<=^|\s)\/.*$/.exec(text.slice(lineStart, cursor))
  return match ? { start: lineStart + match.index, filter: match[0].slice(1) } : undefined
}

export function listCommandNames(sections: SlashSection[]): string[] {
  return sections.flatMap(({ items }) =>
    items.flatMap((item) => (item.type === 'command' ? item.label.slice(1) : [])),
  )
}
