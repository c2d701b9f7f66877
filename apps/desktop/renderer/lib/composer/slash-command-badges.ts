import type { ContentBadge } from '@lumet/core/text-elements'

export interface SlashCommandMatch {
  type: 'command'
  id: string
  /** As typed, with its slash. */
  fullMatch: string
  startIndex: number
}

const COMMAND = /(?<=^|\s)\/([a-z][\w-]*(?::[\w-]+)*)(?=\s|$)/gi

/** The menus offer neither: the composer has its own controls for them. */
const UNSUPPORTED_SLASH_BADGE_NAMES = ['model', 'skills']

function normalizeSlashCommandName(name: string): string {
  return name.trim().replace(/^\/+/, '').toLowerCase()
}

/** Of the known commands all that the text holds; without a list of them, only one at the very start. */
export function findSlashCommandMatches(text: string, commandNames?: string[]): SlashCommandMatch[] {
  const known = commandNames && new Set(commandNames.map(normalizeSlashCommandName))
  return [...text.matchAll(COMMAND)].flatMap(({ 0: fullMatch, index: startIndex }) => {
    const id = normalizeSlashCommandName(fullMatch)
    const isKnown = known ? known.has(id) : startIndex === 0
    if (!isKnown || UNSUPPORTED_SLASH_BADGE_NAMES.includes(id)) return []
    return [{ type: 'command' as const, id, fullMatch, startIndex }]
  })
}

export function extractCommandBadges(text: string, commandNames?: string[]): ContentBadge[] {
  return findSlashCommandMatches(text, commandNames).map(({ type, fullMatch, startIndex }) => ({
    type,
    label: fullMatch.slice(1),
    rawText: fullMatch,
    start: startIndex,
    end: startIndex + fullMatch.length,
  }))
}
