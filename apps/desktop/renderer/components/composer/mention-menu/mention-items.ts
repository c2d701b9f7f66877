import { compareNames } from '@lumet/shared/i18n/compare-names'
import { AGENTS_PLUGIN_NAME } from '@lumet/shared/mentions/bracket-mentions'
import type { FileSearchResult } from '@lumet/shared/protocol/file-requests'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { getMatchScore } from '@/lib/match-score'
import { UNSPACED_TEXT } from '../inline-menu/unspaced-text'
import type { InlineTrigger } from '../inline-menu/use-inline-trigger'

export type MentionItem = { id: string; label: string } & (
  | { type: 'skill'; skill: LoadedSkill }
  | { type: 'source'; source: LoadedSource }
  | { type: 'file' | 'folder'; file: FileSearchResult }
)

const MAX_FILES = 20
const MAX_TYPED = 100

export const skillItem = (skill: LoadedSkill): MentionItem => ({
  id: `skill:${skill.slug}`,
  type: 'skill',
  label: skill.metadata.name,
  skill,
})

export const sourceItem = (source: LoadedSource): MentionItem => ({
  id: `source:${source.config.slug}`,
  type: 'source',
  label: source.config.name,
  source,
})

const fileItem = (file: FileSearchResult): MentionItem => ({
  id: `file:${file.path}`,
  type: file.type === 'directory' ? 'folder' : 'file',
  label: file.name,
  file,
})

const TRIGGER = new RegExp(`(?<=^|[\\s("'${UNSPACED_TEXT}])@(?!\\s)([\\p{L}\\p{M}\\p{N}_\\-/.\\s]*)$`, 'u')

/** An "@" at the start of a word, and what follows it up to the caret, which may be several words of a name. */
export function findMentionTrigger(text: string, cursor: number): InlineTrigger | undefined {
  // A name, its "@" and what stands before that.
  const from = Math.max(0, cursor - MAX_TYPED - 2)
  const match = TRIGGER.exec(text.slice(from, cursor))
  if (!match || match[1]!.length > MAX_TYPED) return undefined
  return { start: from + match.index, filter: match[1]! }
}

/** What the text is compared with; the first two also tell how well it fits. */
function searchedTexts(item: MentionItem): [string, string, string?] {
  if (item.type === 'skill') return [item.label, item.skill.slug, item.skill.metadata.description]
  if (item.type === 'source') return [item.label, item.source.config.slug, item.source.config.tagline]
  return [item.label, item.file.relativePath]
}

function score(item: MentionItem, filter: string): number | undefined {
  const [label, name, description = ''] = searchedTexts(item)
  const best = Math.max(getMatchScore(label, filter), getMatchScore(name, filter))
  if (best > 0) return best
  // Nobody sees the descriptions: a sentence that goes on after a mention must not be taken for a search in them.
  return !/\s/.test(filter) && getMatchScore(description, filter) > 0 ? 0 : undefined
}

/** Those that fit, the best first; without a filter all of them as they are. */
export function filterMentions(
  items: MentionItem[],
  files: FileSearchResult[],
  typed: string,
): MentionItem[] {
  const filter = typed.trimEnd()
  if (!filter) return items
  const fits = (item: MentionItem) => score(item, filter) !== undefined
  return [...items.filter(fits), ...files.map(fileItem).filter(fits).slice(0, MAX_FILES)].sort(
    (a, b) => score(b, filter)! - score(a, filter)! || compareNames(a.label, b.label),
  )
}

/** What stands in the message for an item. */
export function writeMention(item: MentionItem, workspaceSlug = ''): string {
  if (item.type === 'source') return `[source:${item.source.config.slug}]`
  if (item.type === 'skill') {
    const { slug, path, source } = item.skill
    const qualifier = source === 'workspace' ? workspaceSlug : AGENTS_PLUGIN_NAME
    return `[skill:${path && qualifier ? `${qualifier}:` : ''}${slug}]`
  }
  const path = item.file.relativePath || item.file.path
  // A mention would end in the middle of such a path.
  return path.includes(']') ? path : `[${item.type}:${path}]`
}
