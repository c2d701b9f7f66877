import { isLanguageCode, LOCALE_REGISTRY } from './languages'
import { i18n } from './setup'

let isTold = false

/** Takes up the language of a window. */
export async function speakLikeWindow(language: string): Promise<void> {
  isTold = true
  await i18n.changeLanguage(language)
}

/** By its own name. A server without windows knows none: people of several languages may share it. */
export function getUserLanguage(): string | undefined {
  const code = i18n.resolvedLanguage
  return isTold && isLanguageCode(code) ? LOCALE_REGISTRY[code].nativeName : undefined
}
