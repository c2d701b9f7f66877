import { isLanguageCode, LOCALE_REGISTRY } from './languages'
import { i18n } from './setup'

let isTold = false

/** Takes up the language of a window. */
export async function speakLikeWindow(language: string): Promise<void> {
  isTold = true
  await i18n.changeLanguage(language)
}

/** A server without windows belongs to nobody: several people may share it. */
export const hasWindows = (): boolean => isTold

/** By its own name. A server without windows knows none. */
export function getUserLanguage(): string | undefined {
  const code = i18n.resolvedLanguage
  return isTold && isLanguageCode(code) ? LOCALE_REGISTRY[code].nativeName : undefined
}
