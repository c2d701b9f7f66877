/*
 * Gives the agent a tool that finds a skill by its slug and checks its SKILL.md. The handler
 * checks the slug first, then looks through the skill folders in their given order, and passes the
 * first file found to `checkSkillText`. The report names the folder's tier, because the same slug
 * may exist in more than one.
 */
import { DOC_REFS } from '@lumet/shared/config/shipped/shipped-guides'
import { listSkillsDirs } from '@lumet/shared/skills/skill-folders'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { errorResponse, sessionTool } from '../session-tool'
import { checkSkillText, checkSlug } from './skill-check'
import { formatFindings } from './validation-report'

const PROJECT_NOTE =
  'Note: Project-level skills (.agents/skills/) were not checked — working directory could not be resolved.'

export const skillValidate = sessionTool({
  name: 'skill_validate',
  description: `Validate a skill's SKILL.md file.

**Checks:**
- The slug: lowercase letters, digits and hyphens
- SKILL.md exists and is readable
- The YAML frontmatter is valid and has \`name\` and \`description\`
- There is content after the frontmatter
- The format of the icon, if there is one (svg, png, jpg)

**Reference:** ${DOC_REFS.skills}`,
  inputSchema: z.object({ skillSlug: z.string().describe('The slug of the skill to validate') }),
  readOnly: true,
  failure: 'Cannot read file',
  async handler({ workspacePath, callbacks }, { skillSlug }) {
    // Comes before the paths are built, since the slug becomes part of them: a slug with dots or
    // slashes could lead out of the skill folders.
    const slugErrors = checkSlug(skillSlug)
    if (slugErrors.length > 0) {
      return { content: formatFindings({ errors: slugErrors, warnings: [] }), isError: true }
    }
    const workingDirectory = callbacks.getSessionInfoFn?.()?.workingDirectory
    // The empty first entry sets the note off by a blank line once the lines are joined.
    const note = workingDirectory ? [] : ['', PROJECT_NOTE]
    const places = listSkillsDirs(workspacePath, workingDirectory).map(({ dir, source }) => ({
      path: join(dir, skillSlug, 'SKILL.md'),
      source,
    }))
    // The first hit wins, so a skill in an earlier folder hides one of the same name in a later
    // folder, and the hidden one is not checked.
    const found = places.find(({ path }) => existsSync(path))
    if (!found) {
      // Lists each path that was tried, so the agent sees where the file may be created.
      const lines = [
        `SKILL.md not found for skill "${skillSlug}". Searched:`,
        ...places.map(({ path, source }) => `  - ${path} (${source})`),
        ...note,
        '',
        'Create it with YAML frontmatter.',
      ]
      return errorResponse(lines.join('\n'))
    }
    // A file that cannot be read makes this throw, which is a different case from a file with
    // errors in its text.
    const errors = checkSkillText((await readRegularFile(found.path)).toString())
    const report = formatFindings({ errors, warnings: [] })
    const lines = [`Validated from ${found.source} tier: ${found.path}`, '', report, ...note]
    return { content: lines.join('\n'), isError: errors.length > 0 }
  },
})
