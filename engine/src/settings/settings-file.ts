import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { keepGoodCopy } from '@lumet/shared/utils/good-copy'
import { atomicWriteFileSync, safeJsonParse } from '@lumet/shared/utils/json-files'
import { expandPath } from '@lumet/shared/utils/paths'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { isAbsolute, join, resolve } from 'node:path'
import { listPlacesOf } from './known-homes'

export type Settings = Record<string, unknown>
export type SettingsScope = 'user' | 'workspace'

/** A missing or misshapen member reads as an empty record, so that callers can look into it. */
export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

export function getSettingsPath(scope: SettingsScope, cwd: string): string {
  return scope === 'user' ? join(getOrvanConfigDir(), 'settings.json') : join(cwd, '.orvan', 'settings.json')
}

/**
 * Fails for a damaged file: written over, one misplaced comma would cost the user all settings. So would one that is
 * only locked, or out of reach, for a moment.
 */
function readFile(path: string): Settings {
  let text: string | undefined
  try {
    text = readTextIfPresent(path)
  } catch (error) {
    throw new Error(`${path} can't be read now, try again later: ${errorText(error)}`, { cause: error })
  }
  if (text === undefined) return {}
  try {
    return asRecord(safeJsonParse(text))
  } catch {
    throw new Error(`${path} is not valid JSON. Please mend or remove it, then try again.`)
  }
}

/** Read anew for each use, since the app edits the user's file as well. */
export function readSettings(scope: SettingsScope, cwd: string): Settings {
  try {
    return readFile(getSettingsPath(scope, cwd))
  } catch (error) {
    console.error('Ignoring settings:', (error as Error).message)
    return {}
  }
}

/** For whoever shows the settings: a damaged file must not look like an empty one. */
export function requireReadableSettings(cwd: string): void {
  readFile(getSettingsPath('user', cwd))
  if (isWorkspaceKnown(cwd)) readFile(getSettingsPath('workspace', cwd))
}

/** Changes the file in one step and keeps whatever in it this engine does not know. The app changes it too. */
export function updateSettings(
  scope: SettingsScope,
  cwd: string,
  change: (settings: Settings) => void,
): void {
  const path = getSettingsPath(scope, cwd)
  withFileLockSync(path, () => {
    const isNew = isAbsent(path)
    const settings = readFile(path)
    const isTrusted = scope === 'workspace' && (isNew || isContentTrusted(cwd, settings))
    change(settings)
    // The user's file holds keys, also where it was begun by hand, for everybody to read.
    const mode = scope === 'user' ? 0o600 : undefined
    const text = `${JSON.stringify(settings, null, 2)}\n`
    atomicWriteFileSync(path, text, { mode })
    if (scope === 'user') keepGoodCopy(path, text)
    if (isTrusted) trustContent(cwd, settings)
  })
}

/** Folders that the user listed by hand, and the content that was last stored here of others. */
function readTrust(cwd: string): { isListed: boolean; seen: unknown } {
  const { trustedFolders, trustedSettings } = asRecord(readSettings('user', '').security)
  const places = listPlacesOf(resolve(cwd))
  const seen = asRecord(trustedSettings)
  const seenAt = places.find((place) => Object.hasOwn(seen, place))
  return {
    isListed:
      Array.isArray(trustedFolders) && trustedFolders.some((entry) => places.includes(readFolder(entry))),
    seen: seenAt === undefined ? undefined : seen[seenAt],
  }
}

/** People write `~` and a last slash, too. A relative one would be another folder for each process. */
function readFolder(entry: unknown): string {
  const isWhole = typeof entry === 'string' && (isAbsolute(entry) || /^~[/\\]/.test(entry))
  return isWhole ? resolve(expandPath(entry)) : ''
}

/** However the file is formatted. */
const digestOf = (settings: Settings) => createHash('sha256').update(JSON.stringify(settings)).digest('hex')

export function isContentTrusted(cwd: string, settings: Settings): boolean {
  const { isListed, seen } = readTrust(cwd)
  return isListed || seen === digestOf(settings)
}

function trustContent(cwd: string, content: Settings) {
  if (isContentTrusted(cwd, content)) return
  updateSettings('user', cwd, (settings) => {
    const security = asRecord(settings.security)
    const trustedSettings = { ...asRecord(security.trustedSettings), [resolve(cwd)]: digestOf(content) }
    settings.security = { ...security, trustedSettings }
  })
}

/**
 * A folder that came from elsewhere may bring settings that start programs or allow everything, and so may each later
 * change from there. So its file counts only as the user left it here, or when the user lists the folder in
 * `security.trustedFolders` of the own settings.
 */
export function isWorkspaceTrusted(cwd: string): boolean {
  return (
    !existsSync(getSettingsPath('workspace', cwd)) || isContentTrusted(cwd, readSettings('workspace', cwd))
  )
}

/** Whether the user has ever trusted settings there: then a damaged file may hide what they forbid. */
function isWorkspaceKnown(cwd: string): boolean {
  const { isListed, seen } = readTrust(cwd)
  return isListed || seen !== undefined
}

function mergeValues(user: unknown, workspace: unknown): unknown {
  if (Array.isArray(user) && Array.isArray(workspace))
    return [...(user as unknown[]), ...(workspace as unknown[])]
  if (!isRecord(user) || !isRecord(workspace)) return workspace
  const merged = { ...user }
  for (const [key, value] of Object.entries(workspace)) {
    merged[key] = key in merged ? mergeValues(merged[key], value) : value
  }
  return merged
}

/** The settings in force, file by file: the user's, and the workspace's when they are trusted. */
export function readSettingsInForce(cwd: string): { user: Settings; workspace: Settings } {
  const workspace = isWorkspaceTrusted(cwd) ? readSettings('workspace', cwd) : {}
  return { user: readSettings('user', cwd), workspace }
}

/** The settings in force: the workspace's over the user's, lists one after the other. */
export function readMergedSettings(cwd: string): Settings {
  const { user, workspace } = readSettingsInForce(cwd)
  const merged = mergeValues(user, workspace) as Settings
  // How much the agent may do alone is the user's own choice, in every folder.
  const approvalMode = asRecord(user.tools).approvalMode
  if (approvalMode !== undefined) merged.tools = { ...asRecord(merged.tools), approvalMode }
  return merged
}
