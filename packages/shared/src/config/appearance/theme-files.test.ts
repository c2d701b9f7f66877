import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { setBundledAssetsRoot } from '../../utils/shipped-resources'
import {
  ensurePresetThemes,
  getAppThemesDir,
  loadAppTheme,
  loadPresetTheme,
  loadPresetThemes,
  resetPresetTheme,
  saveAppTheme,
} from './theme-files'
import { DEFAULT_THEME } from './themes'
import { validateThemeContent } from '../validation/validate-theme'

let shipped: string

beforeEach(() => {
  // The store seeds each config folder once per process, so a test that reused a folder would get
  // no presets installed.
  const root = mkdtempSync(join(tmpdir(), 'themes-'))
  process.env.LUMET_CONFIG_DIR = join(root, 'config')
  shipped = join(root, 'resources', 'themes')
  mkdirSync(shipped, { recursive: true })
  setBundledAssetsRoot(root)
})

const write = (folder: string, id: string, theme: object | string): void => {
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, `${id}.json`), typeof theme === 'string' ? theme : JSON.stringify(theme))
}

test('an edited preset stays, a damaged one is set aside for the shipped one, and reset brings that back', () => {
  for (const id of ['default', 'edited', 'damaged']) write(shipped, id, { name: `The ${id}`, accent: 'blue' })
  write(getAppThemesDir(), 'edited', { name: 'A', accent: 'red' })
  write(getAppThemesDir(), 'damaged', '{"name": "mi')
  write(getAppThemesDir(), 'own', { accent: 'green' })
  // The default comes first though its label is "The default"; the rest sort by label: "A", then
  // "own", which has no name and goes by its id, then "The damaged".
  expect(loadPresetThemes().map(({ id }) => id)).toEqual(['default', 'edited', 'own', 'damaged'])
  expect(readFileSync(join(getAppThemesDir(), 'damaged.json.damaged'), 'utf8')).toBe('{"name": "mi')

  expect(resetPresetTheme('edited')).toBe(true)
  expect(loadPresetTheme('edited')?.theme.accent).toBe('blue')
  // No shipped file bears this id, so the reset fails before it touches the user's file.
  expect(resetPresetTheme('own')).toBe(false)

  write(shipped, 'late', { name: 'Late', accent: 'blue' })
  ensurePresetThemes()
  // The folder was already seeded by the first load, so a preset shipped later isn't copied in the
  // same process.
  expect(loadPresetTheme('late')).toBeNull()
})

test('an image beside the theme comes with it, and no id leads out of the folder', () => {
  write(getAppThemesDir(), 'scene', { name: 'S', mode: 'scenic', backgroundImage: 'a.JPG' })
  writeFileSync(join(getAppThemesDir(), 'a.JPG'), 'abc')
  expect(loadPresetTheme('scene')?.theme.backgroundImage).toBe('data:image/jpeg;base64,YWJj')

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  write(getAppThemesDir(), 'scene', { name: 'S', backgroundImage: 'gone.png' })
  expect(loadPresetTheme('scene')?.theme.backgroundImage).toBe('gone.png')
  expect(warn).toHaveBeenCalledOnce()

  expect(loadAppTheme()).toBeNull()
  saveAppTheme({ accent: 'red' })
  expect(loadAppTheme()).toEqual({ accent: 'red' })
  // The file lies just above the themes folder, so `../theme` below would reach a readable theme
  // if the id weren't refused.
  expect(existsSync(join(getAppThemesDir(), '..', 'theme.json'))).toBe(true)
  expect(loadPresetTheme('../theme')).toBeNull()
})

test('the shipped presets are sound, and the default one has the colours that the app falls back on', () => {
  const folder = join(import.meta.dirname, '../../../../../resources/themes')
  for (const name of readdirSync(folder)) {
    expect(validateThemeContent(readFileSync(join(folder, name), 'utf8'), name).errors).toEqual([])
  }
  // Extra keys such as the name may differ; only the colours must match.
  expect(JSON.parse(readFileSync(join(folder, 'default.json'), 'utf8'))).toMatchObject(DEFAULT_THEME)
})
