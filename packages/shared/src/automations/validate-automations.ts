/*
 * Checks a workspace's automations in two stages and gathers what it finds as errors and warnings.
 * The text is first held against the schema and the rules that need nothing but the file. If it is
 * valid, the labels, connections and models it names are looked up in the workspace and the app's
 * config. Checks that report an event by name read the text a second time, because the parsed
 * config may hold matchers under another event name than the file does.
 */
import { checkFile, checkJsonText } from '../config/validation/check-file'
import { getLlmConnection } from '../config/connections/llm-connections'
import { getModelsByProvider } from '../config/connections/model-registry'
import {
  errorIssue,
  mergeResults,
  resultOfIssues,
  warningIssue,
} from '../config/validation/validation-result'
import type { ValidationIssue, ValidationResult } from '../config/validation/validation-types'
import { extractLabelId } from '../labels/label-entry'
import { listLabelsFlat } from '../labels/label-file'
import { safeJsonParse } from '../utils/json-files'
import { APP_EVENTS, DEPRECATED_EVENT_ALIASES, setsOffAutomations } from './automation-events'
import { AUTOMATIONS_CONFIG_FILE, resolveAutomationsConfigPath } from './automations-path'
import {
  AutomationsConfigSchema,
  type AutomationMatcher,
  type AutomationsConfig,
  type PromptAction,
} from './automations-schema'
import { runMatcherSemanticValidations } from './matcher-checks'

/**
 * Needs no workspace, so it can also judge a text that is not saved yet; `displayFile` is merely
 * the name shown in the findings.
 */
export function validateAutomationsContent(
  text: string,
  displayFile = AUTOMATIONS_CONFIG_FILE,
): ValidationResult {
  return checkJsonText(text, displayFile, AutomationsConfigSchema, (config) => {
    const issues: ValidationIssue[] = []
    // `every` is true of an empty object too, so `{}` and `{ "LabelAdd": [] }` both get this
    // warning.
    if (Object.values(config.automations).every((matchers) => matchers.length === 0)) {
      issues.push(
        warningIssue(
          displayFile,
          'automations',
          'No automations configured',
          'Add automation definitions under event names like SessionStatusChange, LabelAdd, etc.',
        ),
      )
    }
    // Goes by the names in the text: one that the parsed config left out or renamed could not be
    // reported from there.
    for (const event of Object.keys(readAutomations(text))) {
      if (setsOffAutomations(event)) continue
      const message = `The event '${event}' sets nothing off: its automations never run`
      const suggestion = `Use one of ${APP_EVENTS.join(', ')}`
      issues.push(warningIssue(displayFile, `automations.${event}`, message, suggestion))
    }
    for (const alias of Object.keys(readAutomations(text))) {
      const current = DEPRECATED_EVENT_ALIASES.get(alias)
      if (!current) continue
      issues.push(
        warningIssue(
          displayFile,
          `automations.${alias}`,
          `Event '${alias}' has been renamed to '${current}'. The old name still works but is deprecated.`,
          `Rename '${alias}' to '${current}' in your config`,
        ),
      )
    }
    return [...issues, ...runMatcherSemanticValidations(config, displayFile)]
  })
}

/** The automations as they are written, under the names that the file gives the events. */
function readAutomations(text: string): Record<string, AutomationMatcher[]> {
  // The cast checks nothing. Callers must have had the text checked against the schema before they
  // rely on the matchers' shape.
  return (safeJsonParse(text) as Partial<AutomationsConfig>).automations ?? {}
}

export function validateAutomations(workspaceRoot: string): ValidationResult {
  return checkFile(
    resolveAutomationsConfigPath(workspaceRoot),
    AUTOMATIONS_CONFIG_FILE,
    warningIssue(
      AUTOMATIONS_CONFIG_FILE,
      '',
      'No automations configuration found (no automations configured)',
    ),
    (text) => {
      const result = validateAutomationsContent(text)
      // The lookups go through `actions` and `labels` without checking them, so they need a file
      // of the right shape. Missing labels or models therefore show up only once the errors here
      // are gone.
      if (!result.valid) return result
      return mergeResults([result, resultOfIssues(checkReferences(readAutomations(text), workspaceRoot))])
    },
  )
}

/** Whether the labels, connections and models that the automations name exist. */
function checkReferences(
  automations: Record<string, AutomationMatcher[]>,
  workspaceRoot: string,
): ValidationIssue[] {
  // Stands outside the `try`, so that what was found before a lookup failed is still given back.
  const issues: ValidationIssue[] = []
  try {
    const labelIds = new Set(listLabelsFlat(workspaceRoot).map((label) => label.id))
    for (const [event, matchers] of Object.entries(automations)) {
      for (const [index, matcher] of matchers.entries()) {
        const path = `automations.${event}[${index}]`
        // An entry may carry more than the ID, as `nowhere::1` does, so the ID is taken out before
        // it is compared.
        for (const id of (matcher.labels ?? []).map(extractLabelId)) {
          if (labelIds.has(id)) continue
          issues.push(
            warningIssue(
              AUTOMATIONS_CONFIG_FILE,
              `${path}.labels`,
              `Label "${id}" does not exist in workspace`,
              'Create this label in labels/config.json or use an existing label ID',
            ),
          )
        }
        for (const action of matcher.actions) {
          // The path ends at `actions` without an index: two prompts of one matcher report under
          // the same path, and the message tells them apart.
          if (action.type === 'prompt') issues.push(...checkModel(action as PromptAction, `${path}.actions`))
        }
      }
    }
  } catch {
    // What could not be looked up is no fault of the automations.
  }
  return issues
}

/**
 * A model is checked only against a connection that the action names itself; without one, even an
 * odd model name passes. A missing connection is an error and ends the check, while a model that
 * isn't found is just a warning.
 */
function checkModel({ llmConnection, model }: PromptAction, path: string): ValidationIssue[] {
  if (!llmConnection) return []
  const connection = getLlmConnection(llmConnection)
  if (!connection) {
    return [
      errorIssue(
        AUTOMATIONS_CONFIG_FILE,
        path,
        `LLM connection "${llmConnection}" not found in config`,
        'Check the connection slug in AI Settings or config.json',
      ),
    ]
  }
  if (!model) return []
  // The connection's own list goes before that of its provider. An empty list counts as none.
  const models = connection.models?.length ? connection.models : getModelsByProvider(connection.providerType)
  const ids = models.map((entry) => (typeof entry === 'string' ? entry : entry.id))
  // Part of an ID is enough, in any case: `CODER` fits `big-coder-2`. It doesn't work the other
  // way round, so a name longer than the ID is reported.
  if (ids.some((id) => id.toLowerCase().includes(model.toLowerCase()))) return []
  // With seven models the first five are listed, followed by `, ... (7 total)`; with five or fewer
  // nothing is added.
  const more = ids.length > 5 ? `, ... (${ids.length} total)` : ''
  return [
    warningIssue(
      AUTOMATIONS_CONFIG_FILE,
      path,
      `Model "${model}" may not be available on connection "${llmConnection}" (${connection.providerType})`,
      `Available models: ${ids.slice(0, 5).join(', ')}${more}`,
    ),
  ]
}
