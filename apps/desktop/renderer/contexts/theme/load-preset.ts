/*
 * Fetches a theme by its id through the desktop API and falls back to the bundled copy when that
 * yields nothing. Failures don't reject: they come back as a result with an error text, with or
 * without a preset.
 */
import { errorText } from '@lumet/core/error-text'
import type { ThemeFile } from '@lumet/shared/config/appearance/themes'

/**
 * "none" with a null error is the built-in look; "none" with an error means that no copy was
 * found. A "fallback" carries both a preset and the reason for it.
 */
export interface LoadedPreset {
  preset: ThemeFile | null
  resolvedFrom: 'none' | 'ipc' | 'fallback'
  /** Why the preset could not be loaded the usual way. */
  error: string | null
}

export const BUILT_IN_LOOK: LoadedPreset = { preset: null, resolvedFrom: 'none', error: null }

/** The shipped themes, for when the app's own copy of one can't be had. */
export const BUNDLED_THEMES: Record<string, ThemeFile> = Object.fromEntries(
  Object.entries(
    import.meta.glob<ThemeFile>('../../../../../resources/themes/*.json', { eager: true, import: 'default' }),
  ).map(([path, theme]) => [path.slice(path.lastIndexOf('/') + 1, -'.json'.length), theme]),
)

export function isBuiltInLook(themeId: string): boolean {
  return themeId === '' || themeId === 'default'
}

export async function loadPreset(themeId: string): Promise<LoadedPreset> {
  // The cast admits that the API or this method may be absent at run time, whatever the declared
  // type says.
  const load = (window.desktopApi as Partial<typeof window.desktopApi> | undefined)?.loadPresetTheme
  if (!load) return bundledPreset(themeId, `The page API has no loadPresetTheme for "${themeId}".`)
  try {
    const loaded = await load(themeId)
    if (loaded?.theme) return { preset: loaded.theme, resolvedFrom: 'ipc', error: null }
    return bundledPreset(themeId, `Preset theme was not returned by IPC for "${themeId}".`)
  } catch (error) {
    const reason = errorText(error)
    return bundledPreset(themeId, `Failed to load preset theme via IPC for "${themeId}": ${reason}.`)
  }
}

function bundledPreset(themeId: string, error: string): LoadedPreset {
  // Looks at own keys only, so an id such as "constructor" doesn't find something inherited from
  // Object.
  if (Object.hasOwn(BUNDLED_THEMES, themeId)) {
    console.warn('[ThemeContext]', error, 'Falling back to bundled theme:', themeId)
    return { preset: BUNDLED_THEMES[themeId]!, resolvedFrom: 'fallback', error }
  }
  console.error('[ThemeContext]', error, 'No bundled fallback found for:', themeId)
  return { preset: null, resolvedFrom: 'none', error }
}
