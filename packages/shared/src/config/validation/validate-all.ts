/*
 * Runs the config validators one after another and merges their results into one. The app's own
 * files are checked on each call, while each of the two roots switches on its own group of checks
 * and skips it when left out.
 */
import { validateAutomations } from '../../automations/validate-automations'
import { validateConfig } from './validate-global-config'
import { validateLabels } from './validate-labels'
import { validateAllPermissions } from './validate-permissions'
import { validatePreferences } from './validate-preferences'
import { validateAllSkills } from './validate-skill'
import { validateAllSources } from './validate-source'
import { validateStatuses } from './validate-statuses'
import { validateToolIcons } from './validate-tool-icons'
import { mergeResults } from './validation-result'
import type { ValidationResult } from './validation-types'

/** Checks the app's own files and those of the workspaces given: the sources of one, all the rest of the other. */
export function validateAll(sourcesRoot?: string, workspaceRoot?: string): ValidationResult {
  // Holds functions, not results, so nothing is checked until the last line calls them. The order
  // here is the order in which mergeResults receives the results.
  const checks = [
    validateConfig,
    validatePreferences,
    validateToolIcons,
    ...(sourcesRoot ? [() => validateAllSources(sourcesRoot)] : []),
    ...(workspaceRoot
      ? [
          validateAllSkills,
          validateStatuses,
          validateLabels,
          validateAutomations,
          validateAllPermissions,
        ].map((check) => () => check(workspaceRoot))
      : []),
  ]
  return mergeResults(checks.map((check) => check()))
}
