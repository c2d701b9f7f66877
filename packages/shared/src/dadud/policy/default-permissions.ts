import { debug } from '@lumet/core/scoped-logger'
import { copyFileSync, existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { isValidPermissionsFile } from '../../config/validation/validate-permissions'
import { atomicWriteFileSync, moveAsideSync, readJsonFileSync } from '../../utils/json-files'
import { getBundledAssetsDir } from '../../utils/shipped-resources'
import { getAppPermissionsDir, patternText, type PermissionsConfigFile } from './permission-file'

const FILE_NAME = 'default.json'
const FIRST_VERSION = '2000-01-01'

/** Rules that came with earlier versions, and let pass what runs a project's own programs or options. */
const WITHDRAWN = [
  '^(node|npm|pnpm|yarn|python|python3|pip|pip3|uv|java|go|cargo|rustc|ruby|php|psql|dbt|docker|gcc|make|cmake) --version$',
  '^sed -n [0-9]+(,([0-9]+|\\$))?p( [^- ][^ ]*)*$',
]

/** Installs the rules that come with the app, or adds the new ones of them to what the user has. */
export function ensureDefaultPermissions(): void {
  const folder = getAppPermissionsDir()
  mkdirSync(folder, { recursive: true })
  const shippedFolder = getBundledAssetsDir('permissions')
  if (!shippedFolder || !existsSync(join(shippedFolder, FILE_NAME))) return
  const shippedPath = join(shippedFolder, FILE_NAME)
  const path = join(folder, FILE_NAME)
  try {
    if (existsSync(path)) {
      if (isValidPermissionsFile(path)) return upgrade(path, shippedPath)
      // Somebody may want to rescue their own rules from it.
      debug(`[Permissions] Moved an unusable ${FILE_NAME} to ${moveAsideSync(path)}`)
    }
    copyFileSync(shippedPath, path)
    debug(`[Permissions] Installed ${FILE_NAME}`)
  } catch (error) {
    debug(`[Permissions] Error installing ${FILE_NAME}:`, error)
  }
}

function upgrade(path: string, shippedPath: string): void {
  const installed = readJsonFileSync(path) as PermissionsConfigFile
  const shipped = readJsonFileSync(shippedPath) as PermissionsConfigFile
  const [before, now] = [installed, shipped].map(({ version }) => version || FIRST_VERSION) as [
    string,
    string,
  ]
  if (now <= before) return
  atomicWriteFileSync(path, `${JSON.stringify(migratePermissions(installed, shipped), null, 2)}\n`)
  debug(`[Permissions] Migrated from ${before} to ${now}`)
}

/** What is installed stays as it is, and comes first; only what the app itself has withdrawn goes. */
export function migratePermissions(
  installed: PermissionsConfigFile,
  shipped: PermissionsConfigFile,
): PermissionsConfigFile {
  const kept = installed.allowedBashPatterns?.filter((entry) => !WITHDRAWN.includes(patternText(entry)))
  return {
    ...installed,
    version: shipped.version,
    allowedBashPatterns: addNew(kept, shipped.allowedBashPatterns, patternText),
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
