/** Mentions are plain text of a message: `[skill:commit]`, `[source:github]`, `[file:src/a.ts]`, `[folder:src]`. */
export type MentionItemType = 'skill' | 'source' | 'file' | 'folder'

/** The characters of a skill's qualifier, as in `[skill:My Workspace:commit]`: a class for patterns. */
const WS_ID_CHARS = 'A-Za-z0-9_ .-'

/** The qualifier of skills that are not the workspace's own. */
export const AGENTS_PLUGIN_NAME = '.agents'

const SKILL = /\[skill:([^\]]+)\]/g
const PLAIN_SKILL = new RegExp(`\\[skill:(?:[${WS_ID_CHARS}]+:)?([A-Za-z0-9_-]+)\\]`, 'g')
const SOURCE = /\[source:([A-Za-z0-9_-]+)\]/g
const FILE = /\[file:([^\]]+)\]/g
const FOLDER = /\[folder:([^\]]+)\]/g

export interface MentionMatch {
  type: MentionItemType
  /** The slug of a skill or source, the path of a file or folder. */
  id: string
  fullMatch: string
  startIndex: number
}

interface ScannedMention extends MentionMatch {
  isKnown: boolean
}

/** Every mention, one kind after the other: a path may hold what looks like a mention of another kind. */
function scanMentions(text: string, skillSlugs: string[], sourceSlugs: string[]): ScannedMention[] {
  const scan = (type: MentionItemType, pattern: RegExp, read: (inside: string) => [string, boolean]) =>
    Array.from(text.matchAll(pattern), (match): ScannedMention => {
      const [id, isKnown] = read(match[1]!)
      return { type, id, isKnown, fullMatch: match[0], startIndex: match.index }
    })
  return [
    ...scan('source', SOURCE, (slug) => [slug, sourceSlugs.includes(slug)]),
    ...scan('skill', SKILL, (inside) => {
      const slug = skillSlugOf(inside, skillSlugs)
      return [slug, skillSlugs.includes(slug)]
    }),
    ...scan('file', FILE, (path) => [path, true]),
    ...scan('folder', FOLDER, (path) => [path, true]),
  ]
}

/** The agent engine's own skill names may hold colons; in any other, the last one ends the qualifier. */
function skillSlugOf(inside: string, skillSlugs: string[]): string {
  const name = inside.trim()
  if (skillSlugs.includes(name)) return name
  return name.slice(name.lastIndexOf(':') + 1).trim() || name
}

export interface ParsedMentions {
  skills: string[]
  invalidSkills: string[]
  sources: string[]
  files: string[]
  folders: string[]
}

/** What a text mentions, each once and in order of first appearance. */
export function parseMentions(text: string, skillSlugs: string[], sourceSlugs: string[]): ParsedMentions {
  const mentions = scanMentions(text, skillSlugs, sourceSlugs)
  const idsOf = (type: MentionItemType, isKnown = true) => [
    ...new Set(mentions.filter((m) => m.type === type && m.isKnown === isKnown).map((m) => m.id)),
  ]
  return {
    skills: idsOf('skill'),
    invalidSkills: idsOf('skill', false),
    sources: idsOf('source'),
    files: idsOf('file'),
    folders: idsOf('folder'),
  }
}

/** Every known mention with its place, in the order of the text. */
export function findMentionMatches(
  text: string,
  skillSlugs: string[],
  sourceSlugs: string[],
): MentionMatch[] {
  return scanMentions(text, skillSlugs, sourceSlugs)
    .filter((mention) => mention.isKnown)
    .map(({ type, id, fullMatch, startIndex }) => ({ type, id, fullMatch, startIndex }))
    .sort((a, b) => a.startIndex - b.startIndex)
}

export function hasMentions(text: string, skillSlugs: string[], sourceSlugs: string[]): boolean {
  return findMentionMatches(text, skillSlugs, sourceSlugs).length > 0
}

export function removeMention(text: string, type: MentionItemType, id: string): string {
  const qualifier = new RegExp(`^[${WS_ID_CHARS}]+:$`)
  const without =
    type === 'skill'
      ? text.replace(SKILL, (mention, inside: string) =>
          inside === id || (inside.endsWith(id) && qualifier.test(inside.slice(0, -id.length)))
            ? ''
            : mention,
        )
      : text.replaceAll(`[${type}:${id}]`, '')
  return without.replace(/\s+/g, ' ').trim()
}

/** Leaves nothing of them. */
export function removeAllMentions(text: string): string {
  return [PLAIN_SKILL, SOURCE, FILE, FOLDER].reduce((rest, mention) => rest.replace(mention, ''), text)
}

/** Leaves the bare slugs of skills and sources. */
export function stripAllMentions(text: string): string {
  return text.replace(PLAIN_SKILL, '$1').replace(SOURCE, '$1')
}

// What follows rewrites mentions into words that a model understands.

export function resolveSkillMentions(text: string, displayNames: ReadonlyMap<string, string>): string {
  return text.replace(
    PLAIN_SKILL,
    (_mention, slug: string) => `[Mentioned skill: ${displayNames.get(slug) || slug} (slug: ${slug})]`,
  )
}

export function resolveSourceMentions(text: string): string {
  return text.replace(SOURCE, '[Mentioned source: $1]')
}

export function resolveFileMentions(text: string, workingFolder: string): string {
  const marker = (kind: string) => (_mention: string, path: string) =>
    `[Mentioned ${kind}: ${lastSegment(path)} (at ${resolveAgainst(workingFolder, path)})]`
  return text.replace(FILE, marker('file')).replace(FOLDER, marker('folder'))
}

function lastSegment(path: string): string {
  return path.split(/[/\\]/).at(-1) || path
}

/** By the look of the two paths alone: the text may come from another system than the one that reads it. */
function resolveAgainst(folder: string, path: string): string {
  if (/^(?:[/~]|[A-Za-z]:[/\\]|\\\\)/.test(path)) return path
  const separator = folder.includes('\\') ? '\\' : '/'
  return folder.endsWith(separator) ? folder + path : folder + separator + path
}

/** The agent engine finds its own skills by `@name`, which words right beside it would hide. */
export function resolveEngineSkillMentions(text: string): string {
  return text.replace(SKILL, (mention, inside: string, start: number) => {
    const name = inside.trim().replace(/^\.agents:\s*/, '')
    const end = start + mention.length
    const before = /[\w@]/.test(text.charAt(start - 1)) ? ' ' : ''
    const after = /^(?:\.?[\p{L}\p{N}_-]|\[s)/u.test(text.slice(end, end + 3)) ? ' ' : ''
    return name && `${before}@${name}${after}`
  })
}
