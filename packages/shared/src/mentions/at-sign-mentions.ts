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
