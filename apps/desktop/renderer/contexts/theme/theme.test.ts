/*
 * Checks two things in tables of cases: which appearance follows from a preset and a chosen mode,
 * and what loading a preset yields when the desktop bridge answers, stays empty, fails or does not
 * know the theme. The comparison of objects is partial, so a row names just the fields it cares
 * about.
 */
import type { ThemeFile } from '@lumet/shared/config/appearance/themes'
import { afterEach, expect, test, vi } from 'vitest'
import { getAppearance, type Brightness } from './appearance'
import { loadPreset } from './load-preset'

afterEach(() => vi.unstubAllGlobals())

/**
 * The two names differ, so the expected highlighter theme shows which side was picked: a preset
 * that supports only 'dark' gives 'night' even when the chosen mode is 'light'.
 */
const syntaxTheme = { light: 'day', dark: 'night' }

test.each<[string, Partial<ThemeFile> | null, Brightness, object]>([
  ['no preset', null, 'light', { isDark: false, highlighterTheme: 'github-light' }],
  ['a preset', { syntaxTheme }, 'dark', { isDark: true, highlighterTheme: 'night' }],
  [
    'a preset that is only dark',
    { syntaxTheme, supportedModes: ['dark'] },
    'light',
    { isDark: true, highlighterTheme: 'night' },
  ],
  [
    'a preset that is only light',
    { syntaxTheme, supportedModes: ['light'] },
    'dark',
    { isDark: true, highlighterTheme: 'day' },
  ],
  ['a picture', { mode: 'scenic', backgroundImage: 'data:,' }, 'light', { isDark: true, isScenic: true }],
  ['a missing picture', { mode: 'scenic' }, 'light', { isDark: false, isScenic: false }],
])('%s in the chosen mode', (_name, preset, mode, appearance) => {
  // A null preset must reach the function as null, so the required name is added to real presets
  // alone.
  expect(getAppearance(preset && { name: 'Theme', ...preset }, mode)).toMatchObject(appearance)
})

test.each([
  ['an answer', () => Promise.resolve({ theme: { name: 'Own' } }), 'dracula', 'Own', 'ipc', null],
  [
    'no answer',
    () => Promise.resolve(null),
    'dracula',
    'Dracula',
    'fallback',
    /not returned by IPC for "dracula"\.$/,
  ],
  [
    'a failure',
    () => Promise.reject(new Error('gone')),
    'dracula',
    'Dracula',
    'fallback',
    /"dracula": gone\.$/,
  ],
  ['an unknown theme', () => Promise.resolve(null), 'nothing', undefined, 'none', /"nothing"/],
])('a preset is loaded with %s', async (_name, loadPresetTheme, id, name, resolvedFrom, reason) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The bridge is looked up on `window`, so each case puts its own answer there, and `afterEach`
  // takes it away again.
  vi.stubGlobal('window', { desktopApi: { loadPresetTheme } })
  const loaded = await loadPreset(id)
  expect(loaded).toMatchObject({ resolvedFrom })
  expect(loaded.preset?.name).toBe(name)
  if (reason) expect(loaded.error).toMatch(reason)
  else expect(loaded.error).toBeNull()
})
