import { debug } from '@lumet/core/scoped-logger'
import { copyFileSync, existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { atomicWriteFileSync, moveAsideSync, readJsonFileSync, safeJsonParse } from '../../utils/json-files'
import { getBundledAssetsDir } from '../../utils/shipped-resources'
import {
  getAppPermissionsDir,
  patternText,
  PermissionsConfigSchema,
  validatePermissionsConfig,
  type PermissionsConfigFile,
} from './permission-file'

const FILE_NAME = 'default.json'
const FIRST_VERSION = '2000-01-01'

/** Installs the rules that come with the app, or adds the new ones of them to what the user has. */
export function ensureDefaultPermissions(): void {
  const folder = getAppPermissionsDir()
  mkdirSync(folder, { recursive: true })
  const shippedFolder = getBundledAssetsDir('permissions')
  if (!shippedFolder || !existsSync(join(shippedFolder, FILE_NAME))) return
  const shippedPath = join(shippedFolder, FILE_NAME)
  const path = join(folder, FILE_NAME)
  try {
    const installed = existsSync(path) ? readUsable(path) : undefined
    if (installed) return upgrade(path, installed, readJsonFileSync(shippedPath) as PermissionsConfigFile)
    // Somebody may want to rescue their own rules from it.
    if (existsSync(path)) debug(`[Permissions] Moved an unusable ${FILE_NAME} to ${moveAsideSync(path)}`)
    copyFileSync(shippedPath, path)
    debug(`[Permissions] Installed ${FILE_NAME}`)
  } catch (error) {
    debug(`[Permissions] Error installing ${FILE_NAME}:`, error)
  }
}

/** With all its fields, also those that no rule knows. */
function readUsable(path: string): PermissionsConfigFile | undefined {
  // A file that can't be read now may be readable again.
  const text = readFileSync(path, 'utf8')
  try {
    const file = safeJsonParse(text)
    const { success, data } = PermissionsConfigSchema.safeParse(file)
    return success && validatePermissionsConfig(data).length === 0
      ? (file as PermissionsConfigFile)
      : undefined
  } catch {
    return undefined
  }
}

function upgrade(path: string, installed: PermissionsConfigFile, shipped: PermissionsConfigFile): void {
  const [before, now] = [installed, shipped].map(({ version }) => version || FIRST_VERSION) as [
    string,
    string,
  ]
  if (now <= before) return
  atomicWriteFileSync(path, `${JSON.stringify(migratePermissions(installed, shipped), null, 2)}\n`)
  debug(`[Permissions] Migrated from ${before} to ${now}`)
}

/** What is installed stays as it is, and comes first. */
export function migratePermissions(
  installed: PermissionsConfigFile,
  shipped: PermissionsConfigFile,
): PermissionsConfigFile {
  return {
    ...installed,
    version: shipped.version,
    allowedBashPatterns: addNew(installed.allowedBashPatterns, shipped.allowedBashPatterns, patternText),
    allowedMcpPatterns: addNew(installed.allowedMcpPatterns, shipped.allowedMcpPatterns, patternText),
    blockedCommandHints: addNew(
      installed.blockedCommandHints,
      shipped.blockedCommandHints,
      ({ command, whenNotMatching = '', reason }) => `${command}::${whenNotMatching}::${reason}`,
    ),
  }
}

function addNew<T>(installed: T[] = [], shipped: T[] = [], keyOf: (entry: T) => string): T[] {
  const known = new Set(installed.map(keyOf))
  return [...installed, ...shipped.filter((entry) => !known.has(keyOf(entry)))]
}
