/*
 * Keeps themes as JSON in the user's config folder: one `theme.json` with overrides, and a
 * `themes` folder of presets. Listing the presets first seeds that folder from the shipped
 * resources, then loads each file by its id and embeds its background image. Loading a single
 * preset doesn't seed, so the folder must have been filled before. Seeding and resetting share one
 * install step, and failures in reading or seeding end in a warning, null or an empty list rather
 * than an exception.
 */
import { readRegularFileSync } from '../../utils/regular-files'
import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { getMimeType } from '../../utils/file-attachments'
import { atomicWriteFileSync, readJsonFileSync } from '../../utils/json-files'
import { readTextIfPresent, replaceStoredJson, setDamagedAside } from '../../utils/stored-json'
import { getBundledAssetsDir } from '../../utils/shipped-resources'
import type { PresetTheme, ThemeFile, ThemeOverrides } from './themes'
import { getConfigDir } from '../user-folder'
import { isValidThemeFile } from '../validation/validate-theme'

const log = createLogger('themes')

export function getAppThemePath(): string {
  return join(getConfigDir(), 'theme.json')
}

export function getAppThemesDir(): string {
  return join(getConfigDir(), 'themes')
}

/** The user's changes to whatever theme is chosen; null when there are none that can be read. */
export function loadAppTheme(): ThemeOverrides | null {
  return readTheme(getAppThemePath())
}

export function saveAppTheme(theme: ThemeOverrides): void {
  mkdirSync(getConfigDir(), { recursive: true })
  replaceStoredJson(getAppThemePath(), theme, isRecord)
}

/**
 * A missing file gives null silently, and one that can't be read or parsed gives null with a
 * warning. JSON of the wrong shape also gives null, so callers can't tell these cases apart.
 */
function readTheme(path: string): ThemeOverrides | null {
  if (!existsSync(path)) return null
  try {
    const theme = readJsonFileSync(path)
    return isRecord(theme) ? theme : null
  } catch (error) {
    log.warn(`Could not read ${path}:`, error)
    return null
  }
}

/**
 * Keyed by folder rather than a single flag, so a changed config folder is seeded too.
 */
const seededFolders = new Set<string>()

/**
 * Copies the shipped presets that the user's folder lacks, once in the life of the process. A preset that the user
 * edited stays; one that can't be used is set aside for the shipped one.
 */
export function ensurePresetThemes(): void {
  const folder = getAppThemesDir()
  if (seededFolders.has(folder)) return
  // Marked before the work, so a failed attempt isn't repeated on every listing.
  seededFolders.add(folder)
  try {
    mkdirSync(folder, { recursive: true })
    const shipped = getBundledAssetsDir('themes')
    if (!shipped) return
    for (const name of listThemeFiles(shipped)) {
      // A missing file counts as not valid here, so this one check covers both absent and damaged
      // presets.
      if (!isValidThemeFile(join(folder, name))) installPreset(join(shipped, name), join(folder, name))
    }
  } catch (error) {
    log.warn('Could not install the preset themes:', error)
  }
}

function listThemeFiles(folder: string): string[] {
  return readdirSync(folder).filter((name) => name.endsWith('.json'))
}

function installPreset(shipped: string, path: string): void {
  // Read first: if the shipped file is missing, this throws while the user's file is still
  // untouched.
  const text = readRegularFileSync(shipped).toString()
  // Only a present but unusable file is set aside. A valid one, as in a reset, is simply
  // overwritten.
  if (readTextIfPresent(path) !== undefined && !isValidThemeFile(path)) setDamagedAside(path)
  atomicWriteFileSync(path, text)
}

/** In display order. */
export function loadPresetThemes(): PresetTheme[] {
  ensurePresetThemes()
  let names: string[]
  try {
    names = listThemeFiles(getAppThemesDir())
  } catch {
    return []
  }
  // The cast in `loadPresetTheme` doesn't prove that a name exists, hence the id as a fallback.
  const label = ({ id, theme }: PresetTheme): string => theme.name || id
  // Files that can't be read drop out through the empty array. When `b` is the default, the first
  // difference is 1 and puts it ahead of `a`; between two others it is 0 and the labels decide.
  return names
    .flatMap((name) => loadPresetTheme(basename(name, '.json')) ?? [])
    .sort(
      (a, b) => Number(b.id === 'default') - Number(a.id === 'default') || label(a).localeCompare(label(b)),
    )
}

export function loadPresetTheme(id: string): PresetTheme | null {
  // The id becomes part of a path, so separators and dot names are refused before anything is
  // joined.
  if (!isPlainFileName(id)) return null
  const path = join(getAppThemesDir(), `${id}.json`)
  const theme = readTheme(path) as ThemeFile | null
  return theme && { id, path, theme: resolveThemeBackgroundImage(theme, path) }
}

/** Puts the shipped preset back in place of the user's. */
export function resetPresetTheme(id: string): boolean {
  const folder = getBundledAssetsDir('themes')
  if (!folder || !isPlainFileName(id)) return false
  try {
    mkdirSync(getAppThemesDir(), { recursive: true })
    installPreset(join(folder, `${id}.json`), join(getAppThemesDir(), `${id}.json`))
    return true
  } catch {
    return false
  }
}

function isPlainFileName(id: string): boolean {
  return !/[/\\]/.test(id) && id !== '.' && id !== '..'
}

/** Puts an image that lies beside the theme file into the theme itself, since pages can't read files. */
export function resolveThemeBackgroundImage<T extends ThemeOverrides>(theme: T, themePath: string): T {
  const { backgroundImage } = theme
  // A value that starts with a scheme, such as `data:` or `https:`, is already usable by a page
  // and stays as it is.
  if (!backgroundImage || /^[a-z][a-z0-9+.-]*:/i.test(backgroundImage)) return theme
  // Relative to the theme file's folder, not to the working directory.
  const path = join(dirname(themePath), backgroundImage)
  if (!existsSync(path)) {
    console.warn(`Theme background image not found: ${path}`)
    return theme
  }
  try {
    // A copy, so the theme passed in keeps its file name.
    return {
      ...theme,
      backgroundImage: `data:${getMimeType(path)};base64,${readRegularFileSync(path).toString('base64')}`,
    }
  } catch (error) {
    console.warn(`Failed to read theme background image: ${path}`, error)
    return theme
  }
}
