/*
 * Brings the text catalogues together in one table by language code, and derives the code type,
 * the list of codes and the native names from it. A new language therefore needs just its import
 * and its entry here.
 */
import de from './locales/de.json' with { type: 'json' }
import en from './locales/en.json' with { type: 'json' }
import es from './locales/es.json' with { type: 'json' }
import hu from './locales/hu.json' with { type: 'json' }
import ja from './locales/ja.json' with { type: 'json' }
import pl from './locales/pl.json' with { type: 'json' }
import zhHans from './locales/zh-Hans.json' with { type: 'json' }

export interface Language {
  nativeName: string
  /** The texts by their dotted keys. */
  messages: Record<string, string>
  /** For `Intl` and for date-fns, which give their locales the same names. */
  dateLocale: string
}

/** In the order in which the language picker shows them. */
export const LOCALE_REGISTRY = {
  en: { nativeName: 'English', messages: en, dateLocale: 'en-US' },
  es: { nativeName: 'Español', messages: es, dateLocale: 'es' },
  'zh-Hans': { nativeName: '简体中文', messages: zhHans, dateLocale: 'zh-CN' },
  ja: { nativeName: '日本語', messages: ja, dateLocale: 'ja' },
  hu: { nativeName: 'Magyar', messages: hu, dateLocale: 'hu' },
  de: { nativeName: 'Deutsch', messages: de, dateLocale: 'de' },
  pl: { nativeName: 'Polski', messages: pl, dateLocale: 'pl' },
} satisfies Record<string, Language>

/**
 * The table is checked with `satisfies`, not annotated, so its keys stay literal and this is a
 * union of codes instead of plain string.
 */
export type LanguageCode = keyof typeof LOCALE_REGISTRY

/**
 * The cast is needed because `Object.keys` is typed as string[]; the order is that of the table.
 */
export const SUPPORTED_LANGUAGE_CODES = Object.keys(LOCALE_REGISTRY) as LanguageCode[]

export const LANGUAGES = Object.fromEntries(
  Object.entries(LOCALE_REGISTRY).map(([code, { nativeName }]) => [code, { nativeName }]),
) as Record<LanguageCode, { nativeName: string }>

export function isLanguageCode(code: string | undefined): code is LanguageCode {
  // An own key is required, so an inherited name such as 'toString' is no language.
  return code !== undefined && Object.hasOwn(LOCALE_REGISTRY, code)
}
