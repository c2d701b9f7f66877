import { validateIconValue } from '../icons/icon-values'
import { readFrontMatter } from './front-matter'
import type { SkillMetadata } from './skill-types'

/** Null for a text that is no skill: without front matter, or without a name and a description in it. */
export function parseSkillFile(text: string): { metadata: SkillMetadata; body: string } | null {
  let fields: Record<string, unknown>
  let body: string
  try {
    const parts = readFrontMatter(text)
    fields = parts.metadata as Record<string, unknown>
    body = parts.body
  } catch {
    return null
  }
  const name = readText(fields.name)
  const description = readText(fields.description)
  if (!name || !description) return null
  const icon = validateIconValue(fields.icon, 'Skills')
  const requiredSources = readSlugs(fields.requiredSources)
  return {
    metadata: {
      name,
      description,
      ...(fields.globs != null && { globs: fields.globs as string[] }),
      ...(fields.alwaysAllow != null && { alwaysAllow: fields.alwaysAllow as string[] }),
      ...(icon && { icon }),
      ...(requiredSources.length > 0 && { requiredSources }),
    },
    body,
  }
}

/** YAML reads an unquoted title such as 2026 as a number. */
function readText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

function readSlugs(value: unknown): string[] {
  const entries: unknown[] = Array.isArray(value) ? value : [value]
  const slugs = entries.filter((entry) => typeof entry === 'string').map((entry) => entry.trim())
  return [...new Set(slugs.filter(Boolean))]
}
