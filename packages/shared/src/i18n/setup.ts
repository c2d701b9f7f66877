import type { i18n as I18n, Module } from 'i18next'
import { BRAND } from '../config/branding'
import { i18n } from './instance'
import { isLanguageCode, LOCALE_REGISTRY, SUPPORTED_LANGUAGE_CODES } from './languages'

export { i18n }

/** Under this name a page keeps its language; all windows share it. */
export const STORED_LANGUAGE = 'i18nextLng'

/**
 * Makes texts available; complete when it returns. The main process passes no plugins and speaks English until a window
 * sets a language. A page passes a language detector and the binding of its components. Later calls change nothing.
 */
export function setupI18n(plugins: Module[] = []): I18n {
  if (i18n.isInitialized) return i18n
  for (const plugin of plugins) i18n.use(plugin)
  void i18n.init({
    resources: Object.fromEntries(
      Object.entries(LOCALE_REGISTRY).map(([code, { messages }]) => [code, { translation: messages }]),
    ),
    fallbackLng: 'en',
    supportedLngs: SUPPORTED_LANGUAGE_CODES,
    // The catalogues are flat: a dot or a colon is part of the key.
    keySeparator: false,
    nsSeparator: false,
    interpolation: {
      // Pages escape what they show.
      escapeValue: false,
      defaultVariables: { appName: BRAND.appName, selfReferName: BRAND.selfReferName },
    },
    initAsync: false,
    // Only for the detector of a page.
    detection: {
      order: ['localStorage', 'navigator'],
      lookupLocalStorage: STORED_LANGUAGE,
      caches: ['localStorage'],
    },
  })
  return i18n
}

/** The locale in which dates are written in the current language. */
export function getDateLocale(): string {
  const code = i18n.resolvedLanguage
  return LOCALE_REGISTRY[isLanguageCode(code) ? code : 'en'].dateLocale
}
