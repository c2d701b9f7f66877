import { i18n } from '@lumet/shared/i18n/setup'

/** Keeps the main process in the page's language: it asks questions and names chats. */
export function reportLanguage(): void {
  const report = (language = i18n.resolvedLanguage ?? 'en') => {
    window.desktopApi
      .changeLanguage(language)
      .catch((error: unknown) => console.warn('The main process keeps its language:', error))
  }
  report()
  i18n.on('languageChanged', () => report())
}
