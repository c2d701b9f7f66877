import { i18n } from '@lumet/shared/i18n/setup'

/**
 * Keeps the main process in the page's language: it asks questions and names chats. Also the page's own mark, by which
 * letters get their shapes and screen readers their voice.
 */
export function reportLanguage(): void {
  const report = () => {
    const language = i18n.resolvedLanguage ?? 'en'
    document.documentElement.lang = language
    window.desktopApi
      .changeLanguage(language)
      .catch((error: unknown) => console.warn('The main process keeps its language:', error))
  }
  report()
  i18n.on('languageChanged', report)
}
