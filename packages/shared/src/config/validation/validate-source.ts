/*
 * Checks source configs against one schema in three forms: a parsed value, a text and a folder on
 * disk. The first two report under the bare file name, the folder check under a path that includes
 * the slug. validateSource goes step by step from path to folder, file and JSON, and returns at
 * the first that fails, since each step needs the one before. validateAllSources runs it for the
 * well-named folders of a workspace and merges the results.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { FolderSourceConfigSchema } from '../../sources/source-config-schema'
import { getSourcePath } from '../../sources/source-paths'
import { SOURCE_SLUG_REGEX } from '../../sources/source-slug'
import { readJsonFileSync } from '../../utils/json-files'
import { getWorkspaceSourcesPath } from '../workspaces/workspace-paths'
import { checkJsonText, checkValue, listFolderNames, reasonOf } from './check-file'
import { errorIssue, mergeResults, resultOfIssues, warningIssue } from './validation-result'
import type { ValidationResult } from './validation-types'

// The checks of a record name its file without the folder: a record may have none yet.
const FILE = 'config.json'

export function validateSourceConfig(config: unknown): ValidationResult {
  return checkValue(config, FILE, FolderSourceConfigSchema)
}

export function validateSourceConfigContent(text: string): ValidationResult {
  return checkJsonText(text, FILE, FolderSourceConfigSchema)
}

function getSourceValidationFile(slug: string): string {
  // The placeholder keeps a malformed slug out of the file name of an issue.
  return SOURCE_SLUG_REGEX.test(slug) ? `sources/${slug}/config.json` : 'sources/<invalid>/config.json'
}

export function validateSource(workspaceRoot: string, slug: string): ValidationResult {
  const file = getSourceValidationFile(slug)
  let folder: string
  try {
    // The path lookup may throw, and that becomes an error issue under the name chosen above.
    folder = getSourcePath(workspaceRoot, slug)
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', reasonOf(error))])
  }
  if (!existsSync(folder)) {
    return resultOfIssues([errorIssue(file, '', `Source folder '${slug}' does not exist`)])
  }
  const configPath = join(folder, 'config.json')
  // Tested apart from the read below, so that a missing file gets its own message and suggestion
  // instead of being reported as invalid JSON.
  if (!existsSync(configPath)) {
    return resultOfIssues([
      errorIssue(file, '', 'config.json not found', 'Create a config.json file in the source folder'),
    ])
  }
  let config: unknown
  try {
    config = readJsonFileSync(configPath)
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', `Invalid JSON: ${reasonOf(error)}`)])
  }
  const result = checkValue(config, file, FolderSourceConfigSchema)
  // The guide is only recommended, so its absence adds a warning beside the schema's result. A
  // config that breaks the schema still gets this warning, while one that can't be parsed has
  // already returned.
  if (existsSync(join(folder, 'guide.md'))) return result
  const guideIssue = warningIssue(
    `sources/${slug}/guide.md`,
    '',
    'guide.md not found (recommended for usage guidelines)',
  )
  return mergeResults([result, resultOfIssues([guideIssue])])
}

export function validateAllSources(workspaceRoot: string): ValidationResult {
  const folder = getWorkspaceSourcesPath(workspaceRoot)
  if (!existsSync(folder)) {
    return resultOfIssues([
      warningIssue('sources/', '', 'Sources directory does not exist (no sources configured)'),
    ])
  }
  const names = listFolderNames(folder)
  if (names.length === 0) return resultOfIssues([warningIssue('sources/', '', 'No sources configured')])
  // Only names that pass the slug pattern reach validateSource from here, so its `<invalid>` name
  // serves direct callers. The others give a warning and don't stop the rest.
  return mergeResults(
    names.map((name) =>
      SOURCE_SLUG_REGEX.test(name)
        ? validateSource(workspaceRoot, name)
        : resultOfIssues([
            warningIssue(
              `sources/${name}/config.json`,
              '',
              `Source '${name}' has invalid slug format, skipping source validation`,
            ),
          ]),
    ),
  )
}
