/*
 * Gives the agent a tool that checks configuration files and answers with a readable report. The
 * target picks a validator from a table, its errors and warnings get the file's name where several
 * files are looked at, and `formatFindings` turns them into text. Wrong files are a result of the
 * check, not a failure of the tool, so they are reported through `successResponse` too.
 */
import { validateAutomations } from '@lumet/shared/automations/validate-automations'
import { DOC_REFS } from '@lumet/shared/config/shipped/shipped-guides'
import { validateAll } from '@lumet/shared/config/validation/validate-all'
import { validateConfig } from '@lumet/shared/config/validation/validate-global-config'
import {
  validateAllPermissions,
  validateSourcePermissions,
} from '@lumet/shared/config/validation/validate-permissions'
import { validatePreferences } from '@lumet/shared/config/validation/validate-preferences'
import { validateAllSources, validateSource } from '@lumet/shared/config/validation/validate-source'
import { validateStatuses } from '@lumet/shared/config/validation/validate-statuses'
import { validateToolIcons } from '@lumet/shared/config/validation/validate-tool-icons'
import type { ValidationIssue, ValidationResult } from '@lumet/shared/config/validation/validation-types'
import * as z from 'zod'
import { sessionTool, successResponse } from '../session-tool'
import { formatFindings } from './validation-report'

/**
 * The keys are also the values that `target` accepts, so a new entry here becomes a target at
 * once; the list in the tool's description is written by hand and must be extended with it.
 * `satisfies` checks the signatures but keeps the literal keys, which the type of the enum needs.
 */
const CHECKS = {
  config: validateConfig,
  // An empty slug counts as none and leads to the check of all sources.
  sources: (root, slug) => (slug ? validateSource(root, slug) : validateAllSources(root)),
  statuses: validateStatuses,
  preferences: validatePreferences,
  permissions: (root, slug) => (slug ? validateSourcePermissions(root, slug) : validateAllPermissions(root)),
  automations: validateAutomations,
  'tool-icons': validateToolIcons,
  all: (root) => validateAll(root, root),
} satisfies Record<string, (workspacePath: string, sourceSlug?: string) => ValidationResult>

export const configValidate = sessionTool({
  name: 'config_validate',
  description: `Validate Orvan Code configuration files.

Use it after you edited one, before the change takes effect. It returns errors, warnings and suggestions.

**Targets:**
- \`config\`: config.json (workspaces, model, settings)
- \`sources\`: the config.json of every source
- \`statuses\`: the config.json of the statuses
- \`preferences\`: preferences.json
- \`permissions\`: the permissions.json files
- \`automations\`: automations.json
- \`tool-icons\`: tool-icons.json
- \`all\`: all of them, and the skills and labels

**Reference:** ${DOC_REFS.sources}`,
  inputSchema: z.object({
    target: z
      .enum(Object.keys(CHECKS) as (keyof typeof CHECKS)[])
      .describe('Which config file(s) to validate'),
    sourceSlug: z.string().optional().describe('Validate a specific source by slug'),
  }),
  readOnly: true,
  failure: 'Config validation failed',
  async handler({ workspacePath }, { target, sourceSlug }) {
    const { errors, warnings } = CHECKS[target](workspacePath, sourceSlug)
    const isOfManyFiles = !sourceSlug && ['all', 'sources', 'permissions'].includes(target)
    // Among many files a path alone would not tell where the issue is. A file
    // `statuses/config.json` with an empty path becomes `statuses/config.json`, because the trim
    // takes off the space that is left over.
    const place = (issue: ValidationIssue) =>
      isOfManyFiles ? { ...issue, path: `${issue.file} ${issue.path}`.trim() } : issue
    return successResponse(formatFindings({ errors: errors.map(place), warnings: warnings.map(place) }))
  },
})
