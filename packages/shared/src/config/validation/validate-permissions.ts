/*
 * Checks permission files on three levels: the app's default, the workspace's and one for each
 * source. Each file goes through validatePermissionsContent, where the schema is joined by
 * validatePermissionsConfig, whose messages are turned into errors. validateAllPermissions gathers
 * the three levels into one result. A level without a file gives a warning, not an error.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  getAppPermissionsDir,
  getSourcePermissionsPath,
  getWorkspacePermissionsPath,
  PermissionsConfigSchema,
  validatePermissionsConfig,
} from '../../dadud/policy/permission-file'
import { SOURCE_SLUG_REGEX } from '../../sources/source-slug'
import { getWorkspaceSourcesPath } from '../workspaces/workspace-paths'
import { checkFile, checkJsonText, listFolderNames, reasonOf } from './check-file'
import { errorIssue, mergeResults, resultOfIssues, warningIssue } from './validation-result'
import type { ValidationResult } from './validation-types'

export function validatePermissionsContent(text: string, displayFile = 'permissions.json'): ValidationResult {
  // The part of a message before its first colon becomes the issue's path, and the whole message
  // stays as the text: 'a.b: bad' is placed at `a.b`. Messages from validatePermissionsConfig
  // therefore have to start with the path and a colon.
  return checkJsonText(text, displayFile, PermissionsConfigSchema, (config) =>
    validatePermissionsConfig(config).map((message) =>
      errorIssue(displayFile, message.slice(0, message.indexOf(':')), message),
    ),
  )
}

/** Raises when the file can't be read now: it may be in order all the same. */
export function isValidPermissionsFile(path: string): boolean {
  return validatePermissionsContent(readFileSync(path, 'utf8')).valid
}

function validatePermissionsFile(path: string, displayFile: string): ValidationResult {
  return checkFile(
    path,
    displayFile,
    warningIssue(displayFile, '', 'Permissions file does not exist (using defaults)'),
    (text) => validatePermissionsContent(text, displayFile),
  )
}

function validateDefaultPermissions(): ValidationResult {
  // The displayed name is fixed text and doesn't follow the folder that getAppPermissionsDir
  // returns.
  return validatePermissionsFile(join(getAppPermissionsDir(), 'default.json'), 'permissions/default.json')
}

function validateWorkspacePermissions(workspaceRoot: string): ValidationResult {
  return validatePermissionsFile(getWorkspacePermissionsPath(workspaceRoot), 'permissions.json')
}

function getSourcePermissionsValidationFile(slug: string): string {
  // A malformed slug is kept out of the displayed path: `../x` shows as
  // `sources/<invalid>/permissions.json`.
  return SOURCE_SLUG_REGEX.test(slug)
    ? `sources/${slug}/permissions.json`
    : 'sources/<invalid>/permissions.json'
}

export function validateSourcePermissions(workspaceRoot: string, sourceSlug: string): ValidationResult {
  const file = getSourcePermissionsValidationFile(sourceSlug)
  let path: string
  // A throw while the path is worked out becomes an error issue, so the caller gets a result to
  // merge instead of an exception.
  try {
    path = getSourcePermissionsPath(workspaceRoot, sourceSlug)
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', reasonOf(error))])
  }
  return validatePermissionsFile(path, file)
}

export function validateAllPermissions(workspaceRoot: string): ValidationResult {
  const sources = getWorkspaceSourcesPath(workspaceRoot)
  // Without a sources folder the list is empty, and the default and workspace files are still
  // checked.
  const names = existsSync(sources) ? listFolderNames(sources) : []
  return mergeResults([
    validateDefaultPermissions(),
    validateWorkspacePermissions(workspaceRoot),
    ...names.map((name) =>
      SOURCE_SLUG_REGEX.test(name)
        ? validateSourcePermissions(workspaceRoot, name)
        : resultOfIssues([
            warningIssue(
              `sources/${name}/permissions.json`,
              '',
              `Source '${name}' has invalid slug format, skipping permissions validation`,
            ),
          ]),
    ),
  ])
}
