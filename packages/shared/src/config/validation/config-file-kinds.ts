/*
 * Decides from a path which kind of config file it names, and sends the text of such a file to the
 * validator for that kind. The two exported detect functions share one routine and differ in the
 * root and the pattern table: the caller's workspace, or the app's own config folder. Both give
 * null for a path outside the root or one that fits no pattern. The detection they return is then
 * handed to validateConfigFileContent with the text, which the caller supplies.
 */
import { resolve } from 'node:path'
import { AUTOMATIONS_CONFIG_FILE } from '../../automations/automations-path'
import { validateAutomationsContent } from '../../automations/validate-automations'
import { LABEL_CONFIG_FILE } from '../../labels/label-file'
import { STATUS_CONFIG_FILE } from '../../statuses/status-file'
import { normalizePath } from '../../utils/paths'
import { getConfigDir } from '../user-folder'
import { validateLabelsContent } from './validate-labels'
import { validatePermissionsContent } from './validate-permissions'
import { validateSkillContent } from './validate-skill'
import { validateSourceConfigContent } from './validate-source'
import { validateStatusesContent } from './validate-statuses'
import { validateToolIconsContent } from './validate-tool-icons'
import type { ValidationResult } from './validation-types'

export type ConfigFileType =
  'source' | 'skill' | 'statuses' | 'labels' | 'automations' | 'permissions' | 'tool-icons'

export interface ConfigFileDetection {
  type: ConfigFileType
  /** The folder name of the source or skill that the file belongs to. */
  slug?: string
  /**
   * The path below the root, such as `sources/x/config.json`. The patterns are tested against it
   * too.
   */
  displayFile: string
}

/**
 * A capture group, where there is one, becomes the slug. The group takes a single folder name, so
 * `sources/a/b/config.json` fits no pattern.
 */
const WORKSPACE_FILES: [RegExp, ConfigFileType][] = [
  [/^sources\/([^/]+)\/config\.json$/, 'source'],
  [/^skills\/([^/]+)\/SKILL\.md$/, 'skill'],
  [exactly(STATUS_CONFIG_FILE), 'statuses'],
  [exactly(LABEL_CONFIG_FILE), 'labels'],
  [exactly(AUTOMATIONS_CONFIG_FILE), 'automations'],
  [exactly('permissions.json'), 'permissions'],
  [/^sources\/([^/]+)\/permissions\.json$/, 'permissions'],
]

const APP_FILES: [RegExp, ConfigFileType][] = [[exactly('tool-icons/tool-icons.json'), 'tool-icons']]

/**
 * Stays a function declaration: the tables above call it while the module loads, when a const
 * would not be initialised yet.
 */
function exactly(path: string): RegExp {
  // Only dots are escaped, so the path must hold no other character that is special in a regex.
  return new RegExp(`^${path.replaceAll('.', '\\.')}$`)
}

export function detectConfigFileType(filePath: string, workspaceRoot: string): ConfigFileDetection | null {
  return detect(filePath, workspaceRoot, WORKSPACE_FILES)
}

export function detectAppConfigFileType(filePath: string): ConfigFileDetection | null {
  return detect(filePath, getConfigDir(), APP_FILES)
}

function detect(path: string, root: string, kinds: [RegExp, ConfigFileType][]): ConfigFileDetection | null {
  // Resolved first: "sources/x/../../automations.json" is the automations file, and must be checked as such.
  const folder = resolvePath(root).replace(/\/*$/, '/')
  const file = resolvePath(path)
  if (!file.startsWith(folder)) return null
  const displayFile = file.slice(folder.length)
  for (const [pattern, type] of kinds) {
    const match = pattern.exec(displayFile)
    // Without a captured group the spread adds nothing, so the slug key is absent rather than
    // undefined.
    if (match) return { type, ...(match[1] && { slug: match[1] }), displayFile }
  }
  return null
}

function resolvePath(path: string): string {
  // Normalised again afterwards because resolve answers with backslashes on Windows, while the
  // prefix test and the patterns count on forward slashes.
  return normalizePath(resolve(normalizePath(path)))
}

/** Checks the text that the file would have after a write; null means that nothing is asked of such a file. */
export function validateConfigFileContent(
  { type, slug, displayFile }: ConfigFileDetection,
  content: string,
): ValidationResult | null {
  switch (type) {
    case 'source':
      return validateSourceConfigContent(content)
    case 'skill':
      // The skill pattern captures a folder name whenever it matches, so the fallback serves only
      // detections built elsewhere without a slug.
      return validateSkillContent(content, slug ?? 'unknown')
    case 'statuses':
      return validateStatusesContent(content)
    case 'labels':
      return validateLabelsContent(content)
    case 'automations':
      return validateAutomationsContent(content, displayFile)
    case 'permissions':
      return validatePermissionsContent(content, displayFile)
    case 'tool-icons':
      return validateToolIconsContent(content)
    default:
      return null
  }
}
