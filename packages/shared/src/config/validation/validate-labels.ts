/*
 * Checks a workspace's label config: the schema judges each label by itself, then three passes
 * look at the tree for repeated ids, too many levels and faulty auto-label rules. placeLabels
 * flattens the tree into a list with paths, which the id and rule passes share. The depth pass
 * walks the nested lists itself, since the flat list no longer tells the level. A missing file is
 * only a warning.
 */
import { join } from 'node:path'
import * as z from 'zod'
import { EntityColorSchema } from '../../colors/entity-color-schema'
import { validateAutoLabelRule } from '../../labels/auto-label-rules'
import { LABEL_CONFIG_FILE } from '../../labels/label-file'
import { LABEL_ID_PATTERN, MAX_LABEL_DEPTH } from '../../labels/label-tree'
import type { LabelConfig } from '../../labels/label-types'
import { checkFile, checkJsonText, findRepeats } from './check-file'
import { errorIssue, warningIssue } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

const AutoLabelRuleSchema = z.object({
  pattern: z.string().min(1, 'Auto-label rule pattern is required'),
  flags: z.string().optional(),
  valueTemplate: z.string().optional(),
  description: z.string().optional(),
})

const LabelConfigSchema = z.object({
  id: z
    .string()
    .regex(
      LABEL_ID_PATTERN,
      'Label ID must be a simple slug (lowercase alphanumeric + hyphens, e.g., "bug", "frontend")',
    ),
  name: z.string().min(1, 'Label name is required'),
  color: EntityColorSchema.optional(),
  icon: z.string().optional(),
  valueType: z.enum(['string', 'number', 'date']).optional(),
  autoRules: z.array(AutoLabelRuleSchema).optional(),
  // A getter, because the schema refers to itself: the body is read after the constant has been
  // assigned. The written return type is needed too, as TypeScript can't infer a type that depends
  // on itself.
  get children(): z.ZodOptional<z.ZodArray<z.ZodType<LabelConfig>>> {
    return z.array(LabelConfigSchema).optional()
  },
})

const WorkspaceLabelConfigSchema = z.object({
  version: z.int().min(1),
  labels: z.array(LabelConfigSchema),
})

export function validateLabels(workspaceRoot: string): ValidationResult {
  return checkFile(
    join(workspaceRoot, LABEL_CONFIG_FILE),
    LABEL_CONFIG_FILE,
    warningIssue(LABEL_CONFIG_FILE, '', 'Labels config does not exist (no labels configured)'),
    validateLabelsContent,
  )
}

export function validateLabelsContent(text: string): ValidationResult {
  return checkJsonText(text, LABEL_CONFIG_FILE, WorkspaceLabelConfigSchema, ({ labels }) => {
    // Flattened once for both passes, so that their issues name places in the same way.
    const placed = placeLabels(labels, 'labels')
    return [...repeatedIdIssues(placed), ...depthIssues(labels, 'labels', 1), ...ruleIssues(placed)]
  })
}

interface PlacedLabel {
  label: LabelConfig
  path: string
}

/** Every label with its place in the file, each before its children. */
function placeLabels(labels: LabelConfig[], listPath: string): PlacedLabel[] {
  return labels.flatMap((label, index) => {
    // For a first label with one child this gives `labels[0]` and then `labels[0].children[0]`.
    const path = `${listPath}[${index}]`
    return [{ label, path }, ...placeLabels(label.children ?? [], `${path}.children`)]
  })
}

function repeatedIdIssues(placed: PlacedLabel[]): ValidationIssue[] {
  // The index is a position in the flat list, not among siblings, so the path has to be looked up
  // in `placed`. Comparing the flat list is also what makes a child clash with a label on any
  // other level.
  return findRepeats(placed, ({ label }) => label.id).map(({ id, index }) =>
    errorIssue(
      LABEL_CONFIG_FILE,
      `${placed[index]?.path}.id`,
      `Duplicate label ID '${id}' — IDs must be globally unique across the tree`,
      'Each label must have a unique ID regardless of nesting level',
    ),
  )
}

function depthIssues(labels: LabelConfig[], listPath: string, depth: number): ValidationIssue[] {
  // Must come before the depth test. A childless label on the deepest allowed level still leads to
  // a call with depth MAX_LABEL_DEPTH + 1, and its empty list is no breach.
  if (labels.length === 0) return []
  // Reports the list that goes too deep once and doesn't descend further, so a long branch gives
  // one issue instead of one for each level.
  if (depth > MAX_LABEL_DEPTH) {
    return [
      errorIssue(
        LABEL_CONFIG_FILE,
        listPath,
        `Label tree exceeds maximum depth of ${MAX_LABEL_DEPTH} levels`,
        `Flatten the hierarchy — ${MAX_LABEL_DEPTH} levels should be sufficient for any organization scheme`,
      ),
    ]
  }
  return labels.flatMap((label, index) =>
    depthIssues(label.children ?? [], `${listPath}[${index}].children`, depth + 1),
  )
}

function ruleIssues(placed: PlacedLabel[]): ValidationIssue[] {
  return placed.flatMap(({ label, path }) =>
    (label.autoRules ?? []).flatMap((rule, index) => {
      const rulePath = `${path}.autoRules[${index}].pattern`
      // Pattern and flags are judged together, and whatever is found is placed at `.pattern`.
      const check = validateAutoLabelRule(rule.pattern, rule.flags)
      return [
        ...check.errors.map((message) =>
          errorIssue(LABEL_CONFIG_FILE, rulePath, message, 'Fix the regex pattern or remove the rule'),
        ),
        ...check.warnings.map((message) => warningIssue(LABEL_CONFIG_FILE, rulePath, message)),
      ]
    }),
  )
}
