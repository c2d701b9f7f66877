/*
 * Checks a workspace's status config: the schema judges each status by itself, and statusIssues
 * then applies the rules that concern the list as a whole. These cover required ids, repeats, the
 * default status and the two categories. The same text check serves the file on disk and text
 * handed in directly. A missing file gives a warning, since defaults are used.
 */
import { join } from 'node:path'
import * as z from 'zod'
import { EntityColorSchema } from '../../colors/entity-color-schema'
import { REQUIRED_STATUS_IDS, STATUS_CONFIG_FILE } from '../../statuses/status-file'
import { checkFile, checkJsonText, findRepeats } from './check-file'
import { errorIssue, warningIssue } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

/**
 * `order` has to be a whole number from 0 up. No rule here compares the orders, so two statuses
 * may share one.
 */
const StatusConfigSchema = z.object({
  id: z.string().regex(/^[a-z0-9-]+$/, 'Status ID must be lowercase alphanumeric with hyphens'),
  label: z.string().min(1, 'Status label is required'),
  color: EntityColorSchema.optional(),
  icon: z.string().optional(),
  category: z.enum(['open', 'closed']),
  isFixed: z.boolean(),
  isDefault: z.boolean(),
  order: z.int().nonnegative(),
})

const WorkspaceStatusConfigSchema = z.object({
  version: z.int().min(1),
  statuses: z.array(StatusConfigSchema),
  defaultStatusId: z.string().min(1),
})

export function validateStatuses(workspaceRoot: string): ValidationResult {
  return checkFile(
    join(workspaceRoot, STATUS_CONFIG_FILE),
    STATUS_CONFIG_FILE,
    warningIssue(
      STATUS_CONFIG_FILE,
      '',
      'Status config does not exist (using defaults)',
      'Statuses will use default configuration. Edit to customize.',
    ),
    validateStatusesContent,
  )
}

export function validateStatusesContent(text: string): ValidationResult {
  return checkJsonText(text, STATUS_CONFIG_FILE, WorkspaceStatusConfigSchema, statusIssues)
}

function statusIssues({
  statuses,
  defaultStatusId,
}: z.infer<typeof WorkspaceStatusConfigSchema>): ValidationIssue[] {
  // All rules run whatever the earlier ones found. An empty list passes the schema and then gives
  // an error for each required id, one for the default status, one for the missing open category
  // and a warning for the closed one.
  const issues: ValidationIssue[] = []
  // Serves the lookups of required ids and of the default. A set drops repeats, which is why
  // findRepeats goes back to the list itself.
  const ids = new Set(statuses.map((status) => status.id))
  for (const id of REQUIRED_STATUS_IDS) {
    if (ids.has(id)) continue
    issues.push(
      errorIssue(
        STATUS_CONFIG_FILE,
        'statuses',
        `Required fixed status '${id}' is missing`,
        `Add the '${id}' status - it's required for the system to function`,
      ),
    )
  }
  for (const { id } of findRepeats(statuses, (status) => status.id)) {
    issues.push(
      errorIssue(
        STATUS_CONFIG_FILE,
        `statuses[id=${id}]`,
        `Duplicate status ID '${id}'`,
        'Each status must have a unique ID',
      ),
    )
  }
  if (!ids.has(defaultStatusId)) {
    issues.push(
      errorIssue(
        STATUS_CONFIG_FILE,
        'defaultStatusId',
        `Default status '${defaultStatusId}' does not exist in statuses array`,
        'Set defaultStatusId to an existing status ID (typically "todo")',
      ),
    )
  }
  for (const { id, isFixed } of statuses) {
    // Concerns only required statuses: any other may have `isFixed` true or false. A required one
    // that isn't marked is a warning, while one that is absent was reported as an error above.
    if (isFixed || !REQUIRED_STATUS_IDS.includes(id)) continue
    issues.push(
      warningIssue(
        STATUS_CONFIG_FILE,
        `statuses[id=${id}].isFixed`,
        `Status '${id}' should have isFixed: true`,
        'This is a required system status and should be marked as fixed',
      ),
    )
  }
  // One open status is enough. Lacking any is an error, whereas lacking a closed one below is only
  // a warning.
  if (!statuses.some((status) => status.category === 'open')) {
    issues.push(
      errorIssue(
        STATUS_CONFIG_FILE,
        'statuses',
        'No status with category "open" - sessions will not appear in inbox',
      ),
    )
  }
  if (!statuses.some((status) => status.category === 'closed')) {
    issues.push(
      warningIssue(
        STATUS_CONFIG_FILE,
        'statuses',
        'No status with category "closed" - sessions cannot be archived',
      ),
    )
  }
  return issues
}
