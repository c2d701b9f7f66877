import { i18n, STORED_LANGUAGE } from '@lumet/shared/i18n/setup'

/** The language that one window gets, all others take at once. */
export function followLanguage(): void {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === STORED_LANGUAGE && newValue) void i18n.changeLanguage(newValue)
  })
}
