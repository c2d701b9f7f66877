import { escapePattern } from '@lumet/core/escape-pattern'

/**
 * Finds where a message for the engine calls a skill: by an at sign and its name, maybe with that of its workspace and a
 * colon before it, or as a command by a slash and the name.
 */
export function skillMentionPattern(slug: string): RegExp {
  const name = escapePattern(slug)
  const atSign = `(?<![\\w@])@(?:[\\w .\\-]+:)?${name}(?!\\.?[\\p{L}\\p{N}_\\-])`
  return new RegExp(`${atSign}|(?<!\\S)/${name}(?!\\S)`, 'gu')
}

// The older way to mention a skill: `@commit`, at the start of a word.

export function parseSkillMentions(text: string, skillSlugs: string[]): string[] {
  const slugs = Array.from(text.matchAll(/(?<!\S)@([A-Za-z0-9_-]+)/g), (match) => match[1]!)
  return [...new Set(slugs)].filter((slug) => skillSlugs.includes(slug))
}

export function stripSkillMentions(text: string): string {
  return text
    .replace(/(?<!\S)@[A-Za-z0-9_-]+/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}
