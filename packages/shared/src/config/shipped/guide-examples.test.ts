import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { validateAutomationsContent } from '../../automations/validate-automations'
import { DOC_REFS } from './shipped-guides'
import { validateLabelsContent } from '../validation/validate-labels'
import { validatePermissionsContent } from '../validation/validate-permissions'
import { validateSkillContent } from '../validation/validate-skill'
import { validateSourceConfigContent } from '../validation/validate-source'
import { validateStatusesContent } from '../validation/validate-statuses'
import { validateThemeContent } from '../validation/validate-theme'
import { validateToolIconsContent } from '../validation/validate-tool-icons'
import type { ValidationResult } from '../validation/validation-types'

const GUIDES = join(import.meta.dirname, '../../../../../resources/docs')

function readExamples(guide: string, language: string): string[] {
  const text = readFileSync(join(GUIDES, guide), 'utf8')
  return [...text.matchAll(new RegExp(`^\`\`\`${language}\\n([^]*?)^\`\`\``, 'gm'))].map((match) => match[1]!)
}

/** A source has two files that people write: what it is, and what it may be asked for. */
const validateSourceFile = (example: string) =>
  (example.includes('"id"') ? validateSourceConfigContent : validatePermissionsContent)(example)

test.each<[string, string, (example: string) => ValidationResult]>([
  ['sources.md', 'json', validateSourceFile],
  ['skills.md', 'markdown', (example) => validateSkillContent(example, 'example')],
  ['permissions.md', 'json', validatePermissionsContent],
  ['statuses.md', 'json', validateStatusesContent],
  ['labels.md', 'json', validateLabelsContent],
  ['themes.md', 'json', validateThemeContent],
  ['tool-icons.md', 'json', validateToolIconsContent],
  ['automations.md', 'json', validateAutomationsContent],
])('the examples of %s are valid', (guide, language, validate) => {
  const examples = readExamples(guide, language)
  expect(examples.length).toBeGreaterThan(0)
  for (const example of examples) expect(validate(example)).toMatchObject({ valid: true, errors: [] })
})

test('the guides that the agent is sent to exist', () => {
  // The command-line tool that this one describes does not come with the app.
  const { appRoot: _root, docsDir, lumetCli: _cli, ...guides } = DOC_REFS
  const missing = Object.values(guides).filter(
    (path) => !existsSync(join(GUIDES, path.slice(docsDir.length))),
  )
  expect(missing).toEqual([])
})
