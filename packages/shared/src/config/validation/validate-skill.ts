/*
 * Checks the skills of a workspace: folder name, front matter and body of SKILL.md, and the
 * presence of an icon. validateSkillContent needs only the text and the slug, so it can also judge
 * text that isn't on disk. validateSkill adds what has to be looked up in the folder, and
 * validateAllSkills merges the results of the folders it finds. Having no skills at all is a
 * warning.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { readFrontMatter } from '../../skills/front-matter'
import { getWorkspaceSkillsPath } from '../workspaces/workspace-paths'
import { checkFile, checkValue, listFolderNames, reasonOf } from './check-file'
import { errorIssue, mergeResults, resultOfIssues, warningIssue } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

const ICON_FILES = ['icon.svg', 'icon.png', 'icon.jpg', 'icon.jpeg']

const SkillMetadataSchema = z.object({
  name: z.string().min(1, "Add a 'name' field with a human-readable title (e.g., 'Git Commit Helper')"),
  description: z
    .string()
    .min(1, "Add a 'description' field explaining what this skill does and when to use it (1-2 sentences)"),
  globs: z.array(z.string()).optional(),
  alwaysAllow: z.array(z.string()).optional(),
})

export function validateSkillContent(markdown: string, slug: string): ValidationResult {
  const file = `skills/${slug}/SKILL.md`
  let parts: { metadata: unknown; body: string }
  try {
    // Front matter that can't be read ends the check, as there is then neither metadata nor body
    // to look at. The slug isn't judged in that case either.
    parts = readFrontMatter(markdown)
  } catch (error) {
    return resultOfIssues([
      errorIssue(
        file,
        'frontmatter',
        `Invalid YAML frontmatter: ${reasonOf(error)}`,
        'See ~/.lumet-dadud/docs/skills.md for SKILL.md format reference',
      ),
    ])
  }
  // From here on issues are collected, so a bad slug, bad metadata and an empty body are reported
  // together.
  const issues: ValidationIssue[] = []
  if (!/^[a-z0-9-]+$/.test(slug)) {
    issues.push(
      errorIssue(
        `skills/${slug}`,
        'slug',
        'Slug must be lowercase alphanumeric with hyphens',
        `Rename folder to '${suggestSlug(slug)}'`,
      ),
    )
  }
  // Only the errors are taken over, because the result is built once, from the full list, at the
  // end.
  issues.push(...checkValue(parts.metadata, file, SkillMetadataSchema).errors)
  if (parts.body.trim() === '') {
    issues.push(
      errorIssue(
        file,
        'content',
        'Skill content is empty (nothing after frontmatter)',
        'Add instructions after the frontmatter describing what the skill should do',
      ),
    )
  }
  return resultOfIssues(issues)
}

function suggestSlug(name: string): string {
  // 'My - Skill!!' becomes `my---skill-` after the first replacement, `my---skill` once the ends
  // are trimmed, and `my-skill` when runs of hyphens are joined.
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .replace(/-+/g, '-')
  // A name with no usable character, such as '___', is trimmed down to nothing and gets the fixed
  // example instead.
  return slug || 'valid-slug-name'
}

function validateSkill(workspaceRoot: string, slug: string): ValidationResult {
  const folder = join(getWorkspaceSkillsPath(workspaceRoot), slug)
  const file = `skills/${slug}/SKILL.md`
  // The slugs come from a folder listing, so this catches a folder that has gone since.
  if (!existsSync(folder)) {
    return resultOfIssues([errorIssue(`skills/${slug}`, '', `Skill folder '${slug}' does not exist`)])
  }
  // The icon is looked for inside the callback, so its warning comes together with the verdict on
  // the text. A skill without SKILL.md gets just the one error.
  return checkFile(
    join(folder, 'SKILL.md'),
    file,
    errorIssue(file, '', 'SKILL.md not found', 'Create a SKILL.md file with YAML frontmatter'),
    (text) =>
      mergeResults([validateSkillContent(text, slug), resultOfIssues(missingIconIssues(folder, slug))]),
  )
}

function missingIconIssues(folder: string, slug: string): ValidationIssue[] {
  if (findSkillIconForValidation(folder)) return []
  return [
    warningIssue(
      `skills/${slug}/`,
      'icon',
      'No icon found',
      `Search for '${slug.replaceAll('-', ' ')} icon' on https://heroicons.com, https://lucide.dev or https://simpleicons.org. Save as icon.svg in the skill folder.`,
    ),
  ]
}

function findSkillIconForValidation(folder: string): string | undefined {
  // The order of ICON_FILES decides which path is returned when several exist, but the caller only
  // asks whether there is one.
  return ICON_FILES.map((name) => join(folder, name)).find((path) => existsSync(path))
}

export function validateAllSkills(workspaceRoot: string): ValidationResult {
  const folder = getWorkspaceSkillsPath(workspaceRoot)
  if (!existsSync(folder)) {
    return resultOfIssues([
      warningIssue('skills/', '', 'Skills directory does not exist (no skills configured)'),
    ])
  }
  const names = listFolderNames(folder)
  if (names.length === 0) return resultOfIssues([warningIssue('skills/', '', 'No skills configured')])
  // Folders with a malformed name are checked as well: they get an error with a suggested name,
  // whereas such source folders are skipped with a warning.
  return mergeResults(names.map((name) => validateSkill(workspaceRoot, name)))
}
