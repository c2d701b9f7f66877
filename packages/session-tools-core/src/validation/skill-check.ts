/*
 * Checks the two parts of a skill that need no access to the disk: its slug and the text of its
 * SKILL.md. Each check returns a list of issues ready for `formatFindings`, and an empty list
 * means that nothing is wrong.
 */
import { readFrontMatter } from '@lumet/shared/skills/front-matter'
import * as z from 'zod'
import type { ReportIssue } from './validation-report'

/**
 * Hyphens may stand inside but not at either end: `a` and `my-skill` pass, `-a` and `a-` do not.
 */
const SLUG_REGEX = /^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/

/**
 * Loose, so fields that are not named here are no error.
 */
const SkillMetadataSchema = z.looseObject({
  name: z.string().min(1, "Add a 'name' field with a human-readable title"),
  description: z.string().min(1, "Add a 'description' field explaining what this skill does"),
  globs: z.array(z.string()).optional(),
  alwaysAllow: z.array(z.string()).optional(),
  icon: z.string().optional(),
  requiredSources: z.array(z.string()).optional(),
})

export function checkSlug(slug: string): ReportIssue[] {
  if (SLUG_REGEX.test(slug)) return []
  // `My Skill!` becomes `my-skill-` and then `my-skill`. A slug without one usable character, such
  // as `!!!`, leaves nothing, and the fixed example takes its place.
  const suggested = slug
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
  return [
    {
      path: 'slug',
      message: 'Slug must be lowercase alphanumeric with hyphens',
      suggestion: `Suggested: '${suggested || 'valid-slug-name'}'`,
    },
  ]
}

/** What is wrong with the text of a SKILL.md. */
export function checkSkillText(markdown: string): ReportIssue[] {
  let parts: ReturnType<typeof readFrontMatter>
  try {
    parts = readFrontMatter(markdown)
  } catch (error) {
    const message = `Invalid YAML frontmatter: ${(error as Error).message}`
    // Without readable frontmatter there are neither fields nor a body to check, so this issue
    // stands alone.
    return [{ path: 'frontmatter', message, suggestion: 'Check YAML syntax in frontmatter section' }]
  }
  const { error } = SkillMetadataSchema.safeParse(parts.metadata)
  const issues = (error?.issues ?? []).map(({ path, message }) => ({
    path: path.join('.') || 'SKILL.md',
    message,
  }))
  if (parts.body.trim() !== '') return issues
  const empty = {
    path: 'content',
    message: 'Skill content is empty (nothing after frontmatter)',
    suggestion: 'Add instructions after the frontmatter describing what the skill should do',
  }
  return [...issues, empty]
}
