import { createInstance, type i18n as I18n } from 'i18next'

/**
 * The one instance of this process or page: it holds the current language. It stands apart from the texts, which take a
 * while to load, so that the app's first window need not wait for them.
 */
export const i18n: I18n = createInstance()
